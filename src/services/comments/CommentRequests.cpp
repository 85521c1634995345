// What BookLogic asks the server about comments, and what the replies change in its BookComment.

#include "app/texts/BlockedTextLogic.h"
#include "app/time/TimeUtils.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "screens/user/comments/UIComment.h"
#include "screens/user/comments/UICommentAdditional.h"
#include "screens/user/comments/UIUserComment.h"
#include "services/RedDotLogic.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"
#include "services/comments/BookCommentCache.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

namespace {

using Message = ENetProtocolId;
constexpr const char* kCommentError = "Notice_BookError";

int IndexOf(CommentColumn column) { return static_cast<int>(column); }

template <class Record, class Keep>
void ReadPage(BookComment& store, int column, const Json& page, Keep keep) {
    const int number = std::min(page.GetInt("currentPage"), INT32_MAX - 1);
    // Where there are no comments, there may be no page.
    if (page.IsNull() && store.Step(column) == 1) return store.StepUpdate(column, 2, 0);
    // A later page than the next was asked for before the list was opened anew.
    if (page.IsNull() || number > store.Step(column)) return;
    for (const Json& row : page["rows"].Items()) keep(std::make_shared<Record>(row));
    store.StepUpdate(column, number + 1, page.GetInt("totalPage"));
}

void CountOwnComments(int more) {
    PlayerData& player = *PlayerLogic::playerData;
    player.SetCommentCount(player.commentCount() + more);
}

template <class Record>
std::shared_ptr<Record> Drafted(const std::string& bookID, const std::string& text) {
    auto draft = std::make_shared<Record>();
    draft->userID = UserLogic::instance->userData->userId();
    draft->name = PlayerLogic::playerData->name();
    draft->head = PlayerLogic::playerData->imgUrl();
    draft->bookID = bookID;
    draft->content = BlockedTextLogic::Instance->DetectionOfBlockedText(text);
    draft->time = Utils::TimeUtils::Ticks();
    return draft;
}

// Without a connection the request that follows only brings a new one about.
void AwaitAnswer(BookComment& store, CommentDrafts& drafts, const CommentRef& draft) {
    if (NetManager::NetIsOpen()) return drafts.Add(draft);
    BookLogic::DisplayNotice("Notice_CommentNotSent");
    store.onSubmitted.Emit(false);
}

// `send` does it, unless an earlier sending has lost its answer and the text turns out to be online: then `found` is
// given that answer.
void SendOnce(BookComment& store, CommentDrafts& drafts, const Comment& draft, std::function<void()> send,
              std::function<void(NetProtocol&)> found) {
    constexpr std::int64_t kClocksDiffer = 10 * 60 * 1000;  // milliseconds
    const CommentRef lost = NetManager::NetIsOpen() ? drafts.FindLost(draft) : nullptr;
    if (!lost) return send();
    store.onNewest = [lost, send, found](const Json& newest) {
        for (const Json& row : newest.Items()) {
            const Comment online(row);
            if (!online.SaysTheSame(*lost) || online.time < lost->time - kClocksDiffer) continue;
            NetProtocol answer;
            answer.data = Json::Object({{"bookId", online.bookID}, {"commentId", online.ID}});
            return found(answer);
        }
        send();
    };
    NetProtocolManager::Send(Message::BookCommentDynamicList, Json::Object({{"currentPage", 1}}), true);
}

// The draft that this reply is about.
template <class Record>
std::shared_ptr<Record> Answered(BookComment& store, CommentDrafts& drafts, const std::shared_ptr<Record>& last,
                                 const NetProtocol& protocol) {
    const CommentRef oldest = drafts.Take();
    if (!oldest && store.onNewest) store.onNewest = [](const Json&) {};  // it was late, not lost
    const auto draft = oldest ? std::static_pointer_cast<Record>(oldest) : last;
    if (draft) drafts.ForgetLost(*draft);
    if (drafts.Empty()) store.onSubmitted.Emit(protocol.code == 0);
    return draft;
}

}  // namespace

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

std::string BookLogic::OrCurrentBook(const std::string& bookID) const {
    return bookID.empty() && bookDetail ? bookDetail->simple->ID : bookID;
}

void BookLogic::SendByCommentType(Message normal, Message preview, const Json& body) const {
    if (bookComment->type == CommentType::Normal) Send(normal, body);
    if (bookComment->type == CommentType::Preview) Send(preview, body);
}

// The reader's own lists hold threads of any book.
bool BookLogic::IsShownThread(const Json& data) const {
    return !data.IsNull() && (bookComment->book.empty() || IsBookSelf(GetBookID(data)));
}

void BookLogic::GiveUpCommentDrafts() {
    const bool asking = std::exchange(bookComment->onNewest, nullptr) != nullptr;
    if (!asking && bookComment->drafts.Empty() && bookComment->additionalDrafts.Empty()) return;
    bookComment->drafts.GiveUp();
    bookComment->additionalDrafts.GiveUp();
    bookComment->onSubmitted.Emit(false);
}

// --- The comments of a book

void BookLogic::RequestComment(CommentType type) {
    if (!bookDetail) return;
    bookComment->Reset({CommentColumn::Hot, CommentColumn::New});
    bookComment->book = bookDetail->simple->ID;
    bookComment->type = type;
    RequestComment(CommentColumn::Hot);
    RequestComment(CommentColumn::New);
    UI::UIManager& ui = *UI::UIManager::instance;
    if (auto* const screen = ui.GetController<CtrlComment>(EUIPanel::UIComment)) screen->book = bookDetail->simple;
    ui.OpenPanel(EUIPanel::UIComment);
}

void BookLogic::RequestComment(CommentColumn column) {
    const int index = IndexOf(column);
    Json body = Json::Object({{"currentPage", bookComment->Step(index)}});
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
                return bookComment->type == CommentType::Preview ? Message::BookPreviewComment : Message::BookComment;
        }
    }();
    NetProtocolManager::Ask(message, body);
}

void BookLogic::OnReceive_Comment(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    if (IsBookSelf(GetBookID(protocol.data))) {
        const int column = protocol.data.GetInt("type");
        ReadPage<CommentInformation>(*bookComment, column, protocol.data["page"],
                                     [&](const ThreadRef& each) { bookComment->AddOrReplace(column, each, -1); });
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentSubmit(const std::string& bookID, const std::string& comment) {
    const ThreadRef draft = bookComment->current = Drafted<CommentInformation>(OrCurrentBook(bookID), comment);
    const auto send = [this, draft] {
        AwaitAnswer(*bookComment, bookComment->drafts, draft);
        SendByCommentType(Message::BookCommentSubmit, Message::BookPreviewCommentSubmit,
                          Json::Object({{"bookId", draft->bookID}, {"commentText", draft->content}}));
    };
    SendOnce(*bookComment, bookComment->drafts, *draft, send,
             [this](NetProtocol& answer) { OnReceive_CommentSubmit(answer); });
}

void BookLogic::OnReceive_CommentSubmit(NetProtocol& protocol) {
    const ThreadRef draft = Answered(*bookComment, bookComment->drafts, bookComment->current, protocol);
    if (Refused(protocol, kCommentError)) return;
    if (!protocol.data.IsNull()) {
        CountOwnComments(1);
        if (draft && IsBookSelf(GetBookID(protocol.data))) {
            draft->ID = protocol.data.GetInt("commentId");
            for (const CommentColumn column : {CommentColumn::Hot, CommentColumn::New})
                bookComment->AddOrReplace(IndexOf(column), draft->Clone(), 0);
        }
        DisplayNotice("Notice_SubmitCommentSuccess");
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentDelete(int commentID) {
    SendByCommentType(Message::BookCommentDelete, Message::BookPreviewCommentDelete,
                      Json::Object({{"bookId", OrCurrentBook()}, {"commentId", commentID}}));
}

void BookLogic::OnReceive_CommentDelete(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return;
    if (!protocol.data.IsNull()) CountOwnComments(-1);
    if (IsBookSelf(GetBookID(protocol.data))) bookComment->Remove(protocol.data.GetInt("commentId"));
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentAttitude(const std::string& bookID, int commentID, CommentAttitude attitude) {
    SendByCommentType(
        Message::BookCommentAttitude, Message::BookPreviewCommentAttitude,
        Json::Object(
            {{"bookId", OrCurrentBook(bookID)}, {"commentId", commentID}, {"attitude", static_cast<int>(attitude)}}));
}

// The row has changed the record already, and a refusal does not take that back.
void BookLogic::OnReceive_CommentAttitude(NetProtocol& protocol) {
    if (!Refused(protocol, kCommentError)) EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentReport(int commentID) {
    SendByCommentType(Message::BookCommentReport, Message::BookPreviewCommentReport,
                      Json::Object({{"bookId", OrCurrentBook()}, {"commentId", commentID}}));
}

void BookLogic::OnReceive_CommentReport(NetProtocol& protocol) {
    if (!RefusedQuietly(protocol) && !protocol.data.IsNull()) DisplayNotice("Notice_ReportSuccess");
}

// --- The replies of a comment

void BookLogic::RequestCommentInformation(const std::string& bookID, int commentID) {
    if (bookComment->Find(commentID)) return CtrlCommentAdditional::OpenWith(bookID, commentID);
    Send(Message::BookCommentInformation, Json::Object({{"cmntId", commentID}}));
}

void BookLogic::OnReceive_CommentInformation(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return;
    const auto thread = std::make_shared<CommentInformation>(protocol.data["bookCmnt"]);
    if (thread->ID == 0) return;
    bookComment->AddOrReplace(-1, thread, -1);
    CtrlCommentAdditional::OpenWith(thread->bookID, thread->ID);
}

void BookLogic::RequestCommentAdditional(const std::string& bookID, int commentID, int step) {
    NetProtocolManager::Ask(
        Message::BookCommentAdditional,
        Json::Object({{"bookId", OrCurrentBook(bookID)}, {"cmntId", commentID}, {"currentPage", step}}));
}

void BookLogic::OnReceive_CommentAdditional(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
    const int key = protocol.data["page"].GetInt("cmntId");
    if (const Json& page = protocol.data["page"]["datas"]; IsShownThread(protocol.data) && !page.IsNull()) {
        for (const Json& row : page["rows"].Items())
            bookComment->AddOrReplaceAdditional(key, std::make_shared<CommentInformationAdditional>(row), -1);
        bookComment->StepUpdateAdditional(key, page.GetInt("currentPage"), page.GetInt("totalPage"));
    }
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

void BookLogic::RequestCommentAdditionalSubmit(const Submitter& submitter, const std::string& content) {
    const ReplyRef draft = bookComment->additional = Drafted<CommentInformationAdditional>(submitter.bookID, content);
    draft->deputyID = submitter.commentID;
    draft->reply = submitter.reply;
    Json body = Json::Object({{"bookId", draft->bookID}, {"cmntId", draft->deputyID}, {"commentText", draft->content}});
    if (submitter.target != Submitter::kNone)
        body.Set("parentId", submitter.target).Set("beCmntdUserId", submitter.userID);
    const auto send = [this, draft, body] {
        AwaitAnswer(*bookComment, bookComment->additionalDrafts, draft);
        Send(Message::BookCommentAdditionalSubmit, body);
    };
    SendOnce(*bookComment, bookComment->additionalDrafts, *draft, send,
             [this](NetProtocol& answer) { OnReceive_CommentAdditionalSubmit(answer); });
}

void BookLogic::OnReceive_CommentAdditionalSubmit(NetProtocol& protocol) {
    const ReplyRef draft = Answered(*bookComment, bookComment->additionalDrafts, bookComment->additional, protocol);
    if (Refused(protocol, kCommentError)) return;
    if (!protocol.data.IsNull()) {
        CountOwnComments(1);
        DisplayNotice("Notice_SubmitCommentSuccess");
    }
    if (draft && IsShownThread(protocol.data)) {
        draft->ID = protocol.data.GetInt("commentId");
        bookComment->AddOrReplaceAdditional(draft->deputyID, draft->Clone(), 0);
        bookComment->UpdateCommentAdditionalNumber(draft->deputyID, 1);
    }
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

Json BookLogic::AboutReply(const std::string& bookID, int commentID, int additionalID) const {
    return Json::Object({{"bookId", OrCurrentBook(bookID)}, {"cmntId", commentID}, {"secondCommentId", additionalID}});
}

void BookLogic::RequestCommentAdditionalAttitude(const std::string& bookID, int commentID, int additionalID,
                                                 CommentAttitude attitude) {
    Send(Message::BookCommentAdditionalAttitude,
         AboutReply(bookID, commentID, additionalID).Set("attitude", static_cast<int>(attitude)));
}

void BookLogic::OnReceive_CommentAdditionalAttitude(NetProtocol& protocol) {
    if (!Refused(protocol, kCommentError)) EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

void BookLogic::RequestCommentAdditionalDelete(const std::string& bookID, int commentID, int additionalID) {
    Send(Message::BookCommentAdditionalDelete, AboutReply(bookID, commentID, additionalID));
}

void BookLogic::OnReceive_CommentAdditionalDelete(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return;
    if (!protocol.data.IsNull()) CountOwnComments(-1);
    if (IsShownThread(protocol.data)) {
        const int key = protocol.data.GetInt("cmntId"), reply = protocol.data.GetInt("secondCommentId");
        bookComment->RemoveAdditional(key, reply);
        // The list of what the reader has written has a record of its own for it.
        if (const ThreadRef own = bookComment->Find(reply); own && own->deputyID == key) bookComment->Remove(reply);
        bookComment->UpdateCommentAdditionalNumber(key, -1);
    }
    EventManager::SendEvent(EEvent::Book_Refresh_CommentAdditional);
}

void BookLogic::RequestCommentAdditionalReport(const std::string& bookID, int commentID, int additionalID) {
    Send(Message::BookCommentAdditionalReport, AboutReply(bookID, commentID, additionalID));
}

void BookLogic::OnReceive_CommentAdditionalReport(NetProtocol& protocol) { OnReceive_CommentReport(protocol); }

// --- The reader's own lists

void BookLogic::RequestCommentDynamic(int index) {
    bookComment->Reset({CommentColumn::Dynamic, CommentColumn::Like});
    bookComment->book.clear();
    for (const CommentRef& liked : bookCommentCache->List())
        if (liked) bookComment->AddOrReplaceLike(std::make_shared<CommentInformation>(*liked));
    RequestCommentDynamicList();
    RequestCommentDynamicLikeList();
    UI::UIManager& ui = *UI::UIManager::instance;
    if (auto* const screen = ui.GetController<CtrlUserComment>(EUIPanel::UIUserComment)) screen->index = index;
    ui.OpenPanel(EUIPanel::UIUserComment);
}

void BookLogic::RequestCommentDynamicList() { RequestComment(CommentColumn::Dynamic); }

void BookLogic::OnReceive_CommentDynamicList(NetProtocol& protocol) {
    if (const auto use = std::exchange(bookComment->onNewest, nullptr)) return use(protocol.data["page"]["rows"]);
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    const int column = IndexOf(CommentColumn::Dynamic);
    ReadPage<CommentInformation>(*bookComment, column, protocol.data["page"],
                                 [&](const ThreadRef& each) { bookComment->AddOrReplace(column, each, -1); });
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentDynamicLikeList() { RequestComment(CommentColumn::Like); }

void BookLogic::OnReceive_CommentDynamicLikeList(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    ReadPage<CommentInformation>(*bookComment, IndexOf(CommentColumn::Like), protocol.data["page"],
                                 [this](const ThreadRef& each) { bookComment->AddOrReplaceLike(each); });
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}

void BookLogic::RequestCommentInteraction() {
    bookComment->Reset({CommentColumn::Interaction});
    bookComment->ForgetUnlisted();  // a thread from the last visit would lack the very answer that is news now
    bookComment->book.clear();
    RequestCommentInteractList();
    RedDotLogic::Instance->SetActive(RedKey::Interact, false);
    UI::UIManager::instance->OpenPanel(EUIPanel::UICommentInteraction);
}

void BookLogic::RequestCommentInteractList() { RequestComment(CommentColumn::Interaction); }

void BookLogic::OnReceive_CommentInteractList(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return EventManager::SendEvent(EEvent::Book_Refresh_Comment);
    ReadPage<CommentInformationInteraction>(
        *bookComment, IndexOf(CommentColumn::Interaction), protocol.data["page"],
        [this](const InteractionRef& each) { bookComment->AddOrReplaceInteraction(each); });
    EventManager::SendEvent(EEvent::Book_Refresh_Comment);
}
