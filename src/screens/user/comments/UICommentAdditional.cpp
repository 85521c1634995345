/*
 * Shows one comment with its replies and loads further replies page by page. Init clears the page
 * and asks for the first page if none has come; each later refresh reads the thread from the store
 * by commentID and updates the list. Reaching the end of the list asks for the page after `step`,
 * with `request` holding back a second call until the next refresh. The menu of a reply and the
 * submit button both end in Submit, which differs only in whom it answers.
 */
#include "screens/user/comments/UICommentAdditional.h"

#include "screens/user/ServiceViews.h"
#include "screens/user/comments/UICommentSubmit.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "ui/UIManager.h"
#include "ui/WaitAnew.h"

namespace {
constexpr int kHeadRow = 0, kReplyRow = 1;
// Space below the comment in the head row, on top of the comment's own height.
constexpr float kRepliesCountHeight = 86;
}  // namespace

void UICommentAdditional::OnCreate() {
    UIBase::OnCreate();
    scroll->kindOf = [](int index) { return index == 0 ? kHeadRow : kReplyRow; };
    scroll->make = {this, &UICommentAdditional::MakeRow};
    scroll->fill = {this, &UICommentAdditional::FillRow};
    // The card is placed by the rows in view, so it has to follow each scroll.
    scroll->onChange.Add(this, [this](engine::Vec2) {
        PlaceCard();
        if (scroll->ShowsEnd()) OnScrollEnd();
    });
    btn_submit->onClick.Add({this, &UICommentAdditional::OnClickSubmit});
    btn_back->onClick.Add({this, &UICommentAdditional::OnClickBack});
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_CommentAdditional, [this] { Refresh(); });
}

void UICommentAdditional::Init(const std::string& book, int comment) {
    bookID = book;
    commentID = comment;
    SetActive(true);
    // Also sets current to null, so that the Refresh below does not take a thread missing from the
    // store for a deleted one.
    Clear();
    BookLogic& library = *BookLogic::Instance;
    // A step of 0 means that no page of replies has come yet; otherwise the stored ones are shown
    // without asking again.
    if (const ThreadRef thread = library.bookComment->Find(commentID); thread && thread->step == 0)
        library.RequestCommentAdditional(thread->bookID, thread->ID, 1);
    Refresh();
    widget->Close();
}

void UICommentAdditional::Refresh() {
    const ThreadRef thread = BookLogic::Instance->bookComment->Find(commentID);
    // Only a thread that was already on show can have been deleted; before that, a missing one
    // just leaves the page empty.
    if (!thread && current) return OnClickBack();  // it was deleted meanwhile
    Refresh(thread);
}

void UICommentAdditional::Refresh(const ThreadRef& comment) {
    if (!comment) return;
    current = comment;
    // A refresh allows the next page to be asked for again.
    request = false;
    txt_number->SetText(std::to_string(current->number) + " Replies");
    // What the reader has just written stands first, and is to be seen.
    const bool newFirst = current->additionals.size() > replies.size() && !replies.empty() &&
                          current->additionals.front() != replies.front();
    // Replaced only after the comparison above, which needs the old list. From B, A to C, B, A the
    // front differs and the list reloads; from B, A to B, A, Z it is only updated and keeps its
    // place.
    replies = current->additionals;
    // The extra row is the comment itself, at index 0.
    const int rows = 1 + static_cast<int>(replies.size());
    newFirst ? scroll->Reload(rows) : scroll->Update(rows);
    PlaceCard();
    // Waiting is shown only while replies are known to exist and no page has arrived.
    obj_waiting->SetActive(replies.empty() && current->number > 0 && current->step == 0);
    if (next.IsDue(current->step + 1, *scroll)) OnScrollEnd();
}

void UICommentAdditional::Clear() {
    // items holds the reply rows alone; the head is not among them and is used again.
    UICommentContent::DestroyRows(*scroll, items);
    replies.clear();
    current = nullptr;
    next = {};
}

// --- The list

engine::SceneObject* UICommentAdditional::MakeRow(int kind) {
    if (kind == kHeadRow) return head.Get();
    ItemCommentAdditional* const row = prefab.Create<ItemCommentAdditional>();
    row->callback = {this, &UICommentAdditional::OnClickComment};
    items.push_back(row);
    return &row->Owner();
}

float UICommentAdditional::FillRow(engine::SceneObject& row, int index) {
    if (index > 0) {
        const engine::Ref reply = row.Get<ItemCommentAdditional>();
        // Row 1 shows reply 0, as the head takes the first index.
        reply->Refresh(current, replies.at(static_cast<std::size_t>(index - 1)));
        return row.Transform().Height();
    }
    // Refreshed first, because this sets the height that is read below. A comment 300 high makes a
    // head row of 386.
    self->Refresh(current);
    engine::RectTransform& place = self->Transform();
    place.Place(0, 0, row.Transform().Width(), place.Height());
    return place.Height() + kRepliesCountHeight;
}

// Rows reach further out of view than the card's corners are round.
void UICommentAdditional::PlaceCard() {
    // Row 0 is left out, so the card lies behind the replies only, and is hidden when none has a
    // row.
    const engine::SceneObject* const first = scroll->RowOf(std::max(1, scroll->FirstShown()));
    card->SetActive(first != nullptr);
    if (!first) return;
    const engine::RectTransform& from = first->Transform();
    // With the first row in view at 3 and five rows shown, this is row 7.
    const engine::RectTransform& to = scroll->RowOf(scroll->FirstShown() + scroll->ShownCount() - 1)->Transform();
    // Offsets grow upwards while Place counts down from the top, hence the minus: a top of -400
    // and a bottom of -1000 give a place of 400 and a height of 600.
    card->Transform().Place(from.OffsetMin().x, -from.OffsetMax().y, from.Width(),
                            from.OffsetMax().y - to.OffsetMin().y);
}

void UICommentAdditional::OnScrollEnd() {
    // Scrolling calls this many times over, so a running request or a completed thread ends it
    // here.
    if (!current || request || current->Completed()) return;
    request = true;
    next.Ask(current->step + 1);
    BookLogic::Instance->RequestCommentAdditional(current->bookID, current->ID, current->step + 1);
}

void UICommentAdditional::OnClickRetry() {
    // Does not look at `request`, so it asks again even while an earlier call is still unanswered.
    if (current) BookLogic::Instance->RequestCommentAdditional(current->bookID, current->ID, current->step + 1);
    UI::WaitAnew(*obj_waiting);
}

// --- The menu of a reply

void UICommentAdditional::OnClickComment(const ReplyRef& reply) {
    if (!reply) return;
    // Kept for the menu buttons, which are tapped later and get no reply passed to them.
    additional = reply;
    RefreshWidget(UICommentWidget::IsOwn(*reply));
}

void UICommentAdditional::RefreshWidget(bool isSelf) {
    widget->SetText(0, "Reply");
    widget->AddListener(0, {this, &UICommentAdditional::OnClickReply});
    widget->OfferRemoval(1, isSelf, {this, &UICommentAdditional::OnClickDelete},
                         {this, &UICommentAdditional::OnClickReport});
    widget->SetActive(true);
}

void UICommentAdditional::OnClickDelete() {
    // Both are needed, as Clear sets current to null when the page closes.
    if (current && additional) BookLogic::Instance->RequestCommentAdditionalDelete(bookID, current->ID, additional->ID);
}

void UICommentAdditional::OnClickReport() {
    if (current && additional) BookLogic::Instance->RequestCommentAdditionalReport(bookID, current->ID, additional->ID);
}

// --- Answering

void UICommentAdditional::OnClickReply() {
    if (CtrlCommentSubmit::CheckLevel()) Submit(false);
}

void UICommentAdditional::OnClickSubmit() {
    if (CtrlCommentSubmit::CheckLevel()) Submit(true);
}

void UICommentAdditional::Submit(bool master) {
    // With `master` the comment itself is answered; otherwise a reply must have been chosen from
    // its menu.
    if (!current || (!master && !additional)) return;
    const auto submitter = std::make_shared<Submitter>(BookLogic::Instance->OrCurrentBook(bookID), current->ID);
    if (!master) submitter->Answer(*additional);
    CtrlCommentSubmit::OpenWith(submitter);
}

void UICommentAdditional::OnClickBack() {
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UICommentAdditional);
    // Without this a request still open would block loading when the page is opened next.
    request = false;
    Clear();
}

void CtrlCommentAdditional::OpenWith(const std::string& bookID, int commentID) {
    UI::UIManager::instance->Open<CtrlCommentAdditional>([&](CtrlCommentAdditional& screen) {
        // Both values wait here until ShowAfterUpdate passes them to Init.
        screen.bookID = bookID;
        screen.commentID = commentID;
    });
}

void CtrlCommentAdditional::ShowAfterUpdate() {
    if (view) view->Init(bookID, commentID);
}

CLASS_MEMBERS(UICommentAdditional, UIBase, bookID, commentID, request, current, additional, items,
              OVERLOAD(Init, void(const std::string&, int)), OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(int, const EventArgs&)), OVERLOAD(Refresh, void(const ThreadRef&)), RefreshWidget,
              Clear, OnScrollEnd, OnClickRetry, OnClickComment, OnClickReport, OnClickDelete, OnClickReply,
              OnClickSubmit, Submit, OnClickBack)
CLASS_MEMBERS(CtrlCommentAdditional, UI::UICtrlBase, view, bookID, commentID)
