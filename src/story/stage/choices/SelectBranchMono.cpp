/*
 * Puts the options of a branch point on the screen, as text buttons or as picture cards, and hands
 * the pick to the story. The base ShowNodeBranchSelect gathers the options, works out the default
 * and starts the countdown; the subclasses then fill m_BranchOptions with new or reused buttons. A
 * pick comes back from its button in two steps: clickAtOnce stops the countdown and closes the
 * whole list, and click leads to ExecSelectIndex, which clears the buttons, reports and runs the
 * option's key. Hide ends a showing and calls its action last.
 */
#include "story/stage/choices/SelectBranchMono.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/helpers/Util.h"
#include "app/start/MainLogic.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "engine/anim/Animator.h"
#include "sdk/StatisticsSDK.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/background/effects/EffectCountTime.h"
#include "story/stage/choices/OviBranchOptionWidget.h"
#include "story/stage/fitting/ShrinkText.h"
#include "story/stage/frames/StoryFrame.h"

// The model is hidden because it only serves for copying and, in the text list, for the button
// width. A list may have no countEffect, so each use of it is checked.
void SelectBranchMono::Init() {
    itemModel->Owner().SetActive(false);
    if (countEffect) countEffect->SetActive(false);
}

void SelectBranchMono::ShowNodeBranchSelect(ZelJDNode& node, float) {
    options = ZelGameJLogic::GetOptions(node);
    if (ZelGameJLogic::isFreeByActivity && std::ranges::any_of(options, &ZelJDNode::isPayDiamond))
        EventManager::SendEvent(EEvent::Stage_Chapters_ShowFreeActivity, {true});

    const auto withoutPrice = [](const ZelJDNodeRef& option) { return option->payDiamond().empty(); };
    stayTime = 0;
    // One priced option is enough to have the time measured; an empty list counts as having no
    // price.
    isNeedLogTime = !std::ranges::all_of(options, withoutPrice);
    const auto free = std::ranges::find_if(options, withoutPrice);
    // The usual default is the first option without a price, counted from 1: with prices on the
    // first two of three options it is 3. If all have a price it is 1.
    const int usual = free == options.end() ? 1 : static_cast<int>(free - options.begin()) + 1;
    const int given = node.m_JsonData["b"].GetInt("di", -1);  // what is no number counts as none
    // A count time that is no number becomes 0, and ShowEffectExecute then starts no countdown.
    const auto seconds = core::TryParseDouble(ZelGameScriptLogic::GetVariousValue(node.branchCountTime()));
    ShowEffectExecute(static_cast<float>(seconds.value_or(0)), given == -1 ? usual : given);
}

void SelectBranchMono::Show() { Owner().SetActive(true); }

// The action comes last, when the countdown is stopped and the buttons are forgotten, so that it
// may already show the next choice.
void SelectBranchMono::Hide(Callback action) {
    defaultSelectIndex = -1;
    Owner().SetActive(false);
    StopCountTimeFinish();
    ClearOptions();
    action();
}

// Only the references go. The button objects stay as children and are taken again by the next
// ShowNodeBranchSelect.
void SelectBranchMono::ClearOptions() { m_BranchOptions.clear(); }

OviBranchOptionWidget* SelectBranchMono::CreateItem(engine::SceneObject& parent, bool isImage) {
    auto* const button = Common::Util::Instantiate(&itemModel->Owner(), &parent)->Get<OviBranchOptionWidget>();
    // The delegates are bound once, when the copy is made; a reused button still has them.
    button->click = {this, &SelectBranchMono::ExecSelectIndex};
    button->clickAtOnce = {this, &SelectBranchMono::ClickAtOnce};
    button->Init(isImage);
    return button;
}

void SelectBranchMono::ShowPayDiamond(engine::SceneObject& parent, int diamond) {
    // A price below 1 is stored as 0, and the method ends there without touching the parent or
    // sending the event.
    m_PayDiamond = std::max(0, diamond);
    if (diamond < 1) return;
    parent.SetActive(true);
    if (auto* price = Common::Util::FindDeepChild<engine::Label>(&parent, "Text", 1))
        price->SetText(std::to_string(diamond));
    EventManager::SendEvent(EEvent::CTRL_Show_FrameFront_Diamind);
}

void SelectBranchMono::OnFrame(float dt) {
    // This stands before the early return because the time also counts for a choice without a
    // countdown.
    if (isNeedLogTime) stayTime += dt;
    if (!countEffect || !countEffect->ActiveSelf()) return;
    // It stands with the story, while the server is asked about the option that they took, and while there is no
    // connection, which every option needs.
    const bool isOnline = MainLogic::OnlyGetNetState();
    if (auto* countdown = countEffect->Get<EffectCountTime>()) {
        // A tap was in vain meanwhile, and the reader needs to see that they may choose again.
        if (isOnline && !wasOnline) countdown->Play();
        countdown->SetEnabled(isOnline && !GameLogic::Stands() && !AwaitsAnswer());
    }
    // Remembering the last state makes Play run once when the connection returns, and not in each
    // frame that is online.
    wasOnline = isOnline;
}

// --- A pick

void SelectBranchMono::OnClickSelectIndex(int index) {
    // An index without a button is ignored, which also covers a default from the node that is
    // larger than the list. The press goes through the button, so that the price is settled there
    // before ExecSelectIndex is reached.
    if (index < 0 || index >= std::ssize(m_BranchOptions)) return;
    if (const auto& button = m_BranchOptions[static_cast<std::size_t>(index)]) button->ExecClicked();
}

bool SelectBranchMono::AwaitsAnswer() const {
    return std::ranges::any_of(m_BranchOptions, [](const auto& each) { return each && each->isWaittingCallBack; });
}

void SelectBranchMono::ClickAtOnce(int) {
    // Between this call and ExecSelectIndex the pick is still being shown; a countdown left
    // running could press the default in that time.
    StopCountdown();
    for (const auto& button : m_BranchOptions)
        if (button) button->Close();
}

void SelectBranchMono::ExecSelectIndex(int index) {
    if (index < 0 || index >= std::ssize(options)) return;
    StopCountdown();
    EventManager::SendEvent(EEvent::Stage_Chapters_ShowFreeActivity, {false});
    TakeButtonsAway(index);
    // The report has to come before the key is run, since it reads the current key and node, which
    // must still be those of the question.
    Report(index);
    // The key is passed as a string of its own: running it may lead to another
    // ShowNodeBranchSelect, which replaces the options.
    ZelGameJLogic::RunActionByKey(std::string(options[static_cast<std::size_t>(index)]->key));
}

void SelectBranchMono::TakeButtonsAway(int) {
    // Only the children are switched off; the list's own object stays active until Hide.
    for (const auto& child : Owner().Children()) child->SetActive(false);
}

void SelectBranchMono::Report(int index) {
    constexpr std::size_t kTitleUnits = 20;
    // The report counts from 1, so the first option is sent as "index:1".
    std::string text = fmt::format("line:{} index:{}", GameLogic::currentKey, index + 1);
    if (const ZelJDNodeRef& question = ZelGameJLogic::currentNode) {
        // The cut is made in UTF-16, so that 20 counts text units and not UTF-8 bytes, of which
        // one character may take several.
        const std::string title = core::ToUtf8(core::ToUtf16(question->GetText()).substr(0, kTitleUnits));
        text += " title:" + title;
        if (isNeedLogTime)
            StatisticsSDK::Instance->SendEvent("diamondtime",
                                               core::Json::Object({{"optionMsg", title}, {"stayTime", stayTime}}));
    }
    StatisticsSDK::Instance->Trigger(GameLogic::currentBookId + "_" + GameLogic::currentChapter().GetChapterCombineId(),
                                     {text});
}

// --- The countdown

void SelectBranchMono::ShowEffectExecute(float time, int index) {
    // The default is stored before the early return, so it is known even when no countdown runs.
    defaultSelectIndex = index;
    // Written as a negation so that a time that is not a number is turned away as well as 0 and
    // negative ones.
    if (!(time > 0) || !countEffect) return;
    auto& countdown = countEffect->GetOrAdd<EffectCountTime>();
    // An earlier run is stopped before its duration and its callback are replaced.
    countdown.Stop();
    countdown.duration = time;
    countdown.complate = {this, &SelectBranchMono::CountTimeFinish};
    countdown.ShowAndPlay();
}

void SelectBranchMono::CountTimeFinish() {
    // The default counts from 1 and the buttons from 0: 3 presses the button with index 2. A
    // default of 0 or -1 is raised to 1 and presses the first.
    defaultSelectIndex = std::max(1, defaultSelectIndex);
    OnClickSelectIndex(defaultSelectIndex - 1);
}

void SelectBranchMono::StopCountdown() {
    if (!countEffect) return;
    // Hiding the object also makes OnFrame return early, so it can't enable the countdown again.
    countEffect->SetActive(false);
    if (auto* countdown = countEffect->Get<EffectCountTime>()) countdown->Stop();
}

// For the end of a showing: besides the countdown, the diamonds in front of the frame are told to
// go. A pick alone uses StopCountdown and leaves them.
void SelectBranchMono::StopCountTimeFinish() {
    StopCountdown();
    EventManager::SendEvent(EEvent::CTRL_Hide_FrameFront_Diamind);
}

// --- Texts

void TextSelectBranchMono::ShowNodeBranchSelect(ZelJDNode& node, float scale) {
    SelectBranchMono::ShowNodeBranchSelect(node, 1);
    ClearOptions();
    for (std::size_t i = 0; i < options.size(); ++i) {
        // Read again in each round, because CreateItem adds a child. With two buttons left from
        // before and three options, the first two are reused and the third is made.
        const auto& made = Owner().Children();
        auto* const button = i < made.size() ? made[i]->Get<OviBranchOptionWidget>() : CreateItem(Owner(), false);
        if (!button) continue;
        m_BranchOptions.push_back(button);
        button->ChangeFrameColor();
        button->ChangeFont();
        button->SetOptionsWidget(static_cast<int>(i), *options[i], scale);
    }
    // Needs the texts and fonts of all buttons set, since the places depend on their heights.
    Arrange();
}

// No layout group: a button keeps its place while the others come and go.
void TextSelectBranchMono::Arrange() {
    constexpr float kGap = 24;
    const float width = itemModel->Transform().Width();
    float top = kGap;  // marks on the first one's rim stand out
    for (const auto& button : m_BranchOptions) {
        if (!button) continue;
        const float height = button->FitText();
        // Buttons are centred and stacked. Heights of 100 and 150 give tops of 24 and 148, and top
        // ends at 322.
        button->Transform().Place((Transform().Width() - width) / 2, top, width, height);
        top += height + kGap;
    }
    // The gap after the last button is taken off again: in that example the frame makes room for
    // 298, the lower edge of the last button. An empty list asks for 0.
    if (auto* frame = Owner().GetInParents<StoryFrame>())
        frame->MakeRoomForChoices(m_BranchOptions.empty() ? 0 : top - kGap);
}

void TextSelectBranchMono::Hide(Callback action) {
    defaultSelectIndex = -1;
    StopCountTimeFinish();
    // Must run before HideComplate, which empties m_BranchOptions. The list's object stays active,
    // and the action is called without waiting for the animations.
    for (const auto& button : m_BranchOptions)
        if (button) button->InvokeHidePlayAnimation();
    endCallAction = std::move(action);
    HideComplate();
}

void TextSelectBranchMono::HideComplate() {
    ClearOptions();
    Arrange();
    // The field is emptied before the call, so that an action which leads to another Hide can
    // store its own without losing it.
    std::exchange(endCallAction, {})();
}

void TextSelectBranchMono::ClickAtOnce(int index) {
    // The base closes all buttons first; then each one gets its own index and the picked one, from
    // which it can tell whether it was chosen.
    SelectBranchMono::ClickAtOnce(index);
    for (const auto& button : m_BranchOptions)
        if (button) button->InvokeHideNormalPlayAnimation(button->index, index);
}

void TextSelectBranchMono::ChangeFrameColor() {
    for (const auto& button : m_BranchOptions)
        if (button) button->ChangeFrameColor();
}

void TextSelectBranchMono::ReplaceFont() {
    for (const auto& button : m_BranchOptions)
        if (button) button->ChangeFont();
    // Another font changes the heights, so the places are worked out anew.
    Arrange();
}

// --- Pictures

void ImageSelectBranchMono::Init() {
    SelectBranchMono::Init();
    // Each group is looked up by its name and hidden at once; ShowNodeBranchSelect switches on the
    // one that fits the number of options.
    for (auto [group, name] : {std::pair{&item2, "item2"}, {&item3, "item3"}, {&item4, "item4"}})
        if ((*group = Owner().Child(name))) (*group)->SetActive(false);
    descriptionText = Common::Util::FindDeepChild<engine::Label>(&Owner(), "DescriptionText");
    Owner().SetActive(false);
}

// The story goes on at once; the cards fade over its next line, the picked one last.
void ImageSelectBranchMono::TakeButtonsAway(int picked) {
    constexpr float kCardsLeave = 0.3f;
    // Tells the Hide that follows to leave the object active, or the cards would vanish before
    // they have faded.
    wasPicked = true;
    for (const auto& button : m_BranchOptions)
        if (button) button->PlayAnimation(button->index == picked ? "Picked" : "Hide");
    Owner().GetOrAdd<engine::Animator>().Play("Leave");
    leaving = After(kCardsLeave, [this] { Owner().SetActive(false); });
}

void ImageSelectBranchMono::Hide(Callback action) {
    // The flag holds for one Hide only. Without a pick there is no fading, and the base hides the
    // list at once.
    if (!std::exchange(wasPicked, false)) return SelectBranchMono::Hide(std::move(action));
    defaultSelectIndex = -1;
    StopCountTimeFinish();
    ClearOptions();
    action();
}

void ImageSelectBranchMono::ShowNodeBranchSelect(ZelJDNode& node, float scale) {
    // A second choice may come while the cards of the last one still fade. If it came after 0.1
    // seconds, the old routine would hide the new cards 0.2 seconds later.
    Stop(leaving);
    wasPicked = false;
    Show();
    Owner().GetOrAdd<engine::Animator>().Play("Arrive");
    SelectBranchMono::ShowNodeBranchSelect(node, 1);
    ClearOptions();
    const std::size_t count = options.size();
    item2->SetActive(count == 2);
    item3->SetActive(count == 3);
    item4->SetActive(count == 4);
    // For a count other than 2, 3 or 4 this falls to item4, which is then inactive, and the loop
    // below places nothing.
    const engine::SceneObject& group = *(count == 2 ? item2 : count == 3 ? item3 : item4);
    descriptionText->SetText(ZelGameJLogic::GetMessage(node));
    // Comes after the text and the groups are set: it measures the one and takes the height of the
    // box from the active one of the others.
    ReplaceFont();
    for (std::size_t i = 0; i < count && group.ActiveSelf(); ++i) {
        // Places are named from 1, so option 0 goes into "1". Each holds one button, which is
        // reused if it is there.
        engine::SceneObject* const slot = group.Child(std::to_string(i + 1));
        if (!slot) continue;
        const auto& made = slot->Children();
        auto* const button = made.empty() ? CreateItem(*slot, true) : made.front()->Get<OviBranchOptionWidget>();
        if (!button) continue;
        m_BranchOptions.push_back(button);
        button->SetOptionsWidget(static_cast<int>(i), *options[i], scale);
    }
}

// The question's box stands on the pictures, and grows upwards as far as the badge of free choices.
void ImageSelectBranchMono::ReplaceFont() {
    constexpr float kGap = 40, kMargin = 60, kLowest = 184, kHighestTop = 1830;
    engine::SceneObject* const box = Owner().Child("question");
    OverflowView* const window = descriptionText->Owner().GetInParents<OverflowView>();
    if (!box || !window) return;
    const engine::SceneObject& group = *(item2->ActiveSelf() ? item2 : item3->ActiveSelf() ? item3 : item4);
    // With the group's upper edge at 1000 the foot is 1040, and the text may take 1830 - 1040 - 60
    // = 730.
    const float foot = group.Transform().OffsetMax().y + kGap;
    descriptionText->SetStyleName(descriptionText->StyleName());
    ZelGameFontLogic::SetFontsDataByPos(descriptionText.Get(), FontSettingPos::MainNarrativeText);
    ShrinkText(*descriptionText, kHighestTop - foot - kMargin, kSmallestStoryText);
    // The height is asked for only after font and shrinking, as both can change it.
    window->Fit(descriptionText->PreferredHeight(), kHighestTop - foot - kMargin);
    // A short question still gets a box of 184: a window of 100 and the margin of 60 would make
    // only 160.
    box->Transform().SetSize(engine::Axis::Vertical, std::max(kLowest, window->Transform().Height() + kMargin));
    box->Transform().SetAnchoredPosition({0, foot});
    // Without a current frame style the box keeps the picture it has.
    if (const auto& style = ZelGameUILogic::currentUIFrameData)
        style->Apply(UIFrameData::UIFramePos::Narrative, box->Get<engine::Image>());
}

CLASS_MEMBERS(SelectBranchMono, engine::Component, itemModel, countEffect, options, defaultSelectIndex, m_PayDiamond,
              stayTime, isNeedLogTime, endCallAction, m_BranchOptions, Init, ShowNodeBranchSelect, Show, Hide,
              ClearOptions, CreateItem, ShowPayDiamond, OnClickSelectIndex, ClickAtOnce, ExecSelectIndex,
              ShowEffectExecute, CountTimeFinish, StopCountTimeFinish, RefreshUIFrame, ChangeFrameColor, ReplaceFont)
CLASS_MEMBERS(TextSelectBranchMono, SelectBranchMono, HideComplate)
CLASS_MEMBERS(ImageSelectBranchMono, SelectBranchMono, item2, item3, item4, descriptionText)
