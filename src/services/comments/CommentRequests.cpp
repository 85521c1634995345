// What BookLogic asks the server about comments, and what the replies change in its BookComment.

#include <algorithm>

#include "app/texts/BlockedTextLogic.h"
#include "app/time/TimeUtils.h"
#include "core/Utf.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/Refusal.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "services/RedDotLogic.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "services/comments/BookCommentCache.h"
#include "ui/InFront.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

namespace {

using Message = ENetProtocolId;
// TellIfRefused takes this key for texts and votes. Deletions are told without it, and page
// requests go through RefusedQuietly.
constexpr const char* kCommentError = "Notice_BookError";

// One number serves as the index of a list in BookComment and, for Hot and New, as the "type" in
// the request, so the two must stay the same.
int IndexOf(CommentColumn column) { return static_cast<int>(column); }

// Checks one answered page against the step its list has reached, then hands its rows to `keep`,
// which stores them. Record is the type built from each row, so one reader serves comments and
// interactions.
template <class Record, class Keep>
void ReadPage(BookComment& store, int column, const Json& page, Keep keep) {
    // Capped one below the largest int, so that the number of a following page still fits.
    const int number = std::min(page.GetInt("currentPage"), INT32_MAX - 1);
    // Where there are no comments, there may be no page.
    if (page.IsNull() && store.Step(column) == 1) return store.StepUpdate(column, 2, 0);
    // A later page than the next was asked for before the list was opened anew.
    if (page.IsNull() || number > store.Step(column)) return;
    // The rows go in before PageRead moves the list on. Pages at or below the current step are
    // read, so a repeated page reaches `keep` again, which replaces what is there.
    for (const Json& row : page["rows"].Items()) keep(std::make_shared<Record>(row));
    store.PageRead(column, number, page.GetInt("totalPage"), static_cast<int>(page["rows"].Count()));
}

// A login tells how much the reader has written and liked. In between the server's lists know it: a comment that is
// deleted takes others along, and a vote may be refused.
struct Count {
    // The paged list whose rows are counted. The rows themselves are not stored.
    Message list;
    // Reads the number that the reader sees now. CountAnew compares it before and after an answer
    // and writes the new one through `set`.
    int (PlayerData::*get)() const;
    void (PlayerData::*set)(int);
};
// Counts a list from its first and last page alone. With 20 rows on page 1 of 3, it asks for page
// 3 with `before` = 2 * 20 = 40, and 7 rows there make 47. This relies on every page before the
// last being as full as the first.
void CountAnew(const Count& which, int page = 1, int before = 0) {
    // `shown` is taken when the question is asked, not when the answer comes, so that a change in
    // between can be noticed. A failed answer leaves the number as it was.
    const auto count = [=, shown = (*PlayerLogic::playerData.*which.get)()](const NetProtocol& reply) {
        if (reply.code != 0) return;
        // The reader has liked or written something since, which this answer does not know.
        if ((*PlayerLogic::playerData.*which.get)() != shown) return CountAnew(which);
        // A reply without rows counts as 0, which is right for an empty list: `before` is 0 on
        // page 1, so the number becomes 0.
        const Json& found = reply.data["page"];
        const int rows = static_cast<int>(found["rows"].Count()), last = found.GetInt("totalPage");
        if (page == 1 && last > 1) return CountAnew(which, last, (last - 1) * rows);
        (*PlayerLogic::playerData.*which.set)(before + rows);
    };
    // Page and `before` travel in the closure, so the second question carries on from the first
    // without any state in BookLogic.
    NetProtocolManager::Ask(which.list, Json::Object({{"currentPage", page}}), {BookLogic::Instance, count});
}
// Asked for after a text went online or was deleted. The number is not raised or lowered by one,
// since one deletion can take several texts along.
void CountOwnComments() {
    CountAnew({Message::BookCommentDynamicList, &PlayerData::commentCount, &PlayerData::SetCommentCount});
}
// Asked for after a deletion and after a refused vote, as the number shown may by then include a
// like that the server does not have.
void CountOwnLikes() {
    CountAnew({Message::BookCommentDynamicLikeList, &PlayerData::giveLikeCount, &PlayerData::SetGiveLikeCount});
}

// A deleted text leaves today's likes, and its replies with it. `thread` is 0 for a comment.
void ForgetLikes(int ID, int thread) {
    // The loop walks a copy of the list, because Remove changes the list itself. With ID 12 and
    // thread 0 it drops the like of comment 12 and the likes of replies whose deputyID is 12. With
    // ID 7 and thread 12 it drops that one reply.
    BookCommentCache& today = *BookLogic::Instance->bookCommentCache;
    for (const CommentRef& liked : std::vector(today.List()))
        if (liked && (liked->Is(ID, thread) || (thread == 0 && liked->deputyID == ID))) today.Remove(liked);
}

// Builds the record of a text before it is sent, with the reader's own name and picture. Its ID is
// filled in by TakeSubmission once the server has given one, and until then it counts as not known
// to be online.
template <class Record>
std::shared_ptr<Record> Drafted(const std::string& bookID, const std::string& text) {
    auto draft = std::make_shared<Record>();
    draft->userID = UserLogic::instance->userData->userId();
    draft->name = PlayerLogic::playerData->name();
    draft->head = PlayerLogic::playerData->imgUrl();
    draft->bookID = bookID;
    // Trimmed first, then run through the check for blocked words. What the request sends is this
    // content, not the raw input, so LookFor can compare it with what is online.
    draft->content = BlockedTextLogic::Instance->DetectionOfBlockedText(std::string(core::Trim(text)));
    // This device's clock. LookFor compares it with the server's time and therefore allows for a
    // difference.
    draft->time = Utils::TimeUtils::Ticks();
    return draft;
}

// A text whose answer was lost may be online all the same. Its handler is told so once it is known.
void LookFor(const CommentRef& text, const QuestionRef& question) {
    // Looks through the first page of the reader's own texts. The answer it builds starts as lost
    // and turns to code 0 when a matching row is found, with the same keys that a real answer to a
    // submission has.
    const auto look = [text, question](const NetProtocol& newest) {
        // An older text with the same words must not pass for this one. With a draft of 12:00, a
        // row of 11:52 is taken for it and one of 11:45 is not.
        constexpr std::int64_t kClocksDiffer = 10 * 60 * 1000;  // milliseconds
        NetProtocol answer;
        // The built answer carries no question. That makes TakeSubmission treat a text that is
        // still missing as not sent, instead of looking for it again.
        answer.code = NetProtocol::kLost;
        for (const Json& row : newest.data["page"]["rows"].Items()) {
            const Comment online(row);
            if (!online.SaysTheSame(*text) || online.time < text->time - kClocksDiffer) continue;
            answer.code = 0;
            answer.data = Json::Object({{"bookId", online.bookID}, {"commentId", online.ID}});
            break;
        }
        (*question->then)(answer);
    };
    NetProtocolManager::Ask(Message::BookCommentDynamicList, Json::Object({{"currentPage", 1}}),
                            {BookLogic::Instance, look});
}

// Both events go out, since a deletion may concern the list and an open thread alike.
void RefreshComments() {
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

// Takes a reply out of its thread and lowers the thread's number of replies by one, the
// counterpart of the raise in Submitted.
void RemoveReply(BookComment& store, int thread, int reply) {
    store.RemoveAdditional(thread, reply);
    // The list of what the reader has written has a record of its own for it.
    const int own = BookComment::KeyOf(reply, thread);
    // The key is made from two numbers, so the record found is checked against its thread before
    // it is removed.
    if (const ThreadRef record = store.Find(own); record && record->deputyID == thread) store.Remove(own);
    store.UpdateCommentAdditionalNumber(thread, -1);
}

// The likes are forgotten along with the record, with thread 0, so those of the replies go too.
void RemoveThread(BookComment& store, int thread) {
    ForgetLikes(thread, 0);
    store.Remove(thread);
    RefreshComments();
}

// A reply goes with its comment, and the server does not say which of them was deleted.
void LookForThread(BookComment& store, int thread) {
    // The store is held by reference and must outlive the question. Any answer other than
    // kTakenOut leaves the thread as it is, a lost one included.
    const auto look = [&store, thread](const NetProtocol& comment) {
        if (comment.code == NetProtocol::kTakenOut) RemoveThread(store, thread);
    };
    NetProtocolManager::Ask(Message::BookCommentInformation, Json::Object({{"cmntId", thread}}),
                            {BookLogic::Instance, look});
}

// True when the comment or reply that was asked about has been deleted meanwhile. It leaves the lists, and a thread
// closes.
bool TakeDeletion(BookComment& store, const NetProtocol& refusal) {
    // Without the question there is no telling which text was meant, so such a refusal is left to
    // the caller.
    if (refusal.code != NetProtocol::kTakenOut || !refusal.question) return false;
    const Json& asked = refusal.question->body;
    // Requests about a reply name their thread "cmntId" and those about a comment use "commentId".
    // A vote on reply 7 of comment 40 asks with cmntId 40 and secondCommentId 7, which gives
    // thread 40 and reply 7. A vote on comment 40 itself gives thread 40 and reply 0.
    const int thread = asked.GetInt(asked.Find("cmntId") ? "cmntId" : "commentId");
    if (thread == 0) return false;  // its book was taken out
    // The refusal is told here, so callers that get true must not tell it a second time. They test
    // this before TellIfRefused for that reason.
    TellRefusal(refusal);
    // An answer to a reply names it as "parentId", while votes, deletions and reports use
    // "secondCommentId". With neither, the thread itself is what was deleted.
    const int reply = asked.GetInt(asked.Find("parentId") ? "parentId" : "secondCommentId");
    if (reply == 0) {
        RemoveThread(store, thread);
        return true;
    }
    ForgetLikes(reply, thread);
    RemoveReply(store, thread, reply);
    RefreshComments();
    // The reply may be gone because its whole comment is. If so, the answer to this question
    // removes the thread as well.
    LookForThread(store, thread);
    return true;
}

// The answer to a text that was sent. True when it is online; false also while nobody knows it yet.
bool TakeSubmission(BookComment& store, const CommentRef& text, const NetProtocol& reply) {
    // The ID marks a text that is already settled. Without this test a late second answer would
    // add the text and raise its counts twice.
    if (text->ID != 0) return false;  // it was found before its answer came, or the other way round
    const bool isLost = reply.code == NetProtocol::kLost;
    // A lost answer leaves the text undecided, so onSubmitted is not emitted yet. LookFor calls
    // the same handler again with an answer that has no question, and that one passes this test.
    if (isLost && reply.question && reply.question->IsLost()) {
        LookFor(text, reply.question);
        return false;
    }
    // Listeners hear of success and failure alike, before any notice is shown.
    store.onSubmitted.Emit(text, reply.code == 0);
    if (isLost) BookLogic::DisplayNotice("Notice_CommentNotSent");
    // The order matters: a lost text has had its notice, TakeDeletion tells its own refusal, and
    // TellIfRefused handles what remains.
    if (isLost || TakeDeletion(store, reply) || BookLogic::TellIfRefused(reply, kCommentError)) return false;
    // Accepted, but without data there is no ID to keep. The caller goes on, while the counts and
    // the notice are skipped.
    if (reply.data.IsNull()) return true;
    text->ID = reply.data.GetInt("commentId");
    CountOwnComments();
    BookLogic::DisplayNotice("Notice_SubmitCommentSuccess");
    return true;
}

using DeletionHandler = void (BookLogic::*)(NetProtocol&);

// A deletion whose answer was lost was asked for again, and then refused. Its handler is told whether the text is gone.
void LookWhetherGone(const NetProtocol& refusal, DeletionHandler handler) {
    // The body of the first question says what was to be deleted. The refusal must have one, which
    // Deleted checks before it calls this.
    const Json& asked = refusal.question->body;
    const bool isReply = asked.Find("secondCommentId");
    // For a reply, its own ID is asked about and its thread serves to check the record found. For
    // a comment there is no "cmntId", so the thread is 0.
    const int id = asked.GetInt(isReply ? "secondCommentId" : "commentId"), thread = asked.GetInt("cmntId");
    const auto look = [=, code = refusal.code, words = refusal.msg](const NetProtocol& comment) {
        NetProtocol answer;
        // If the text is still there, the handler gets the first refusal with its code and words.
        // If not, it gets code 0 and goes on as after a plain deletion.
        answer.code = Comment(comment.data["bookCmnt"]).Is(id, thread) ? code : 0;
        answer.msg = words;
        // What was asked becomes the data, because this answer has no question. Deleted then
        // returns it from there, and the missing question also keeps it from looking a second
        // time.
        answer.data = asked;
        (BookLogic::Instance->*handler)(answer);
    };
    NetProtocolManager::Ask(Message::BookCommentInformation, Json::Object({{"cmntId", id}}),
                            {BookLogic::Instance, look});
}

// What was deleted; null where nothing was, or nobody knows yet.
Json Deleted(const NetProtocol& reply, DeletionHandler handler) {
    // Shared by both deletion handlers. They must stop at a null result, which covers a repeated
    // question, a check under way and a refusal.
    if (NetProtocolManager::AskAgainIfLost(reply)) return {};
    if (reply.code != 0 && reply.question && reply.question->isRepeated) {
        LookWhetherGone(reply, handler);
        return {};
    }
    // Another device may have done it.
    if (reply.code != NetProtocol::kTakenOut && BookLogic::TellIfRefused(reply)) return {};
    // The IDs are taken from the question, and from the data when LookWhetherGone made the answer.
    return reply.question ? reply.question->body : reply.data;
}

// A cover tells how many there are of its book. It may be open below the comments.
void CountCommentsOf(const std::string& bookID) {
    // Called with the book of the text, which need not be the current one. The cover is asked for
    // anew when the book is the current one and its panel is open.
    BookLogic& library = *BookLogic::Instance;
    library.UpdateVariety(bookID, true);
    if (library.IsBookSelf(bookID) && UI::UIManager::instance->IsOpen(EUIPanel::UIBookCover))
        NetProtocolManager::Ask(
            Message::BookInformation,
            Json::Object({{"bookId", bookID}, {"isFirst", library.IsFirst(bookID)}, {"enter", false}}));
}

}  // namespace

// Sets the handler for each message that is asked without one of its own. A book and its outline
// share handlers, as their answers have the same form. Submissions bring a handler that knows its
// draft.
void BookLogic::RegisterComments() {
    constexpr std::pair<Message, void (BookLogic::*)(NetProtocol&)> handlers[] = {
        {Message::BookComment, &BookLogic::OnReceive_Comment},
        {Message::BookPreviewComment, &BookLogic::OnReceive_Comment},
        {Message::BookCommentSubmit, &BookLogic::OnReceive_CommentSubmit},
        {Message::BookPreviewCommentSubmit, &BookLogic::OnReceive_CommentSubmit},
        {Message::BookCommentDelete, &BookLogic::OnReceive_CommentDelete},
        {Message::BookPreviewCommentDelete, &BookLogic::OnReceive_CommentDelete},
        {Message::BookCommentAttitude, &BookLogic::OnReceive_CommentAttitude},
        {Message::BookPreviewCommentAttitude, &BookLogic::OnReceive_CommentAttitude},
        {Message::BookCommentReport, &BookLogic::OnReceive_CommentReport},
        {Message::BookPreviewCommentReport, &BookLogic::OnReceive_CommentReport},
        {Message::BookCommentAdditional, &BookLogic::OnReceive_CommentAdditional},
        {Message::BookCommentAdditionalSubmit, &BookLogic::OnReceive_CommentAdditionalSubmit},
        {Message::BookCommentAdditionalAttitude, &BookLogic::OnReceive_CommentAdditionalAttitude},
        {Message::BookCommentAdditionalDelete, &BookLogic::OnReceive_CommentAdditionalDelete},
        {Message::BookCommentAdditionalReport, &BookLogic::OnReceive_CommentAdditionalReport},
        {Message::BookCommentDynamicList, &BookLogic::OnReceive_CommentDynamicList},
        {Message::BookCommentDynamicLikeList, &BookLogic::OnReceive_CommentDynamicLikeList},
        {Message::BookCommentInteractList, &BookLogic::OnReceive_CommentInteractList},
        {Message::BookCommentInformation, &BookLogic::OnReceive_CommentInformation},
    };
    for (const auto& [id, handler] : handlers) NetProtocolManager::Add(id, {this, handler});
}

// An empty ID stands for the book in bookDetail. With neither, the result is empty, so callers
// that need a book must have one open.
std::string BookLogic::OrCurrentBook(const std::string& bookID) const {
    return bookID.empty() && bookDetail ? bookDetail->simple->ID : bookID;
}

// Chooses by the type at the moment of asking, so bookComment->type has to be set before a request
// is made.
Message BookLogic::ForCommentType(Message normal, Message preview) const {
    return bookComment->type == CommentType::Preview ? preview : normal;
}

// The reader's own lists hold threads of any book.
bool BookLogic::IsShownThread(const Json& data) const {
    return !data.IsNull() && (bookComment->book.empty() || IsBookSelf(GetBookID(data)));
}

// Votes and the own lists are another reader's, and their screens may be open.
void BookLogic::ForgetComments() {
    using enum CommentColumn;
    // Pairs each list with the screen that shows it. Hot and New share one screen, so both are
    // asked for again when it is open.
    constexpr std::pair<CommentColumn, EUIPanel> kScreens[] = {{Hot, EUIPanel::UIComment},
                                                               {New, EUIPanel::UIComment},
                                                               {Dynamic, EUIPanel::UIUserComment},
                                                               {Like, EUIPanel::UIUserComment},
                                                               {Interaction, EUIPanel::UICommentInteraction}};
    // Kept across the Reset, because an open screen of comments asks for its lists again below and
    // ForCommentType needs the type for that.
    const CommentType type = bookComment->type;
    bookComment->Reset({Hot, New, Dynamic, Like, Interaction});
    bookComment->type = type;
    bookComment->votes = {};
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);  // an open thread closes
    // With nobody logged in the lists stay empty and nothing is asked. The events above have
    // already told the screens.
    if (UserLogic::instance->userData->userId().empty()) return;
    if (RedDotLogic::Instance->Get({RedKey::Interact})) RedDotLogic::Instance->RequestReddotInteract();
    for (const auto& [column, screen] : kScreens)
        if (UI::UIManager::instance->IsOpen(screen)) RequestComment(column);
}

// --- The comments of a book

void BookLogic::RequestComment(CommentType type) {
    if (!bookDetail) return;
    // The lists are reset before they are asked for, since each request takes its page from Step.
    // Book and type are set after the Reset and before the requests, which depend on the type.
    bookComment->Reset({CommentColumn::Hot, CommentColumn::New});
    bookComment->book = bookDetail->simple->ID;
    bookComment->type = type;
    RequestComment(CommentColumn::Hot);
    RequestComment(CommentColumn::New);
    Screens::showComments(bookDetail->simple);
}

// Asks for the next page of one list. It serves the first page and later ones alike, because the
// page number comes from the store and not from the caller.
void BookLogic::RequestComment(CommentColumn column) {
    const int index = IndexOf(column);
    Json body = Json::Object({{"currentPage", bookComment->Step(index)}});
    // Besides choosing the message, this adds the book and the type to the body for Hot and New.
    // The body must therefore exist before it runs and be sent after it.
    const auto message = [&] {
        switch (column) {
            case CommentColumn::Dynamic:
                return Message::BookCommentDynamicList;
            case CommentColumn::Like:
                return Message::BookCommentDynamicLikeList;
            case CommentColumn::Interaction:
                return Message::BookCommentInteractList;
            default:
                body.Set("bookId", OrCurrentBook()).Set("type", index);
                return ForCommentType(Message::BookComment, Message::BookPreviewComment);
        }
    }();
    NetProtocolManager::Ask(message, body);
}

void BookLogic::OnReceive_Comment(NetProtocol& protocol) {
    // The event goes out after a refusal too, so that a screen waiting for the page hears that the
    // request is over.
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    if (IsBookSelf(GetBookID(protocol.data))) {
        // The answer names its own column, as both lists of a book arrive here. A page of another
        // book is dropped, which happens when the reader has moved on meanwhile.
        const int column = protocol.data.GetInt("type");
        ReadPage<CommentInformation>(*bookComment, column, protocol.data["page"],
                                     [&](const ThreadRef& each) { bookComment->AddOrReplace(column, each, -1); });
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentSubmit(const std::string& bookID, const std::string& comment) {
    // The draft is kept in `current` and also bound to this request. A second text sent before the
    // first answer replaces `current`, yet each answer still finds its own draft.
    const ThreadRef draft = bookComment->current = Drafted<CommentInformation>(OrCurrentBook(bookID), comment);
    NetProtocolManager::AskOnce(ForCommentType(Message::BookCommentSubmit, Message::BookPreviewCommentSubmit),
                                Json::Object({{"bookId", draft->bookID}, {"commentText", draft->content}}),
                                {this, [this, draft](NetProtocol& reply) { Submitted(draft, reply); }});
}

void BookLogic::OnReceive_CommentSubmit(NetProtocol& protocol) { Submitted(bookComment->current, protocol); }

// Runs for the direct answer and for the one that LookFor makes. TakeSubmission lets a text
// through once, so it is added and counted once.
void BookLogic::Submitted(const ThreadRef& draft, const NetProtocol& reply) {
    if (!draft || !TakeSubmission(*bookComment, draft, reply)) return;
    // The reader may be in another book by now. Then the lists are left alone, and the counts of
    // the draft's book are still renewed.
    if (IsBookSelf(GetBookID(reply.data)))
        for (const CommentColumn column : {CommentColumn::Hot, CommentColumn::New})
            bookComment->AddOrReplace(IndexOf(column), draft->Clone(), 0);
    CountCommentsOf(draft->bookID);
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentDelete(int commentID) {
    // The body doubles as the record of what was deleted: Deleted hands it back to the handler,
    // which reads "bookId" and "commentId" from it.
    NetProtocolManager::AskOnce(ForCommentType(Message::BookCommentDelete, Message::BookPreviewCommentDelete),
                                Json::Object({{"bookId", OrCurrentBook()}, {"commentId", commentID}}));
}

void BookLogic::OnReceive_CommentDelete(NetProtocol& protocol) {
    const Json deleted = Deleted(protocol, &BookLogic::OnReceive_CommentDelete);
    if (deleted.IsNull()) return;
    // Thread 0 in ForgetLikes below makes the likes of the comment's replies go with it.
    const int key = deleted.GetInt("commentId");
    CountOwnComments();
    CountOwnLikes();
    ForgetLikes(key, 0);
    if (IsBookSelf(GetBookID(deleted))) bookComment->Remove(key);
    CountCommentsOf(GetBookID(deleted));
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentAttitude(const std::string& bookID, int commentID, CommentAttitude attitude) {
    // The vote goes through `votes` under a key made of the comment and thread 0. A vote on a
    // reply uses the reply and its thread, so the two do not mix.
    bookComment->votes.Ask(
        BookComment::VoteOn(commentID, 0),
        ForCommentType(Message::BookCommentAttitude, Message::BookPreviewCommentAttitude),
        Json::Object(
            {{"bookId", OrCurrentBook(bookID)}, {"commentId", commentID}, {"attitude", static_cast<int>(attitude)}}));
}

// The row has changed the record already, and a refusal does not take that back.
void BookLogic::OnReceive_CommentAttitude(NetProtocol& protocol) {
    // `votes` sees the answer first. When Repeat returns true, this answer is dealt with and
    // nothing below may run.
    if (bookComment->votes.Repeat(protocol)) return;
    if (TakeDeletion(*bookComment, protocol) || TellIfRefused(protocol, kCommentError)) return CountOwnLikes();
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentReport(int commentID) {
    NetProtocolManager::Ask(ForCommentType(Message::BookCommentReport, Message::BookPreviewCommentReport),
                            Json::Object({{"bookId", OrCurrentBook()}, {"commentId", commentID}}));
}

void BookLogic::OnReceive_CommentReport(NetProtocol& protocol) {
    // Also handles reports of replies. A deleted text has been told and removed by TakeDeletion,
    // so no thanks for the report follow.
    if (TakeDeletion(*bookComment, protocol) || RefusedQuietly(protocol) || protocol.data.IsNull()) return;
    DisplayNotice("Notice_ReportSuccess");
}

// --- The replies of a comment

void BookLogic::RequestCommentInformation(const std::string& bookID, int commentID) {
    // A thread that is held already is shown at once, without asking the server.
    if (bookComment->Find(commentID)) return Screens::showThread(bookID, commentID);
    // The reader may have left the list by then.
    const auto arrived = [this, list = UI::InFront()](NetProtocol& thread) {
        // `list` is what was in front when the question was asked. If something else is in front
        // now, the answer is dropped and no thread opens over it.
        if (UI::InFront() == list) OnReceive_CommentInformation(thread);
    };
    NetProtocolManager::Ask(Message::BookCommentInformation, Json::Object({{"cmntId", commentID}}), {this, arrived});
}

void BookLogic::OnReceive_CommentInformation(NetProtocol& protocol) {
    if (TakeDeletion(*bookComment, protocol) || TellIfRefused(protocol)) return;
    const auto thread = std::make_shared<CommentInformation>(protocol.data["bookCmnt"]);
    // ID 0 means that the answer held no comment, so there is nothing to show.
    if (thread->ID == 0) return;
    // The columns run from 0 to 4, so -1 belongs to none: the thread is held without appearing in
    // a list. It is stored before its screen is opened.
    bookComment->AddOrReplace(-1, thread, -1);
    Screens::showThread(thread->bookID, thread->ID);
}

void BookLogic::RequestCommentAdditional(const std::string& bookID, int commentID, int step) {
    NetProtocolManager::Ask(
        Message::BookCommentAdditional,
        Json::Object({{"bookId", OrCurrentBook(bookID)}, {"cmntId", commentID}, {"currentPage", step}}));
}

void BookLogic::OnReceive_CommentAdditional(NetProtocol& protocol) {
    // Returns without an event, because TakeDeletion has refreshed both views itself.
    if (TakeDeletion(*bookComment, protocol)) return;
    if (!RefusedQuietly(protocol) && IsShownThread(protocol.data)) {
        const Json& page = protocol.data["page"];
        // Replies come under "datas", not "rows", and the page names its thread. A page without
        // them changes nothing, but the event still goes out.
        if (!page["datas"].IsNull()) bookComment->ReadPageOfAdditionals(page.GetInt("cmntId"), page["datas"]);
    }
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

void BookLogic::RequestCommentAdditionalSubmit(const Submitter& submitter, const std::string& content) {
    const ReplyRef draft = bookComment->additional = Drafted<CommentInformationAdditional>(submitter.bookID, content);
    // deputyID ties the reply to its comment. Submitted uses it to find the thread, and
    // ForgetLikes to recognise the replies of a deleted comment.
    draft->deputyID = submitter.commentID;
    draft->reply = submitter.reply;
    Json body = Json::Object({{"bookId", draft->bookID}, {"cmntId", draft->deputyID}, {"commentText", draft->content}});
    // Sent when the text answers another reply. Without "parentId" it answers the comment itself,
    // and TakeDeletion relies on that difference to know which of them is gone.
    if (submitter.target != Submitter::kNone)
        body.Set("parentId", submitter.target).Set("beCmntdUserId", submitter.userID);
    NetProtocolManager::AskOnce(Message::BookCommentAdditionalSubmit, body,
                                {this, [this, draft](NetProtocol& reply) { Submitted(draft, reply); }});
}

void BookLogic::OnReceive_CommentAdditionalSubmit(NetProtocol& protocol) {
    Submitted(bookComment->additional, protocol);
}

void BookLogic::Submitted(const ReplyRef& draft, const NetProtocol& reply) {
    if (!draft || !TakeSubmission(*bookComment, draft, reply)) return;
    // The reply and the number of replies change together, and RemoveReply undoes both in the same
    // way.
    if (IsShownThread(reply.data)) {
        bookComment->AddOrReplaceAdditional(draft->deputyID, draft->Clone(), 0);
        bookComment->UpdateCommentAdditionalNumber(draft->deputyID, 1);
    }
    CountCommentsOf(draft->bookID);
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

// One body for votes, deletions and reports of replies. TakeDeletion, LookWhetherGone and the
// deletion handler read these keys back, so they must be renamed in all of these places or in
// none.
Json BookLogic::AboutReply(const std::string& bookID, int commentID, int additionalID) const {
    return Json::Object({{"bookId", OrCurrentBook(bookID)}, {"cmntId", commentID}, {"secondCommentId", additionalID}});
}

void BookLogic::RequestCommentAdditionalAttitude(const std::string& bookID, int commentID, int additionalID,
                                                 CommentAttitude attitude) {
    bookComment->votes.Ask(BookComment::VoteOn(additionalID, commentID), Message::BookCommentAdditionalAttitude,
                           AboutReply(bookID, commentID, additionalID).Set("attitude", static_cast<int>(attitude)));
}

void BookLogic::OnReceive_CommentAdditionalAttitude(NetProtocol& protocol) {
    if (bookComment->votes.Repeat(protocol)) return;
    // On a refusal the number of likes is counted anew, since the row had changed before the
    // server said no.
    if (TakeDeletion(*bookComment, protocol) || TellIfRefused(protocol, kCommentError)) return CountOwnLikes();
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

void BookLogic::RequestCommentAdditionalDelete(const std::string& bookID, int commentID, int additionalID) {
    NetProtocolManager::AskOnce(Message::BookCommentAdditionalDelete, AboutReply(bookID, commentID, additionalID));
}

void BookLogic::OnReceive_CommentAdditionalDelete(NetProtocol& protocol) {
    const Json deleted = Deleted(protocol, &BookLogic::OnReceive_CommentAdditionalDelete);
    if (deleted.IsNull()) return;
    // Both IDs are needed: the thread to find the reply and to lower its number of replies, and
    // the reply to drop its like.
    const int key = deleted.GetInt("cmntId"), reply = deleted.GetInt("secondCommentId");
    CountOwnComments();
    CountOwnLikes();
    ForgetLikes(reply, key);
    if (IsShownThread(deleted)) RemoveReply(*bookComment, key, reply);
    CountCommentsOf(GetBookID(deleted));
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

void BookLogic::RequestCommentAdditionalReport(const std::string& bookID, int commentID, int additionalID) {
    NetProtocolManager::Ask(Message::BookCommentAdditionalReport, AboutReply(bookID, commentID, additionalID));
}

void BookLogic::OnReceive_CommentAdditionalReport(NetProtocol& protocol) { OnReceive_CommentReport(protocol); }

// --- The reader's own lists

void BookLogic::RequestCommentDynamic(int index) {
    // Clears what is left of the last visit, so that both lists start from their first page.
    bookComment->Reset({CommentColumn::Dynamic, CommentColumn::Like});
    // An empty book lets IsShownThread accept threads of any book while the reader's own lists are
    // in use.
    bookComment->book.clear();
    // Today's likes go in before the server is asked, so they show even if its list lacks them.
    // Each is a copy, which leaves the cached record untouched by changes in the list.
    for (const CommentRef& liked : bookCommentCache->List())
        if (liked) bookComment->AddOrReplaceLike(std::make_shared<CommentInformation>(*liked));
    RequestCommentDynamicList();
    RequestCommentDynamicLikeList();
    Screens::showOwnComments(index);
}

void BookLogic::RequestCommentDynamicList() { RequestComment(CommentColumn::Dynamic); }

void BookLogic::OnReceive_CommentDynamicList(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    // The column is fixed here, unlike in OnReceive_Comment, as this message serves a single list.
    const int column = IndexOf(CommentColumn::Dynamic);
    ReadPage<CommentInformation>(*bookComment, column, protocol.data["page"],
                                 [&](const ThreadRef& each) { bookComment->AddOrReplace(column, each, -1); });
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentDynamicLikeList() { RequestComment(CommentColumn::Like); }

void BookLogic::OnReceive_CommentDynamicLikeList(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    // Goes through the same call as the likes from the cache, so a like found in both is not added
    // by another way.
    ReadPage<CommentInformation>(*bookComment, IndexOf(CommentColumn::Like), protocol.data["page"],
                                 [this](const ThreadRef& each) { bookComment->AddOrReplaceLike(each); });
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentInteraction() {
    // A thread that is still held, as of a comment written at a book's end, or from a list whose page came after it was
    // closed, lacks the very answer that is news now.
    using enum CommentColumn;
    bookComment->Reset({Hot, New, Dynamic, Interaction});
    bookComment->book.clear();
    // Asked for after the Reset, so that the request takes the step of the emptied list.
    RequestCommentInteractList();
    RedDotLogic::Instance->SetActive(RedKey::Interact, false);
    UI::UIManager::instance->OpenPanel(EUIPanel::UICommentInteraction);
}

void BookLogic::RequestCommentInteractList() { RequestComment(CommentColumn::Interaction); }

void BookLogic::OnReceive_CommentInteractList(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    // These rows are built as CommentInformationInteraction and stored by a call of their own, but
    // the check of the pages is the same as for the other lists.
    ReadPage<CommentInformationInteraction>(
        *bookComment, IndexOf(CommentColumn::Interaction), protocol.data["page"],
        [this](const InteractionRef& each) { bookComment->AddOrReplaceInteraction(each); });
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}
