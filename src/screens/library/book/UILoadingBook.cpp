/*
 * Shows how far a chapter has loaded, before a book or in the middle of one, and steps in when
 * loading stalls. UILoadingBase::UpdateUI drives both screens: it watches for a standstill,
 * refreshes the progress in fixed steps and changes the tips. The share comes from
 * GameLogic::process, and each screen turns it into its own bar through ShowProgress. A stall
 * opens a message box whose answers lead to TryAgain or LeaveBook. CtrlLoadingBook builds its
 * panel ahead of time, since it has to be ready when the others are destroyed.
 */
#include "screens/library/book/UILoadingBook.h"

#include <algorithm>
#include <cmath>

#include "core/CompositeFormat.h"
#include "net/NetManager.h"
#include "resource/renewable/RenewableAsset.h"
#include "screens/library/book/BookScreens.h"
#include "screens/start/Tips.h"
#include "services/books/BookLogic.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"

namespace {

constexpr float kBarStep = 0.05f, kStallWindow = 10, kFullWindow = 1;  // seconds

UI::UICtrlBase& MessageBoxPanel() { return *UI::UIManager::instance->GetController(UI::EUIPanel::UIMessageBox); }

void ShowShare(float share, engine::Label& text, engine::Slider& bar) {
    // A share of 0.425 reads as 42.50%.
    text.SetText(core::FormatNumber(double{share}, "#0.00%"));
    bar.SetValue(share);
}

void HideLoadingBook() { EventManager::SendEvent(EEvent::UI_Hide, {UI::NameOf(UI::EUIPanel::UILoadingBook)}); }

}  // namespace

void UILoadingBase::OnEnable() {
    UIBase::OnEnable();
    loadingTempSizeChange = tipsTimer = 0;
    m_CurrentProcess = GameLogic::process;  // on a dead line, nothing ever moves
    m_IsWaitClick = false;
}

// The load has recovered by itself, and the question must not stay over the story.
void UILoadingBase::OnDisable() {
    UIBase::OnDisable();
    // The message box is shared, so its count of openings tells whether the one on screen is still
    // this view's question. Another caller's box is left open.
    if (std::exchange(m_IsWaitClick, false) && MessageBoxPanel().Openings() == question)
        UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMessageBox);
}

void UILoadingBase::UpdateUI() {
    if (!Owner().Active()) return;
    const float seconds = engine::Engine::Get().time.delta;
    loadingTime += seconds;
    WatchForStall(seconds);
    // One step at most per call, and the rest is kept: after 0.06 seconds, 0.01 carries over to
    // the next step.
    if ((loadingTempTime += seconds) >= kBarStep) {
        loadingTempTime -= kBarStep;
        ZelGameDownLogic::UpdateProcess();
        // A share that is not a number counts as nothing loaded, and one above 1 is held at 1.
        ShowProgress(std::isnan(GameLogic::process) ? 0 : std::min(GameLogic::process, 1.f));
    }
    if ((tipsTimer += seconds) > tipsInterval) {
        tipsTimer = 0;
        NextTip();
    }
}

void UILoadingBase::WatchForStall(float seconds) {
    // Whatever a box asks now, it says more than this one could. Another one may also have taken this one's place.
    if (UI::UIManager::instance->IsOpen(UI::EUIPanel::UIMessageBox) && MessageBoxPanel().Openings() != question) {
        // This view's question has been replaced, so the wait for its answer ends and the stall is
        // timed from zero.
        m_IsWaitClick = false;
        loadingTempSizeChange = 0;
    }
    // Which no patience mends. Before the server has answered, it is for a book that was left.
    const bool isFull = BookTransfer::AwaitsRoom() && GameLogic::state != GameState::GetServerInfo;
    const float window = isFull ? kFullWindow : kStallWindow;
    // While an answer is awaited, the first condition also keeps the clock from running on.
    if (m_IsWaitClick || (loadingTempSizeChange += seconds) < window) return;
    // Keeps only the part beyond whole windows: 10.3 leaves 0.3. If the window drops from 10 to 1
    // at 7.4 seconds, 0.4 is left and the check takes place at once.
    loadingTempSizeChange = std::fmod(loadingTempSizeChange, window);
    // The progress is compared with the one noted a window ago and noted anew. Any change counts
    // as life, and a load that stands at 1 is complete, not stalled.
    if (std::exchange(m_CurrentProcess, GameLogic::process) == GameLogic::process && GameLogic::process != 1)
        Ask(isFull ? "Message_NoRoom" : "Message_DownloadErrorWarning", {this, &UILoadingBase::TryAgain},
            {this, &UILoadingBase::LeaveBook});
}

void UILoadingBase::Ask(const char* key, UI::Callback confirm, UI::Callback cancel) {
    m_IsWaitClick = true;
    // Read before cancel is moved from, after which it could no longer tell whether there was one.
    const int type = cancel ? 1 : 0;
    UI::UIManager::instance->MessageBox(key, std::move(confirm), std::move(cancel), type);
    // Taken after the box has opened, so the number belongs to this question.
    question = MessageBoxPanel().Openings();
}

void UILoadingBase::TryAgain() {
    // Without a network a retry is pointless, so the only answer offered now is to leave.
    // m_IsWaitClick stays set, because Ask opens the next question.
    if (!NetManager::isReachable) return Ask("Message_DownloadErrorReturnHall", {this, &UILoadingBase::LeaveBook}, {});
    m_IsWaitClick = false;
    // What stalled decides what is repeated: the request for the server's game information or the
    // current download.
    const bool waitsForServer = GameLogic::state == GameState::GetServerInfo;
    waitsForServer ? GameLogic::SendGetServerGameInfo() : ZelGameDownLogic::TryDownLoadCurrent();
}

void UILoadingBase::LeaveBook() { GameLogic::ExitGame(); }

// --- Before a chapter

void UILoadingBook::OnCreate() {
    UILoadingBase::OnCreate();
    m_ReturnButton->onClick.Add({this, &UILoadingBook::OnClickRetHome});
    BookScreens::Mirror(*asset_cover, *img_backdrop);
}

void UILoadingBook::OnEnable() {
    UILoadingBase::OnEnable();
    // Must be set before ShowProgress, which uses it as the beginning of the bar: an empty load
    // shows between 4.50% and 6.00%.
    changeValue = static_cast<float>(engine::Engine::Get().random.Between(0.045, 0.06));
    m_LoadShowProcess = 0;
    ShowProgress(0);
    ShowCover();
    RandomShowTips();
    // The way home appears only once GetBookInfoCompleted has arrived.
    m_ReturnButton->Owner().SetActive(false);
    EventManager::AddStaticHandler({this, &UILoadingBook::OnShowReturnButton}, {EEvent::GetBookInfoCompleted});
}

void UILoadingBook::OnDisable() {
    UILoadingBase::OnDisable();
    EventManager::DelStaticHandler(EEvent::GetBookInfoCompleted, {this, &UILoadingBook::OnShowReturnButton});
}

void UILoadingBook::ShowCover() {
    default_cover->SetActive(true);
    if (const BookDetailRef detail = BookLogic::Instance->bookDetail)
        asset_cover->CreateAsset(detail->simple->cover, detail->simple->ID, 0,
                                 {this, [this] { default_cover->SetActive(false); }});
}

void UILoadingBook::ShowProgress(float loaded) {
    // With changeValue at 0.05, half a load shows as 0.05 + 0.45 = 50%, and a full one as 95%. The
    // maximum keeps the bar from moving backwards when the progress drops.
    m_LoadShowProcess = std::max(m_LoadShowProcess, changeValue + loaded * 0.9f);
    ShowShare(m_LoadShowProcess, *m_LoadingText, *slider_progress);
}

// The book's own, else the server's, else the layout's; none comes again before all were shown.
void UILoadingBook::RandomShowTips() {
    const BookDetailRef& detail = BookLogic::Instance->bookDetail;
    // Tips are refilled only when the list is empty; a chapter loaded locally skips the book's
    // own.
    if (tips.empty() && detail && !GameLogic::useLocalChapter) tips = detail->tips;
    if (tips.empty()) tips = Tips::OfServer();
    if (tips.empty()) tips = generalTips;
    m_PromptText->SetText(tips.empty() ? "" : Tips::Draw(tips));
}

void UILoadingBook::OnShowReturnButton(int, const EventArgs&) { m_ReturnButton->Owner().SetActive(true); }

void UILoadingBook::OnClickRetHome() {
    EventManager::SendEvent(EEvent::CTRL_ReturnHome);
    HideLoadingBook();
}

// Unlike the base version, it hands over HideLoadingBook for leaving the game to call.
void UILoadingBook::LeaveBook() { GameLogic::ExitGame(&HideLoadingBook); }

// --- In the middle of one

void UIGameLoading::OnEnable() {
    UILoadingBase::OnEnable();
    m_LoadProcessTemp = 0;
    ShowProgress(0);
}

void UIGameLoading::ShowProgress(float loaded) {
    // Here the share is shown without an offset, but it does not move backwards either. OnEnable
    // sets it to zero for the next load.
    m_LoadProcessTemp = std::max(m_LoadProcessTemp, loaded);
    ShowShare(m_LoadProcessTemp, *loadingText, *sliderProgress);
}

// --- Their controllers

void CtrlGameLoading::ShowBeforeUpdate() {
    if (!ui) return;
    ui->UpdateUI();
    // Cleared after UpdateUI, which has just added this frame's time to both.
    ui->loadingTime = ui->loadingTempTime = 0;
}

// Both events come with the home screen: after the login, and after a book.
CtrlLoadingBook::CtrlLoadingBook() {
    EventManager::AddStaticHandler({this, &CtrlLoadingBook::MakeAhead},
                                   {EEvent::Book_Refresh_Library, EEvent::Book_Refresh_FinalReading});
}

// All other panels are destroyed in the very frame in which this one opens, so it must be ready by then.
void CtrlLoadingBook::MakeAhead(int, const EventArgs&) {
    // The events can come again, but a panel that is loading or loaded is not made twice.
    if (loadState != EState::Null) return;
    SetName(UI::NameOf(UI::EUIPanel::UILoadingBook));
    // Set before LoadUI, so that a panel made in advance stays out of sight.
    SetShow(false);
    LoadUI();
}

void CtrlLoadingBook::ShowAfterUpdate() {
    EventManager::SendEvent(EEvent::UI_Hide, {UI::NameOf(UI::EUIPanel::UIMain)});
}

CLASS_MEMBERS(UILoadingBase, UIBase, loadingTime, loadingTempTime, loadingTempSizeChange, m_CurrentProcess,
              m_IsWaitClick, tipsInterval, tipsTimer, generalTips, tips)
CLASS_MEMBERS(UILoadingBook, UILoadingBase, changeValue, m_LoadShowProcess, RandomShowTips, OnShowReturnButton,
              OnClickRetHome)
CLASS_MEMBERS(UIGameLoading, UILoadingBase, m_LoadProcessTemp)
CLASS_MEMBERS(CtrlGameLoading, UI::UICtrlBase, ui)
CLASS_MEMBERS(CtrlLoadingBook, CtrlGameLoading)
