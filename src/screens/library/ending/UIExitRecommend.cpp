/*
 * Shows one offered book and carries out the reader's answer. The controller keeps the book and
 * passes it to the view after the panel's update. A tap on the item reports the choice and closes
 * the panel, while the close button goes through BookScreens instead.
 */
#include "screens/library/ending/UIExitRecommend.h"

#include "screens/library/book/BookScreens.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/UIManager.h"
#include "ui/items/ItemBook.h"

void UIExitRecommend::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add({this, &UIExitRecommend::OnClickClose});
    goingBookBtn = item->button;
    // Its cover opens the book too.
    for (engine::Button* button : item->Owner().GetAll<engine::Button>())
        button->onClick.Add({this, &UIExitRecommend::OnClickGoingBook});
}

void UIExitRecommend::Refresh(const BookRef& book) {
    s_ShowCount = RecommendBookLogic::CountToday("Popup_Bget");
    item->Refresh(book, {});
}

// The offer is taken, and does not wait behind the book's cover.
void UIExitRecommend::OnClickGoingBook() {
    // The id is taken from the item, so an item without a book passes an empty one.
    RecommendBookLogic::OnClickRecommendBookButton(ExitOPStyle::FinishBookMenu, item->book ? item->book->ID : "");
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIExitRecommend);
}

void UIExitRecommend::OnClickClose() { BookScreens::Close(UI::EUIPanel::UIExitRecommend); }

void CtrlExitRecommend::ShowAfterUpdate() {
    if (view) view->Refresh(book);
}

CLASS_MEMBERS(UIExitRecommend, UIBase, s_ShowCount, goingBookBtn, Refresh, OnClickGoingBook)
CLASS_MEMBERS(CtrlExitRecommend, UI::UICtrlBase, view, book)
