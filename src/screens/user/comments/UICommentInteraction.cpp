/*
 * Fills a panel with a single list and passes that list's wishes on to BookLogic: more entries
 * when it asks for them, the comment's details when a row is picked. No answer is handed back by a
 * call; the Book_Refresh_Comment event makes the list draw anew while the panel is shown.
 */
#include "screens/user/comments/UICommentInteraction.h"

#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "ui/UIManager.h"

void UICommentInteraction::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add({this, &UICommentInteraction::OnClickClose});
    content->onRequest = {this, &UICommentInteraction::OnRequest};
    content->onAdditional = {this, &UICommentInteraction::OnAdditional};
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_Comment, [this] { Refresh(); });
}

void UICommentInteraction::OnEnable() {
    UIBase::OnEnable();
    Refresh();
}

void UICommentInteraction::OnRequest(CommentColumn) { BookLogic::Instance->RequestCommentInteractList(); }

void UICommentInteraction::OnAdditional(const CommentRef& comment) {
    if (comment)
        BookLogic::Instance->RequestCommentInformation(comment->bookID, BookComment::FormatCommentID(*comment));
}

// The service's Interaction column is reset together with the rows on screen, so that the two
// start over in step.
void UICommentInteraction::OnClickClose() {
    BookLogic::Instance->bookComment->Reset({CommentColumn::Interaction});
    content->Clear();
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UICommentInteraction);
}

CLASS_MEMBERS(UICommentInteraction, UIBase, OVERLOAD(Refresh, void()), OVERLOAD(Refresh, void(int, const EventArgs&)),
              OnRequest, OnAdditional)
