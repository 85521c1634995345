#pragma once

// The comments that the screens are showing. BookLogic's requests fill it (CommentRequests.cpp), and a screen that
// closes resets its columns. Hot, New and Dynamic are lists of keys into one table, so a comment that stands in two of
// them is one record. Its key is its id. Among what the reader has written are replies too, which a server may number
// apart: theirs is below 0.

#include <map>

#include "core/Delegate.h"
#include "services/LastWords.h"
#include "services/comments/Comment.h"

class BookComment : public core::Object {
    CLASS_TYPE(BookComment)

public:
    static constexpr int Capacity = 5;  // columns

    std::string book;  // empty for the reader's own lists
    CommentType type = CommentType::Normal;
    CommentLevel level = CommentLevel::EveryOne;

    // --- Columns
    std::vector<ThreadRef> Comments(CommentColumn column) const;  // null for a key that has no record
    const std::vector<ThreadRef>& Like() const { return like; }
    const std::vector<InteractionRef>& Interactions() const { return interactions; }
    ThreadRef Find(int key) const;
    static int KeyOf(int ID, int deputyID) { return deputyID != 0 ? ~ID : ID; }

    // `index`: a column, or -1 for none. `insert`: a place in it, or -1 for its end. What is there keeps its place, its
    // replies, and the vote that is still on its way.
    void AddOrReplace(int index, const ThreadRef& information, int insert);
    void AddOrReplaceLike(const ThreadRef& information);
    void AddOrReplaceInteraction(const InteractionRef& information);
    void AttitudeChange(int key, CommentAttitude attitude, int laud, int trample);
    void Remove(int key);  // with its replies; it stays among the liked ones
    void Reset(const std::vector<CommentColumn>& columns);

    // --- Their pages
    int Step(int index) const;  // the one to ask for next
    bool Complete(CommentColumn column) const;
    void StepUpdate(int index, int step, int count);
    void PageRead(int index, int page, int pages, int rows);
    void RowGone(CommentColumn column);  // on the server too

    // --- The replies of the comment `key`
    void AddOrReplaceAdditional(int key, const ReplyRef& information, int insert);
    void ReadPageOfAdditionals(int key, const core::Json& page);
    void AttitudeChangeAdditional(int key, int additionalID, CommentAttitude attitude, int laud, int trample);
    void RemoveAdditional(int key, int additionalID);
    void StepUpdateAdditional(int key, int step, int count);
    void UpdateCommentAdditionalNumber(int key, int variable);  // tells the screens

    // --- What the reader says
    LastWords votes;  // by VoteOn
    static std::string VoteOn(int ID, int deputyID);
    ThreadRef current = std::make_shared<CommentInformation>();              // the comment that was sent last
    ReplyRef additional = std::make_shared<CommentInformationAdditional>();  // and the reply
    // Whether this one of them is online now.
    core::Signal<const CommentRef&, bool> onSubmitted{"BookComment.onSubmitted"};

    // --- For the screens
    static int FormatCommentID(const Comment& comment) { return comment.deputyID != 0 ? comment.deputyID : comment.ID; }
    static std::string FormatUserName(const Comment& comment);
    // With tags. Both parts go in as they are: see engine::AsLiteral.
    static std::string FormatReply(const std::string& reply, const std::string& content);

private:
    void KeepVote(Comment& arrived) const;
    void VoteAmongLiked(int ID, int deputyID, CommentAttitude attitude, int laud, int trample);

    std::map<int, ThreadRef> comment;
    std::vector<ThreadRef> like;
    std::vector<InteractionRef> interactions;
    std::vector<std::vector<int>> column = std::vector<std::vector<int>>(3);
    std::vector<int> step = std::vector<int>(Capacity, 1), count = std::vector<int>(Capacity, 0);
    std::vector<GoneRows> gone = std::vector<GoneRows>(Capacity);
};
