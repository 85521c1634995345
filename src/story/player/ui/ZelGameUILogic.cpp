/*
 * Takes a book's screen from its saved state to a running stage and down again. Server values are
 * split between the frame colour and m_data, bundles and stage are loaded, then RunPre hands the
 * stage to ZelGameJLogic and takes hold of the tap hint, whose timing Run resets for each node.
 * The state is static and outlives a book until Exit, or the hook set by Init, clears it.
 * PreLoadUIMemRes must come before RunPre, which looks the stage up in stageDict.
 */
#include "story/player/ui/ZelGameUILogic.h"

#include "app/helpers/Extensions.h"
#include "app/helpers/Singleton.h"
#include "app/helpers/Util.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "screens/library/ending/UIBookCompleted.h"
#include "screens/library/ending/UIChapterCompleted.h"
#include "services/ConditionLogic.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/data/state/ZelGameUIData.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ui/UIABExt.h"
#include "story/player/ui/ZelGameCommandLogic.h"
#include "story/stage/StageMono.h"
#include "story/stage/choices/UISelectModel.h"
#include "story/stage/hud/UIClick.h"
#include "story/stage/hud/UIFrameFront.h"
#include "ui/UIManager.h"

using UI::EUIPanel;

namespace {

// Shared by both completion panels. It runs when the panel is requested, not when it appears, so
// the chapter counts even if the panel has to wait.
void CountChapterRead() {
    ConditionLogic::Instance->ChangeCondition(ConditionEnum::ReadChapterEnd,
                                              {GameLogic::currentChapter().chapterIndex});
    ConditionLogic::Instance->ChangeCondition(ConditionEnum::ReadChapterDays);
}

}  // namespace

ZelGameUILogic& ZelGameUILogic::instance() {
    static ZelGameUILogic only;
    return only;
}

void ZelGameUILogic::Init() {
    Singletons::OnEnd([] {
        ForgetBook();
        LoadInit();
    });
}

// --- The way through a book

void ZelGameUILogic::ParseServerToUI(const std::string& key, const core::Json& json) {
    // A null value leaves the state as it was.
    if (json.IsNull()) return;
    if (key == ZelUIKey::UIStage) {
        currentColor = json.GetText("uicolor");
    } else {
        // The false is the opposite of what UploadToServer passes, as this value has just come
        // from the server.
        m_data().AddOrReplace(key, json.GetText(ZelUIKey::Key), false);
    }
}

// Only empties the maps and calls neither Destroy nor Release; Exit does both through
// DestroyStageObjects and UnLoadABFile.
void ZelGameUILogic::LoadInit() {
    uiABDict.clear();
    stageDict.clear();
}

void ZelGameUILogic::PreLoadABFile() {
    for (const std::string& name : ZelGameDownLogic::uiDownloadCache) {
        // A bundle that is already listed is kept, so a repeated call does not load it twice.
        if (uiABDict.contains(name)) continue;
        UIABExt& bundle = *(uiABDict[name] = std::make_shared<UIABExt>(name));
        bundle.path = ZelGameDownLogic::GetSavePath(DownLoadType::ui, core::ToLower(name));
        // With local data, or without the file, the entry stays in the dictionary but its bundle
        // is not loaded from here.
        bundle.isBookUI = !GameLogic::useLocalData && core::Files::Exists(bundle.path);
        if (bundle.isBookUI) bundle.LoadABFile();
    }
}

void ZelGameUILogic::PreLoadUIMemRes(Callback action) {
    core::Log::Info("Director LoadStage");
    stageDict.clear();
    if (engine::RectTransform* stage = LoadRes("StageMono", UI::PanelType::Base)) {
        // LoadRes makes new objects switched off, but one it finds may still be on from before.
        stage->Owner().SetActive(false);
        // LoadRes records only objects it makes. A stage it merely found would be missing from the
        // dictionary just cleared, and RunPre would not find it.
        stageDict["StageMono"] = stage->Owner();
    }
    LoadStateCallback(std::move(action));
}

void ZelGameUILogic::LoadStateCallback(Callback action) {
    // The reader may have left during loading. Then the action is dropped, the objects are
    // destroyed and the exit is carried out.
    if (GameLogic::state != GameState::Exit) return action();
    DestroyStageObjects();
    GameLogic::ExecExit();
}

void ZelGameUILogic::RunPre() {
    // Text-only reading has no stage, but still needs the tap hint below.
    if (!GameLogic::onlyTextRead) {
        const engine::SceneObject* const object = GetStageObject("StageMono");
        ZelGameJLogic::stageMono = object ? object->Get<StageMono>() : nullptr;
        // Without a stage the hint is not fetched either, and Run does nothing while m_CtrlClick
        // is null.
        if (!ZelGameJLogic::stageMono) return;
        ZelGameJLogic::stageMono->Init();
    }
    m_CtrlClick = UI::UIManager::instance->GetController<UI::CtrlClick>();
    ResetTipTiming();
    if (m_CtrlClick) m_CtrlClick->startTiming = false;
}

void ZelGameUILogic::UpdateCurrentUI() {
    if (GameLogic::onlyTextRead) return;
    // Closed first, so that an old sign goes even when the saved state holds none.
    CloseUI("UISign");
    for (const char* kind : {ZelUIKey::ICON, ZelUIKey::PICTURE}) {
        std::string sign;
        // At most one sign is shown: a picture gets its turn only when there is no icon.
        if (!m_data().TryParse(kind, sign) || sign.empty()) continue;
        const std::size_t bar = sign.find('|');
        // "rose|2|x" gives the image "rose" and the parameter "2"; a bare "rose" gets ZERO as its
        // parameter.
        const std::string rest = bar == sign.npos ? ZelUIKey::ZERO : sign.substr(bar + 1);
        ShowUISign(kind, sign.substr(0, bar), rest.substr(0, rest.find('|')));
        if (!sign.ends_with(ZelUIKey::ONPHONE)) HangSignOver(EStage::Main);
        break;
    }
    UpdateStageUI();
}

void ZelGameUILogic::Run(ZelJDNode& node) {
    if (!m_CtrlClick) return;
    m_CtrlClick->ResetTiming();
    const bool line = node.type() == ZelType::Narrative || node.type() == ZelType::CharactorDialog;
    // The node's own stage goes before the current one, as a line may belong to another stage than
    // the one showing.
    const ZelStageRef stage = node.ownStage() ? node.ownStage() : ZelGameJLogic::stage;
    const bool isMain = stage && stage->eStage == EStage::Main;
    // On the phone, too, nobody would think of a tap where a choice offers nothing.
    const bool isDeadEnd =
        !GameLogic::onlyTextRead && node.type() == ZelType::Branch && ZelGameJLogic::GetOptions(node).empty();
    // The timing was reset above for every node; it starts again only for a line on the main stage
    // or a choice without options, and only while playing.
    if (ZelGameJLogic::isPlaying() && ((line && isMain) || isDeadEnd)) m_CtrlClick->StartTiming();
}

void ZelGameUILogic::Reset(bool) {
    ResetTipTiming();
    RemoveUI(EUIPanel::UISelectModel);
    if (ZelGameJLogic::stageMono) ZelGameJLogic::stageMono->BeginNextChapter();
}

void ZelGameUILogic::Exit() {
    DestroyStageObjects();
    ForgetBook();
    UI::UIManager::instance->OpenPanel_Waitting("Waitting_Loading", false, 30);
    using enum EUIPanel;
    for (const EUIPanel panel :
         {UIFrameFront, UIClick, UIChapterCompleted, UIBookCompleted, UIPauseAndRecommend, UISelectModel, UISetInGame,
          UIChangeFont, UIGameLoading, UITips, UIHistoryBack, UIChapterReward, UIPhoneSocial})
        RemoveUI(panel);
    // Bundles are released last, after the stage objects are destroyed and the panels have been
    // told to go.
    UnLoadABFile();
}

void ZelGameUILogic::ForgetBook() {
    uiframeDataDict.clear();
    currentColor.clear();
    currentUIFrameData = nullptr;
    m_CtrlClick = nullptr;
    // These flags belong to the front frame's class, so without this they would carry over into
    // the next book.
    UI::CtrlFrameFront::showDiamond = UI::CtrlFrameFront::choicesAreFree = false;
    m_data().Clear();
}

void ZelGameUILogic::UnLoadABFile() {
    // The exchange empties the dictionary before the first Release, so a second call finds nothing
    // to release.
    for (const auto& [name, bundle] : std::exchange(uiABDict, {}))
        if (bundle) bundle->Release();
}

// --- Panels. Also a book that brings a bundle of a panel's name gets the app's own.

void ZelGameUILogic::ShowUI(EUIPanel panel) { EventManager::SendEvent(EEvent::UI_Show, {UI::NameOf(panel)}); }
void ZelGameUILogic::HideUI(EUIPanel panel) { EventManager::SendEvent(EEvent::UI_Hide, {UI::NameOf(panel)}); }
void ZelGameUILogic::RemoveUI(EUIPanel panel) { EventManager::SendEvent(EEvent::UI_Remove, {UI::NameOf(panel)}); }
void ZelGameUILogic::ShowFrontFrame() { ShowUI(EUIPanel::UIFrameFront); }

void ZelGameUILogic::ShowSelectMode(ZelCommand& cmd) {
    auto* const chooser = UI::UIManager::instance->GetController<UI::CtrlSelectModel>();
    if (!chooser) return;
    chooser->selectModelCmd = std::make_shared<SelectModelCmdData>();
    ZelGameCommandLogic::GetDataListJson(cmd.param(), *chooser->selectModelCmd);
    if (chooser->selectModelCmd->list.empty()) {  // nobody could ever close it
        // The command is reported as finished and the story moved on, since no panel will open to
        // do it.
        EventManager::SendEvent(EEvent::Stage_CurActionCompleted);
        return EventManager::SendEvent(EEvent::Stage_NextAction, {false});
    }
    // The free activity is announced only when at least one look has a price.
    if (chooser->selectModelCmd->isHavePay() && ZelGameJLogic::isFreeByActivity)
        EventManager::SendEvent(EEvent::Stage_Chapters_ShowFreeActivity, {true});
    ShowUI(EUIPanel::UISelectModel);
}

void ZelGameUILogic::ShowChapterCompleted(bool isHasAchievement, bool isNextChapter, int bookTicketNum, bool purchased,
                                          std::int64_t time, int chapterId) {
    auto* const panel = UI::UIManager::instance->GetController<CtrlChapterCompleted>();
    if (!panel) return;
    panel->isNextChapter = isNextChapter;
    panel->isHasAchievement = isHasAchievement;
    panel->purchased = purchased;
    panel->bookTicketNum = bookTicketNum;
    panel->bookDayPassTicketRemainTime = static_cast<float>(time);
    panel->nextChapterId = chapterId;
    CountChapterRead();
    // The panel's fields are filled by now, because showing it may be put off until the story is
    // in view.
    GameLogic::WhenInView([] { ShowUI(EUIPanel::UIChapterCompleted); });
}

void ZelGameUILogic::ShowBookCompleted(bool isMaxBookChapter, bool isHasAchievement,
                                       const std::string& recommentBookId) {
    constexpr float kLastLineLeaves = 0.7f;
    auto* const panel = UI::UIManager::instance->GetController<CtrlBookCompleted>();
    if (!panel) return;
    using Kind = decltype(panel->completedType);
    panel->isHasAchievement = isHasAchievement;
    panel->completedType = isMaxBookChapter ? Kind::MaxChapter : Kind::BookEnd;
    panel->bookId = recommentBookId;
    // Counted before the wait below, so a reader who leaves during those 0.7 seconds has still
    // finished the book.
    CountChapterRead();
    ConditionLogic::Instance->ChangeCondition(ConditionEnum::ReadBookOver);
    const auto show = [] { GameLogic::WhenInView([] { ShowUI(EUIPanel::UIBookCompleted); }); };
    CoroutineManager::WaitForSecondsExec(kLastLineLeaves, GameLogic::WhileOpen(show));
}

// --- The hint to tap

void ZelGameUILogic::ResetTipTiming() {
    // RunPre sets this reference and ForgetBook drops it, hence the test in each of these calls.
    if (m_CtrlClick) m_CtrlClick->ResetTiming();
}
void ZelGameUILogic::RestartTipTiming() {
    if (m_CtrlClick) m_CtrlClick->ReStart();
}
void ZelGameUILogic::TipsPause(bool pause) {
    if (m_CtrlClick) m_CtrlClick->SetPause(pause);
}
void ZelGameUILogic::ForceShowOnClickUI() {
    if (m_CtrlClick) m_CtrlClick->OnShow();
}
void ZelGameUILogic::HideOnClickUI() {
    if (m_CtrlClick) m_CtrlClick->OnHide();
}

// --- Objects of the story screen

engine::RectTransform* ZelGameUILogic::LoadRes(const std::string& name, UI::PanelType layer) {
    engine::SceneObject* const parent = UI::UIManager::instance->GetParent(layer);
    if (!parent) return nullptr;
    // Not deeper: a part of some panel may have the name "Box" or "Letter" too.
    if (engine::SceneObject* found = Common::Util::FindDeepChild(parent, name, 1)) return &found->Transform();
    const auto layout = engine::Assets::Get().GetLayout(name);
    if (!layout) return nullptr;
    engine::SceneObject& object = layout->Make(parent, false);
    // The name lets the next call find this object on the layer and use it again instead of making
    // a second one.
    object.name = name;
    stageDict[name] = object;
    return &object.Transform();
}

engine::SceneObject* ZelGameUILogic::GetStageObject(const std::string& name) {
    return Extensions::GetValue(stageDict, name).Get();
}

void ZelGameUILogic::CloseUI(const std::string& key) {
    // Only hidden: the object stays in stageDict and on its layer for later use.
    if (engine::SceneObject* object = GetStageObject(key)) object->SetActive(false);
}

void ZelGameUILogic::DestroyStageObjects() {
    for (const auto& [name, object] : std::exchange(stageDict, {}))
        if (object) object->Destroy();
}

// --- The saved state

ZelGameUIData& ZelGameUILogic::m_data() {
    // One object serves all books; ForgetBook empties it between them.
    static ZelGameUIData data;
    return data;
}

void ZelGameUILogic::UploadToServer(const std::string& key, const std::string& value) {
    m_data().AddOrReplace(key, value, true);
}

void ZelGameUILogic::UpdateJsonToServer(const std::string& key, const core::Json& json) {
    GameLogic::SendUpdateVariousJson(key, GameLogic::EVariourType::UIEffect, json);
}

// --- The look of the frames

void ZelGameUILogic::UpdateStageUI() {
    // Without a colour from the book the frames are left alone.
    if (!ZelGameJLogic::stageMono || currentColor.empty()) return;
    // A reference into the dictionary, so the style made below is stored under its colour and its
    // pictures are looked up once until ForgetBook.
    std::shared_ptr<UIFrameData>& style = uiframeDataDict[currentColor];
    if (!style) {
        using Pos = UIFrameData::UIFramePos;
        style = std::make_shared<UIFrameData>();
        style->SetHexColor(currentColor);
        // Goes through the enum's members, so a new position gets its picture without a change
        // here. For "A093F6" the names run from "dialog_A093F6_1" to "dialog_A093F6_6".
        for (const core::EnumMember& each : core::TypeOf<Pos>().EnumMembers()) {
            const auto pos = static_cast<Pos>(each.value);
            style->AddSpriteByPos(
                pos, ZelResourceManager::GetUISpriteByColor(UIFrameData::GetSpriteName(pos, currentColor)));
        }
    }
    // Set before the stage is told to change its frames, so that the new style is already in
    // force.
    currentUIFrameData = style;
    ZelGameJLogic::stageMono->ChangeFrameColor();
}

// Overloaded pop-ups are listed with their signatures, because the name alone does not say which
// function is meant.
CLASS_MEMBERS(
    ZelGameUILogic, core::Object, PROPERTY(instance), Init, ParseServerToUI, LoadInit, PreLoadABFile, PreLoadUIMemRes,
    LoadStateCallback, RunPre, UpdateCurrentUI, Run, Reset, Exit, UnLoadABFile, ShowUI, HideUI, RemoveUI,
    ShowFrontFrame, ShowSelectMode, ShowChapterCompleted, ShowBookCompleted, ResetTipTiming, TipsPause,
    ForceShowOnClickUI, HideOnClickUI, LoadRes, CloseUI, GetStageObject, ExeCommand, ShowUISign,
    OVERLOAD(ShowBlackTypeWrite, void(ZelCommand&, Callback)),
    OVERLOAD(ShowBlackTypeWrite, void(const Texts&, Callback)), OVERLOAD(ShowWarningText, void(ZelCommand&, Callback)),
    OVERLOAD(ShowWarningText, void(const Texts&, Callback)), OVERLOAD(ShowNewsPaper, void(ZelCommand&, Callback)),
    OVERLOAD(ShowNewsPaper, void(const Texts&, Callback)), OVERLOAD(ShowPunchCard, void(ZelCommand&, Callback)),
    OVERLOAD(ShowPunchCard, void(const std::string&, Callback)), OVERLOAD(ShowLetter, void(ZelCommand&, Callback)),
    OVERLOAD(ShowLetter, void(const Texts&, float, Callback)), ShowPhoneNews, ShowPhoneEmail, ShowPhoneDynamic, ShowBox,
    ShowInputRoleName, ShowInputVar, ShowUIMaze, CloseUIMaze, UploadMazeToServer, ShowUIEliminate,
    UploadEliminateToServer, PROPERTY(m_data), m_CtrlClick, UploadToServer, UpdateJsonToServer, currentColor,
    currentUIFrameData, uiframeDataDict, UpdateStageUI, uiABDict, stageDict)
