#pragma once

// What readers write. A reply is called an "additional"; replies have no replies of their own, but may name the one
// that they answer.

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "services/comments/CommentKinds.h"

class Comment : public core::Object {
    CLASS_TYPE(Comment)

public:
    Comment() = default;
    explicit Comment(const core::Json& row);

    std::string name;
    int ID = 0;
    int deputyID = 0;  // of a reply: the comment that it belongs to
    std::string userID, bookID;
    int index = 0;  // only the file knows it
    std::string head;
    std::string reply;                                 // the name of whom it answers
    CommentAttitude attitude = CommentAttitude::None;  // the reader's own
    int laud = 0, trample = 0;
    std::string content;
    std::int64_t time = 0;

    // Takes over all but its place in a thread.
    virtual void Clone(const Comment& comment);
    // A reply and a comment may have the same id.
    bool Is(int ID, int deputyID) const { return this->ID == ID && this->deputyID == deputyID; }
    bool SaysTheSame(const Comment& other) const;  // in the same place
    void CloneWithPlace(const Comment& comment);
    // The reader's own vote, which is counted in place of the last one.
    void Vote(CommentAttitude now);
};
using CommentRef = std::shared_ptr<Comment>;

class CommentInformationAdditional : public Comment {
    CLASS_TYPE(CommentInformationAdditional)

public:
    CommentInformationAdditional() = default;
    explicit CommentInformationAdditional(const core::Json& row) : Comment(row) {}

    using Comment::Clone;
    std::shared_ptr<CommentInformationAdditional> Clone() const;
};
using ReplyRef = std::shared_ptr<CommentInformationAdditional>;

// Rows that have gone from a list since its last page came. Those behind them have moved up, in the end onto a page
// that was read, which has to be asked for once more then.
struct GoneRows {
    int onPage = 1;  // so many rows has a page
    int count = 0;
    bool ReachAnotherPage() { return count++ % std::max(1, onPage) == 0; }
};

// A comment with its replies.
class CommentInformation : public Comment {
    CLASS_TYPE(CommentInformation)

public:
    explicit CommentInformation(const core::Json& row = {}) : Comment(row), number(row.GetInt("cmntCnt")) {}
    explicit CommentInformation(const Comment& comment) { CloneWithPlace(comment); }

    int number = 0;                     // of its replies
    int count = 0, step = 0;            // their pages, and the last one that came
    std::vector<ReplyRef> additionals;  // so far
    GoneRows gone;

    bool Completed() const { return step >= count; }
    using Comment::Clone;
    std::shared_ptr<CommentInformation> Clone() const;  // without its replies
    // Its replies stay until the first page has come anew, for which whoever opens the thread asks.
    void Update(const CommentInformation& newer);
};
using ThreadRef = std::shared_ptr<CommentInformation>;

// Somebody answered or liked what the reader wrote, which is `content`.
class CommentInformationInteraction : public Comment {
    CLASS_TYPE(CommentInformationInteraction)

public:
    explicit CommentInformationInteraction(const core::Json& row = {});

    CommentKind kind = CommentKind::None;
    std::string reply2, content2;  // whom the answer names, and its text
};
using InteractionRef = std::shared_ptr<CommentInformationInteraction>;

// What a text in the editor is going to be.
class Submitter : public core::Object {
    CLASS_TYPE(Submitter)

public:
    static constexpr int kNone = -1;

    Submitter() = default;
    explicit Submitter(std::string bookID, int commentID = kNone) : bookID(std::move(bookID)), commentID(commentID) {}
    void Answer(const Comment& answered);  // a reply inside the thread

    std::string bookID;
    int commentID = kNone;      // none: a new comment
    int target = kNone;         // the reply that is answered; none: the comment itself
    std::string userID, reply;  // id and name of that reply's author
};
using SubmitterRef = std::shared_ptr<Submitter>;
