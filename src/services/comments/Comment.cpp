/*
 * Reads comments, replies and interactions from the server's rows, and defines how records are
 * copied and votes counted. Clone copies what a comment says and its votes, while CloneWithPlace
 * adds where it stands in a thread; BookComment merges arriving rows through the latter. Update
 * also makes a thread read its replies anew.
 */
#include "services/comments/Comment.h"

#include "app/helpers/Extensions.h"
#include "core/Utf.h"
#include "services/comments/BookComment.h"

Comment::Comment(const core::Json& row)
    : name(row.GetText("nickName")),
      ID(row.GetInt("id")),
      deputyID(row.GetInt("cmntId")),
      userID(row.GetText("userId")),
      bookID(row.GetText("bookId")),
      head(row.GetText("avatarUrl")),
      reply(row.GetText("beCmntdNickName")),
      attitude(Extensions::GetEnum<CommentAttitude>(row, "attitude")),
      laud(row.GetInt("likesCnt")),
      trample(row.GetInt("boosCnt")),
      content(row.GetText("commentText")),
      time(row.GetLong("createTime")) {
    // Without an address of a picture, the id of an avatar takes its place.
    if (head.empty()) head = row.GetText("avatarId");
}

void Comment::Clone(const Comment& comment) {
    name = comment.name;
    ID = comment.ID;
    userID = comment.userID;
    bookID = comment.bookID;
    head = comment.head;
    attitude = comment.attitude;
    laud = comment.laud;
    trample = comment.trample;
    content = comment.content;
    time = comment.time;
}

// Compares the text without the white space around it, and leaves ID out.
bool Comment::SaysTheSame(const Comment& other) const {
    return bookID == other.bookID && deputyID == other.deputyID && core::Trim(content) == core::Trim(other.content);
}

void Comment::CloneWithPlace(const Comment& comment) {
    Comment::Clone(comment);
    deputyID = comment.deputyID;
    reply = comment.reply;
}

// From a dislike to a like, laud changes by 1 - 0 and trample by 0 - 1; the same vote again
// changes nothing. The attitude is set last, because both changes are reckoned from the old one.
void Comment::Vote(CommentAttitude now) {
    const auto change = [&](CommentAttitude counted) { return (now == counted) - (attitude == counted); };
    laud += change(CommentAttitude::Laud);
    trample += change(CommentAttitude::Trample);
    attitude = now;
}

ReplyRef CommentInformationAdditional::Clone() const {
    auto copy = std::make_shared<CommentInformationAdditional>();
    copy->CloneWithPlace(*this);
    return copy;
}

ThreadRef CommentInformation::Clone() const {
    auto copy = std::make_shared<CommentInformation>();
    // Copies without the place, unlike the reply's Clone above; the number and pages of replies
    // are not taken over either.
    copy->Clone(*this);
    return copy;
}

void CommentInformation::Update(const CommentInformation& newer) {
    CloneWithPlace(newer);
    number = newer.number;
    // ReadPageOfAdditionals takes step 0 as the sign to drop the replies that the first page
    // lacks.
    step = 0;
}

CommentInformationInteraction::CommentInformationInteraction(const core::Json& row) : Comment(row) {
    // Other rows carry no answer, so their text stays in `content` and the kind stays None.
    if (row.GetInt("interactionType") == 0) return;
    kind = deputyID != 0 ? CommentKind::Additional : CommentKind::Main;
    // The row's own text is the answer and moves to content2, while the text it answers becomes
    // `content`. The name moves along to reply2.
    reply2 = std::exchange(reply, "");
    content2 = std::exchange(content, row.GetText("parentCommentText"));
}

void Submitter::Answer(const Comment& answered) {
    // The plain ID, not the key that BookComment makes for a reply.
    target = answered.ID;
    userID = answered.userID;
    reply = BookComment::FormatUserName(answered);
}

CLASS_MEMBERS(Comment, core::Object, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&), name, ID, deputyID, userID, bookID,
              index, head, reply, attitude, laud, trample, content, time, Clone)
CLASS_MEMBERS(CommentInformationAdditional, Comment, CONSTRUCTOR(), CONSTRUCTOR(const core::Json&),
              OVERLOAD(Clone, ReplyRef() const))
CLASS_MEMBERS(CommentInformation, Comment, CONSTRUCTOR(const core::Json&), CONSTRUCTOR(const Comment&), number, count,
              step, additionals, PROPERTY(Completed), OVERLOAD(Clone, ThreadRef() const))
CLASS_MEMBERS(CommentInformationInteraction, Comment, CONSTRUCTOR(const core::Json&), kind, reply2, content2)
CLASS_MEMBERS(Submitter, core::Object, CONSTRUCTOR(), bookID, commentID, target, userID, reply)
