/*
 * Shows the library's current book detail and lets the reader play, buy, reset, collect or discuss
 * it. Refresh copies the shared detail pointer into m_book and passes it on to the smaller refresh
 * methods; it runs when the controller shows the panel and when Book_Refresh_Detail arrives, while
 * two further events update only the play button or the favourite mark. RefreshPlay chooses one
 * look for the play button, and OnClickPlay then either enters the book or starts a purchase.
 * shownCover and playedMusic remember what is already running, so repeated refreshes neither
 * reload the picture nor restart the music.
 */
#include "screens/library/book/UIBookCover.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/audio/AudioManager.h"
#include "app/helpers/Extensions.h"
#include "net/NetManager.h"
#include "resource/renewable/RenewableAsset.h"
#include "resource/renewable/RenewableAudio.h"
#include "screens/library/book/BookScreens.h"
#include "screens/user/comments/CommentRows.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"
#include "ui/effects/SimpleAnimation.h"
#include "ui/effects/TimerText.h"
#include "ui/effects/UIFadeIn.h"
#include "ui/items/ItemStar.h"
#include "ui/kel/KelSize.h"
#include "ui/touch/ButtonAnim.h"

namespace {
// One list for both OnEnable and OnDisable, so that a handler added for an event is also removed.
constexpr EEvent kCoverEvents[] = {EEvent::Book_Refresh_Detail, EEvent::Button_Play, EEvent::Book_Refresh_Collect};
// A description taller than this when laid out in full can be opened.
constexpr float kShortDescription = 175;  // in height
constexpr float kAboveSheet = 212;        // the buttons at the top stay free
constexpr float kSecondsUntilRetry = 4;
}  // namespace

void UIBookCover::OnCreate() {
    UIBase::OnCreate();
    btn_play->onClick.Add({this, &UIBookCover::OnClickPlay});
    btn_retry->onClick.Add({this, &UIBookCover::OnClickRetry});
    btn_achievement->onClick.Add({this, &UIBookCover::OnClickAchievement});
    btn_collect->onClick.Add({this, &UIBookCover::OnClickCollect});
    btn_message->onClick.Add({this, &UIBookCover::OnClickMessage});
    btn_reset->onClick.Add({this, &UIBookCover::OnClickReset});
    btn_description->onClick.Add({this, &UIBookCover::OnClickDescription});
    btn_close->onClick.Add({this, &UIBookCover::OnClickClose});
    for (const auto& button : {btn_achievement, btn_collect, btn_message, btn_reset})
        Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    // Once the sheet has stopped moving, the line limit is worked out again for the label's new
    // height.
    sams->onCompleted.Add({this, &UIBookCover::RefreshDescription});
}

void UIBookCover::OnEnable() {
    UIBase::OnEnable();
    for (const EEvent event : kCoverEvents) EventManager::AddStaticHandler({this, &UIBookCover::OnEvent}, {event});
    animator->SetActive(true);
    const BookDetailRef& detail = BookLogic::Instance->bookDetail;
    NetManager::SendStatisticsData("bookinfo", GameLogic::currentBookId,
                                   detail ? std::to_string(detail->chapterNo) : "");
    // m_book may still be set from an earlier opening, and OnDisable has cleared playedMusic, so
    // its music begins again here without waiting for a refresh.
    PlayMusic();
}

void UIBookCover::OnDisable() {
    UIBase::OnDisable();
    for (const EEvent event : kCoverEvents) EventManager::DelStaticHandler(event, {this, &UIBookCover::OnEvent});
    if (audio_background) audio_background->enable = false;
    // With these cleared, the next opening sets up cover and music from the start, even for the
    // same book.
    shownCover.clear();
    playedMusic.clear();
    waited = 0;
}

void UIBookCover::OnEvent(int event, const EventArgs&) {
    if (event == EventId(EEvent::Book_Refresh_Detail)) Refresh();
    if (event == EventId(EEvent::Button_Play)) RefreshButtonStatus();
    if (event == EventId(EEvent::Book_Refresh_Collect)) RefreshFavorite();
}

// A request that was refused or lost would leave the reader with a button that waits for good.
void UIBookCover::OnFrame(float dt) {
    // Time counts only while a book is set and the play button has its obj_default look, the one
    // for play not yet allowed. A change to another look puts the count back to zero and so hides
    // the retry button.
    waited = m_book && obj_default->ActiveSelf() ? waited + dt : 0;
    btn_retry->Owner().SetActive(waited > kSecondsUntilRetry);
}

// --- What it shows

void UIBookCover::Refresh() {
    m_book = BookLogic::Instance->bookDetail;
    // Play stays off until RefreshButtonStatus at the end turns it on, so without a detail the
    // button cannot be pressed.
    btn_play->SetInteractable(false);
    if (!m_book) return;
    for (const auto& button : {btn_achievement, btn_collect})
        button->Owner().SetActive(m_book->readType != ETypeRead::TextRead);
    obj_achievement->SetActive(m_book->achievement);
    RefreshFacts();
    RefreshLabel();
    // Comes before RefreshDescription, because a new cover folds the description and the text must
    // then be measured against the folded sheet.
    RefreshCover(*m_book->simple);
    RefreshCommentNumber(m_book->commentNumber);
    RefreshDescription();
    RefreshDiamondFreeChapter(Record()->bookExtra);
    RefreshFavorite();
    RefreshButtonStatus();
    PlayMusic();
}

// The library knows more of a book than its placeholder does, and what is shown at once need not jump later.
BookRef UIBookCover::Record() const {
    const BookRef known = m_book->preview ? BookLogic::Instance->Get(m_book->simple->ID) : nullptr;
    return known ? known : m_book->simple;
}

void UIBookCover::RefreshFacts() {
    const BookRef book = Record();
    const bool known = !m_book->preview;
    txt_bookName->SetLiteral(book->name);
    // A placeholder has neither reading time nor progress to show, so both read as a dash until
    // the real detail arrives.
    txt_readTime->SetText(known ? fmt::format("{}", m_book->time) : "–");
    txt_progress->SetText(known ? fmt::format("{} of {}", m_book->chapterNo, m_book->chapterMax) : "–");
    txt_chapterTitle->SetLiteral(m_book->chapterName);
    txt_release->SetLiteral(m_book->end ? "Completed" : book->updateDescription);
    star->Refresh(book->score);
}

void UIBookCover::RefreshLabel() {
    // Record reads through m_book, so this method, which can be called from outside Refresh, has
    // to check it first.
    if (m_book) BookScreens::ShowCategories(*Record(), item_labels, true);
}

void UIBookCover::RefreshFavorite() {
    // The library's answer replaces whatever OnClickCollect showed in advance, so a change the
    // library did not take up is undone here.
    m_favorite = m_book && BookLogic::Instance->IsCollect(m_book->simple->ID);
    obj_favorite->SetActive(m_favorite);
}

void UIBookCover::RefreshCommentNumber(int number) {
    obj_commentNumber->SetActive(number > 0);
    // The badge widens with the digits: 7 gets 64, 42 gets 80, 350 gets 96 and 1200 gets 100.
    const float width = number < 10 ? 64 : number < 100 ? 80 : number < 1000 ? 96 : 100;
    obj_commentNumber->Transform().SetSize(engine::Axis::Horizontal, width);
    txt_message->SetText(ItemCommentBase::Number(number));
}

void UIBookCover::RefreshDiamondFreeChapter(const std::shared_ptr<BookExtraInformation>& period) {
    obj_diamondFree->SetActive(period && period->Open());
    if (!period) return;
    // A period from 4 to 4 reads "Chapter 4", one from 4 to 6 reads "Chapter 4 - 6". Without a
    // period the object is hidden and its text left alone.
    txt_diamondFreeChapter->SetText(period->begin == period->end
                                        ? fmt::format("Chapter {}", period->begin)
                                        : fmt::format("Chapter {} - {}", period->begin, period->end));
}

// Until the cover is there, the book's small picture lies over its place.
void UIBookCover::RefreshCover(const BookInformation& book) {
    // The exchange stores the new key and compares the old one with it. For the same cover the
    // mask, the fade and the description are left as they are. An empty key does not count as
    // shown and goes through the full setup each time.
    if (std::exchange(shownCover, book.cover) == book.cover && !book.cover.empty()) {
        if (asset_cover->key != book.cover) LoadCover(book);  // it may have been lost with the connection
        return;
    }
    FoldDescription();
    engine::Image &cover = asset_cover->Owner().GetOrAdd<engine::Image>(),
                  &mask = asset_mask->Owner().GetOrAdd<engine::Image>();
    // Taken once, before the mask is given another picture; later it may hold a book's icon, which
    // must not become the default.
    if (!defaultCover) defaultCover = mask.GetSprite();
    // Clears the previous book's picture from all three places before the new one has loaded.
    for (engine::Image* image : {&cover, &mask, &*img_backdrop}) image->SetSprite(defaultCover);
    asset_dynamic->SetActive(false);
    asset_cover->SetActive(true);
    asset_mask->SetActive(!asset_cover->Exist(book.cover, book.ID, BookConfig::ResourceCover));
    BookScreens::Mirror(*asset_cover, *img_backdrop);
    asset_mask->Owner().GetOrAdd<UIFadeIn>().Default();
    if (asset_mask->Owner().ActiveSelf()) asset_mask->CreateAsset(book.icon, book.ID);
    // Begun last, because its callback fades the mask out, and the mask has to be set up even if
    // that callback comes at once.
    LoadCover(book);
}

void UIBookCover::LoadCover(const BookInformation& book) {
    // The mask is switched off only when the fade has ended, so the cover appears gradually from
    // beneath it.
    const auto uncover = [this] {
        asset_mask->Owner().GetOrAdd<UIFadeIn>().Fade({this, [this] { asset_mask->SetActive(false); }});
    };
    asset_cover->CreateAssetImmediate(book.cover, book.ID, BookConfig::ResourceCover, 0, {this, uncover});
}

void UIBookCover::PlayMusic() {
    // Tested before playedMusic is touched: a refresh on an inactive panel must not mark music as
    // playing that never began.
    if (!m_book || m_book->music.empty() || !Owner().Active()) return;
    if (std::exchange(playedMusic, m_book->music) == m_book->music) return;
    audio_background->enable = true;
    audio_background->PlayMusic(m_book->music);
}

// --- The description. The sheet grows upwards to show all of a long one.

void UIBookCover::RefreshDescription() {
    if (!m_book) return;
    engine::Label& label = *txt_chapterDescription;
    // The line limit is lifted so that PreferredHeight measures the whole text and not the part
    // that was left visible.
    label.SetMaxLines(0);
    label.SetLiteral(m_book->chapterDescription.empty() ? "loading..." : m_book->chapterDescription);
    const float whole = label.PreferredHeight();
    const bool expandable = whole > kShortDescription;
    // A text that now fits gives the reader no button to close it with, so an open sheet is folded
    // here.
    if (!expandable && active) FoldDescription();
    if (!active) {
        const float folded = sams->size.origin.y, most = Transform().Height() - kAboveSheet;
        // The sheet needs its present height plus what the label lacks. With a sheet of 500, a
        // label of 175 and a text of 400 it grows to 725. In a view 1334 high it stops at 1334 -
        // 212 = 1122, and it never gets lower than its folded height. While open, the destination
        // is left alone, since the sheet already stands there.
        const float grown = sams->Transform().Height() + whole - label.Transform().Height();
        sams->size.destination.y = std::max(folded, std::min(grown, most));
    }
    // Only whole lines are shown. The added 1 absorbs a small layout error: a height of 174.6 with
    // lines of 35 gives 175.6 / 35, hence 5 lines, where 174.6 / 35 would give 4.
    label.SetMaxLines(static_cast<int>((label.Transform().Height() + 1) / label.LineHeight()));
    SetActiveDescription(expandable);
}

void UIBookCover::SetActiveDescription(bool expandable) {
    btn_description->SetInteractable(expandable);
    // The two icons exclude each other, and a text that cannot be opened shows neither.
    obj_iconA->SetActive(expandable && active);
    obj_iconB->SetActive(expandable && !active);
}

void UIBookCover::OnClickDescription() {
    active = !active;
    // The full text is laid out while the sheet moves; RefreshDescription limits it again when the
    // movement is completed.
    txt_chapterDescription->SetMaxLines(0);
    sams->Begin(active);
    SetActiveDescription(true);
}

// Used for a new cover, for a text that has become short and on closing. It also switches the
// description button off, which RefreshDescription turns on again if the text is long enough.
void UIBookCover::FoldDescription() {
    active = false;
    sams->Close();
    sams->Default();
    SetActiveDescription(false);
}

// --- The play button

void UIBookCover::RefreshButtonStatus() {
    if (!m_book) return;
    const bool allowed = BookLogic::Instance->PlayDetection(m_book->simple->ID);
    // Permission alone is not enough: a finished book or a reader who has completed the available
    // chapters leaves the button visible but not pressable.
    btn_play->SetInteractable(allowed && !m_book->end && !m_book->completed);
    RefreshPlay(allowed);
}

void UIBookCover::RefreshPlay(bool allowed) {
    if (!m_book) return;
    const BookDetailInformation& book = *m_book;
    // The order decides when several cases hold. Missing permission comes before everything, an
    // ended book before a day ticket, and a running countdown before the price, so a purchased
    // chapter with a countdown still shows the countdown.
    const auto shown = !allowed                      ? obj_default
                       : book.end || book.completed  ? obj_completed
                       : book.dayTicketCountdown > 0 ? obj_countdown
                                                     : LookOf(book.costType);
    ShowPlay(shown, book.costValue);

    // Completed at chapter 3 of 9 in a book without an end means more is to come; at 3 of 3, or
    // with end set, the book is done.
    const bool goesOn = !book.end && book.completed && book.chapterNo < book.chapterCount;
    txt_completed->SetText(goesOn ? "To be continued" : "Completed");
    img_sign->SetSpriteName(goesOn ? "icons/clock" : "icons/check");
    if (shown != obj_countdown) return;
    // The detail is captured by its shared pointer, so the countdown clears the one it was started
    // for even if m_book has changed since. Without the zero, RefreshButtonStatus would choose the
    // countdown look again.
    const auto isOver = [this, detail = m_book] {
        detail->dayTicketCountdown = 0;
        RefreshButtonStatus();
    };
    // Must follow ShowPlay, which stops the timer.
    txt_countdown->CountDown(book.dayTicketCountdown, {this, isOver});
}

// Changes only the look and the price shown; neither the detail nor the button's permission is
// touched, and the next RefreshButtonStatus puts the real state back.
void UIBookCover::RefreshPlay(CurrencyType costType, int value) {
    if (m_book) ShowPlay(LookOf(costType), value);
}

// Needs m_book. A purchase outranks the currency, and a currency other than None or Diamond falls
// to the coupon look.
engine::Ref<engine::SceneObject> UIBookCover::LookOf(CurrencyType costType) const {
    if (m_book->purchased || costType == CurrencyType::None) return obj_normal;
    return costType == CurrencyType::Diamond ? obj_costDiamond : obj_costBookCoupons;
}

void UIBookCover::ShowPlay(const engine::Ref<engine::SceneObject>& shown, int price) {
    // Goes through all six looks, so the one shown before is switched off without having to be
    // remembered.
    for (const auto& look :
         {obj_default, obj_completed, obj_countdown, obj_normal, obj_costDiamond, obj_costBookCoupons})
        look->SetActive(look == shown);
    btn_play->SetPriced(shown == obj_costBookCoupons || shown == obj_costDiamond);
    obj_flowLight->SetActive(shown != obj_default && shown != obj_completed);
    for (const auto& text : {txt_diamond, txt_bookcoupons}) text->SetText(std::to_string(price));
    // A countdown left from the previous look must not fire later under a different one;
    // RefreshPlay starts it again where it is wanted.
    txt_countdown->Stop();
}

void UIBookCover::OnClickPlay() {
    // A placeholder has no chapter that could be entered or bought yet.
    if (!m_book || m_book->preview || m_book->completed) return;
    if (m_book->IsOpen()) return EnterGame();
    BookScreens::BuyChapter(m_book->simple->ID, m_book->chapterID, m_book->costValue);
}

void UIBookCover::OnClickRetry() {
    // A fresh wait begins, so the retry button disappears on the next frame and returns only after
    // another four seconds without permission.
    waited = 0;
    if (m_book) BookLogic::Instance->RequestBookDetail(m_book->simple->ID, false);
}

void UIBookCover::EnterGame() {
    if (!m_book) return;
    BookLogic& library = *BookLogic::Instance;
    // Asked again here, since permission may have changed between the last refresh of the button
    // and this call.
    if (!library.PlayDetection(*m_book->simple)) return BookLogic::DisplayNotice("Notice_NoGamesAllowed");
    // A book that cannot be opened is not one that is being read.
    if (m_book->enterAble) library.Play(m_book->simple, m_book->readType);
    // Loading does not start here but in EnterGameNext, which is handed over as the callback.
    library.QuickEnterBook(m_book->readType == ETypeRead::TextRead, {this, &UIBookCover::EnterGameNext});
}

void UIBookCover::EnterGameNext() {
    const auto load = [] { GameLogic::LoadGame(ELoadGameFromWhere::Quick); };
    // With status_close set, loading waits for the hide animation to finish; otherwise it begins
    // at once.
    status_close ? animator->Hide(load) : load();
}

// --- The other buttons

void UIBookCover::OnClickAchievement() {
    if (m_book && !m_book->preview) BookLogic::Instance->RequestAchievement();
}

void UIBookCover::OnClickCollect() {
    if (!m_book || m_book->preview) return;
    // The mark changes at once and the request follows; RefreshFavorite later brings it in line
    // with the library.
    m_favorite = !m_favorite;
    obj_favorite->SetActive(m_favorite);
    BookLogic::Instance->RequestCollect(m_book->simple->ID, m_favorite);
}

void UIBookCover::OnClickMessage() { BookLogic::Instance->RequestComment(CommentType::Normal); }

void UIBookCover::OnClickReset() {
    if (!m_book || m_book->preview) return;  // the placeholder knows neither the chapter nor the price
    UI::UIManager& ui = *UI::UIManager::instance;
    // Books of type TextRead are reset after a message box, the others through a panel of their
    // own.
    if (m_book->readType != ETypeRead::TextRead) return ui.OpenPanel(UI::EUIPanel::UIReset);
    ui.OpenPanel_MessageBox("Message_ResetBook", "", {BookLogic::Instance, &BookLogic::RequestResetBook}, nullptr, 1);
}

void UIBookCover::OnClickClose() {
    // The panel should not come back with its sheet still open.
    FoldDescription();
    AudioManager::StopBackGroundMusic();
    BookScreens::Close(UI::EUIPanel::UIBookCover);
}

void CtrlBookCover::ShowBeforeUpdate() {
    // The view exists only after OnCreated, so an earlier call does nothing.
    if (view) view->Refresh();
}

// RefreshPlay has two overloads, so its name alone is ambiguous and each has to be listed with its
// signature.
CLASS_MEMBERS(UIBookCover, UIBase, defaultCover, status_close, active, m_favorite, m_book, Refresh, RefreshButtonStatus,
              OVERLOAD(RefreshPlay, void(bool)), OVERLOAD(RefreshPlay, void(CurrencyType, int)), RefreshLabel,
              RefreshCover, RefreshDescription, SetActiveDescription, RefreshCommentNumber, RefreshDiamondFreeChapter,
              PlayMusic, OnClickPlay, OnClickRetry, OnClickAchievement, OnClickCollect, OnClickMessage, OnClickReset,
              OnClickDescription, EnterGame, EnterGameNext)
CLASS_MEMBERS(CtrlBookCover, UI::UICtrlBase, view)
