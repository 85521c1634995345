// The load after a login, and the replies of which the home screen is made.

#include <fmt/core.h>

#include <algorithm>
#include <chrono>

#include "app/ConfigLogic.h"
#include "app/helpers/Extensions.h"
#include "app/helpers/Singleton.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/input/Pointers.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"
#include "net/transport/WebSocket.h"
#include "services/ScheduleLogic.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "services/comments/BookCommentCache.h"
#include "story/player/GameLogic.h"
#include "ui/InFront.h"
#include "ui/UIManager.h"

using core::Json;

namespace {

// A step is reported twice under the same value: with true when its question goes out, and by
// EndStep with false and the reply's code when the handler runs, so a refused step is closed too.
void BeginStep(ELoadMainProcess step) { NetManager::SendStaticLoadMain(step, true); }
void EndStep(ELoadMainProcess step, const NetProtocol& protocol) {
    NetManager::SendStaticLoadMain(step, false, fmt::format("code: {}", protocol.code));
}

// A missing setting is read as an empty text, which is no number, so it gives tab 1 just as an
// unreadable one does; "3" gives 3.
int FirstTab() {
    const auto setting = ConfigLogic::Instance->GetInformation(ConfigLogic::InformationKey::MAIN);
    return core::TryParseInteger<int>(setting.value_or("")).value_or(1);
}

// Fills the list in place, so whoever holds the shared object sees the new books. The row's ID and
// order are not taken over.
void Refill(BookcaseVariable& list, const Bookcase& row, BookList books) {
    list.name = row.name;
    list.type = row.type;
    list.style = row.style;
    list._list = std::move(books);
}

// Once for each installation.
void LogFirstRecommendations(const std::vector<std::string>& ids) {
    core::Settings& settings = engine::Engine::Get().settings;
    if (settings.GetInt("SignRecommend") != 0) return;
    const auto id = [&](int place) { return Extensions::GetValueByIndex(ids, place); };
    NetManager::SendStatisticsData("firstshow", {}, {}, {}, id(0), {}, id(1), {}, id(2));
    settings.SetInt("SignRecommend", 1);
}

// The first books, or their screen, may come late, and then not over what a new reader has begun at home.
struct NewReader : Singleton<NewReader> {
    // Set when the reader was quicker than the offer; OnReceive_First then opens nothing.
    bool hasBegun = false;

    void Watch() {
        hasBegun = false;
        const auto isOffered = [] { return UI::InFront() == UI::NameOf(UI::EUIPanel::UIRecommend); };
        const auto begins = [] {
            const engine::Pointer& finger = engine::Engine::Get().pointers->First();
            return (finger.pressed || finger.dragging) && UI::InFront() == UI::NameOf(UI::EUIPanel::UIMain);
        };
        // The wait ends with whichever comes first: the offer is in front, or the reader touches
        // the home screen.
        CoroutineManager::StartCoroutine([=] { return isOffered() || begins(); },
                                         [=, this] {
                                             if (isOffered()) return;
                                             // The flag holds back a reply that is still to come;
                                             // removing the panel is for one that was opened but
                                             // has not come to the front.
                                             hasBegun = true;
                                             UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIRecommend);
                                         });
    }
};

}  // namespace

void BookLogic::Enter(bool) {
    // Comes before the questions, so that the replies fill lists from which another account's data
    // is already gone. The questions do not wait for each other's replies.
    ForgetOtherReader();
    RequestCategoryNames();
    RequestToday();
    BeginStep(ELoadMainProcess::GetBookInfo);
    NetProtocolManager::Ask(ENetProtocolId::BookAll);
    BeginStep(ELoadMainProcess::GetBookShelf);
    NetProtocolManager::Ask(ENetProtocolId::BookShelf);
    AwaitShelf();
    bookCommentCache->Reload();
}

void BookLogic::RequestCategoryNames() {
    BeginStep(ELoadMainProcess::GetBookCategories);
    NetProtocolManager::Ask(ENetProtocolId::BookCategories);
}

void BookLogic::RequestToday() {
    BeginStep(ELoadMainProcess::GetRecommendBook);
    NetProtocolManager::Ask(ENetProtocolId::BookToday);
}

// Replies only add to the records, so what they said of one account would stay for the next.
void BookLogic::ForgetOtherReader() {
    const std::string& now = UserLogic::instance->userData->userId();
    // Stores the new id and compares the old one: with reader "A" and now "B" the rest runs, and a
    // second login as "B" returns here.
    if (std::exchange(reader, now) == now) return;
    NetworkConnectionFailure();
    for (const BookRef& book : allBooks) book->progress = 0;
    for (const auto& list : {bookCollection, bookRecord, bookFinalReading}) list->_list.clear();
    dayTicket.clear();
    // What is asked for once in a run has to be asked for again for the new account.
    initial.clear();
    hearts = {};
    Screens::keepDayTickets({});
    ForgetComments();
    if (!bookDetail) return;
    // The cover may be open, and what it says of chapter and price is the other one's.
    const std::string id = bookDetail->simple->ID;
    // The id had to be copied first, since this assignment lets go of the detail it came from.
    bookDetail = BookDetailInformation::Placeholder(id, Get(id).get());
    UpdateDetection(id, false);
    if (!now.empty()) AskForDetailAgain();
    EventManager::SendEvent(EEvent::Book_Refresh_Detail);
}

// There is no home screen without it. A server that keeps silent loses its connection, and the next one asks again.
void BookLogic::AwaitShelf() {
    using Clock = std::chrono::steady_clock;
    shelfAwaited = true;
    const auto end = Clock::now() + std::chrono::duration<double>(WebSocket::patience.silence);
    // Each wait has its own number. If number 1 is running when a reconnection starts number 2,
    // the first no longer matches shelfRequests and ends without closing the new connection.
    const auto waits = [this, request = ++shelfRequests] { return shelfAwaited && request == shelfRequests; };
    CoroutineManager::StartCoroutine([=] { return !waits() || Clock::now() > end; },
                                     [=] {
                                         // The coroutine also ends when the shelf has come or a
                                         // newer wait has begun, so the condition is tested again
                                         // before the connection is given up.
                                         if (waits()) NetManager::Abandon("the server does not send the shelf");
                                     });
}

void BookLogic::EnterNext() {
    NetProtocolManager::Ask(ENetProtocolId::BookSearchRecommend);
    NetProtocolManager::Ask(ENetProtocolId::BookHistory);
    // A first login asks for suggestions and leaves out the day tickets; other logins do the
    // reverse.
    if (UserLogic::instance->isFirst_Login) {
        BeginStep(ELoadMainProcess::GetFirstRecommend);
        NetProtocolManager::Ask(ENetProtocolId::BookFirst);
        NewReader::Instance()->Watch();
    } else {
        RequestDayTicketFree();
        RequestDayTicketRemaining();
    }
    RecommendBookLogic::instance->GetBookAdData();
}

void BookLogic::OnReceive_Library(NetProtocol& protocol) {
    // A refusal leaves the records as they are, but the step still ends below.
    if (!TellIfRefused(protocol, "Notice_BookLibrary"))
        for (const Json& each : protocol.data["bookList"].Items()) Store(std::make_shared<BookInformation>(each));
    EndStep(ELoadMainProcess::GetBookInfo, protocol);
}

void BookLogic::OnReceive_Shelf(NetProtocol& protocol) {
    // A later hour's shelf changes only what is shown. A script may have taken its answer, and handed it on.
    if (const bool isOfLogin = std::exchange(shelfAwaited, false); protocol.question && !isOfLogin) {
        if (protocol.code == 0) ReadShelf(protocol.data);
        return;
    }
    UI::UIManager& ui = *UI::UIManager::instance;
    // A login may be repeated while a story is open.
    const bool reading = GameLogic::GetInGameOrLoadGame();
    if (protocol.code == 0) {
        ReadShelf(protocol.data);
        EnterNext();
        if (!reading) ui.OpenPanel_Main(FirstTab());
        ScheduleLogic::Instance->ScheduleUpdate(Schedule::Shelf, 1);
    } else if (reading) {
        DisplayNotice("Notice_BookLibrary", {protocol.code});
    } else {
        // The box's callback runs Enter again, which asks its questions anew and awaits the shelf
        // once more.
        ui.MessageBox("Message_BookLibrary", {this, [this] { Enter(false); }}, nullptr, 0, {protocol.code});
    }
    EndStep(ELoadMainProcess::GetBookShelf, protocol);
}

void BookLogic::ReadShelf(const Json& data) {
    // StoreAll merges the books into the library and Get turns their ids into its shared records,
    // so the banner holds the same objects as the library.
    _banner = Get(StoreAll(data["carouselBook"]));
    _shelf.clear();
    for (const Json& column : data["shelf"].Items()) {
        Bookcase& row = *_shelf.emplace_back(std::make_shared<Bookcase>());
        row.ID = column.GetInt("columnId");
        row.order = column.GetInt("columnSeq");
        row.name = column.GetText("columnTopic");
        row.type = Extensions::GetEnum<BookcaseType>(column, "columnType");
        row.style = Extensions::GetEnum<BookcaseStyle>(column, "columnStyle");
        row._books = StoreAll(column["bookList"]);
        if (row.type != BookcaseType::Collect) continue;
        // The collected books move out of the row into bookCollection; the row stays in the shelf
        // for its place and style, with an empty list of its own.
        Refill(*bookCollection, row, Get(std::exchange(row._books, {})));
        bookCollection->Sort();
    }
    _engagement.clear();
    for (const Json& pick : data["today"].Items())
        if (pick.GetInt("showType") == 1) _engagement.push_back(std::make_shared<BookCharacterInformation>(pick, 0));
    // Without this entry bookFinalReading keeps what it had, and no row is added for it.
    if (const Json* last = data.Find("lastThreeBooks")) {
        Bookcase& row = *_shelf.emplace_back(std::make_shared<Bookcase>());
        row.type = BookcaseType::Last;
        row.style = BookcaseStyle::SingleC;
        Refill(*bookFinalReading, row, Get(StoreAll(*last)));
        // Comes after Refill, which has just copied the row's name, and this row was never given
        // one.
        bookFinalReading->name = "Last";
    }
    // Stable, so that rows of equal order stay as they were added: orders 2, 1, 2 become 1 and
    // then the two 2s as they came.
    std::ranges::stable_sort(_shelf, {}, &Bookcase::order);
    EventManager::SendEvent(EEvent::Book_Refresh_Library);
}

std::optional<BookList> BookLogic::bookTimeLimit() const {
    const auto row = std::ranges::find(_shelf, BookcaseType::TimeLimit, &Bookcase::type);
    // A shelf without such a row gives nothing at all, which is not the same as an empty list;
    // TimeLimitOrNull passes this difference on to scripts.
    if (row == _shelf.end()) return std::nullopt;
    return FreeNow((*row)->books());
}

void BookLogic::OnReceive_First(NetProtocol& protocol) {
    EndStep(ELoadMainProcess::GetFirstRecommend, protocol);
    if (TellIfRefused(protocol, "Notice_BookError")) return;
    const std::vector<std::string> ids = StoreAll(protocol.data["firstRecommend"]);
    _first = Get(ids);
    // Whoever has gone on by then needs no suggestions.
    const std::string front = UI::InFront();
    const bool isAtHome = front.empty() || front == UI::NameOf(UI::EUIPanel::UIMain);
    if (!_first.empty() && isAtHome && !NewReader::Instance()->hasBegun && !GameLogic::GetInGameOrLoadGame()) {
        LogFirstRecommendations(ids);
        UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIRecommend);
    }
    EventManager::SendEvent(EEvent::Book_Refresh_First);
}

// --- Today's picks

void BookLogic::OnReceive_Today(NetProtocol& protocol) {
    EndStep(ELoadMainProcess::GetRecommendBook, protocol);
    if (TellIfRefused(protocol)) return;
    // An empty array clears the picks; a reply in which the list is no array leaves the old ones.
    if (const Json& list = protocol.data["todaySpecList"]; list.IsArray()) {
        _today.clear();
        for (const Json& each : list.Items()) _today.push_back(std::make_shared<BookPackage>(each));
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Recommend);
}

BookPackageRef BookLogic::GetBookPackageById(int id) const {
    const auto found = std::ranges::find(_today, id, &BookPackage::ID);
    return found == _today.end() ? nullptr : *found;
}

void BookLogic::RequestTodayContent(int id) {
    NetProtocolManager::Ask(ENetProtocolId::BookTodayRecommentContent, Json::Object({{"specId", id}}));
}

void BookLogic::OnReceive_TodayRecommentContent(NetProtocol& protocol) {
    const Json& article = protocol.data["todaySpecContent"];
    if (TellIfRefused(protocol) || !article.IsObject()) return;
    const int id = article.GetInt("id");
    const BookPackageRef package = GetBookPackageById(id);
    // The picks may have been replaced between question and reply; an article without its package
    // is only logged.
    if (!package) return core::Log::Error("The article {} belongs to none of today's picks.", id);
    package->ParseServerJsonDetailData(article);
    EventManager::SendEvent(EEvent::Book_Refresh_TodayRecommentContent, {std::to_string(id)});
}
