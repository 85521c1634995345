/*
 * Slides the reading bar in and out and keeps its title, diamonds and auto-play switch in step.
 * ShowTopPanel stops the idle count and, unless the bar is to stay, sets a timer for HideTopPanel;
 * that starts the count again, and idleness leads back to ShowTopPanel. The controller turns
 * events into calls on the view. What the events say about diamonds and free choices is kept in
 * static flags, so it also holds for a view that is made later.
 */
#include "story/stage/hud/UIFrameFront.h"

#include "app/Config.h"
#include "app/audio/AudioManager.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "engine/anim/Animator.h"
#include "engine/ui/LayoutGroup.h"
#include "net/account/PlayerLogic.h"
#include "preview/dev/GMToolLogic.h"
#include "services/books/BookLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/stage/props/TypedPopUps.h"
#include "ui/UIManager.h"

namespace {

constexpr float kBarStays = 5, kAutoPlayInterval = 5;  // seconds
}  // namespace

bool UIFrameFront::Init() {
    animator = Get<engine::Animator>();
    panelType = UI::PanelType::Window;
    // The field for the auto-play interval is there only when logs are printed.
    speedInput->Owner().SetActive(Config::printLog);
    view_debuger->SetActive(false);
    ShowAutoPlay(ZelGameJLogic::isAutoPlay);
    toggle_autoPlay->onChange.Add(this, &UIFrameFront::OnAutoPlayChange);
    entry_debuger->onClick.Add(this, [] { GMToolLogic::Instance->OpenDebugerView(); });
    return UIBase::Init();
}

// A chapter may begin with a letter, which lies over the bar like any other; only a warning leaves it free.
void UIFrameFront::Show() {
    IdlePanel::Show();
    if (Owner().Destroyed()) return;  // by whoever heard that it is shown
    // The first sibling that is active and neither a panel nor a warning gives the bar its place;
    // with none the bar stays where it is.
    for (const auto& other : Owner().Parent()->Children())
        if (other->ActiveSelf() && !other->Get<UIBase>() && !other->Get<WarningTextMono>())
            return Owner().SetSiblingIndex(other->SiblingIndex());
}

std::string UIFrameFront::OpenBookName() {
    // A local chapter has no book detail to ask, so its name comes from the settings. Otherwise
    // the name is empty until a detail is there.
    if (GameLogic::useLocalChapter) return engine::Engine::Get().settings.GetText("CurSelectBN");
    const auto& book = BookLogic::Instance->bookDetail;
    return book ? book->simple->name : "";
}

void UIFrameFront::UpdateUI() {
    txt_title->SetLiteral(OpenBookName());
    // The account's count replaces what Spend had worked out.
    ShowDiamondCount(PlayerLogic::instance->diamond());
}

// --- The bar

void UIFrameFront::ShowTopPanel(bool durable, bool isOnlyBookName) {
    ResetTiming();
    if (toggle_autoPlay->On() != ZelGameJLogic::isAutoPlay) ShowAutoPlay(ZelGameJLogic::isAutoPlay);
    // This also stops the timer of an earlier call, so it has to come before the new one is set;
    // the other way round the bar would never leave by itself.
    SlideBar(true);
    if (!isOnlyBookName && ZelGameFontLogic::isShowTips()) hintIsOwed = true;
    if (!durable) leaving = After(kBarStays, [this] { HideTopPanel(); });
    for (const auto& button : {btn_home, btn_set, btn_history}) button->Owner().SetActive(!isOnlyBookName);
    toggle_autoPlay->Owner().SetActive(!isOnlyBookName);
    FitTitle();
    // Last, because it reads whether the bar is in and whether the settings button is active, both
    // of which are set above.
    UpdateHint();
}

void UIFrameFront::HideTopPanel() {
    SlideBar(false);
    // A hint that was on the screen has done its work; one held back by the badge of free choices
    // stays owed for the next time. This is asked before UpdateHint, which switches the hint off
    // now that the bar is out.
    if (setTipsObj->ActiveSelf()) hintIsOwed = false;
    UpdateHint();
    StartTiming();
}

// It is due only once, and has the same place as the badge of free choices, so it waits for that to go.
void UIFrameFront::UpdateHint() {
    setTipsObj->SetActive(hintIsOwed && barIsIn && btn_set->Owner().ActiveSelf() &&
                          !UI::CtrlFrameFront::choicesAreFree);
}

void UIFrameFront::SlideBar(bool in) {
    Stop(leaving);
    // The touch areas at the edges are active only while the bar is out.
    view_touch->SetActive(!in);
    view_down_touch->SetActive(!in);
    // A second call in the same direction does not play the clip again, but has still stopped the
    // timer.
    if (std::exchange(barIsIn, in) == in) return;
    if (!animator) return view_panel->SetActive(in);
    animator->Play(in ? "Panel_show" : "Panel_hide");
}

// --- Diamonds. They stay while a price is asked, also without the bar.

void UIFrameFront::ShowDiamond() {
    view_diamond->SetActive(true);
    FitTitle();
}

void UIFrameFront::HideDiamond() {
    view_diamond->SetActive(false);
    FitTitle();
}

void UIFrameFront::ShowDiamondCount(std::int64_t count) {
    shownDiamonds = count;
    txt_diamond->SetText(std::to_string(count));
    FitTitle();
}

// Stretches the title between the home button and the diamonds. With the diamonds hidden it
// reaches to the right edge of their place, and with the home button hidden as well it keeps 240
// free on both sides.
void UIFrameFront::FitTitle() {
    constexpr float kGap = 16, kBesideAlone = 240, kWidest = 760;
    // The left edge of the diamonds moves with the length of their number, so the group is laid
    // out before that edge is read.
    if (auto* group = view_diamond->Get<engine::LayoutGroup>()) group->RebuildNow();
    const engine::RectTransform& diamonds = view_diamond->Transform();
    engine::RectTransform& pill = txt_title->Owner().Parent()->Transform();
    const float right = view_diamond->ActiveSelf() ? diamonds.OffsetMin().x - kGap : diamonds.OffsetMax().x;
    const bool alone = !btn_home->Owner().ActiveSelf() && !view_diamond->ActiveSelf();
    pill.SetOffsetMin({alone ? kBesideAlone : btn_home->Transform().OffsetMax().x + kGap, pill.OffsetMin().y});
    pill.SetOffsetMax({alone ? -kBesideAlone : right, pill.OffsetMax().y});
    // In a wide window it stands in the middle of its room.
    const engine::Vec2 spare{std::max(0.f, pill.Width() - kWidest) / 2, 0};
    // A room of 1000 is 240 too wide, so each side moves in by 120 and 760 remain; up to 760
    // nothing moves.
    pill.SetOffsetMin(pill.OffsetMin() + spare);
    pill.SetOffsetMax(pill.OffsetMax() - spare);
}

// --- Buttons

// While the story plays by itself, its switch and the history stay on the screen when the bar leaves.
void UIFrameFront::ShowAutoPlay(bool on) {
    // Silently, since OnAutoPlayChange itself calls this.
    toggle_autoPlay->SetOnSilently(on);
    // Idleness does not bring the bar back while the story plays by itself.
    tips_pause = on;
    engine::SceneObject* const holder = on ? view_panel->Parent() : view_panel.Get();
    toggle_autoPlay->Owner().SetParent(holder);
    btn_history->Owner().SetParent(holder);
}

void UIFrameFront::OnAutoPlayChange(bool isOn) {
    ShowAutoPlay(isOn);
    // "2.5" gives two and a half seconds; an empty field, a word, zero or a negative number gives
    // the usual 5.
    const double typed = core::TryParseDouble(speedInput->Value()).value_or(0);
    ZelGameJLogic::SetAutoPlayAction(isOn, typed > 0 ? static_cast<float>(typed) : kAutoPlayInterval, true);
    ShowTopPanel(false, false);
}

void UIFrameFront::Press(engine::Button& button) {
    AudioManager::PlayButton1();
    // Not silently here: a button ends auto-play, and OnAutoPlayChange has to hear of it.
    toggle_autoPlay->SetOn(false);
    if (engine::SceneObject* effect = button.Owner().Child("shezhi_dianji")) {
        // Off and on again, so the effect starts anew even if it is still active from the last
        // press.
        effect->SetActive(false);
        effect->SetActive(true);
    }
}

void UIFrameFront::OnClickRetHome() {
    Press(*btn_home);
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIPauseAndRecommend);
}

void UIFrameFront::OnClickShowSet() {
    Press(*btn_set);
    // Whoever opens the settings needs no hint at them any more, even one not yet seen.
    hintIsOwed = false;
    UpdateHint();
    EventManager::SendEvent(EEvent::Stage_Pause);
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UISetInGame);
}

void UIFrameFront::OnClickHistory() {
    Press(*btn_history);
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIHistoryBack);
}

CLASS_MEMBERS(UIFrameFront, IdlePanel, animator, ShowTopPanel, HideTopPanel, ShowDiamond, HideDiamond, OnAutoPlayChange,
              OnClickRetHome, OnClickShowSet, OnClickHistory, OnClickShowTop)

namespace UI {

CtrlFrameFront::CtrlFrameFront() {
    using enum EEvent;
    EventManager::AddStaticHandler(
        {this, &CtrlFrameFront::OnEvent},
        {CTRL_Show_FrameFront_Top, CTRL_Hide_FrameFront_Top, CTRL_Show_FrameFront_Diamind, CTRL_Hide_FrameFront_Diamind,
         CoinChanged, ConsumeDiamond, Stage_Chapters_ShowFreeActivity});
}

void CtrlFrameFront::OnEvent(int id, const EventArgs& args) {
    using enum EEvent;
    const auto event = static_cast<EEvent>(id);
    if (event == CTRL_Show_FrameFront_Diamind || event == CTRL_Hide_FrameFront_Diamind) {
        // Kept also without a view; ShowBeforeUpdate applies it once there is one.
        showDiamond = event == CTRL_Show_FrameFront_Diamind;
        ShowDiamondAsAsked();
    }
    // An argument that is missing counts as false, so a bare request shows the bar with its
    // buttons and for a few seconds only.
    const auto flag = [&](std::size_t index) { return index < args.size() && args[index].Get<bool>(); };
    if (event == Stage_Chapters_ShowFreeActivity) choicesAreFree = flag(0);
    if (!ui) return;
    if (event == CTRL_Show_FrameFront_Top) ui->ShowTopPanel(flag(0), flag(1));
    if (event == CTRL_Hide_FrameFront_Top) ui->HideTopPanel();
    if (event == Stage_Chapters_ShowFreeActivity) ui->UpdateHint();
    if (event == CoinChanged) ui->UpdateUI();
    // The amount is read from its text. With 24 shown, "10" leaves 14; what is not a number takes
    // nothing off.
    if (event == ConsumeDiamond && !args.empty())
        ui->Spend(core::TryParseInteger<std::int64_t>(args[0].ToText()).value_or(0));
}

void CtrlFrameFront::ShowDiamondAsAsked() {
    if (ui) showDiamond ? ui->ShowDiamond() : ui->HideDiamond();
}

void CtrlFrameFront::ShowBeforeUpdate() {
    if (ui) ui->UpdateUI();
    ShowDiamondAsAsked();
}

void CtrlFrameFront::ShowAfterUpdate() {
    // The first showing starts the round of leaving and coming back.
    if (ui) ui->ShowTopPanel(false, false);
}

void CtrlFrameFront::ResetTiming() {
    if (ui) ui->ResetTiming();
}
void CtrlFrameFront::StartTiming() {
    if (ui) ui->StartTiming();
}
void CtrlFrameFront::SetPause(bool pause) {
    // ShowAutoPlay sets the same flag, so the later of the two holds.
    if (ui) ui->tips_pause = pause;
}

CLASS_MEMBERS(CtrlFrameFront, UICtrlBase, showDiamond, ui, ResetTiming, StartTiming, OnHide,
              ACCESSOR(Pause, Pause, SetPause))

}  // namespace UI
