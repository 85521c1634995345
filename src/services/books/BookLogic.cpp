/*
 * Ties the library to the server's replies, keeps the book records and opens both to scripts. Init
 * links reply ids to their handlers through Register, so it has to run before a reply can be used.
 * Books from replies go through Store, which keeps one shared record for an id, and Get gives that
 * same record out again. A handler can pass its reply to TellIfRefused, which logs and shows an
 * error and tells the caller to stop. After a reconnection, a shelf that is still awaited gets a
 * new time limit.
 */
#include "services/books/BookLogic.h"

#include <utility>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/Refusal.h"
#include "services/comments/BookComment.h"
#include "services/comments/BookCommentCache.h"
#include "ui/UIManager.h"

// Made here and not in the header, which only declares these two types; make_shared needs them
// complete.
BookLogic::BookLogic()
    : bookComment(std::make_shared<BookComment>()), bookCommentCache(std::make_shared<BookCommentCache>()) {}

void BookLogic::Init() {
    Register();
    EventManager::AddStaticHandlerOnce({this, &BookLogic::OnReconnected}, {EEvent::Net_ReConnect_Success});
    // When it fires, the server is asked again for the remaining tickets. No end time is given
    // here; the timer is only created.
    ticketEnd =
        Timer::Create(TimerType::Clock, {this, [this](Timer&, const TimerArgs&) { RequestDayTicketRemaining(); }});
    local->Load();
    bookCategory = BookCategory::Load();
    bookResources = BookResources::Load();
}

void BookLogic::Register() {
    using Id = ENetProtocolId;
    // The pointer type fixes the signature, so a method that does not take a NetProtocol& fails to
    // compile. The replies about comments are not in this table but are added by RegisterComments.
    constexpr std::pair<Id, void (BookLogic::*)(NetProtocol&)> handlers[] = {
        {Id::BookAll, &BookLogic::OnReceive_Library},
        {Id::BookShelf, &BookLogic::OnReceive_Shelf},
        {Id::BookFirst, &BookLogic::OnReceive_First},
        {Id::BookToday, &BookLogic::OnReceive_Today},
        {Id::BookTodayRecommentContent, &BookLogic::OnReceive_TodayRecommentContent},
        {Id::BookInformation, &BookLogic::OnReceive_Information},
        {Id::BookCollect, &BookLogic::OnReceive_Collect},
        {Id::BookBuy, &BookLogic::OnReceive_Buy},
        {Id::BookBuyDayTicket, &BookLogic::OnReceive_BuyDayTicket},
        {Id::BookAchievement, &BookLogic::OnReceive_Achievement},
        {Id::BookAchievementAward, &BookLogic::OnReceive_AchievementAward},
        {Id::BookResetProc, &BookLogic::OnReceive_ResetBook},
        {Id::BookResetChapterProc, &BookLogic::OnReceive_ResetChapter},
        {Id::BookDayTicketRemaining, &BookLogic::OnReceive_DayTicketRemaining},
        {Id::BookDayTicketFree, &BookLogic::OnReceive_DayTicketFree},
        {Id::CheckEnterGame, &BookLogic::OnReceive_CheckEnterGame},
        {Id::CheckChapterVersion, &BookLogic::OnReceive_CheckChapterVersion},
        {Id::ResetChapterByVersion, &BookLogic::OnReceive_ResetChapterByVersion},
        {Id::BookPreviewGet, &BookLogic::OnReceive_BookPreviewGet},
        {Id::BookPreviewSubmit, &BookLogic::OnReceive_BookPreviewSubmit},
        {Id::BookSearchRecommend, &BookLogic::OnReceive_BookSearchRecommend},
        {Id::BookCategories, &BookLogic::OnReceive_BookCategories},
        {Id::BookCategoryList, &BookLogic::OnReceive_BookCategoryList},
        {Id::BookHistory, &BookLogic::OnReceive_BookHistory},
        {Id::BookProgress, &BookLogic::OnReceive_BookProgress},
    };
    for (const auto& [id, handler] : handlers) NetProtocolManager::Add(id, {this, handler});
    RegisterComments();
}

// --- Records

BookRef BookLogic::Get(const std::string& key) const {
    return key.empty() ? nullptr : Extensions::GetValue(library, key);
}

// Keeps the order and the repeats of the keys but drops unknown ones: "a", "x", "b" without a
// record for "x" gives two books, so places may not match those of the keys.
BookList BookLogic::Get(const std::vector<std::string>& keys) const {
    BookList found;
    found.reserve(keys.size());
    for (const std::string& key : keys)
        if (BookRef book = Get(key)) found.push_back(std::move(book));
    return found;
}

void BookLogic::Store(const BookRef& book) {
    if (!book || book->ID.empty()) return;
    // try_emplace leaves a known entry alone. The first book "7" enters the library and allBooks;
    // a second "7" is merged into the first object, so whoever holds it sees the change and
    // allBooks has it once.
    const auto [place, isNew] = library.try_emplace(book->ID, book);
    if (isNew)
        allBooks.push_back(book);
    else
        place->second->Replace(*book);
}

BookRef BookLogic::StoreFrom(const core::Json& json) {
    const auto book = std::make_shared<BookInformation>(json);
    Store(book);
    // Gives the library's record and not the one just parsed, which for a known book is a
    // different object. Without an id the result is null.
    return Get(book->ID);
}

std::vector<std::string> BookLogic::StoreAll(const core::Json& list) {
    std::vector<std::string> ids;
    ids.reserve(list.Count());
    // Entries without an id are left out, so the result may be shorter than the list; a repeated
    // book gives its id twice.
    for (const core::Json& each : list.Items())
        if (const BookRef book = StoreFrom(each)) ids.push_back(book->ID);
    return ids;
}

// --- Requests and replies

void BookLogic::Send(ENetProtocolId id, const core::Json& body) { NetProtocolManager::Send(id, body, true); }

core::Json BookLogic::About(const std::string& bookID) { return core::Json::Object({{"bookId", bookID}}); }

void BookLogic::DisplayNotice(const std::string& message, const std::vector<core::Any>& args) {
    UI::UIManager::instance->OpenPanel_Notice(message, UI::NoticeType::Fade, 0, args);
}

// True means that the caller has to stop. With a key and code 5 the notice gets 5 as {0} and
// `about` as {1}; without a key TellRefusal does the telling.
bool BookLogic::TellIfRefused(const NetProtocol& protocol, const char* noticeKey, const std::string& about) {
    if (!RefusedQuietly(protocol)) return false;
    // With kTakenOut the server's message goes before the caller's key, but only if there is one;
    // with an empty msg the key's text is shown. A reply with kLost goes to TellRefusal whatever
    // the key.
    const bool isTakenOut = protocol.code == NetProtocol::kTakenOut && !protocol.msg.empty();
    if (noticeKey && protocol.code != NetProtocol::kLost && !isTakenOut)
        DisplayNotice(noticeKey, {protocol.code, about});
    else
        TellRefusal(protocol);
    return true;
}

// Any code other than 0 is a refusal. It is logged here, so a refusal told by TellIfRefused is in
// the log as well.
bool BookLogic::RefusedQuietly(const NetProtocol& protocol) {
    if (protocol.code != 0) core::Log::Error("Book Error: {}", protocol.code);
    return protocol.code != 0;
}

void BookLogic::OnReconnected(int, const EventArgs&) {
    // AwaitShelf gives the wait a new number and a new end, so the one begun before the break
    // cannot close this connection.
    if (shelfAwaited) AwaitShelf();                         // it is asked for again
    EventManager::SendEvent(EEvent::Book_Refresh_Library);  // for the pictures that were lost too
}

// --- For scripts

namespace {
// Only a missing optional becomes an empty Any; an empty list stays a list, so scripts can tell
// "not there" from "none".
core::Any OrNull(std::optional<BookList> books) { return books ? core::Any(*std::move(books)) : core::Any(); }
}  // namespace

core::Any BookLogic::TimeLimitOrNull() const { return OrNull(bookTimeLimit()); }
core::Any BookLogic::KeywordOrNull(const std::string& key) const { return OrNull(SearchKeyword(key)); }
core::Any BookLogic::CategoryOrNull(const std::string& key, bool request, bool& waiting) {
    return OrNull(Category(key, request, waiting));
}

// For members that are used without a null test, such as bookCollection in ReadShelf: SetPart
// ignores a null. bookDetail and bookPreview are listed plainly below, since for them null means
// that nothing has come yet.
#define PART(name) ACCESSOR(name, Part<&BookLogic::name>, SetPart<&BookLogic::name>)

// NAMED gives scripts another name than the C++ one, and OVERLOAD picks one signature where a name
// has several. Of RequestBuy only the form without a price is offered. Private maps such as
// library, memory and dayTicket are listed too, so a change to their names or types reaches the
// scripts.
CLASS_MEMBERS(
    BookLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, Register, DisplayNotice, Enter, EnterNext,
    OVERLOAD(Get, BookRef(const std::string&) const), OVERLOAD(Get, BookList(const std::vector<std::string>&) const),
    NAMED(books, &BookLogic::allBooks), Store, GetBookID, NAMED(bookShelf, &BookLogic::_shelf),
    NAMED(bookBanner, &BookLogic::_banner), NAMED(bookFirst, &BookLogic::_first),
    NAMED(engagement, &BookLogic::_engagement), ACCESSOR(bookTimeLimit, TimeLimitOrNull),
    NAMED(bookToday, &BookLogic::_today), GetBookPackageById, RequestTodayContent, PART(bookCollection),
    PART(bookRecord), PART(bookFinalReading), local, IsCollect, GetBookSimpleInformation, PROPERTY(searchFirst),
    PROPERTY(searchParameter), NAMED(searchBookKeywords, &BookLogic::_searchkeywords),
    NAMED(searchBookRank, &BookLogic::_searchrank), NAMED(SearchKeyword, &BookLogic::KeywordOrNull),
    RequestUploadSearchRecords, NAMED(categories, &BookLogic::_categories), NAMED(Category, &BookLogic::CategoryOrNull),
    RequestCategory, GetCategory, GetCategories, PROPERTY(CategoryBackground), PROPERTY(CategorySecondary),
    PART(bookCategory), PART(bookResources), bookDetail, ACCESSOR(requesting, Requesting, SetRequesting),
    RequestBookDetail, UpdateBookDetailInformation, IsBookSelf, IsFirst, UpdateVariety, NetworkConnectionFailure,
    RequestCollect, OVERLOAD(RequestBuy, void(const std::string&, int)), IsDayTicket, UpdateDayTicketRemaining,
    RequestDayTicketFree, RequestDayTicketRemaining, whiteList,
    OVERLOAD(PlayDetection, bool(const BookInformation&) const),
    OVERLOAD(PlayDetection, bool(const std::string&) const), UpdateDetection, Play, QuickEnterBook,
    FirstRecommendEnterGame, CheckEnterGame, SendCheckEnterGame, CheckVersion, SendGetVersionInfo, PART(chapter),
    UpdateReadingRecord, ExitChapter, RequestBookPregress, UpdateReadingProgress, RequestResetBook, RequestResetChapter,
    SendResetChapterByVersion, bookPreview, RequestBookPreview, RequestBookPreviewSubmit, PART(bookAchievement),
    RequestAchievement, RequestAchievementAward, PART(bookComment), PART(bookCommentCache),
    OVERLOAD(RequestComment, void(CommentType)), OVERLOAD(RequestComment, void(CommentColumn)), RequestCommentDynamic,
    RequestCommentInteraction, RequestCommentSubmit, RequestCommentDelete, RequestCommentAttitude, RequestCommentReport,
    RequestCommentInformation, RequestCommentAdditional, RequestCommentAdditionalSubmit,
    RequestCommentAdditionalAttitude, RequestCommentAdditionalDelete, RequestCommentAdditionalReport,
    RequestCommentDynamicList, RequestCommentDynamicLikeList, RequestCommentInteractList, OnReceive_Comment,
    OnReceive_CommentSubmit, OnReceive_CommentDelete, OnReceive_CommentAttitude, OnReceive_CommentReport,
    OnReceive_CommentInformation, OnReceive_CommentAdditional, OnReceive_CommentAdditionalSubmit,
    OnReceive_CommentAdditionalAttitude, OnReceive_CommentAdditionalDelete, OnReceive_CommentAdditionalReport,
    OnReceive_CommentDynamicList, OnReceive_CommentDynamicLikeList, OnReceive_CommentInteractList, OnReceive_Library,
    OnReceive_Shelf, OnReceive_First, OnReceive_Today, OnReceive_TodayRecommentContent, OnReceive_Information,
    OnReceive_Collect, OnReceive_Buy, OnReceive_BuyDayTicket, OnReceive_DayTicketRemaining, OnReceive_DayTicketFree,
    OnReceive_CheckEnterGame, OnReceive_CheckChapterVersion, OnReceive_BookProgress, OnReceive_BookSearchRecommend,
    OnReceive_BookCategories, OnReceive_BookCategoryList, OnReceive_BookHistory, OnReceive_ResetBook,
    OnReceive_ResetChapter, OnReceive_ResetChapterByVersion, OnReceive_BookPreviewGet, OnReceive_BookPreviewSubmit,
    OnReceive_Achievement, OnReceive_AchievementAward, library, memory, information, detection, dayTicket, initial)
