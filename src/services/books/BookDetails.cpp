// The detail of a book, the collection, buying a chapter, and day tickets.

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "app/start/MainLogic.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "sdk/StatisticsSDK.h"
#include "services/Screens.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

using core::Json;
using UI::EUIPanel;

// Keeps the details of books in `memory` and the one the reader is looking at in bookDetail, and
// changes both as replies come in. A request opens the cover, from the kept detail if it is still
// good, or waits for the reply in order to enter the book directly. Replies may concern a book the
// reader has left, so the handlers compare IDs before they touch bookDetail. Collecting, buying
// and day tickets build on the same records: what makes a detail doubtful sets its `variety`, and
// the next opening asks the server again.
void BookLogic::RequestBookDetail(const std::string& id, bool enter) {
    const std::string bookID = id;  // it may be that of the detail that is replaced here
    if (bookID.empty() || !MainLogic::ForceCheckNet(true, true)) return;
    // Tested before the current detail is replaced, so a second tap while one entry is waiting
    // changes nothing.
    if (enter && entering.Waiting()) return;
    const BookDetailRef kept = Extensions::GetValue(memory, bookID);
    // Only a detail that is kept and not marked spares the request. Entering always asks, since
    // the reply is what starts the book.
    const bool known = kept && !kept->variety && !enter;
    GameLogic::SetCurrentBookID(bookID);
    bookDetail = known ? kept : BookDetailInformation::Placeholder(bookID, Get(bookID).get());
    // Play is open at once for a kept detail. For a placeholder it stays shut until
    // OnReceive_Information sets it to true.
    UpdateDetection(bookID, known);
    if (enter) {
        // A book does not open by itself once the connection is back.
        entering.Send(ENetProtocolId::BookInformation, DetailBody(bookID, true));
        return UI::UIManager::instance->OpenPanel_Waitting("Waitting_Loading");
    }
    if (!known) NetProtocolManager::Ask(ENetProtocolId::BookInformation, DetailBody(bookID, false));
    UI::UIManager::instance->OpenPanel(EUIPanel::UIBookCover);
}

// IsDetailAsked builds the same body to find a request under way, so both must go through here.
// The "enter" in it is read back from the question when the reply comes.
Json BookLogic::DetailBody(const std::string& bookID, bool enter) const {
    return Json::Object({{"bookId", bookID}, {"isFirst", IsFirst(bookID)}, {"enter", enter}});
}

void BookLogic::AskForDetailAgain() {
    if (!bookDetail) return;
    const std::string& id = bookDetail->simple->ID;
    // The mark stays until KeepDetail stores a new record, so if this request fails, the next
    // opening of the cover asks again.
    UpdateVariety(id, true);
    UpdateDetection(id, false);
    NetProtocolManager::Ask(ENetProtocolId::BookInformation, DetailBody(id, false));
}

bool BookLogic::IsDetailAsked(const std::string& bookID) const {
    return NetProtocolManager::IsAsked(ENetProtocolId::BookInformation, DetailBody(bookID, false));
}

void BookLogic::OnReceive_Information(NetProtocol& protocol) {
    if (!protocol.isNews) UI::UIManager::instance->ClosePanel_Waitting();
    if (TellIfRefused(protocol, "Notice_BookInfomationError")) {
        // The ID of a book that was taken out comes from the question, so without one there is
        // nothing to remove.
        if (protocol.code != NetProtocol::kTakenOut || !protocol.question) return;
        const std::string gone = GetBookID(protocol.question->body);
        EndReading(gone);
        if (IsBookSelf(gone)) UI::UIManager::instance->ClosePanel(EUIPanel::UIBookCover);
        return;
    }
    const std::string id = GetBookID(protocol.data);
    const BookDetailRef detail = KeepDetail(protocol.data);
    // The ticket was held as valid, but the server gives no time for it any more. Setting the
    // entry to 0 makes IsDayTicket false, and the library is told below.
    const bool ticketRanOut = IsDayTicket(id) && detail->dayTicketCountdown <= 0;
    if (ticketRanOut) dayTicket[id] = 0;

    // The reader may have turned to another book meanwhile.
    const bool current = IsBookSelf(id);
    // A detail for another book is still kept in `memory` by KeepDetail; only the screen's own
    // detail is left alone.
    if (current) bookDetail = detail;
    UpdateDetection(id, true);
    const bool toEnter = !protocol.isNews && protocol.question && protocol.question->body.GetBool("enter");
    const bool enter = current && toEnter && !GameLogic::GetInGameOrLoadGame();
    // EnterOrShowCover returns false when it opens the cover or refuses the book, and the refresh
    // is sent then too. It is left out only when the book was entered.
    if (current && !(enter && EnterOrShowCover())) EventManager::SendEvent(EEvent::Book_Refresh_Detail);
    if (ticketRanOut) EventManager::SendEvent(EEvent::Book_Refresh_Library);
}

BookDetailRef BookLogic::KeepDetail(const Json& data) {
    const auto detail = std::make_shared<BookDetailInformation>(data);
    // The description is copied first, because `simple` may be exchanged for the library's shared
    // record on the next line and the text of this reply would be lost with it.
    const std::string id = GetBookID(data), brief = detail->simple->description;
    if (BookRef record = Get(id)) detail->simple = std::move(record);
    // These change without the reader's doing, and a book that was read to its end may get one more chapter.
    detail->variety = detail->dayTicketCountdown > 0 || !detail->enterAble || detail->completed;

    // A reference into the map, so filling it below stores the entry. The first reply for a book
    // fills it, and later replies take their tips and description from it.
    std::shared_ptr<BookCacheInformation>& texts = information[id];
    if (texts) {
        detail->tips = texts->Tips();
    } else {
        texts = std::make_shared<BookCacheInformation>();
        texts->description = brief.empty() ? detail->simple->description : brief;
        texts->ToTips(detail->tips);
    }
    detail->simple->description = texts->description;
    return memory[id] = detail;
}

// True makes the next RequestBookDetail ask the server instead of using the kept detail. A book
// without a kept detail is passed over, as it will be asked for anyway.
void BookLogic::UpdateVariety(const std::string& key, bool variety) {
    if (const BookDetailRef kept = Extensions::GetValue(memory, key)) kept->variety = variety;
}

// News about books may have been missed without a connection, so no kept detail is relied on until
// it has been asked for again.
void BookLogic::NetworkConnectionFailure() {
    for (const auto& [id, kept] : memory) UpdateVariety(id, true);
}

// --- The collection

void BookLogic::RequestCollect(const std::string& bookID, bool favourite) {
    hearts.Ask(bookID, ENetProtocolId::BookCollect, About(bookID).Set("favourite", favourite));
}

// What the reader last asked for and has no answer to yet goes before the stored collection, so
// the heart follows the tap and not the reply.
bool BookLogic::IsCollect(const std::string& ID) const {
    const Json& said = hearts.Unanswered(ID)["favourite"];
    return said.IsNull() ? bookCollection->Exist(ID) : said.ToBool(true);  // playing a book says 1
}

void BookLogic::OnReceive_Collect(NetProtocol& protocol) {
    if (hearts.Repeat(protocol)) return;
    if (protocol.code != 0) {
        core::Log::Warning("Book Error: {}", protocol.code);
        return EventManager::SendEvent(EEvent::Book_Refresh_Collect);  // the cover has shown it as done
    }
    const std::string id = GetBookID(protocol.data);
    if (id.empty() || hearts.IsOver(id, protocol)) return;
    if (!protocol.data.GetBool("favourite")) {
        bookCollection->Remove(id);
    } else if (const BookRef book = Get(id)) {
        // The record is shared with the library, and it gets the server's time before the list is
        // sorted. A book that the library does not know is not added.
        book->time = protocol.data.GetLong("updateTime");
        bookCollection->AddOrReplace(id, book);
    }
    bookCollection->Sort();
    // A reader who has tapped again meanwhile sees their last word, and not the one before it.
    if (hearts.Unanswered(id).IsNull()) EventManager::SendEvent(EEvent::Book_Refresh_Collect);
}

// --- Buying a chapter

void BookLogic::RequestBuy(const std::string& bookID, int chapterID) {
    RequestBuy(bookID, chapterID, bookDetail ? bookDetail->costValue : 0);
}

void BookLogic::RequestBuy(const std::string& bookID, int chapterID, int price) {
    if (!MainLogic::ForceCheckNet(true, true) || buying.Waiting()) return;
    // Kept for the statistics in OnReceive_Buy. It is set after the test for a waiting purchase,
    // so a second tap cannot change the price of the first.
    priceOfBuying = price;
    buying.Send(ENetProtocolId::BookBuy, Json::Object({{"bookId", bookID}, {"chapterId", chapterID}}));
    UI::UIManager::instance->OpenPanel_Waitting("Waitting_Loading");
}

void BookLogic::OnReceive_Buy(NetProtocol& protocol) {
    if (!protocol.isNews) UI::UIManager::instance->ClosePanel_Waitting();
    // The refusal may come from a detail that is out of date, such as its price, so it is fetched
    // again.
    if (TellIfRefused(protocol)) return AskForDetailAgain();
    const std::string id = GetBookID(protocol.data);
    if (!IsBookSelf(id)) return UpdateVariety(id, true);
    const BookDetailRef detail = bookDetail;
    // Set before the test for news, so a purchase that arrives as news still unlocks the cover,
    // though it neither starts the book nor counts as a purchase in the statistics.
    detail->purchased = true;
    if (protocol.isNews) return EventManager::SendEvent(EEvent::Book_Refresh_Detail);
    // The current book's ID is compared in lower case. A reader who has gone to another book keeps
    // the chapter but is not pulled into it.
    const bool left = GameLogic::currentBookId != core::ToLower(id);
    if (left || !PlayDetection(*detail->simple)) return;
    const int tickets = static_cast<int>(PlayerLogic::instance->bookCoupons());
    StatisticsSDK::Instance->OnPurchase("buy chapter", priceOfBuying, tickets, 0, "");
    // Within a story the next chapter goes on by this event; Play and CheckVersion are for
    // starting from outside.
    if (GameLogic::inGameNextChapter) return EventManager::SendEvent(EEvent::Stage_Chapters_Continue);
    EventManager::SendEvent(EEvent::Book_Refresh_Detail);
    GameLogic::SetOnlyTextRead(detail->readType == ETypeRead::TextRead);
    Play(detail->simple, detail->readType);
    CheckVersion();
}

// --- Day tickets

bool BookLogic::IsDayTicket(const std::string& key) const { return Extensions::GetValue(dayTicket, key) > 0; }

void BookLogic::OnReceive_BuyDayTicket(NetProtocol& protocol) {
    if (RefusedQuietly(protocol)) return;
    const std::string id = GetBookID(protocol.data);
    const int seconds = protocol.data.GetInt("dayTicketRemain");
    UpdateVariety(id, true);
    // Any positive value counts as a ticket. This 1 only bridges the time until the list requested
    // below brings the real end.
    dayTicket[id] = 1;
    if (IsBookSelf(id)) {
        bookDetail->dayTicketCountdown = static_cast<float>(seconds);
        StatisticsSDK::Instance->OnPurchase("buy dayTicket", 1, 0, 0, "");
        EventManager::SendEvent(EEvent::Book_Refresh_Detail);
    }
    RequestDayTicketRemaining();  // for the time at which it ends
    EventManager::SendEvent(EEvent::Book_BuyDayPass, {id, seconds});
    EventManager::SendEvent(EEvent::Book_Refresh_Library);
}

void BookLogic::RequestDayTicketRemaining() { NetProtocolManager::Ask(ENetProtocolId::BookDayTicketRemaining); }

void BookLogic::OnReceive_DayTicketRemaining(NetProtocol& protocol) {
    if (TellIfRefused(protocol, "Notice_RemainingDayTicketError")) return;
    // A reply without the list leaves the known tickets alone, while an empty list clears them
    // all.
    if (const Json& list = protocol.data["dayTicketList"]; list.IsArray()) {
        dayTicket.clear();
        std::int64_t first = 0;
        for (const Json& each : list.Items()) {
            const std::string id = GetBookID(each);
            const std::int64_t end = dayTicket[id] = each.GetLong("endTime");
            // Finds the earliest end, with 0 for none so far: ends of 5000 and then 3000 give
            // 5000, then 3000.
            first = first ? std::min(first, end) : end;
            UpdateVariety(id, true);  // its cover may still name a price
            // The book on the cover is still shown as locked although it has a ticket, so its
            // detail is fetched anew.
            if (IsBookSelf(id) && !bookDetail->preview && !bookDetail->IsOpen()) AskForDetailAgain();
        }
        // The tiles of that book have a ribbon until then. What the server lists is not over, whatever the clock says.
        constexpr float kAtLeast = 10;
        // The difference is in milliseconds and the timer takes seconds: an end 90000 ahead gives
        // 90, and one 4000 ahead is raised to 10. Without tickets the timer is not touched.
        if (first != 0)
            ticketEnd->ResetLength(std::max(kAtLeast, static_cast<float>(first - Timer::RealNowTime()) / 1000));
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Library);
}

void BookLogic::RequestDayTicketFree() {
    // The exchange sets the mark and returns the former one, so only the first call sends a
    // request although ExitChapter comes here after each chapter.
    if (!std::exchange(initial["DayTicketFree"], true)) NetProtocolManager::Ask(ENetProtocolId::BookDayTicketFree);
}

void BookLogic::OnReceive_DayTicketFree(NetProtocol& protocol) {
    if (TellIfRefused(protocol, "Notice_FreeDayTicketError")) return;
    std::vector<std::string> ids;
    Extensions::GetJsonList(protocol.data, "dayTicketBooks", ids);
    for (const std::string& id : ids) UpdateVariety(id, true);
    if (const BookList free = Get(ids); !free.empty()) return Screens::keepDayTickets(free);
    // An empty answer to a question sent once means that there was nothing to give. Only after a
    // repeat may it hide tickets given the first time.
    if (!protocol.question || !protocol.question->isRepeated) return;
    // They are given once, and the answer that named them was lost.
    const auto name = [this](NetProtocol& tickets) {
        // The usual handler runs first, so the ticket map and the timer are up to date before the
        // books are named. The list holds all running tickets, not only the free ones.
        OnReceive_DayTicketRemaining(tickets);
        std::vector<std::string> open;
        for (const Json& each : tickets.data["dayTicketList"].Items()) open.push_back(GetBookID(each));
        Screens::keepDayTickets(Get(open));
    };
    NetProtocolManager::Ask(ENetProtocolId::BookDayTicketRemaining, {}, {this, name});
}
