/*
 * Fills a list cell from a book and acts on taps according to the book's status. Refresh stores
 * the book first, because the picture, star and label steps all read it from the field. The cell
 * is made visible last, once its parts are set. OnClickBook uses the same field, so a tap concerns
 * the book shown most recently.
 */
#include "ui/items/ItemBook.h"

#include "screens/library/discover/UIBookCommingSoon.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

void ItemBook::OnCreate() {
    if (button) button->onClick.Add(this, &ItemBook::OnClickBook);
}

void ItemBook::Refresh(const BookRef& shown, const std::string& prefix) {
    book = shown;
    if (!prefix.empty()) trigger = prefix;
    // Without a book the cell hides before any part is touched, so the old contents stay in place
    // unseen.
    if (!book) return SetActive(false);
    if (txt_title) txt_title->SetLiteral(book->name);
    if (txt_description) txt_description->SetLiteral(book->description);
    if (picture) RefreshPicture();
    if (obj_dayTicket) obj_dayTicket->SetActive(BookLogic::Instance->IsDayTicket(book->ID));
    RefreshStar();
    RefreshLabel();
    SetActive(true);
}

void ItemBook::RefreshPicture() {
    using enum BookDisplayType;
    const std::string& key = display == Book     ? book->icon
                             : display == Cover  ? book->cover
                             : display == Banner ? book->banner
                                                 : book->square;
    if (key == picture->key && book->ID == picture->parameter) return;
    // A cell that is used again must not show the picture of the book before.
    if (auto* const image = picture->Owner().Get<engine::Image>()) {
        if (!standIn) standIn = image->GetSprite();
        image->SetSprite(variety ? BookLogic::Instance->bookResources->GetSprite("icon") : *standIn);
    }
    const std::string shipped = display == Book    ? BookConfig::ResourceIcon
                                : display == Cover ? BookConfig::ResourceCover
                                                   : "";
    picture->CreateAssetImmediate(key, book->ID, shipped);
}

void ItemBook::RefreshStar() {
    if (star && book) star->Refresh(book->score);
}

void ItemBook::RefreshLabel() {
    if (item_labels.empty() || !book) return;
    // The categories are kept in the field as well as shown; chips beyond their number are hidden
    // by SetLabels.
    labels = BookLogic::Instance->GetCategories(book->categories);
    ItemLabel::SetLabels(item_labels, labels);
}

void ItemBook::OnClickBook() {
    if (!book) return;
    // Preview and Ready books return early, so their taps send nothing to the statistics.
    if (book->status == BookSerialStatus::Preview) return BookLogic::Instance->RequestBookPreview(book);
    if (book->status == BookSerialStatus::Ready) {
        return UI::UIManager::instance->Open<CtrlBookCommingSoon>(
            [this](CtrlBookCommingSoon& card) { card.book = book; });
    }
    if (!trigger.empty()) StatisticsSDK::Instance->Trigger(trigger + book->ID);
    BookLogic::Instance->RequestBookDetail(book->ID, enter);
}

CLASS_MEMBERS(ItemBook, ItemBase, display, trigger, enter, variety, labels, book, Refresh, RefreshStar, RefreshLabel,
              OnClickBook)
