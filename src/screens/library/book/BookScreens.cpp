/*
 * Registers the panels around reading a book and holds the steps that their controllers share:
 * closing with a sound, going home, buying a chapter, and filling labels and pictures. The
 * functions keep no state of their own; they act on the panel manager, the library and the
 * player's account, and send an event to leave a book.
 */
#include "screens/library/book/BookScreens.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "net/account/PlayerLogic.h"
#include "resource/renewable/RenewableAsset.h"
#include "screens/library/book/UIBookCover.h"
#include "screens/library/book/UIBookPreview.h"
#include "screens/library/book/UIConfirmChapterVersion.h"
#include "screens/library/book/UILoadingBook.h"
#include "screens/library/ending/UIBookCompleted.h"
#include "screens/library/ending/UIChapterCompleted.h"
#include "screens/library/ending/UIChapterReward.h"
#include "screens/library/ending/UIExitRecommend.h"
#include "screens/library/ending/UIPauseAndReCommend.h"
#include "screens/library/ending/UIPauseReCommend.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/Panels.h"
#include "ui/items/ItemLabel.h"

void UI::AddBookPanels(PanelTable& table) {
    table.Add<CtrlBookCover>(EUIPanel::UIBookCover);
    table.Add<CtrlBookPreview>(EUIPanel::UIBookPreview);
    AddToStory<CtrlLoadingBook>(table, EUIPanel::UILoadingBook);
    AddToStory<CtrlGameLoading>(table, EUIPanel::UIGameLoading);
    AddToStory<CtrlChapterCompleted>(table, EUIPanel::UIChapterCompleted);
    AddToStory<CtrlChapterReward>(table, EUIPanel::UIChapterReward);
    AddToStory<CtrlBookCompleted>(table, EUIPanel::UIBookCompleted);
    table.Add<CtrlConfirmChapterVersion>(EUIPanel::UIConfirmChapterVersion);
    table.Add<CtrlExitRecommend>(EUIPanel::UIExitRecommend);
    table.Add<CtrlPauseReCommend>(EUIPanel::UIPauseRecommend);
    table.Add<CtrlPauseAndReCommend>(EUIPanel::UIPauseAndRecommend);

    // Screens gets the offer as a function, so its callers need not know the panel that shows it.
    Screens::offerNextBook = [](const BookRef& book) {
        UIManager::instance->Open<CtrlExitRecommend>([&](CtrlExitRecommend& offer) { offer.book = book; });
    };
}

namespace BookScreens {

void Close(UI::EUIPanel panel) {
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->ClosePanel(panel);
}

void LeaveBook(ExitOPStyle style, const std::string& nextBook) {
    // Set before the event goes out, so that whatever the event starts finds the new id. An empty
    // nextBook overwrites the id of an earlier book.
    GameLogic::awardBookId = nextBook;
    EventManager::SendEvent(EEvent::CTRL_ReturnHome, {style});
}

bool CheckTickets(int price) {
    if (PlayerLogic::instance->BookCouponsEnough(price)) return true;
    UI::UIManager::instance->MessageBox("Message_InsufficientTicket_Closed", nullptr, nullptr, 0);
    return false;
}

void BuyChapter(const std::string& bookID, int chapterID, int price) {
    BookLogic& library = *BookLogic::Instance;
    // Only a book that the library knows can be refused here; an unknown id goes on to the ticket
    // check.
    if (const BookRef book = library.Get(bookID); book && !library.PlayDetection(*book))
        return BookLogic::DisplayNotice("Notice_NoGamesAllowed");
    // The order matters, since CheckTickets shows a message when it fails. With a price of 3 and
    // too few tickets the reader sees it and nothing is requested, but when the detail is already
    // asked for, the request goes out without the check.
    if (library.IsDetailAsked(bookID) || CheckTickets(price)) library.RequestBuy(bookID, chapterID, price);
}

void ShowCategories(const BookInformation& book, const std::vector<engine::Ref<ItemLabel>>& labels, bool alternate) {
    // SetLabels takes the opposite flag, hence the negation.
    ItemLabel::SetLabels(labels, BookLogic::Instance->GetCategories(book.categories), !alternate);
}

void Mirror(RenewableAsset& picture, engine::Image& copy) {
    // Cleared first, so that calling this again for the same picture leaves one listener, for the
    // latest copy.
    picture.onShown.ClearCode();
    // The sprite is read each time the picture is shown, not now: the copy stays as it is until
    // the next onShown. The copy is named as owner because the function holds it by reference.
    picture.onShown.Add(&copy,
                        [&picture, &copy] { copy.SetSprite(picture.Owner().GetOrAdd<engine::Image>().GetSprite()); });
}

}  // namespace BookScreens
