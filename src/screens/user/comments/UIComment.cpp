/*
 * Runs the comment page of a book. The lists report taps through the callbacks bound in OnCreate;
 * OnEditor notes the ID of the tapped comment and opens the menu, whose removal and report buttons
 * then act on that ID. Data is asked for through BookLogic, and leaving the page resets both of
 * its columns in the store.
 */
#include "screens/user/comments/UIComment.h"

#include "screens/library/book/BookScreens.h"
#include "screens/user/comments/UICommentAdditional.h"
#include "screens/user/comments/UICommentSubmit.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"

void UIComment::OnCreate() {
    UICommentTabs::OnCreate();
    for (const auto& list : contents) {
        list->onEditor = {this, &UIComment::OnEditor};
        list->onAdditional = {this, &UIComment::OnAdditional};
    }
    btn_submit->onClick.Add({this, &UIComment::OnClickSubmit});
}

void UIComment::Init(const BookRef& book) {
    toggle->DesignatedIndex(0);
    widget->Close();
    // Shown before the picture is asked for, so that the callback, whenever it comes, has the last
    // word. Without a book the default banner stays.
    SetActiveDefaultBanner(true);
    if (book) img_cover->CreateAsset(book->banner, book->ID, 0, [this] { SetActiveDefaultBanner(false); });
    Refresh();
}

void UIComment::SetActiveDefaultBanner(bool active) {
    if (defaultBanner) defaultBanner->SetActive(active);
}

void UIComment::OnEditor(const CommentRef& comment) {
    if (!comment) return;
    commentID = comment->ID;
    // One menu entry serves both cases: deletion for the reader's own comment, a report for
    // another's.
    widget->OfferRemoval(0, UICommentWidget::IsOwn(*comment), {this, &UIComment::OnClickDelete},
                         {this, &UIComment::OnClickReport});
    widget->Refresh();
    widget->SetActive(true);
}

void UIComment::OnRequest(CommentColumn column) { BookLogic::Instance->RequestComment(column); }

void UIComment::OnAdditional(const CommentRef& comment) {
    // FormatCommentID picks the ID to open, as the record may be a reply.
    if (comment) CtrlCommentAdditional::OpenWith(comment->bookID, BookComment::FormatCommentID(*comment));
}

void UIComment::OnClickDelete() { BookLogic::Instance->RequestCommentDelete(commentID); }
void UIComment::OnClickReport() { BookLogic::Instance->RequestCommentReport(commentID); }

void UIComment::OnClickSubmit() {
    // Nothing opens when the level check fails.
    if (CtrlCommentSubmit::CheckLevel()) Submit();
}

void UIComment::Submit() {
    CtrlCommentSubmit::OpenWith(std::make_shared<Submitter>(BookLogic::Instance->OrCurrentBook()));
}

void UIComment::OnClickClose() {
    // Drops both columns, so that their old contents do not carry over to the next book.
    BookLogic::Instance->bookComment->Reset({CommentColumn::Hot, CommentColumn::New});
    BookScreens::Close(UI::EUIPanel::UIComment);
}

void CtrlComment::ShowAfterUpdate() {
    if (view) view->Init(book);
}

CLASS_MEMBERS(UIComment, UICommentTabs, ACCESSOR(default, DefaultBanner), commentID,
              OVERLOAD(Init, void(const BookRef&)), SetActiveDefaultBanner, OnEditor, OnAdditional, OnClickDelete,
              OnClickReport, OnClickSubmit, Submit)
CLASS_MEMBERS(CtrlComment, UI::UICtrlBase, view, book)
