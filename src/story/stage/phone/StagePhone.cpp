/*
 * Plays the phone scenes of a story: voice call, video call, chat and feed. Show picks the panel
 * and resets the state; RunNode then puts each node on it, as a line that replaces the last one in
 * a call, or as a new row in a list. A Branch node also plays its question in a frame, whose
 * callback opens the choices, and ExitSelectMono clears them away. While a question plays or a
 * message waits in the field, completed is false; execNext is the timer that moves the story on
 * after a message received.
 */
#include "story/stage/phone/StagePhone.h"

#include <utility>

#include "app/time/TimeUtils.h"
#include "core/Log.h"
#include "engine/ui/LayoutGroup.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/ForWriters.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/background/BackGroundMono.h"
#include "story/stage/characters/Cast.h"
#include "story/stage/fitting/TextFit.h"

namespace {

constexpr const char* kCallersPlace = "BGTel";
constexpr float kPhoneHeight = 2160;  // with the room above and below it

// Of the upper rim of a question, over the foot: below a caller's face, or the head of a chat or a feed.
float HighestQuestion(ZelPhoneStage::EPhoneType type) {
    using enum ZelPhoneStage::EPhoneType;
    return type == Tel ? 1240 : type == Video ? 1148 : type == Sms ? 1600 : 1440;
}

// It comes back at once, with the phone's going: a story's next command would stop a ramp halfway.
void PutPlaceOutOfFocus(bool out) {
    constexpr float kLevel = 20, kSeconds = 0.2f;
    if (BackGroundMono* const place = ZelGameSceneLogic::GetSceneMonoByName("BGMain"))
        place->SetLeastBlur(out ? kLevel : 0, out ? kSeconds : 0);
}

}  // namespace

void StagePhone::OnCreate() {
    EventManager::AddStaticHandler({this, &StagePhone::OnClick}, {EEvent::Stage_OnClick});
    EventManager::AddStaticHandler({this, &StagePhone::RefreshGameFont}, {EEvent::RefreshGameFont});
}

void StagePhone::OnDestroy() { ZelGameSceneLogic::RemoveBackground(kCallersPlace); }

// --- Coming and going

void StagePhone::Init() {
    narrative->Init();
    for (const auto& frame : {question, thoughtQuestion}) {
        frame->Init();
        frame->branch->Init();
        frame->Hide();
    }
    CancelExecNext();
    // Here, because a chapter is called free long before the phone is shown for the first time.
    const GlobalEventHandler onFree{this, &StagePhone::SetChapterFreeState};
    // Taken off before it is added, so that a second Init does not leave the handler registered
    // twice.
    EventManager::DelStaticHandler(EEvent::Stage_Chapters_ShowFreeActivity, onFree);
    EventManager::AddStaticHandler(onFree, {EEvent::Stage_Chapters_ShowFreeActivity});
}

// Depends on eType, which Show sets before it first asks for the panel. Whatever is neither a call
// nor a chat gets the feed.
engine::SceneObject& StagePhone::Panel() const {
    if (IsCall()) return eType == EPhoneType::Tel ? *telPanel : *videoPanel;
    return eType == EPhoneType::Sms ? *smsPanel : *twitterPanel;
}

void StagePhone::Show(ZelStage* stage) {
    const auto* const phone = core::As<ZelPhoneStage>(stage);
    // A stage of another kind leaves the phone as it was.
    if (!phone) return;
    eType = phone->eType;
    selfCharacterName = phone->selfCharacterName;
    targetCharacterName = phone->targetCharacterName;
    completed = true;
    nextIsExit = isListenSendClick = false;
    // A timer left from an earlier conversation must not move this one on.
    CancelExecNext();

    for (const auto& panel : {telPanel, videoPanel, smsPanel, twitterPanel}) panel->SetActive(panel == &Panel());
    Clear();
    NameTarget();
    const bool chat = eType == EPhoneType::Sms;
    veil->SetActive(!chat);
    chatVeil->SetActive(chat);
    PutPlaceOutOfFocus(chat);
    ShowKeys(true);
    // From 0 means that nothing covers the call, which brings back a name or time hidden by an
    // earlier line.
    ShowCaller(0);
    ApplyFonts();
    if (IsCall()) {
        ShowCall(*phone);
    } else {
        (chat ? smsPortrait : twitterPortrait)->Show(targetCharacterName, CharacterType::PosType::Sms);
    }
    // Switched on last, when the panel already has its names, fonts and portraits.
    Owner().SetActive(true);
}

void StagePhone::Clear() {
    for (const auto& line : {dialogPanel, narractivePanel}) line->SetActive(false);
    if (!IsCall()) List().Clear();
}

void StagePhone::NameTarget() {
    for (const auto& name : {telCharacterNameText, smsCharacterNameText, twitterCharacterNameText})
        name->SetText(NameInCast(targetCharacterName));
}

void StagePhone::ShowCall(const ZelPhoneStage& call) {
    const bool video = eType == EPhoneType::Video;
    // A name that is missing from the cast is only logged; the call goes on.
    for (const std::string& name : {selfCharacterName, targetCharacterName})
        if (!FindInCast(name))
            core::Log::Error("PhoneMono 没有找到characterName!!{}: {}{}", video ? " video" : "", name,
                             ForWriters("info.json has no such character"));
    // Each call counts from zero. The labels are written at once, because OnFrame does so only
    // after a full second.
    tempTime = 0;
    countTime = 0;
    ShowCallTime();
    dialogPortrait->Show(selfCharacterName, CharacterType::PosType::Dialog);
    if (!video) {
        const bool drawn = telPortrait->Show(targetCharacterName, CharacterType::PosType::Tel);
        if (!drawn && GameLogic::forceErrorPause) core::Log::Error(" targetCD.art=null");
        return;
    }

    // Image, background and scene data are set first, since UpdateCurrentScene takes no arguments
    // and works with what has been set.
    ZelGameSceneLogic::SetBackGroundRawImage(videoRawImage.Get());
    ZelGameSceneLogic::SetCurrentBG(kCallersPlace, true);
    ZelGameSceneLogic::SetCurrentSceneData(call.sceneData);
    ZelGameSceneLogic::UpdateCurrentScene();
    const bool drawn = DressPortrait(*videoCharacter, targetCharacterName, CharacterType::PosType::Video);
    videoDefaultHead->SetActive(!drawn);
    // Also takes away the blur that an earlier caller without a figure left behind.
    BlurVideoBg(!drawn);
}

void StagePhone::Hide(Callback callback) {
    Owner().SetActive(false);
    nextIsExit = isListenSendClick = false;
    CancelExecNext();
    for (OviCharacterArt* art : Owner().GetAll<OviCharacterArt>(true)) art->PartReset();
    ZelGameSceneLogic::SetBackGroundRawImage(nullptr);
    ZelGameUILogic::HangSignOver(EStage::Main);
    // The callback may destroy this phone or show it again. The reference tells of the first and
    // ActiveSelf of the second, so no member is touched after the callback without that test.
    const engine::Ref self(this);
    callback();
    // Behind a chat that came up at once it stays as it is.
    if (!self || !Owner().ActiveSelf()) PutPlaceOutOfFocus(false);
}

void StagePhone::OnFrame(float dt) {
    // The order of the tests matters: time is added only in a voice call, and only while the game
    // is not standing. The rest is carried over, so 0.98 + 0.05 counts one second and leaves 0.03.
    if (eType != EPhoneType::Tel || GameLogic::Stands() || (tempTime += dt) < 1) return;
    tempTime -= 1;
    ++countTime;
    ShowCallTime();
}

void StagePhone::ShowCallTime() {
    for (const auto& label : {telCharacterTimeText, videoCharacterTimeText})
        label->SetText(Common::TimeUtils::FormatBy_HHMMSS(countTime, false));
}

// --- A node

float StagePhone::Foot() const { return Transform().LocalRect().Center().y - kPhoneHeight / 2; }

void StagePhone::RunNode(ZelJDNode& node) {
    const std::string message = ZelGameJLogic::GetMessage(node);
    // Holds the node beyond this call, for the choices that come later and for RefreshGameFont,
    // which reads its message again.
    m_currentNode = node.shared_from_this();
    nextIsExit = false;
    // The story may have moved on before the timer ran out; without this the timer would add a
    // second step.
    CancelExecNext();
    NameTarget();  // the reader may just have chosen another name
    ApplyFonts();
    for (OviCharacterArt* each : Portraits()) ZelGameCharacterLogic::ChangeClothes(*each);
    if (IsCall())
        ShowLine(node, message);
    else
        ShowRow(node, message);
    completed = true;
    // A question has by now been shown like any other line or row. What follows plays it once more
    // in a frame of its own, with the choices.
    if (node.type() != ZelType::Branch) return;

    // Null stands for the narrator's frame. When it is not null the node has a character, so the
    // name can be read further down.
    OviCharacterDialog* const frame = FrameOfAsker(node);
    StoryFrame& asking = frame ? static_cast<StoryFrame&>(*frame) : *narrative;
    // Runs only when the question has been played. It keeps its own pointer to the node, as
    // m_currentNode may have changed by then, and makes way a second time because the choices can
    // alter the frame's top.
    const auto offer = [this, &asking, choice = m_currentNode] {
        m_CurrentBranch = asking.branch;
        m_CurrentBranch->ShowNodeBranchSelect(*choice, 1);
        m_CurrentBranch->ReplaceFont();
        MakeWay(asking);
        completed = true;
    };
    const Callback then{this, offer};
    frame ? Ask(*frame, NameInCast(node.character()->Name()), message, then) : PlayNarrative(message, then);
}

// Shows one of four looks: narration, speech, or a thought of either side. A monologue without a
// speaker counts as speech.
void StagePhone::SetMesType(ZelJDNode& node, ZelCharacter* speaker, const std::string& message) {
    const bool narration = node.type() == ZelType::Narrative;
    narractivePanel->SetActive(narration);
    dialogPanel->SetActive(!narration);
    if (narration) return WriteLine(*narractiveText, message);

    const bool self = speaker && speaker->Name() == selfCharacterName, thought = speaker && node.monologue;
    dialogFrame->SetActive(!thought);
    DialogThinkSelf->SetActive(thought && self);
    DialogThinkTarget->SetActive(thought && !self);
    DialogThinkTarget->Transform().SetAnchoredPosition(eType == EPhoneType::Tel ? telTargetThinkPos
                                                                                : videoTargetThinkPos);
    WriteLine(*(!thought ? dialogCharacterDialogText : self ? DialogThinkSelfText : DialogThinkTargetText), message);
    // Hidden when there is no speaker and for the target's thoughts; the reader's own thoughts
    // keep the name.
    dialogCharacterNameText->Owner().SetActive(speaker && (self || !thought));
}

void StagePhone::WriteLine(engine::Label& label, const std::string& text) {
    // PlaceLine, HidesWords and FastForward all work on the label that was written last.
    line = label;
    label.SetText(text);
    PlaceLine();
}

// Its frame takes the new height at once: downwards as far as the keys, and then into the room above it.
void StagePhone::PlaceLine() {
    // A frame 500 high is 120 more than fits above the keys, so the panels rise by 120. The
    // caller's labels must then lie at 2160 - 1380 + 120 = 900 or higher, and at 976 with the
    // reader's portrait. A frame of 380 or less moves nothing and hides nothing.
    constexpr float kUpToKeys = 380, kTop = 1380, kPortrait = 76;
    TextFit::Of(*line)->Fit();
    engine::LayoutGroup& frame = *line->Owner().GetInParents<engine::LayoutGroup>();
    // The height is read below, so the layout has to be brought up to date first.
    frame.RebuildNow();
    // This bubble takes its new height upwards by itself, so the panels stay where they are.
    const bool growsUp = line == DialogThinkTargetText;
    const float rise = growsUp ? 0 : std::max(0.f, frame.Transform().Height() - kUpToKeys);
    for (const auto& panel : {dialogPanel, narractivePanel}) panel->Transform().SetAnchoredPosition({0, rise});
    ShowCaller(rise > 0 ? kPhoneHeight - kTop + rise + (dialogTransform->Active() ? kPortrait : 0) : 0);
}

// False before the first line has been written.
bool StagePhone::HidesWords() const { return line && line->Owner().GetInParents<OverflowView>()->HidesEnd(); }

void StagePhone::FastForward() {
    // Without hidden words a call does nothing, so FastForward may be called at any time.
    if (HidesWords()) line->Owner().GetInParents<OverflowView>()->PageOn();
}

void StagePhone::ShowLine(ZelJDNode& node, const std::string& message) {
    const ZelCharacterRef& speaker = node.character();
    const bool self = speaker && speaker->Name() == selfCharacterName;
    // Has to come before SetMesType: that ends in PlaceLine, which leaves more room when this
    // portrait is active.
    dialogTransform->SetActive(self);
    SetMesType(node, speaker.get(), message);
    // The words are shown even without a speaker, and SetMesType has then hidden the name.
    if (!speaker) return;
    dialogCharacterNameText->SetText(NameInCast(speaker->Name()));
    dialogCharacterNameText->SetAlign(self ? engine::TextAlign::Left : engine::TextAlign::Right);
    dialogCharacterNameText->SetColor(self ? selfNameColor : targetNameColor);
    ShowFace(*speaker);
}

void StagePhone::ShowFace(const ZelCharacter& speaker) {
    const bool self = speaker.Name() == selfCharacterName;
    OviCharacterArt& art = self ? *dialogCharacter() : eType == EPhoneType::Tel ? *telCharacter() : *videoCharacter;
    // Only if the portrait shows this very character. Somebody else who speaks in the call falls
    // to the target's portrait, and its face stays unchanged.
    if (art.characterName == speaker.Name() && !speaker.face.empty()) art.ChangeFace(speaker.face, -1);
}

void StagePhone::ShowRow(ZelJDNode& node, const std::string& message) {
    // The first flag has no effect, since a narration has only one variant.
    if (node.type() == ZelType::Narrative) return List().Add(message, true, false, true);
    if (!node.character()) return;
    const bool self = node.character()->Name() == selfCharacterName;
    List().Add(message, self, node.monologue, false);
    // Only a message received moves the story on by itself. After one of the reader's own, or a
    // question, no timer is started.
    if (self || node.type() == ZelType::Branch) return;
    openBook.chapter.isUnread = true;
    InvokeExecNext();
}

// Unlike ShowRow this goes to the chat's list whatever phone is on, and starts no timer.
void StagePhone::AddMessage(const std::string& message, bool isSelf, bool isThink, bool isNarractive) {
    smsList->Add(message, isSelf, isThink, isNarractive);
    completed = true;
}

void StagePhone::AddMessageTwitter(const std::string& message, bool isSelf, bool isThink, bool isNarractive) {
    twitterList->Add(message, isSelf, isThink, isNarractive);
    completed = true;
}

void StagePhone::InvokeExecNext() {
    // One timer at a time, so several messages in a row still lead to a single step.
    if (execNext) return;
    ZelGameJLogic::animationPlaying = true;
    execNext = After(1, [this] { ExecNext(); });
}

void StagePhone::ExecNext() {
    // Clears execNext first, or InvokeExecNext would take the timer for a running one and return.
    // While the game stands, this comes round again every second.
    CancelExecNext();
    // Whoever is in the settings misses no message.
    if (GameLogic::Stands()) return InvokeExecNext();
    EventManager::SendEvent(EEvent::Stage_NextAction);
}

void StagePhone::CancelExecNext() {
    // The flag is cleared only if a timer was running, so that an animation of someone else is not
    // reported as ended.
    if (!execNext) return;
    Stop(std::exchange(execNext, 0));
    ZelGameJLogic::animationPlaying = false;
}

// --- A choice

OviCharacterDialog* StagePhone::FrameOfAsker(ZelJDNode& node) const {
    // The two frames for questions belong to calls. In a chat or a feed, or without a speaker, the
    // narrator's frame asks.
    if (!IsCall() || !node.character()) return nullptr;
    return node.monologue ? thoughtQuestion.Get() : question.Get();
}

void StagePhone::Ask(OviCharacterDialog& frame, const std::string& name, const std::string& text, Callback callback) {
    frame.SetName(name);
    frame.ReplaceFont();
    // Size and place are settled before the frame comes in. The callback goes with the text and
    // not with the frame's entrance, so the choices wait for the words.
    PutQuestion(frame, text);
    frame.ShowFromLeft({});
    frame.PlayDialog(text, std::move(callback));
}

void StagePhone::PutQuestion(StoryFrame& frame, const std::string& text) {
    for (const auto& line : {dialogPanel, narractivePanel}) line->SetActive(false);
    ShowKeys(false);
    // The limit comes before the size is worked out, and the frame's top is read only after that,
    // by MakeWay.
    frame.highestTop = HighestQuestion(eType);
    frame.ForceUpdateFrameSize(text);
    MakeWay(frame);
    // Stays false until the callback in RunNode has put up the choices.
    completed = false;
}

void StagePhone::MakeWay(const StoryFrame& frame) {
    constexpr float kListFoot = 332, kGap = 42, kNamePlate = 36;
    // The list ends 332 above the phone's foot. A frame whose top is at 900 therefore covers 900 +
    // 42 - 332 = 610 of it.
    if (!IsCall()) return List().MakeWay(frame.Top() + kGap - kListFoot);
    ShowCaller(frame.Top() + (&frame == narrative.Get() ? 0 : kNamePlate));
}

void StagePhone::ShowCaller(float from) {
    // The offset counts down from the phone's top: at -700 a label's lower edge is 2160 - 700 =
    // 1460 above the foot, so it is shown for any value up to 1460.
    for (const auto& label : {telCharacterNameText, telCharacterTimeText})
        label->Owner().SetActive(kPhoneHeight + label->Transform().OffsetMin().y >= from);
}

void StagePhone::PlayNarrative(const std::string& text, Callback callback) {
    narrative->Owner().SetActive(true);
    narrative->ReplaceFont();
    PutQuestion(*narrative, text);
    // Text and callback are copied, because the inner step runs only after the frame has been
    // shown.
    narrative->Show({this, [this, text, callback] { narrative->ShowNarrative(text, callback); }});
}

void StagePhone::ExitSelectMono(Callback callback) {
    // Without an open choice nothing happens, and the callback is not called either.
    if (!m_CurrentBranch) return;
    ShowKeys(true);
    ShowCaller(0);
    if (!IsCall()) List().Clear();
    // The member is emptied before Hide gets the callback, so a choice that the callback opens is
    // not overwritten here.
    std::exchange(m_CurrentBranch, {})->Hide(std::move(callback));
    narrative->Init();  // gone at once, and fades in for the next choice
    for (const auto& frame : {question, thoughtQuestion}) frame->Hide();
}

void StagePhone::ShowKeys(bool shown) {
    // The keys have another name in calls than in the lists, and a panel without such a child is
    // left alone.
    if (engine::SceneObject* const keys = Panel().Child(IsCall() ? "decorate" : "Bottom")) keys->SetActive(shown);
}

// --- A message in the field

void StagePhone::AddSendMessage(const std::string& message) {
    // Only fills the field. The message waits there until a tap reaches OnClick, and
    // SendMessageCompleted then empties the field without adding a row.
    messageTemp = message;
    inputField->SetValue(message);
    completed = false;
    isListenSendClick = true;
}

void StagePhone::OnClick(int, const EventArgs&) {
    if (Owner().Active() && isListenSendClick && !completed) SendMessageCompleted();
}

void StagePhone::SendMessageCompleted() {
    messageTemp.clear();
    inputField->SetValue({});
    isListenSendClick = false;
    completed = true;
}

// --- Looks

std::vector<OviCharacterArt*> StagePhone::Portraits() const {
    std::vector<OviCharacterArt*> portraits = Panel().GetAll<OviCharacterArt>(true);
    // In a call the reader's own portrait joins those found under the panel, so that clothes and
    // names take in both sides.
    if (IsCall()) portraits.insert(portraits.begin(), dialogCharacter());
    return portraits;
}

std::vector<std::string> StagePhone::GetCurrentCharacter() const {
    std::vector<std::string> names;
    for (const OviCharacterArt* art : Portraits()) names.push_back(art->characterName);
    // A portrait without a figure has an empty name and is left out.
    std::erase(names, "");
    return names;
}

void StagePhone::BlurVideoBg(bool blur) {
    constexpr float kLevel = 10;
    if (BackGroundMono* const place = ZelGameSceneLogic::GetSceneMonoByName(kCallersPlace))
        place->SetLeastBlur(blur ? kLevel : 0, 0);
}

void StagePhone::ChangeFrameColor() {
    narrative->ChangeFrameColor();
    for (const auto& frame : {question, thoughtQuestion}) frame->ChangeFrameColor();
    if (m_CurrentBranch) m_CurrentBranch->ChangeFrameColor();
}

void StagePhone::SetFont(ZelJDNode* node) {
    // The node is not used further; null just means that no node has been run yet.
    if (!node) return;
    if (m_CurrentBranch) m_CurrentBranch->ReplaceFont();
    ApplyFonts();
}

void StagePhone::ApplyFonts() {
    using enum FontSettingPos;
    const std::pair<engine::Ref<engine::Label>, FontSettingPos> labels[] = {
        {narractiveText, PhoneNarractiveText},
        {dialogCharacterDialogText, PhoneDialogText},
        {dialogCharacterNameText, PhoneDialogCharacterNameText},
        {telCharacterNameText, PhoneTelCharacterNameText},
        {DialogThinkSelfText, PhoneDialogThinkSelfText},
        {DialogThinkTargetText, PhoneDialogThinkTargetText},
        {twitterCharacterNameText, PhoneSmsCharacterNameText},
    };
    for (const auto& [label, position] : labels) {
        // Undoes an earlier shrinking before the font is set. A line on show must then be fitted
        // again, as RefreshGameFont does with PlaceLine.
        if (TextFit* const fit = TextFit::Of(*label)) fit->Unshrink();
        ZelGameFontLogic::SetFontsDataByPos(label.Get(), position);
    }
}

void StagePhone::RefreshGameFont(int, const EventArgs&) {
    // The handler stays registered while the phone is hidden. Nothing is lost by returning, since
    // Show and RunNode apply the fonts anew.
    if (!Owner().Active()) return;
    SetFont(m_currentNode.get());
    if (!IsCall()) List().ReplaceFont();
    if (line && line->Owner().Active()) PlaceLine();
    for (const auto& frame : {question, thoughtQuestion}) {
        // Only a frame on show is laid out again. RunNode puts these frames up after it has set
        // m_currentNode, so the node can be dereferenced here.
        if (!frame->Owner().ActiveSelf()) continue;
        frame->ReplaceFont();
        frame->RefreshUIFrame(ZelGameJLogic::GetMessage(*m_currentNode));
    }
    if (narrative->Owner().ActiveSelf()) {
        narrative->ReplaceFont();
        narrative->RefreshUIFrame(ZelGameJLogic::GetMessage(*m_currentNode), true);
    }
    // Comes last, because a new font can change the height of the frame that holds the choices,
    // and so the room it takes.
    if (m_CurrentBranch) MakeWay(*m_CurrentBranch->Owner().GetInParents<StoryFrame>());
}

void StagePhone::SetChapterFreeState(int, const EventArgs& args) {
    // An event without arguments counts as not free.
    chapterFree->SetActive(!args.empty() && args[0].Get<bool>());
}

CLASS_MEMBERS(StagePhone, StageBase, eType, selfCharacterName, targetCharacterName, completed, countTime, m_currentNode,
              nextIsExit, PROPERTY(isExecNext), isListenSendClick, PROPERTY(dialogCharacter), PROPERTY(telCharacter),
              PROPERTY(smsCharacter), PROPERTY(twitterCharacter), PROPERTY(m_HeadFrame), PROPERTY(telDefaultHead),
              PROPERTY(smsDefaultHead), PROPERTY(twitterDefaultHead), PROPERTY(smsContent), PROPERTY(twitterContent),
              PROPERTY(smsScroll), PROPERTY(twitterScroll), PROPERTY(smsMessageBox), PROPERTY(twitterMessageBox),
              tempTime, SetMesType, m_CurrentBranch, telTargetThinkPos, videoTargetThinkPos, selfNameColor,
              targetNameColor, SyncInfo, ExitSelectMono, PlayNarrative, AddMessage, AddMessageTwitter, InvokeExecNext,
              ExecNext, messageTemp, AddSendMessage, SendMessageCompleted, OnClick, GetCurrentCharacter, BlurVideoBg,
              ChangeFrameColor, SetFont, RefreshGameFont, SetChapterFreeState)
