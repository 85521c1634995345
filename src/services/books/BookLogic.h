#pragma once

// The library: every book that the server has named, the shelves, and the way into a book and out of it.
//
//     BookLogic& library = *BookLogic::Instance;
//     for (const BookcaseRef& row : library.bookShelf()) Show(row->name, row->books());
//     library.RequestBookDetail(book->ID, false);       // its cover opens
//
// A reply changes the records and then sends an event (Book_Refresh_…), on which the screens read them again.

#include <map>
#include <optional>
#include <unordered_map>

#include "app/EventManager.h"
#include "app/time/TimerManager.h"
#include "hotfix/ScriptBase.h"
#include "net/MessageId.h"
#include "services/LastWords.h"
#include "services/SingleRequest.h"
#include "services/books/records/BookAchievement.h"
#include "services/books/records/BookCategory.h"
#include "services/books/records/BookDetailInformation.h"
#include "services/books/records/Bookcase.h"
#include "services/books/records/LocalBookLogic.h"
#include "services/comments/CommentKinds.h"

class BookComment;
class BookCommentCache;
class NetProtocol;
class CommentInformation;
class CommentInformationAdditional;
class Submitter;

class BookLogic : public HotFix::ScriptBase {
    CLASS_TYPE(BookLogic)

public:
    static inline BookLogic* Instance = nullptr;

    BookLogic();
    void Init();
    void Register();
    // A key of the text table, or a server's text.
    static void DisplayNotice(const std::string& message, const std::vector<core::Any>& args = {});
    // The reply is an error, or there is none; the reader has been told, by the text of this key or else the server's.
    // That text may have the code as {0}, and `about` as {1}.
    static bool TellIfRefused(const NetProtocol& protocol, const char* noticeKey = nullptr,
                              const std::string& about = {});

    // --- The load after a login (BookLibrary.cpp). The shelf's reply runs EnterNext and opens the home screen.
    void Enter(bool isFirst);
    void EnterNext();
    // Once the device has another account, or none until the server names one.
    void ForgetOtherReader();

    // --- Records. They are never removed.
    BookRef Get(const std::string& key) const;                 // null when there is none
    BookList Get(const std::vector<std::string>& keys) const;  // without those that there are not
    const BookList& books() const { return allBooks; }         // in the order in which they came
    void Store(const BookRef& book);                           // a known one is merged
    static std::string GetBookID(const core::Json& json) { return json.GetText("bookId"); }

    // --- The home screen. The books of its rows of type Collect and Last are bookCollection and bookFinalReading.
    const std::vector<BookcaseRef>& bookShelf() const { return _shelf; }
    const BookList& bookBanner() const { return _banner; }
    const BookList& bookFirst() const { return _first; }  // for a new reader
    const std::vector<std::shared_ptr<BookCharacterInformation>>& engagement() const { return _engagement; }
    std::optional<BookList> bookTimeLimit() const;  // that are free now; nothing when the shelf has no such row
    const std::vector<BookPackageRef>& bookToday() const { return _today; }
    void RequestToday();
    BookPackageRef GetBookPackageById(int id) const;
    void RequestTodayContent(int id);

    // --- The reader's own lists
    std::shared_ptr<BookcaseVariable> bookCollection = std::make_shared<BookcaseVariable>(0);
    std::shared_ptr<BookcaseVariable> bookRecord = std::make_shared<BookcaseVariable>(0);  // all that were read
    // The last three that are not over.
    std::shared_ptr<BookcaseVariable> bookFinalReading = std::make_shared<BookcaseVariable>(2);
    const std::shared_ptr<LocalBookLogic> local = std::make_shared<LocalBookLogic>();
    bool IsCollect(const std::string& ID) const;  // as the reader said last
    BookSimpleRef GetBookSimpleInformation(const std::string& ID) const { return local->Get(ID); }

    // --- Search and categories (BookSearch.cpp)
    std::vector<std::string> searchFirst();            // the keyword in the empty box; the same until a book is left
    std::vector<std::string> searchParameter() const;  // the others
    const std::vector<BookcaseRef>& searchBookKeywords() const { return _searchkeywords; }
    const std::vector<std::shared_ptr<BookRankInformation>>& searchBookRank() const { return _searchrank; }
    std::optional<BookList> SearchKeyword(const std::string& key) const;  // `key` in lower case
    core::Signal<> onKeywords{"BookLogic.onKeywords"};                    // they have come, with the ranking
    void RequestUploadSearchRecords(const std::string& value);

    // In the server's order. The bookcase of a category is null until its books have come.
    const std::vector<std::string>& categoryNames() const { return _categoryNames; }
    const std::map<std::string, BookcaseRef>& categories() const { return _categories; }
    // Nothing while they have not come; with `request` they are asked for then, and `waiting` says so.
    std::optional<BookList> Category(const std::string& key, bool request, bool& waiting);
    void RequestCategoryNames();
    void RequestCategory(const std::string& category);
    BookCategoryRef GetCategory(const std::string& key) const { return bookCategory->Category(key); }
    std::vector<BookCategoryRef> GetCategories(const std::vector<std::string>& keys) const {
        return bookCategory->Categories(keys);
    }
    engine::SpriteRef CategoryBackground() const { return bookCategory->background; }
    engine::SpriteRef CategorySecondary() const { return bookCategory->secondary; }
    std::shared_ptr<BookCategory> bookCategory = std::make_shared<BookCategory>();
    std::shared_ptr<BookResources> bookResources = std::make_shared<BookResources>();

    // --- The current book (BookDetails.cpp)
    BookDetailRef bookDetail;  // null until one was asked for
    // Opens its cover; with `enter` the book itself, if nothing has to be paid or decided first.
    void RequestBookDetail(const std::string& bookID, bool enter);
    void UpdateBookDetailInformation(const BookDetailRef& book) { bookDetail = book; }
    bool IsBookSelf(const std::string& ID) const { return bookDetail && bookDetail->simple->ID == ID; }
    bool IsFirst(const std::string& key) const { return !information.contains(key); }  // not asked for in this run
    // What is kept of a book, or of all of them, is out of date.
    void UpdateVariety(const std::string& key, bool variety);
    void NetworkConnectionFailure();

    void RequestCollect(const std::string& bookID, bool favourite);
    // Unlocks a chapter with book tickets and goes on into it. Once, however often the reader taps meanwhile.
    void RequestBuy(const std::string& bookID, int chapterID, int price);
    void RequestBuy(const std::string& bookID, int chapterID);  // the chapter that the current detail prices
    // What its next chapter costs is not known for sure.
    bool IsDetailAsked(const std::string& bookID) const;

    // --- Day tickets, which open all chapters of a book
    bool IsDayTicket(const std::string& key) const;
    void UpdateDayTicketRemaining(const std::string& key, std::int64_t time) { dayTicket[key] = time; }
    void RequestDayTicketFree();  // once in a run
    void RequestDayTicketRemaining();

    // --- Into the current book, and out of it (BookEntry.cpp)
    static inline std::vector<std::string> whiteList;  // when it has any, only these may be played
    bool PlayDetection(const BookInformation& book) const;
    bool PlayDetection(const std::string& ID) const;  // its detail is the server's, and not the placeholder
    void UpdateDetection(const std::string& key, bool value);
    void Play(const BookRef& book, ETypeRead type);  // notes that it is being opened
    // `flag`: as text only. `callback` loads it, when there is one.
    void QuickEnterBook(bool flag, const core::Delegate<void()>& callback = {});
    void FirstRecommendEnterGame();
    // The long way: the server is asked whether it may be entered, then whether its chapter was rewritten.
    void CheckEnterGame(bool flag);
    void SendCheckEnterGame();
    void CheckVersion();
    void SendGetVersionInfo();
    std::shared_ptr<Chapter> chapter = std::make_shared<Chapter>();  // what that last question brought

    void UpdateReadingRecord();  // it is being read
    void ExitChapter();          // the home screen is back
    void RequestBookPregress(const std::string& bookID);
    // In per cent of the book or of a chapter, as the server counts. It says nothing of the end.
    void UpdateReadingProgress(const std::string& bookID, float progress);
    // It was taken out of the library.
    void EndReading(const std::string& bookID);

    // --- Beginning anew (BookResets.cpp)
    void RequestResetBook();
    void RequestResetChapter();
    void SendResetChapterByVersion();

    // --- Outlines and achievements (BookExtras.cpp)
    std::shared_ptr<BookPreviewInformation> bookPreview;  // null until the server has answered
    void RequestBookPreview(const BookRef& book);
    void RequestBookPreviewSubmit();  // the reader's vote

    std::shared_ptr<BookAchievement> bookAchievement = std::make_shared<BookAchievement>();
    void RequestAchievement();
    void RequestAchievementAward(int ID);

    // --- Comments (services/comments/CommentRequests.cpp). An empty `bookID` means the current book.
    std::shared_ptr<BookComment> bookComment;
    std::shared_ptr<BookCommentCache> bookCommentCache;
    // As the server spells it. The player's own currentBookId is in lower case, and the library would not know it.
    std::string OrCurrentBook(const std::string& bookID = {}) const;
    // These open a screen: the current book's comments, one thread, the reader's own and liked ones, what others did.
    void RequestComment(CommentType type);
    void RequestCommentInformation(const std::string& bookID, int commentID);
    void RequestCommentDynamic(int index);
    void RequestCommentInteraction();
    // Their next pages
    void RequestComment(CommentColumn column);
    void RequestCommentAdditional(const std::string& bookID, int commentID, int step);
    void RequestCommentDynamicList();
    void RequestCommentDynamicLikeList();
    void RequestCommentInteractList();
    // What a reader does with a comment, and with a reply
    void RequestCommentSubmit(const std::string& bookID, const std::string& comment);
    void RequestCommentAttitude(const std::string& bookID, int commentID, CommentAttitude attitude);
    void RequestCommentDelete(int commentID);
    void RequestCommentReport(int commentID);
    void RequestCommentAdditionalSubmit(const Submitter& submitter, const std::string& content);
    void RequestCommentAdditionalAttitude(const std::string& bookID, int commentID, int additionalID,
                                          CommentAttitude attitude);
    void RequestCommentAdditionalDelete(const std::string& bookID, int commentID, int additionalID);
    void RequestCommentAdditionalReport(const std::string& bookID, int commentID, int additionalID);

    // --- Replies
    void OnReceive_Library(NetProtocol& protocol);
    void OnReceive_Shelf(NetProtocol& protocol);
    void OnReceive_First(NetProtocol& protocol);
    void OnReceive_Today(NetProtocol& protocol);
    void OnReceive_TodayRecommentContent(NetProtocol& protocol);
    void OnReceive_Information(NetProtocol& protocol);
    void OnReceive_Collect(NetProtocol& protocol);
    void OnReceive_Buy(NetProtocol& protocol);
    void OnReceive_BuyDayTicket(NetProtocol& protocol);
    void OnReceive_DayTicketRemaining(NetProtocol& protocol);
    void OnReceive_DayTicketFree(NetProtocol& protocol);
    void OnReceive_CheckEnterGame(NetProtocol& protocol);
    void OnReceive_CheckChapterVersion(NetProtocol& protocol);
    void OnReceive_BookProgress(NetProtocol& protocol);
    void OnReceive_BookSearchRecommend(NetProtocol& protocol);
    void OnReceive_BookCategories(NetProtocol& protocol);
    void OnReceive_BookCategoryList(NetProtocol& protocol);
    void OnReceive_BookHistory(NetProtocol& protocol);
    void OnReceive_ResetBook(NetProtocol& protocol);
    void OnReceive_ResetChapter(NetProtocol& protocol);
    void OnReceive_ResetChapterByVersion(NetProtocol& protocol);
    void OnReceive_BookPreviewGet(NetProtocol& protocol);
    void OnReceive_BookPreviewSubmit(NetProtocol& protocol);
    void OnReceive_Achievement(NetProtocol& protocol);
    void OnReceive_AchievementAward(NetProtocol& protocol);
    void OnReceive_Comment(NetProtocol& protocol);
    void OnReceive_CommentSubmit(NetProtocol& protocol);
    void OnReceive_CommentDelete(NetProtocol& protocol);
    void OnReceive_CommentAttitude(NetProtocol& protocol);
    void OnReceive_CommentReport(NetProtocol& protocol);
    void OnReceive_CommentInformation(NetProtocol& protocol);
    void OnReceive_CommentAdditional(NetProtocol& protocol);
    void OnReceive_CommentAdditionalSubmit(NetProtocol& protocol);
    void OnReceive_CommentAdditionalAttitude(NetProtocol& protocol);
    void OnReceive_CommentAdditionalDelete(NetProtocol& protocol);
    void OnReceive_CommentAdditionalReport(NetProtocol& protocol);
    void OnReceive_CommentDynamicList(NetProtocol& protocol);
    void OnReceive_CommentDynamicLikeList(NetProtocol& protocol);
    void OnReceive_CommentInteractList(NetProtocol& protocol);

private:
    static void Send(ENetProtocolId id, const core::Json& body = {});
    static core::Json About(const std::string& bookID);
    static bool RefusedQuietly(const NetProtocol& protocol);  // only the log has

    BookRef StoreFrom(const core::Json& json);
    std::vector<std::string> StoreAll(const core::Json& list);  // their ids
    void ReadShelf(const core::Json& data);
    void AwaitShelf();
    void OnReconnected(int event, const EventArgs& args);
    int DrawKeyword() const;
    core::Json DetailBody(const std::string& bookID, bool enter) const;
    BookDetailRef KeepDetail(const core::Json& data);
    // What the screens show of the current book may no longer be true.
    void AskForDetailAgain();
    void AskForAchievements();
    bool EnterOrShowCover();
    void RequestReset(ENetProtocolId id);
    void OnReset(const NetProtocol& protocol, bool wholeBook);
    void RegisterComments();
    // Of two messages the one for what the comments are about: the book, or its outline.
    ENetProtocolId ForCommentType(ENetProtocolId normal, ENetProtocolId preview) const;
    core::Json AboutReply(const std::string& bookID, int commentID, int additionalID) const;
    bool IsShownThread(const core::Json& data) const;
    void ForgetComments();  // what the screens show of them is asked for again
    void Submitted(const std::shared_ptr<CommentInformation>& draft, const NetProtocol& reply);
    void Submitted(const std::shared_ptr<CommentInformationAdditional>& draft, const NetProtocol& reply);

    // For scripts, which know no difference between nothing and null.
    bool Requesting() const { return entering.Waiting(); }
    void SetRequesting(bool waiting) { entering.SetWaiting(waiting); }
    core::Any TimeLimitOrNull() const;
    core::Any KeywordOrNull(const std::string& key) const;
    core::Any CategoryOrNull(const std::string& key, bool request, bool& waiting);
    // A script may put others in the place of these, but cannot take them away.
    template <auto member>
    auto Part() const {
        return this->*member;
    }
    template <auto member>
    void SetPart(std::remove_reference_t<decltype(std::declval<BookLogic&>().*member)> part) {
        if (part) this->*member = std::move(part);
    }

    std::unordered_map<std::string, BookRef> library;
    BookList allBooks;
    std::string reader;  // whose progress and purchases these are

    std::vector<BookcaseRef> _shelf;
    BookList _banner, _first;
    std::vector<BookPackageRef> _today;
    std::vector<std::shared_ptr<BookCharacterInformation>> _engagement;
    int shelfRequests = 0;
    bool shelfAwaited = false;

    std::vector<int> _search;  // the place of the chosen keyword
    std::vector<BookcaseRef> _searchkeywords;
    std::vector<std::shared_ptr<BookRankInformation>> _searchrank;
    std::vector<std::string> _categoryNames;
    std::map<std::string, BookcaseRef> _categories;

    // By the book's id
    std::map<std::string, BookDetailRef> memory;
    std::map<std::string, std::shared_ptr<BookCacheInformation>> information;
    std::map<std::string, bool> detection;
    std::map<std::string, std::int64_t> dayTicket;  // when it ends; 1: just obtained; 0: none

    std::map<std::string, bool> initial;  // what is asked for once in a run
    LastWords hearts;                     // by the book's id
    SingleRequest entering, buying, claiming;
    int priceOfBuying = 0;
    std::map<std::string, SingleRequest> resetting;  // by the book's id
    TimerRef ticketEnd;                              // of the day ticket that ends first
};
