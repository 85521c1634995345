/*
 * Plays story nodes on the main stage as a chain of callbacks. RunNode clears `completed`, lets
 * the previous speaker or the narration box leave through Clear, and hands the node to PlayZelNode
 * or PlayWithoutSpeaker; these open a choice list for a branch and finish in EndLine.
 * currentCharacter is the state they share: it decides whose frame GetCompleted and FastForward
 * ask, and null stands for the narration box. Init has to come before the first line, because it
 * finds the root under which the characters stand.
 */
#include "story/stage/StageMain.h"

#include <algorithm>

#include "app/helpers/Util.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/CharacterData.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/characters/OviCharacter.h"
#include "story/stage/frames/OviCharacterDialog.h"
#include "ui/UIManager.h"

namespace {

// The place pans towards the side on which the speaker stood until now.
void SwingTowardsSpeaker(ZelJDNode& node) {
    const ZelType type = node.type();
    // Nodes of other types leave the place panned as it is.
    if (type != ZelType::Narrative && type != ZelType::CharactorDialog && type != ZelType::Branch) return;
    const std::string name = node.m_Character ? node.m_Character->Name() : "";
    const auto data = name.empty() ? nullptr : ZelGameCharacterLogic::GetCharacterDataByName(name);
    // Without a name, known data or a current character the side is Null, which swings to the
    // middle; plain narration therefore centres the place.
    const ESide side = data && data->currentCharacter ? data->currentCharacter->left : ESide::Null;
    ZelGameSceneLogic::Swing(side == ESide::Right  ? ESwing::Right
                             : side == ESide::Left ? ESwing::Left
                                                   : ESwing::Midden);
}

}  // namespace

void StageMain::OnCreate() {
    EventManager::AddStaticHandler({this, &StageMain::SetChapterFreeState}, {EEvent::Stage_Chapters_ShowFreeActivity});
    EventManager::AddStaticHandler({this, &StageMain::RefreshGameFont}, {EEvent::RefreshGameFont});
}

void StageMain::Init() {
    // The map is emptied before the first widget is destroyed, so a lookup made meanwhile finds
    // none of the old ones.
    for (const auto& [name, character] : std::exchange(m_Characters, {}))
        if (character) character->Owner().Destroy();
    // Must be found before the next call, which uses it without a null check.
    m_CharacterTr = Common::Util::FindDeepChild<engine::RectTransform>(&Owner(), "CharacterRoot");
    SetCharacterPosByScreenHeight();
    imageSelect->Init();
    narrative->Init();
    currentCharacter = nullptr;
    m_CurrentBranch = nullptr;
    // A delay left from the old state would otherwise still call back into the fresh one.
    Stop(readingDelay);
    completed = true;
}

void StageMain::SetCharacterPosByScreenHeight() {
    constexpr float kLowScreen = 1136, kHighScreen = 2436, kOnLow = 920, kOnHigh = 1008;
    const float ratio = GameLogic::userMatchHeight ? 1 : UI::UIManager::instance->ScreenRatio();
    // Heights outside the range count as its nearer end. Halfway, at 1786 pixels, (1786 - 1136) /
    // 1300 = 0.5 gives y = 964; with a ratio of 1.25 the root then goes to 771.2 and is scaled by
    // 0.8.
    const float pixels = std::clamp(engine::Engine::Get().ScreenPixels().y, kLowScreen, kHighScreen);
    const float y = engine::Lerp(kOnLow, kOnHigh, (pixels - kLowScreen) / (kHighScreen - kLowScreen));
    const float risen = y / ratio - m_CharacterTr->AnchoredPosition().y;
    // OnLateFrame calls this again and again; as long as the window stays the same, it ends here
    // and moves nothing.
    if (risen == 0) return;
    m_CharacterTr->SetLocalScale({1 / ratio, 1 / ratio, 1 / ratio});
    m_CharacterTr->SetAnchoredPosition({0, y / ratio});
    // What they say stays where it is: it stands on the foot of the stage.
    for (StoryFrame* frame : m_CharacterTr->Owner().GetAll<StoryFrame>(true)) {
        const engine::Vec3 place = frame->Transform().LocalPosition();
        // `risen` is measured outside the root's scale, the frame's place inside it. With a ratio
        // of 1.25 and a rise of 10 the frame goes down 12.5, which the scale of 0.8 turns into 10
        // again.
        frame->Transform().SetLocalPosition({place.x, place.y - risen * ratio});
    }
}

void StageMain::Show(ZelStage* stage) {
    ZelGameSceneLogic::SetCurrentBG("BGMain", true);
    StageBase::Show(stage);
}

void StageMain::Hide(Callback callback) {
    ZelGameSceneLogic::Swing(ESwing::Midden);
    currentText.clear();
    // The object is switched off before the callback runs, since StageMono puts up the next stage
    // from within that callback.
    const auto hide = [this, callback] {
        completed = true;
        StageBase::Hide({});
        callback();
    };
    Clear({this, hide});
}

// --- A node

// Whoever has the word leaves.
void StageMain::Clear(Callback then) {
    if (const engine::Ref<OviCharacter> speaker = currentCharacter) {
        // The speaker is captured, because currentCharacter may name somebody else by the time the
        // figure is gone; in that case it is left alone.
        const auto gone = [this, speaker, then] {
            if (currentCharacter == speaker) currentCharacter = nullptr;
            speaker->Owner().SetActive(false);
            then();
        };
        speaker->Hide({this, gone});
    } else if (narrative->Owner().ActiveSelf()) {
        const auto gone = [this, then] {
            narrative->Owner().SetActive(false);
            then();
        };
        narrative->Hide({this, gone});
    } else {
        // With nobody on the stage `then` runs inside this very call, so callers must have their
        // state ready before they call Clear.
        then();
    }
}

void StageMain::RunNode(ZelJDNode& shown) {
    // The steps below may run after this call has returned, so they share ownership of the node.
    // It must already be held by a shared pointer.
    const ZelJDNodeRef node = shown.shared_from_this();
    Stop(readingDelay);  // of a line that a jump has cut short
    completed = false;
    // Any other number of pictures is offered by their texts.
    const bool pictures = node->isImageBranch();
    // The pictures open once the stage is clear, and CompleteCurrent sets `completed` right after
    // that, so this path has no reading delay.
    if (pictures && ImageSelectBranchMono::HasPlacesFor(ZelGameJLogic::GetOptions(*node).size()))
        return CompleteCurrent({this, [this, node] { Open(*imageSelect, *node, 1); }});

    ZelGameJLogic::animationPlaying = true;
    // A character whose widget cannot be made gives null here, and the line then appears in the
    // narration box.
    const engine::Ref<OviCharacter> speaker =
        node->m_Character && !pictures ? GetCharacterAndCreateByName(node->m_Character->Name()) : nullptr;
    // Comes before play, which passes the node's character on as the current one, while the swing
    // needs the side noted earlier.
    SwingTowardsSpeaker(*node);
    const auto play = [this, node, speaker] { speaker ? PlayZelNode(*speaker, *node) : PlayWithoutSpeaker(*node); };
    // Nobody has to leave when the same character goes on, when narration follows narration, or
    // when a speaker finds the stage empty. If B follows A, or a speaker follows a visible
    // narration box, Clear runs first.
    const bool stays = currentCharacter ? currentCharacter == speaker : !speaker || !narrative->Owner().ActiveSelf();
    if (stays) return play();
    const auto takeOver = [play] {
        // Played first, so that the new speaker is already the current one when unused characters
        // are looked for.
        play();
        ZelGameCharacterLogic::AutoCheckRelease();
    };
    Clear({this, takeOver});
}

void StageMain::PlayZelNode(OviCharacter& character, ZelJDNode& shown) {
    const ZelJDNodeRef node = shown.shared_from_this();
    const bool thought = node->monologue;
    currentCharacter = character;
    // Clear switches a figure off when it leaves, so one that returns has to be switched on again.
    character.Owner().SetActive(true);
    ZelGameCharacterLogic::SetCurrentCharacterAndSave(character, node->m_Character);
    // Kept so that RefreshUIFrame can lay out the same text again after a change of font.
    currentText = ZelGameJLogic::GetMessage(*node);
    (thought ? character.think : character.dialog)->ReplaceFont();
    character.UpdateDialogFrameSize(thought, currentText);

    const auto ask = [this, node, thought, speaker = currentCharacter] {
        // Only a spoken question on the right opens its list with a scale of -1; thoughts and the
        // left side use 1.
        const bool mirrored = !thought && speaker->side == OviCharacterSide::Right;
        const auto& list = thought ? speaker->thinkSelectBranch : speaker->dialogSelectBranch;
        if (node->type() == ZelType::Branch) Open(*list, *node, mirrored ? -1 : 1);
        // The list is open before this delay begins, so an answer can arrive while it still runs;
        // ExitSelectMono deals with that.
        DelayWait(node->delay(), {this, &StageMain::EndLine});
    };
    thought ? character.PlayThink(currentText, {this, ask}) : character.PlayDialog(currentText, {this, ask});
}

void StageMain::PlayWithoutSpeaker(ZelJDNode& shown) {
    const ZelJDNodeRef node = shown.shared_from_this();
    currentCharacter = nullptr;
    narrative->ReplaceFont();
    // Unlike a character's question, this runs when the reading delay is already over, so the list
    // opens and the line ends in one step.
    const auto ask = [this, node] {
        if (node->type() == ZelType::Branch) Open(*narrative->branch, *node, 1);
        EndLine();
    };
    PlayNarrative(ZelGameJLogic::GetMessage(*node), node->delay(), {this, ask});
}

void StageMain::PlayNarrative(const std::string& text, const std::string& delay, Callback callback) {
    currentText = text;
    narrative->Owner().SetActive(true);
    narrative->ForceUpdateFrameSize(text);
    const auto write = [this, text, delay, callback] {
        // The delay starts together with the typing and may end before it; that is why
        // GetCompleted also asks whether the frame is still playing. ShowNarrative gets an empty
        // callback, since the delay alone ends the line.
        DelayWait(delay, callback);
        narrative->ShowNarrative(text, {});
    };
    narrative->Show({this, write});
}

void StageMain::DelayWait(const std::string& delay, Callback callback) {
    const double given = core::TryParseDouble(delay).value_or(0);
    const double usual = OviAnimationSettings::instance().textShowWaitDelay;
    // An empty text gives the usual delay, "2.5" gives 2.5 seconds, and a text that is no finite
    // number gives 0. Only one id is kept, so a delay still running must be stopped before the
    // next one starts, as RunNode does.
    readingDelay = After(delay.empty() ? usual : std::isfinite(given) ? given : 0, callback);
}

void StageMain::Open(SelectBranchMono& list, ZelJDNode& node, float scale) {
    list.ShowNodeBranchSelect(node, scale);
    // ExitSelectMono closes the list through this reference, and changes of font, size and colour
    // reach it the same way.
    m_CurrentBranch = list;
    list.ReplaceFont();
}

void StageMain::EndLine() {
    completed = true;
    ZelGameJLogic::animationPlaying = false;
}

StoryFrame& StageMain::Frame() const {
    if (currentCharacter) return currentCharacter->ShownFrame();
    return *narrative;
}

// Three things must hold: the reading delay is over, the typing has stopped, and no words wait on
// a further page.
bool StageMain::GetCompleted() { return completed && !Frame().playing() && !HidesWords(); }

void StageMain::FastForward() {
    // Taps count only after the reading delay. If the text is still being typed, the tap completes
    // it; otherwise it turns the page.
    if (!completed) return;
    if (!Frame().playing()) return Frame().textWindow->PageOn();
    currentCharacter ? currentCharacter->CompleteCurrentDialog() : narrative->CompleteCurrentNarrative();
}

// Nobody speaks any more, so the place goes back to the middle. Who returns to the next node finds it there as well.
void StageMain::CompleteCurrent(Callback callback) {
    ZelGameSceneLogic::Swing(ESwing::Midden);
    const auto end = [this, callback] {
        callback();
        completed = true;
    };
    Clear({this, end});
}

// Without a speaker the narration box stays, and the callback runs at once.
void StageMain::HideCharacter(Callback callback) { currentCharacter ? CompleteCurrent(callback) : callback(); }

void StageMain::HideNarrative() {
    const auto end = [this] {
        completed = true;
        narrative->Owner().SetActive(false);
    };
    narrative->Hide({this, end});
}

void StageMain::ExitSelectMono(Callback callback) {
    // Taking the list out first means that a second answer finds none and returns, so the list is
    // hidden only once.
    const engine::Ref<SelectBranchMono> list = std::exchange(m_CurrentBranch, nullptr);
    if (!list) return;
    // A countdown may answer before the question's reading delay is over; its end must not release a later node.
    Stop(readingDelay);
    // The stopped delay can no longer end the line, so it is ended here; otherwise `completed`
    // would stay false and animationPlaying set.
    if (!completed) EndLine();
    list->Hide(std::move(callback));
}

// --- Characters

std::string StageMain::GetCurrentCharacter() const {
    // The name is the map's key, found by comparing widgets; a current character that is not in
    // the map gives an empty name.
    for (const auto& [name, character] : m_Characters)
        if (character && character == currentCharacter) return name;
    return {};
}

void StageMain::SetCurrentCharacter(OviCharacter* character) { currentCharacter = character; }

std::vector<std::string> StageMain::GetCharacterListName() const {
    std::vector<std::string> names;
    for (const auto& [name, character] : m_Characters) names.push_back(name);
    return names;
}

OviCharacter* StageMain::GetCharacterByName(const std::string& name) const {
    const auto found = m_Characters.find(name);
    return found == m_Characters.end() ? nullptr : found->second.Get();
}

OviCharacter* StageMain::GetCharacterAndCreateByName(const std::string& name) {
    OviCharacter* const known = GetCharacterByName(name);
    if (known && known->art->m_Inited) return known;
    const bool isLoaded = ZelGameCharacterLogic::LoadCharacterExt(name, 1);
    // A figure that was missing may have come with another section of the chapter.
    if (known && !(isLoaded && ZelGameCharacterLogic::GetCharacterArtDef(name))) return known;
    // A name that CheckIsHaveCharacter denies still gets a widget. Null is left for one that it
    // confirms but whose load failed.
    if (isLoaded || !ZelGameCharacterLogic::CheckIsHaveCharacter(name)) return CreateCharacterByName(name);
    core::Log::Error("没有成功创建该角色资源初始化: {}{}", name, ForWriters("this character has no figure"));
    return nullptr;
}

OviCharacter* StageMain::CreateCharacterByName(const std::string& name) {
    // Removes the widget that had this name, so that the map never loses track of one still on the
    // stage.
    RemoveCharacterByName(name);
    auto& character = characterTemplate.Make<OviCharacter>();
    character.Owner().name = name;
    // Entered before Initialize, so a lookup by name from in there already finds the widget.
    m_Characters[name] = character;
    character.Initialize(name);
    return &character;
}

void StageMain::RemoveCharacterByName(const std::string& name) {
    if (OviCharacter* character = GetCharacterByName(name)) character->Owner().Destroy();
    m_Characters.erase(name);
}

// --- Looks

void StageMain::ReplaceFont() {
    // Other characters need nothing now: PlayZelNode renews the font of the frame it uses at each
    // line.
    if (currentCharacter) {
        currentCharacter->think->ReplaceFont();
        currentCharacter->dialog->ReplaceFont();
    }
    narrative->ReplaceFont();
    if (m_CurrentBranch) m_CurrentBranch->ReplaceFont();
}

void StageMain::RefreshUIFrame() {
    if (narrative->Owner().ActiveSelf()) {
        narrative->RefreshUIFrame(currentText, true);
    } else if (currentCharacter) {
        currentCharacter->RefreshUIFrame(currentText, true);
    }
    if (m_CurrentBranch) m_CurrentBranch->RefreshUIFrame();
}

// Alone it lies under the signs, on a canvas of its own; a figure stands above the signs and is shaded, too.
void StageMain::OnLateFrame(float) {
    shade->SetEnabled(!currentCharacter);
    // The root is null until Init has run.
    if (m_CharacterTr) SetCharacterPosByScreenHeight();  // a window may have another height by now
}

void StageMain::ChangeFrameColor() {
    narrative->ChangeFrameColor();
    // All characters are told, not just the speaker, because PlayZelNode does not renew the colour
    // as it does the font.
    for (const auto& [name, character] : m_Characters)
        if (character) character->ChangeFrameColor();
    if (m_CurrentBranch) m_CurrentBranch->ChangeFrameColor();
}

void StageMain::RefreshGameFont(int, const EventArgs&) {
    ReplaceFont();
    RefreshUIFrame();
}

void StageMain::SetChapterFreeState(int, const EventArgs& args) {
    // An event without arguments hides the object; a first argument, if given, must be a bool.
    chapterFree->SetActive(!args.empty() && args[0].Get<bool>());
}

CLASS_MEMBERS(StageMain, StageBase, completed, currentText, currentCharacter, m_CurrentBranch, m_CharacterTr,
              m_Characters, ExitSelectMono, PlayZelNode, PlayNarrative, DelayWait, HideCharacter, HideNarrative,
              GetCurrentCharacter, SetCurrentCharacter, GetCharacterListName, GetCharacterByName,
              GetCharacterAndCreateByName, CreateCharacterByName, RemoveCharacterByName, SetCharacterPosByScreenHeight,
              ReplaceFont, RefreshUIFrame, ChangeFrameColor, RefreshGameFont, SetChapterFreeState)
