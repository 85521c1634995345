/*
 * Keeps the places of the story on the stage and in the saved state. An entry in sceneDataMonoDict
 * pairs the object that draws a view with the state stored for it: ParseServerScene fills the
 * state, RunPre registers the main view, and UpdateCurrentScene draws what was restored. After
 * that ExeCommand changes the view in currentBG together with its state, which UpdateServerScene
 * sends. A new picture waits until it is decoded and the last line is gone, and then Show hands it
 * over. Exit raises exits, by which a waiting change sees that its session has ended.
 */
#include "story/player/scene/ZelGameSceneLogic.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/ui/Image.h"
#include "story/data/StoryEffects.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/scene/ABSceneExt.h"
#include "story/stage/StageMain.h"
#include "story/stage/StageMono.h"
#include "story/stage/background/BackGroundCamera.h"
#include "story/stage/background/BackGroundMono.h"
#include "story/stage/background/CameraNode.h"

namespace {

// Keys in sceneDataMonoDict and also the names that states are saved under, so with a changed name
// the states saved before would not be found.
const std::string kMainView = "BGMain", kCallView = "BGTel";

// "Black|0.5", or "Black" with the alpha that is given. What names no look is the plain place.
ZelEffectRef ReadLook(const std::string& text, float alpha) {
    const std::size_t bar = text.find('|');
    const auto look = std::make_shared<ZelEffect>();
    const EEfect named = core::EnumFromName<EEfect>(text.substr(0, bar)).value_or(EEfect::Normal);
    // A name that EEfect knows but kLooks does not list becomes Normal too.
    look->eEffect = std::ranges::count(kLooks, named) ? named : EEfect::Normal;
    // An alpha in the text wins over the given one, and one that cannot be read counts as 0:
    // "Black|x" gives Black with alpha 0.
    look->alpha = bar == text.npos ? alpha : static_cast<float>(core::TryParseDouble(text.substr(bar + 1)).value_or(0));
    return look;
}

// Null when the settings name no known type, which is the usual case of a place without an act.
// The settings go along whole, so the act can read its own values from them.
ZelEffectRef ReadAct(const core::Json& settings) {
    const std::optional<EEfect> kind = core::EnumFromName<EEfect>(settings.GetText("effectActType"));
    if (!kind) return nullptr;
    const auto act = std::make_shared<ZelEffect>();
    act->eEffect = *kind;
    act->effectJson = settings;
    return act;
}

float NumberIn(const core::Json& json, const char* key, float otherwise) {
    return static_cast<float>(json.GetDouble(key, otherwise));
}

// Zoom, blur, look and act belong to a picture and end with it. The weather stays.
void MergeScene(ZelSceneData& stored, const ZelSceneData& change) {
    // An empty name means that the picture stays. With zoom 2 stored for "park", a change to
    // "street" clears the zoom, while one without a name keeps it.
    const bool another = !change.backgroundName.empty() && change.backgroundName != stored.backgroundName;
    if (another) {
        stored.m_Scale = stored.m_Blur = ZelSceneData::kNotSet;
        stored.effect.reset();
    }
    // A new look ends the act on the same picture as well.
    if (another || change.effect) stored.effectActData = {};
    // Copying comes after the clearing, so that what the change itself brings is kept.
    stored.CopyNotNull(&change);
}

}  // namespace

ZelGameSceneLogic::~ZelGameSceneLogic() { Exit(); }

void ZelGameSceneLogic::RunPre() {
    if (GameLogic::onlyTextRead) return;
    if (!backGroundCamera) {
        const engine::SceneObject* const camera = FindStoryCamera("BGCamera");
        if (!camera) return;
        backGroundCamera = camera->Get<BackGroundCamera>();
        if (!backGroundCamera) return core::Log::Warning("没有找到场景1的Camera!!");
    }
    // Done even when the camera is known already, because Exit has emptied the dictionary while
    // the camera pointer stayed.
    AddBackground(kMainView, backGroundCamera->Open());
}

void ZelGameSceneLogic::UpdateCurrentScene() {
    if (GameLogic::onlyTextRead) return;
    if (!currentBG) SetCurrentBG(kMainView);
    // The loop runs over a copy, so a change to sceneDataMonoDict while a view is being shown
    // cannot invalidate it.
    for (const auto entries = sceneDataMonoDict; const auto& [name, entry] : entries) {
        // A state may be restored for a view that is not open, such as that of a call; it stays
        // stored without being drawn.
        if (!entry || !entry->mono || !entry->data || !entry->mono->Owner().Active()) continue;
        Show(*entry->mono, *entry->data, true);
        // Show does not pass the weather to SwitchWeather, so it is set here; an unset one becomes
        // the empty name.
        entry->mono->SwitchWeather(entry->data->weather.value_or(""));
    }
}

void ZelGameSceneLogic::BeginNextChapter() {
    // Run and ActOnBackground lift this cover again.
    if (BackGroundMono* const place = GetSceneMonoByName(kMainView)) place->Cover();
}

void ZelGameSceneLogic::Show(BackGroundMono& view, const ZelSceneData& state, bool first) {
    // The view gets its own copy, so later changes to the stored state do not reach what it is
    // showing.
    const auto shown = std::make_shared<ZelSceneData>();
    shown->CopyNotNull(&state);
    // Assigned directly, so a fade time of kNotSet reaches the view too.
    shown->fadeInTime = state.fadeInTime;
    shown->fadeOutTime = state.fadeOutTime;
    view.SetScene(shown, ReadLook(state.effect.value_or(""), state.alpha()), first, ReadAct(state.effectActData));
}

bool ZelGameSceneLogic::completed() { return currentBG && currentBG->completed; }

void ZelGameSceneLogic::Exit() {
    // Raised before the views are reset, so a callback set off by the reset already sees the
    // session as over.
    ++exits;
    for (const auto& [name, entry] : std::exchange(sceneDataMonoDict, {}))
        if (entry && entry->mono) entry->mono->Reset();
    // The phone stage may have forgotten the call's view already.
    if (backGroundCamera2) backGroundCamera2->Close();
    CloseCamera();
    currentBG = nullptr;
    curSwing = ESwing::Midden;
    for (const auto& [name, bundle] : std::exchange(bgABExtDict, {}))
        if (bundle) bundle->Release();
    cacheBGNameList.clear();
}

// --- Views

SceneDataAndMono& ZelGameSceneLogic::EntryOf(const std::string& name) {
    // Creates a missing entry, so the two halves may come in either order: the state from
    // ParseServerScene or the view from AddBackground. The getters below look without creating.
    std::shared_ptr<SceneDataAndMono>& entry = sceneDataMonoDict[name];
    if (!entry) entry = std::make_shared<SceneDataAndMono>();
    return *entry;
}

// Finds the view by comparing pointers; empty when there is no current view or it is not
// registered.
std::string ZelGameSceneLogic::CurrentViewName() {
    for (const auto& [name, entry] : sceneDataMonoDict)
        if (entry && currentBG && entry->mono == currentBG) return name;
    return {};
}

// Of a view that is registered.
ZelSceneData& ZelGameSceneLogic::CurrentState() {
    // Without a registered view the name would be empty and a stray entry would be made under it,
    // so ExeCommand and SetCurrentSceneData test CurrentViewName first.
    const std::string name = CurrentViewName();
    ZelSceneDataRef& state = EntryOf(name).data;
    if (!state) {
        state = std::make_shared<ZelSceneData>();
        state->name = name;
    }
    return *state;
}

void ZelGameSceneLogic::SetCurrentBG(const std::string& name, bool) {
    BackGroundMono* const view = GetSceneMonoByName(name);
    // On failure currentBG stays as it was.
    if (!view) return core::Log::Error("没有找到当前的场景!!!");
    currentBG = view;
}

void ZelGameSceneLogic::AddBackground(const std::string& name, BackGroundMono* bgMono) { EntryOf(name).mono = bgMono; }

BackGroundMono* ZelGameSceneLogic::GetSceneMonoByName(const std::string& name) {
    const auto entry = Extensions::GetValue(sceneDataMonoDict, name);
    return entry ? entry->mono.Get() : nullptr;
}

ZelSceneDataRef ZelGameSceneLogic::GetSceneDataByName(const std::string& name) {
    const auto entry = Extensions::GetValue(sceneDataMonoDict, name);
    return entry ? entry->data : nullptr;
}

void ZelGameSceneLogic::SetCurrentSceneData(const ZelSceneDataRef& state) {
    // The name is tested before CurrentState is used, which would otherwise create an entry.
    if (!state || CurrentViewName().empty()) return;
    MergeScene(CurrentState(), *state);
    UpdateServerScene(CurrentViewName());
}

void ZelGameSceneLogic::SetBackGroundRawImage(engine::Image* rimage) {
    // No image means that the call's view is done with, and commands go to the main view again.
    if (!rimage) {
        if (backGroundCamera2) backGroundCamera2->Close();
        currentBG = GetSceneMonoByName(kMainView);
        return;
    }
    if (!backGroundCamera2) {
        const engine::SceneObject* const camera = FindStoryCamera("BGCamera2");
        backGroundCamera2 = camera ? camera->Get<BackGroundCamera2>() : nullptr;
        if (!backGroundCamera2) return;
    }
    backGroundCamera2->SetRawImage(rimage);
    // This registers the view without making it current here; that is for SetCurrentBG.
    AddBackground(kCallView, backGroundCamera2->Open());
}

void ZelGameSceneLogic::CloseCamera() {
    if (backGroundCamera) backGroundCamera->Owner().SetActive(false);
    if (backGroundCamera2) backGroundCamera2->Owner().SetActive(false);
}

// Measured from where the view stands, so that the place cannot drift.
void ZelGameSceneLogic::Swing(ESwing es) {
    if (!currentBG) return;
    curSwing = es;
    // From left to right the view moves by twice c_SwingX, from the middle by once, and not at all
    // when it already stands at the goal.
    const float goal = es == ESwing::Left ? -c_SwingX : es == ESwing::Right ? c_SwingX : 0;
    if (goal != currentBG->Swung()) currentBG->LeftRightSwing(goal - currentBG->Swung());
}

// --- Commands

void ZelGameSceneLogic::Run(ZelJDNode& curNode) {
    // Commands and logic do not lift the cover or load ahead; the next node of another kind does.
    if (curNode.type() == ZelType::Command || curNode.type() == ZelType::Logic) return;
    // A place that was missing may have come with another section of the chapter.
    const ZelSceneDataRef state = GetSceneDataByName(kMainView);
    const std::string place = state ? state->backgroundName : "";
    const bool wasMissing = !IsColorBG(place) && !bgABExtDict.contains(place);
    // Success enters the bundle in bgABExtDict, so wasMissing is false at the next node and the
    // scene is not drawn again for this.
    if (wasMissing && CheckAndCreateABExt(place)) UpdateCurrentScene();
    if (BackGroundMono* const view = GetSceneMonoByName(kMainView)) view->Uncover();
    ExecPreLoadNextScene();
}

void ZelGameSceneLogic::ExeCommand(ZelJDNode& curNode) {
    // The handlers below use currentBG and CurrentState without testing them, and this line is
    // what allows that. While a change is still running, completed is false and the command is
    // passed over.
    if (!completed() || GameLogic::onlyTextRead || CurrentViewName().empty()) return;
    const ZelCommandRef command = curNode.cmd();
    const std::string what = command->cmd();
    if (what == ZelConfig::background_set) return SetBackground(*command);
    if (what == ZelConfig::background_act) return ActOnBackground(*command);
    if (what == ZelConfig::effect_set) return SetLook(*command);
    if (what == ZelConfig::effect_weather) return SetWeather(*command);
    if (what == ZelConfig::effect_act_flashlight) return StartAct(*command, EEfect::Flashlight);
    if (what == ZelConfig::effect_act_colorShake) return StartAct(*command, EEfect::ColorShake);
}

// Without a name it is the place that stands there, with only that changed which is given.
void ZelGameSceneLogic::SetBackground(const ZelCommand& command) {
    const core::Json& given = command.param();
    const auto change = std::make_shared<ZelSceneData>();
    change->backgroundName = given.GetText("n");
    const bool isNamed = !change->backgroundName.empty();
    // A named picture without "p" starts at 0.5, halfway in the range of 0 to 1 that "move"
    // allows. Without a name the position changes just when it is given.
    if (isNamed || given.Find("p")) change->m_Position = NumberIn(given, "p", 0.5f);
    if (!given.GetText("e").empty()) {
        change->effect = given.GetText("e");
        change->m_Alpha = NumberIn(given, "a", 1);
    }
    const bool isMissing = isNamed && !HasPlace(change->backgroundName);
    ZelSceneData& state = CurrentState();
    // Taken before the merge, to tell below whether the command changed anything.
    const core::Json before = state.ToJson();
    // Else it stays as the story has left it.
    if (!isMissing && !currentBG->IsShown(change->backgroundName)) {
        // A missing picture does not get here, so the saved state keeps the place before it.
        MergeScene(state, *change);
        state.fadeInTime = NumberIn(given, "backgroundSetFi", ZelSceneData::kNotSet);
        state.fadeOutTime = NumberIn(given, "backgroundSetFo", ZelSceneData::kNotSet);
        UpdateServerScene(CurrentViewName());
    }

    ZelGameJLogic::animationPlaying = true;
    // Both flags are set before the waiting starts, so that ExeCommand takes no other command for
    // this view in between.
    currentBG->completed = false;
    // The picture is decoded while the last line leaves the stage; the change begins when both are through.
    const bool comesAgain = !isNamed && state.ToJson() != before;
    // Called twice, by the loading and by the stage, and the second call does the work: 2 becomes
    // 1 and returns, 1 becomes 0 and goes on. It gives up if Exit has run or another view has
    // become current meanwhile.
    const Action through = [=, view = currentBG, session = exits, waits = std::make_shared<int>(2)] {
        if (--*waits > 0 || exits != session || !view || view != currentBG) return;
        curSwing = ESwing::Midden;
        // No name was given but the state differs, for example "p" went from 0.5 to 0.2. The name
        // is emptied so that the same picture is not taken for one already on view.
        if (comesAgain) view->m_CurrentName.clear();
        // A missing picture is shown from the command's own values, since these were not stored.
        // Otherwise the state is read now, not when the command came.
        Show(*view, isMissing ? *change : CurrentState(), false);
    };
    // For a missing picture this is still the old place. The callback comes after a failure too,
    // so the count cannot stick here.
    PreLoadSceneMemRes(state.backgroundName, through);
    StageMain* const stage = ZelGameJLogic::stageMono ? ZelGameJLogic::stageMono->main.Get() : nullptr;
    // Without a stage there is no line to wait for, and the second call is made directly.
    stage ? stage->CompleteCurrent(through) : through();
}

void ZelGameSceneLogic::ActOnBackground(const ZelCommand& command) {
    if (command.Count() == 0) return;
    ZelGameJLogic::animationPlaying = true;
    BackGroundMono& view = *currentBG;
    view.Uncover();
    view.SetActionEnabled();
    // A swing left over from before is undone first, so the acts start from the middle.
    Swing(ESwing::Midden);

    ZelSceneData change;
    float longest = 0;
    for (const auto& [act, given] : command.param().Members()) {
        const float value = NumberIn(given, "v", 0), seconds = NumberIn(given, "t", 1);
        if (act == "move") {
            // The clamped value goes to the view and into the stored state alike, so both end at
            // the same position: 1.4 becomes 1 in both.
            view.MoveBg(change.m_Position = std::clamp(value, 0.f, 1.f), seconds);
        } else if (act == "scale") {
            view.ScaleBg(change.m_Scale = value, seconds);
        } else if (act == "blur") {
            view.BlurBg(change.m_Blur = std::clamp(value, 0.f, 50.f), seconds);
        } else if (act == "shake") {
            // A shake puts nothing into change, so it is not saved with the place.
            if (const auto width = core::TryParseInteger<int>(given.GetText("v"))) view.ShakeBg(*width, seconds);
        } else {
            continue;
        }
        // The acts run side by side and the view is finished after the longest: a move of 1 second
        // with a blur of 3 gives 3. An unknown act has left by the `continue` and does not count.
        longest = std::max(longest, seconds);
    }
    view.CalcFinish(longest);
    // Copies just what the acts have set. MergeScene is not needed, as neither picture nor look
    // changes.
    CurrentState().CopyNotNull(&change);
    UpdateServerScene(CurrentViewName());
}

void ZelGameSceneLogic::SetLook(const ZelCommand& command) {
    const ZelEffectRef look = ReadLook(command.GetText("n"), 1);
    currentBG->SetEffect(*look);
    ZelSceneData& state = CurrentState();
    // The text is stored as written, with its alpha if it has one, because Show reads it again
    // through ReadLook. m_Alpha serves the texts without one.
    state.effect = command.GetText("n");
    state.m_Alpha = look->alpha;
    // Cleared as in MergeScene, or the act that belonged to the old look would come back when the
    // place is restored.
    state.effectActData = {};
    UpdateServerScene(CurrentViewName());
}

void ZelGameSceneLogic::SetWeather(const ZelCommand& command) {
    currentBG->SwitchWeather(command.GetText("n"));
    CurrentState().weather = command.GetText("n");
    UpdateServerScene(CurrentViewName());
}

void ZelGameSceneLogic::StartAct(const ZelCommand& command, EEfect kind) {
    // A copy, because the type is added to it and the node's own command must stay as it is.
    core::Json settings = command.param();
    settings.Set("effectActType", core::EnumName(kind));
    // The type is stored with the settings, so that Show can start the same act from the saved
    // state through ReadAct.
    CurrentState().effectActData = settings;
    UpdateServerScene(CurrentViewName());
    // True for the flashlight and false for the colour shake.
    ZelGameJLogic::animationPlaying = kind == EEfect::Flashlight;
    // ReadAct gives null for a type that it cannot read; the result may be dereferenced here
    // because the type was written from kind just above.
    currentBG->SetEffectAct(*ReadAct(settings), false);
}

// --- Saving and restoring

void ZelGameSceneLogic::UpdateServerScene(const std::string& sceneName) {
    // A view without a state sends nothing.
    if (const ZelSceneDataRef state = GetSceneDataByName(sceneName))
        GameLogic::SendUpdateVariousJson(sceneName, GameLogic::EVariourType::Scene, state->ToJson());
}

void ZelGameSceneLogic::UpdateServerSceneEffectAct(const core::Json& jsonData) {
    // Sends the given json as it is; the state in sceneDataMonoDict is not changed here.
    if (currentBG) GameLogic::SendUpdateVariousJson(currentBG->Name(), GameLogic::EVariourType::Scene, jsonData);
}

void ZelGameSceneLogic::ParseServerScene(const std::string& name, const core::Json& jd) {
    const auto state = std::make_shared<ZelSceneData>();
    state->ParseJson(jd);
    // Set after parsing, so the name that the state is filed under wins over one in the json.
    state->name = name;
    // Replaces the whole state and leaves the view alone; UpdateCurrentScene draws it later.
    EntryOf(name).data = state;
}

CLASS_MEMBERS(SceneDataAndMono, core::Object, mono, data)
CLASS_MEMBERS(ZelGameSceneLogic, core::Object, PROPERTY(instance), Init, LoadInit, RunPre, UpdateCurrentScene, Run,
              ExeCommand, PROPERTY(completed), Reset, Exit, backGroundCamera, backGroundCamera2, currentBG,
              sceneDataMonoDict, SetCurrentBG, AddBackground, RemoveBackground, GetSceneMonoByName, GetSceneDataByName,
              SetCurrentSceneData, SetBackGroundRawImage, CloseCamera, c_SwingX, c_Swing2X, curSwing, Swing,
              UpdateServerScene, UpdateServerSceneEffectAct, ParseServerScene, bgABExtDict, cacheBGNameList, IsColorBG,
              CheckAndCreateABExt, GetBackGroundByName, AddCacheListName, LoadCurrentSceneRes, PreLoadSceneMemRes,
              ExecPreLoadNextScene, ProLoadScene)
