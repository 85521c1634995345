/*
 * Shows the end of a chapter and sells or opens the next one. CtrlChapterCompleted holds the
 * price, the purchase and the day ticket, and PriceNow makes one amount of them. UpdateUI stores
 * that amount in m_NeedBuyBookTicketNum, which OnClickContinue then acts on. Events about a day
 * ticket or the book's detail change the controller and redraw the view. UIChapterFree stands
 * apart and only writes a range of chapters.
 */
#include "screens/library/ending/UIChapterCompleted.h"

#include <fmt/core.h>

#include "app/audio/AudioManager.h"
#include "app/helpers/Extensions.h"
#include "screens/library/book/BookScreens.h"
#include "screens/library/ending/UIChapterReward.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "ui/touch/ButtonAnim.h"

namespace {
constexpr float kBesidePrice = -24;  // the caption gives way
}  // namespace

bool UIChapterCompleted::Init() {
    UIBase::Init();
    btn_favorite->onClick.Add({this, &UIChapterCompleted::OnClickFavorite});
    btnBack->onClick.Add({this, &UIChapterCompleted::OnClickBack});
    btnContinue->onClick.Add({this, &UIChapterCompleted::OnClickContinue});
    btn_achievement->onClick.Add({this, &UIChapterCompleted::OnClickAchievement});
    for (const auto& button : {btnBack, btnContinue}) Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    achievementTips->SetActive(false);
    // This event corrects the heart that OnClickFavorite has already flipped.
    EventManager::AddStaticHandler({this, &UIChapterCompleted::ShowFavorite}, {EEvent::Book_Refresh_Collect});
    return true;
}

void UIChapterCompleted::UpdateUI() {
    if (!ctrl) return;
    txt_description->SetText("Chapter finished");
    btn_achievement->Owner().SetActive(ctrl->isHasAchievement);
    ShowFavorite();
    obj_saved->SetActive(!ctrl->isHasAchievement);
    btnContinue->Owner().SetActive(ctrl->isNextChapter);
    engine::RectTransform& back = btnBack->Transform();
    // Only y changes: with a button to continue, the back button stands at -110, without one at
    // -204.
    back.SetAnchoredPosition({back.AnchoredPosition().x, ctrl->isNextChapter ? -110.f : -204.f});

    // With a price of 12 this is 12, but 0 once the chapter is purchased or while a day ticket
    // still has seconds left. At 0 the price panel goes and the caption returns to the middle.
    m_NeedBuyBookTicketNum = ctrl->PriceNow();
    const bool priced = m_NeedBuyBookTicketNum != 0;
    btnContinue->SetPriced(priced);
    textBookTicketNum->SetText(std::to_string(ctrl->bookTicketNum));
    bookTicketPanel->Owner().SetActive(priced);
    textNextChapter->Transform().SetAnchoredPosition({priced ? kBesidePrice : 0, 0});
    if (remainTimePanel) remainTimePanel->Owner().SetActive(false);
}

// The day ticket may end while the reader looks at it.
void UIChapterCompleted::OnFrame(float) {
    // Prices are compared, not seconds, so the panel is redrawn only when the amount changes.
    // UpdateUI stores the new amount, which ends the difference.
    if (ctrl && ctrl->PriceNow() != m_NeedBuyBookTicketNum) UpdateUI();
}

void UIChapterCompleted::OnClickContinue() {
    AudioManager::PlayButton1();
    // Acts on the amount last drawn, so the reader is asked for what the button shows. At 0 no
    // purchase is made and the story is told to go on.
    if (m_NeedBuyBookTicketNum < 1) return EventManager::SendEvent(EEvent::Stage_Chapters_Continue);
    GameLogic::SetInGameNextChapter(true);  // so the reply goes on in this session
    BookScreens::BuyChapter(BookLogic::Instance->OrCurrentBook(), ctrl->nextChapterId, m_NeedBuyBookTicketNum);
}

void UIChapterCompleted::OnClickBack() {
    AudioManager::PlayButton1();
    constexpr ExitOPStyle style = ExitOPStyle::FinishChpaterMenu;
    BookScreens::LeaveBook(style, RecommendBookLogic::ExitGameStyle(style));
}

void UIChapterCompleted::OnClickAchievement() {
    AudioManager::PlayButton1();
    BookLogic::Instance->RequestAchievement();
}

void UIChapterCompleted::ShowFavorite(int, const EventArgs&) {
    const BookLogic& library = *BookLogic::Instance;
    obj_favorite->SetActive(library.IsCollect(library.OrCurrentBook()));
}

// The heart answers at once; the server's reply has the last word.
void UIChapterCompleted::OnClickFavorite() {
    obj_favorite->SetActive(!obj_favorite->ActiveSelf());
    BookLogic& library = *BookLogic::Instance;
    // The heart has been flipped by now, so ActiveSelf is the state the reader wants: true after
    // tapping an empty heart.
    library.RequestCollect(library.OrCurrentBook(), obj_favorite->ActiveSelf());
}

CtrlChapterCompleted::CtrlChapterCompleted() {
    // The controller listens from its construction on, when it may have no view yet;
    // ShowBeforeUpdate tests for that.
    EventManager::AddStaticHandler({this, &CtrlChapterCompleted::BuyDayPassTicketSuccess}, {EEvent::Book_BuyDayPass});
    EventManager::AddStaticHandler({this, &CtrlChapterCompleted::TakeDetail}, {EEvent::Book_Refresh_Detail});
}

void CtrlChapterCompleted::OnCreated(core::Object* view) {
    KeepView(ui, view);
    if (ui) ui->ctrl = this;
}

void CtrlChapterCompleted::ShowBeforeUpdate() {
    if (ui) ui->UpdateUI();
}

// The arguments are the book and the seconds; a ticket for another book opens nothing here.
void CtrlChapterCompleted::BuyDayPassTicketSuccess(int, const EventArgs& args) {
    // The size is tested first, since both arguments are read by index.
    if (args.size() < 2 || args[0].ToText() != BookLogic::Instance->OrCurrentBook()) return;
    SetTicketSeconds(args[1].Get<int>());
    ShowBeforeUpdate();
}

// It is asked for when a purchase failed or lost its answer.
void CtrlChapterCompleted::TakeDetail(int, const EventArgs&) {
    const BookDetailRef& detail = BookLogic::Instance->bookDetail;
    // The detail is shared through BookLogic and may be a preview or belong to another chapter.
    // Only one for nextChapterId may change the price; others leave everything as it was.
    if (!detail || detail->preview || detail->chapterID != nextChapterId) return;
    bookTicketNum = detail->costValue;
    purchased = detail->purchased;
    bookDayPassTicketRemainTime = detail->dayTicketCountdown;
    ShowBeforeUpdate();
}

// The bounds are static values that can change between showings, so the text is made at each
// enabling: 3 and 5 give "Chapter 3 - 5".
void UIChapterFree::OnEnable() {
    chapterText->SetText(
        fmt::format("Chapter {} - {}", ZelGameJLogic::freeStartChapter, ZelGameJLogic::freeEndChapter));
}

CLASS_MEMBERS(UIChapterCompleted, UIBase, ctrl, m_NeedBuyBookTicketNum, OnClickContinue, OnClickBack,
              OnClickAchievement, OnClickFavorite)
CLASS_MEMBERS(CtrlChapterCompleted, UI::UICtrlBase, isHasAchievement, isNextChapter, bookTicketNum,
              ACCESSOR(bookDayPassTicketRemainTime, TicketSeconds, SetTicketSeconds), purchased, nextChapterId, ui,
              BuyDayPassTicketSuccess)
CLASS_MEMBERS(UIChapterFree, engine::Component)
