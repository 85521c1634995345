/*
 * Shows columns of the comment store as scrolling lists that load page by page. Each kind of list
 * has a Refresh that takes its records from the store and passes them to ShowRecords, and a Fill
 * that puts one record into one row. ShowRecords updates the scroll and may ask for the next page
 * through OnScrollEnd, which calls onRequest. The request flag is set there and cleared by the
 * next ShowRecords, so the answer has to come back through Refresh.
 */
#include "screens/user/comments/CommentLists.h"

#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "ui/WaitAnew.h"

// Keeps a refused page from being asked for without end. At first asked and page are both 1, so
// nothing is due; once the page has moved to 2, asked is reset and the end being in view decides.
// If page 2 is refused, page still equals asked and the answer is false.
bool NextPage::IsDue(int page, const VirtualRows& list) {
    if (page == asked) return false;
    asked = 0;
    return list.ShowsEnd();
}

void UICommentContent::OnCreate() {
    scroll->onChange.Add(this, [this](engine::Vec2) {
        if (scroll->ShowsEnd()) OnScrollEnd();
    });
}

int UICommentContent::Page() const { return BookLogic::Instance->bookComment->Step(static_cast<int>(column)); }

// A list that lies behind another tab is filled before it was ever shown.
void UICommentContent::ShowRecords(std::vector<CommentRef> all, bool isComplete) {
    complete = isComplete;
    request = false;
    // Has to come before front() is read below.
    std::erase(all, nullptr);
    // What the reader has just written stands first, and is to be seen.
    const bool newFirst = all.size() > records.size() && !records.empty() && all.front()->ID != records.front()->ID;
    records = std::move(all);
    // A page above 1 means that the first one was answered. Until then an empty list shows as
    // waiting, not as empty.
    const bool known = Page() > 1;
    empty->SetActive(records.empty() && known);
    obj_waiting->SetActive(records.empty() && !known);

    // The new row is also kept in items, through which Clear can destroy it later.
    scroll->make = [this](int) { return &items.emplace_back(prefab.Create<ItemCommentBase>())->Owner(); };
    scroll->fill = [this](engine::SceneObject& row, int index) {
        Fill(row, records.at(static_cast<std::size_t>(index)));
        // The height is read after filling, as it may depend on the text.
        return row.Transform().Height();
    };
    const int count = static_cast<int>(records.size());
    // With records 7, 6 in place, 8, 7, 6 has a new first one and reloads, while 7, 6, 5 is just a
    // further page and updates.
    newFirst ? scroll->Reload(count) : scroll->Update(count);
    // Last, because whether the end is in view depends on the rows laid out above.
    if (next.IsDue(Page(), *scroll)) OnScrollEnd();
}

// The rows go before the records that fill reads. The fresh NextPage counts page 1 as asked for
// again.
void UICommentContent::Clear() {
    DestroyRows(*scroll, items);
    records.clear();
    request = false;
    next = {};
}

void UICommentContent::DestroyRows(VirtualRows& scroll, std::vector<engine::Ref<ItemCommentBase>>& rows) {
    // The scroll has to let go of its rows before they are destroyed.
    scroll.Reload(0);
    for (; !rows.empty(); rows.pop_back())
        if (rows.back()) rows.back()->Owner().Destroy();
}

void UICommentContent::OnScrollEnd() {
    if (request || complete) return;
    // Set before the call, so that an answer arriving within it can clear the flag.
    request = true;
    next.Ask(Page());
    onRequest(column);
}

// Asks again even while request is set, unlike OnScrollEnd, so a lost answer does not block the
// list.
void UICommentContent::OnClickRetry() {
    onRequest(column);
    UI::WaitAnew(*obj_waiting);
}

void UICommentContent::OnClickEditor(const CommentRef& comment) {
    if (comment) onEditor(comment);
}

// --- The kinds

void UICommentNormalList::Refresh() {
    const BookComment& store = *BookLogic::Instance->bookComment;
    Refresh(store.Comments(column), store.Complete(column));
}

void UICommentNormalList::Fill(engine::SceneObject& object, const CommentRef& record) {
    ItemComment& row = *engine::Ref(object.Get<ItemComment>());
    row.callback = [this](const CommentRef& comment) { OnClickEditor(comment); };
    row.callbackAdditional = [this](const CommentRef& comment) { OnClickAdditional(comment); };
    // The cast is unchecked: it relies on the records having come in as ThreadRef through Refresh.
    row.Refresh(std::static_pointer_cast<CommentInformation>(record));
}

void UICommentDynamicList::Fill(engine::SceneObject& row, const CommentRef& record) {
    engine::Ref(row.Get<ItemCommentBook>())->Refresh(std::static_pointer_cast<CommentInformation>(record));
}

void UICommentDynamicLikeList::Refresh() {
    const BookComment& store = *BookLogic::Instance->bookComment;
    Refresh(store.Like(), store.Complete(CommentColumn::Like));
}

void UICommentDynamicLikeList::Refresh(const std::vector<ThreadRef>& all, bool isComplete) {
    // Filtering can leave few rows of a page. If the end is then still in view, ShowRecords asks
    // for the next page.
    std::vector<CommentRef> liked;
    for (const ThreadRef& each : all)
        if (each && each->attitude == CommentAttitude::Laud) liked.push_back(each);
    ShowRecords(std::move(liked), isComplete);
}

void UICommentDynamicLikeList::Fill(engine::SceneObject& row, const CommentRef& record) {
    engine::Ref(row.Get<ItemCommentLike>())->Refresh(record);
}

void UICommentInteractList::Refresh() {
    const BookComment& store = *BookLogic::Instance->bookComment;
    Refresh(store.Interactions(), store.Complete(CommentColumn::Interaction));
}

void UICommentInteractList::Fill(engine::SceneObject& object, const CommentRef& record) {
    ItemCommentInteraction& row = *engine::Ref(object.Get<ItemCommentInteraction>());
    row.onEditor = [this](const CommentRef& comment) { OnClickEditor(comment); };
    row.onAdditional = [this](const CommentRef& comment) { OnClickAdditional(comment); };
    // Without a handler for the menu its button is hidden, so OnClickEditor is not reached from it
    // with an empty onEditor.
    row.btn_editor->Owner().SetActive(static_cast<bool>(onEditor));
    row.Refresh(std::static_pointer_cast<CommentInformationInteraction>(record));
}

CLASS_MEMBERS(UICommentContent, UI::UISubView, onRequest, onEditor, onAdditional, column, request, complete, items,
              Clear, OnScrollEnd, OnClickRetry, OnClickEditor, OnClickAdditional)
CLASS_MEMBERS(UICommentNormalList, UICommentContent, OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(const std::vector<ThreadRef>&, bool)))
CLASS_MEMBERS(UICommentDynamicList, UICommentNormalList)
CLASS_MEMBERS(UICommentDynamicLikeList, UICommentContent, OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(const std::vector<ThreadRef>&, bool)))
CLASS_MEMBERS(UICommentInteractList, UICommentContent, OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(const std::vector<InteractionRef>&, bool)))
