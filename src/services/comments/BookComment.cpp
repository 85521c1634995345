/*
 * Holds the comments on show: one table of records by key, columns that list those keys, and
 * separate lists for liked comments and interactions. Arriving rows pass through KeepVote, so that
 * a vote the server has not answered yet is not undone, and are then merged into the record that
 * is there. PageRead and RowGone keep the number of the page to ask for next, and step back when
 * deletions move unread rows onto a page that was read. Threads do the same for their replies with
 * a step of their own.
 */
#include "services/comments/BookComment.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/EventManager.h"
#include "app/helpers/Extensions.h"

namespace {

// Compares with the signed size, so -1, which stands for no column or no place, is simply outside.
template <class Items>
bool HasPlace(const Items& items, int index) {
    return index >= 0 && index < std::ssize(items);
}

// With three items, place 1 puts the new one before the second, while 3 and -1 both put it at the
// end.
template <class Items, class Item>
void InsertOrAppend(Items& items, const Item& item, int place) {
    items.insert(HasPlace(items, place) ? items.begin() + place : items.end(), item);
}

// The iterator points into the thread's own replies, and holds only until they are changed.
auto ReplyOf(CommentInformation& thread, int ID) {
    return std::ranges::find_if(thread.additionals, [ID](const ReplyRef& each) { return each && each->ID == ID; });
}

// Needs both numbers, since a reply and a comment may share an ID. The list remains the owner of
// the result.
Comment* LikedOf(const std::vector<ThreadRef>& like, int ID, int deputyID) {
    const auto found =
        std::ranges::find_if(like, [=](const ThreadRef& each) { return each && each->Is(ID, deputyID); });
    return found == like.end() ? nullptr : found->get();
}

// Sets the counts as given, unlike Comment::Vote, which works out the change from the vote before.
void SetVotes(Comment* comment, CommentAttitude attitude, int laud, int trample) {
    if (!comment) return;
    comment->attitude = attitude;
    comment->laud = laud;
    comment->trample = trample;
}

}  // namespace

// --- Columns

std::vector<ThreadRef> BookComment::Comments(CommentColumn which) const {
    std::vector<ThreadRef> records;
    // There are fewer lists of keys than columns with pages; for a column without one the result
    // is empty.
    if (const int index = static_cast<int>(which); HasPlace(column, index))
        for (const int id : column[index]) records.push_back(Find(id));
    return records;
}

ThreadRef BookComment::Find(int key) const { return Extensions::GetValue(comment, key); }

void BookComment::AddOrReplace(int index, const ThreadRef& information, int insert) {
    if (!information) return;
    // Must come before the merge, which copies the attitude and both counts from the arrived row.
    KeepVote(*information);
    // A reply with ID 7 gets the key ~7, which is -8, and cannot meet the comment 7.
    const int key = KeyOf(information->ID, information->deputyID);
    ThreadRef& known = comment[key];
    // Replies of different threads may still meet at one key; then the newer record takes the
    // place of the older. Otherwise the record is updated in place, which keeps its replies and
    // the pointers that others hold.
    if (known && known->deputyID == information->deputyID)
        known->Update(*information);
    else
        known = information;
    // A page that is asked for again brings rows that are listed already; they must not appear
    // twice.
    if (HasPlace(column, index) && std::ranges::count(column[index], key) == 0)
        InsertOrAppend(column[index], key, insert);
}

void BookComment::AddOrReplaceLike(const ThreadRef& information) {
    if (!information || LikedOf(like, information->ID, information->deputyID)) return;
    KeepVote(*information);
    like.push_back(information);
}

void BookComment::AddOrReplaceInteraction(const InteractionRef& information) {
    const auto same = [&](const InteractionRef& each) {
        return each && each->ID == information->ID && each->userID == information->userID;
    };
    if (information && std::ranges::none_of(interactions, same)) interactions.push_back(information);
}

std::string BookComment::VoteOn(int ID, int deputyID) { return fmt::format("{}/{}", deputyID, ID); }

// Counts the unanswered vote into a fresh row. If the row says 4 likes and no vote, and a like is
// on its way, it becomes 5; if the row has that like already, nothing changes.
void BookComment::KeepVote(Comment& arrived) const {
    const core::Json& vote = votes.Unanswered(VoteOn(arrived.ID, arrived.deputyID));
    if (!vote.IsNull()) arrived.Vote(Extensions::GetEnum<CommentAttitude>(vote, "attitude"));
}

void BookComment::AttitudeChange(int key, CommentAttitude attitude, int laud, int trample) {
    SetVotes(Find(key).get(), attitude, laud, trample);
    // The liked list is searched apart, because its record need not be the one in the table.
    VoteAmongLiked(key, 0, attitude, laud, trample);
}

// What is no longer liked leaves the server's list.
void BookComment::VoteAmongLiked(int ID, int deputyID, CommentAttitude attitude, int laud, int trample) {
    Comment* const liked = LikedOf(like, ID, deputyID);
    SetVotes(liked, attitude, laud, trample);
    // The record itself stays in `like` with its new votes; only the paging learns that the
    // server's list is one row shorter.
    if (liked && attitude != CommentAttitude::Laud) RowGone(CommentColumn::Like);
}

void BookComment::Remove(int key) {
    const auto isReply = [key](const ThreadRef& each) { return each && key > 0 && each->deputyID == key; };
    // The columns go first: isReply looks the keys up in the table, and would no longer recognise
    // the replies once their records were erased.
    for (int index = 0; index < std::ssize(column); ++index) {
        auto goes = std::erase_if(column[index], [&](int each) { return each == key || isReply(Find(each)); });
        for (; goes > 0; --goes) RowGone(static_cast<CommentColumn>(index));
    }
    std::erase_if(comment, [&](const auto& each) { return each.first == key || isReply(each.second); });
}

void BookComment::Reset(const std::vector<CommentColumn>& columns) {
    type = CommentType::Normal;
    for (const CommentColumn which : columns) {
        const int index = static_cast<int>(which);
        if (which == CommentColumn::Like) like.clear();
        if (which == CommentColumn::Interaction) interactions.clear();
        // Done before the check below, because columns without a list of keys have pages too.
        if (HasPlace(step, index)) step[index] = 1;
        if (!HasPlace(column, index)) continue;
        column[index].clear();
        // The reader's own list may still be showing records.
        if (column.at(static_cast<std::size_t>(CommentColumn::Dynamic)).empty()) comment.clear();
    }
}

// --- Pages

int BookComment::Step(int index) const { return HasPlace(step, index) ? step[index] : 1; }

// After page 1 of 3 the step is 2 and more is to come; after page 3 it is 4 and the column is
// complete. It also counts as complete before any page has come, with step 1 and no pages.
bool BookComment::Complete(CommentColumn which) const {
    const int index = static_cast<int>(which);
    return !HasPlace(count, index) || Step(index) > count[index];
}

void BookComment::StepUpdate(int index, int next, int pages) {
    if (!HasPlace(step, index) || !HasPlace(count, index)) return;
    step[index] = next;
    count[index] = pages;
}

// Starts the count of gone rows anew, with the number of rows on this page as the page size.
void BookComment::PageRead(int index, int page, int pages, int rows) {
    StepUpdate(index, page + 1, pages);
    if (HasPlace(gone, index)) gone[index] = {rows};
}

// With 20 rows to a page, the first row that goes pulls one unread row onto the page before, so
// the step falls by one; the next 19 change nothing, and the 21st lowers it again. Complete is
// true for an index outside the columns, so it also guards `gone[index]`.
void BookComment::RowGone(CommentColumn which) {
    const int index = static_cast<int>(which);
    if (!Complete(which) && gone[index].ReachAnotherPage()) step[index] = std::max(1, step[index] - 1);
}

// --- Replies

void BookComment::AddOrReplaceAdditional(int key, const ReplyRef& information, int insert) {
    const ThreadRef thread = Find(key);
    if (!thread || !information) return;
    KeepVote(*information);
    if (const auto known = ReplyOf(*thread, information->ID); known != thread->additionals.end())
        (*known)->CloneWithPlace(*information);
    else
        InsertOrAppend(thread->additionals, information, insert);
}

void BookComment::AttitudeChangeAdditional(int key, int additionalID, CommentAttitude attitude, int laud, int trample) {
    if (const ThreadRef thread = Find(key))
        if (const auto known = ReplyOf(*thread, additionalID); known != thread->additionals.end())
            SetVotes(known->get(), attitude, laud, trample);
    // In the liked list a reply is found by its own ID together with its thread's key as deputyID.
    VoteAmongLiked(additionalID, key, attitude, laud, trample);
}

void BookComment::RemoveAdditional(int key, int additionalID) {
    const ThreadRef thread = Find(key);
    if (!thread) return;
    const auto known = ReplyOf(*thread, additionalID);
    if (known == thread->additionals.end()) return;
    thread->additionals.erase(known);
    // Here `step` is the last page read, not the next one as in the columns, so it may fall to 0,
    // which makes page 1 the next. `number` is left to UpdateCommentAdditionalNumber.
    if (!thread->Completed() && thread->gone.ReachAnotherPage()) thread->step = std::max(0, thread->step - 1);
}

// The first page of a thread that is read anew ends what was known of it: some replies were deleted, and new ones stand
// first.
void BookComment::ReadPageOfAdditionals(int key, const core::Json& page) {
    const ThreadRef thread = Find(key);
    const int number = page.GetInt("currentPage");
    // If Update set the step to 0 while page 3 was on its way, 3 is above 1 and the page is
    // dropped; taking it would leave a gap.
    if (!thread || number > thread->step + 1) return;  // a later page than the next was asked for before
    std::vector<int> ids;
    for (const core::Json& row : page["rows"].Items()) {
        const auto reply = std::make_shared<CommentInformationAdditional>(row);
        AddOrReplaceAdditional(key, reply, -1);
        ids.push_back(reply->ID);
    }
    // A reply that is not on the page gets the number of ids, one past the last place.
    const auto placeOnPage = [&](const ReplyRef& reply) { return std::ranges::find(ids, reply->ID) - ids.begin(); };
    // Known replies kept their old places when they were merged, hence the sorting into the page's
    // order. This has to precede StepUpdateAdditional, which overwrites the step tested here.
    if (thread->step == 0) {
        std::erase_if(thread->additionals,
                      [&](const ReplyRef& each) { return !each || placeOnPage(each) == std::ssize(ids); });
        std::ranges::stable_sort(thread->additionals, {}, placeOnPage);
    }
    StepUpdateAdditional(key, number, page.GetInt("totalPage"));
    thread->gone = {static_cast<int>(ids.size())};
}

void BookComment::StepUpdateAdditional(int key, int last, int pages) {
    const ThreadRef thread = Find(key);
    if (!thread) return;
    thread->step = last;
    thread->count = pages;
}

void BookComment::UpdateCommentAdditionalNumber(int key, int variable) {
    // The sum is made in 64 bits so that it cannot overflow before it is clamped; 0 and -1 give 0.
    // The event goes out even when there is no such thread.
    if (const ThreadRef thread = Find(key))
        thread->number =
            static_cast<int>(std::clamp<std::int64_t>(std::int64_t{thread->number} + variable, 0, INT32_MAX));
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

// --- For the screens

std::string BookComment::FormatUserName(const Comment& comment) {
    return comment.name.empty() ? comment.userID : comment.name;
}

std::string BookComment::FormatReply(const std::string& reply, const std::string& content) {
    return reply.empty() ? content : "Reply<color=#7F5CF4>@" + reply + "</color>:" + content;
}

CLASS_MEMBERS(BookComment, core::Object, CONSTRUCTOR(), Capacity, comment, like, interactions, column, current,
              additional, book, type, level, step, count, Comments, NAMED(Like, &BookComment::like),
              NAMED(Interactions, &BookComment::interactions), Find, AddOrReplace, AddOrReplaceLike,
              AddOrReplaceInteraction, AttitudeChange, Remove, Reset, Step, Complete, StepUpdate,
              AddOrReplaceAdditional, AttitudeChangeAdditional, RemoveAdditional, StepUpdateAdditional,
              UpdateCommentAdditionalNumber, FormatCommentID, FormatUserName, FormatReply)
