/*
 * Shows the books given with a day ticket one after another, taking each from the front of its own
 * copy of the list. Closing moves on to the next book, and once none is left closes the panel and
 * lets ActivityLogic go on with its pop-ups. Claiming opens the shown book instead and ends the
 * series.
 */
#include "screens/user/activities/UIDayTicketFree.h"

#include "screens/library/book/BookScreens.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

void UIDayTicketFree::OnCreate() {
    UIBase::OnCreate();
    if (btn_claim) btn_claim->onClick.Add(this, &UIDayTicketFree::OnClickClaim);
    if (btn_close) btn_close->onClick.Add(this, &UIDayTicketFree::OnClickClose);
}

void UIDayTicketFree::Init(const BookList& given) {
    books = given;
    // Serves as the step to the first book. Given A and B, this shows A, the first close shows B,
    // and the second closes the panel. An empty list closes it at once.
    OnClickClose();
}

void UIDayTicketFree::Refresh(const BookRef& book) {
    const BookRef before = std::exchange(m_book, book);
    if (!m_book) return;
    // The stock icon covers the former book's picture while the new one loads; the same book keeps
    // its picture.
    if (m_book != before) img_book->Refresh(BookLogic::Instance->bookResources->GetSprite("icon"));
    img_book->CreateAsset(m_book->icon, m_book->ID);
}

void UIDayTicketFree::OnClickClaim() {
    if (m_book) BookLogic::Instance->RequestBookDetail(m_book->ID, false);
    // Closes even if books are still waiting in the list.
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIDayTicketFree);
}

void UIDayTicketFree::OnClickClose() {
    if (books.empty()) {
        BookScreens::Close(UI::EUIPanel::UIDayTicketFree);
        return ActivityLogic::Instance->Popup();
    }
    Refresh(books.front());
    // Erased only after Refresh has stored the book, since front() is passed by reference and ends
    // with the element.
    books.erase(books.begin());
}

void CtrlDayTicketFree::ShowAfterUpdate() {
    if (view) view->Init(books);
}

CLASS_MEMBERS(UIDayTicketFree, UIBase, books, m_book, OVERLOAD(Init, void(const BookList&)), Refresh, OnClickClaim)
CLASS_MEMBERS(CtrlDayTicketFree, UI::UICtrlBase, books, view)
