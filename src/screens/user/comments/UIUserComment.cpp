/*
 * Adds to the tabbed screen what its two columns need: the request that fits each, a second event
 * that also redraws the lists, and a reset of both columns in the service on closing. The
 * controller passes on the tab to open with.
 */
#include "screens/user/comments/UIUserComment.h"

#include "screens/library/book/BookScreens.h"
#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"

void UIUserComment::OnCreate() {
    UICommentTabs::OnCreate();
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_CommentAdditional, [this] { Refresh(); });
}

void UIUserComment::Init(int index) {
    toggle->DesignatedIndex(index);
    Refresh();
}

// Columns other than these two ask for nothing.
void UIUserComment::OnRequest(CommentColumn column) {
    if (column == CommentColumn::Like) BookLogic::Instance->RequestCommentDynamicLikeList();
    if (column == CommentColumn::Dynamic) BookLogic::Instance->RequestCommentDynamicList();
}

void UIUserComment::OnClickClose() {
    BookLogic::Instance->bookComment->Reset({CommentColumn::Dynamic, CommentColumn::Like});
    BookScreens::Close(UI::EUIPanel::UIUserComment);
}

void CtrlUserComment::ShowAfterUpdate() {
    if (view) view->Init(index);
}

CLASS_MEMBERS(UIUserComment, UICommentTabs, OVERLOAD(Init, void(int)))
CLASS_MEMBERS(CtrlUserComment, UI::UICtrlBase, view, index)
