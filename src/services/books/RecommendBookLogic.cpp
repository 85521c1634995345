/*
 * Chooses a book to offer when a reader leaves a story, by the pause menu or after a chapter, and
 * keeps the daily limits across starts of the app. SendGetRecommendBookData asks the server for
 * the list and restores today's counts from the settings into a temporary list. The answer joins
 * the two into exitRecommedList, from which ExitGameStyle picks while it counts and saves each
 * offer. A book the reader opens is struck off both lists. The lists, limits and counts are
 * static, so they are shared by the whole app.
 */
#include "services/books/RecommendBookLogic.h"

#include <algorithm>

#include "app/time/CurDayManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "sdk/StatisticsSDK.h"
#include "services/ScheduleLogic.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

using core::Json;

namespace {

constexpr const char* kStoredOffers = "RecommendRestore";

core::Settings& Settings() { return engine::Engine::Get().settings; }

// Throws when it is no number.
int CountIn(const Json& json, std::string_view key) { return core::ParseInteger<int>(json.GetText(key)); }

}  // namespace

// The counts and lists are static, so constructing another instance wipes them for everyone.
RecommendBookLogic::RecommendBookLogic() {
    m_BookPopTimes = m_LobbyPopTimes = m_ContinueTimes = m_CurPopCount = m_CurLobbyPopCount = 0;
    exitRecommedList.clear();
    tempLocalExitRecommedList.clear();
    testBookId.clear();
}

void RecommendBookLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::GetRecommedBookData,
                            {this, &RecommendBookLogic::OnReceive_GetRecommendBookData});
    NetProtocolManager::Add(ENetProtocolId::BookAdData, {this, &RecommendBookLogic::OnReceiveBookAdData});
    UI::UIManager::instance->onOpening.Add(this, &RecommendBookLogic::OnPanelOpening);
    UI::UIManager::instance->onClosed.Add(this, &RecommendBookLogic::OnPanelClosed);
}

void RecommendBookLogic::SendGetRecommendBookData() {
    NetProtocolManager::Ask(ENetProtocolId::GetRecommedBookData);
    // A stored record that cannot be read is replaced by an empty one, so the same error does not
    // return at the next start.
    try {
        RestoreToday();
    } catch (const std::runtime_error&) {
        Settings().SetText(kStoredOffers, "{}");
    }
}

void RecommendBookLogic::RestoreToday() {
    tempLocalExitRecommedList.clear();
    const Json stored = Json::Parse(Settings().GetText(kStoredOffers, "{}"));
    // A first start finds "{}", which has no day, and leaves the counts as they are.
    if (stored["curday"].GetKind() != Json::Kind::Int) return;
    // A record of another day is worth nothing: both totals begin at zero, and its books are not
    // read, so they get fresh counts when the list comes.
    if (stored.GetInt("curday") != CurDayManager::Today()) {
        m_CurPopCount = m_CurLobbyPopCount = 0;
        return;
    }
    // SaveLocalData writes the counts as text, which is why they are parsed here instead of being
    // read with GetInt.
    if (stored.Find("curLeftMenuCount")) m_CurPopCount = CountIn(stored, "curLeftMenuCount");
    if (stored.Find("curFinishMenuCount")) m_CurLobbyPopCount = CountIn(stored, "curFinishMenuCount");
    for (const Json& each : stored["curdata"].Items()) {
        constexpr const char* keys[] = {"bookId", "countFinishMenu", "countLeftMenu", "isRemoveSign"};
        // An entry that lacks one of the keys is skipped whole, so a half-known book does not come
        // back with invented counts.
        if (!std::ranges::all_of(keys, [&](const char* key) { return each.Find(key) != nullptr; })) continue;
        // The two isUse signs are not stored. They start as false here, so after a restore either
        // menu may be the first to offer the book again.
        const auto book = std::make_shared<RecommendData>();
        book->bookId = each.GetText("bookId");
        book->countFinishMenu = CountIn(each, "countFinishMenu");
        book->countLeftMenu = CountIn(each, "countLeftMenu");
        book->isRemoveSign = each.GetText("isRemoveSign") == "1";
        tempLocalExitRecommedList.push_back(book);
    }
}

// Writes exitRecommedList only; what waits in the temporary list is not stored until the server's
// answer has joined them.
void RecommendBookLogic::SaveLocalData() {
    Json books = Json::Array();
    for (const auto& book : exitRecommedList) {
        if (!book) continue;
        books.Add(Json::Object({{"bookId", book->bookId},
                                {"countFinishMenu", book->countFinishMenu},
                                {"countLeftMenu", book->countLeftMenu},
                                {"isRemoveSign", book->isRemoveSign ? "1" : "0"}}));
    }
    // The day has to stay a number, since RestoreToday ignores a record whose curday is of another
    // kind.
    const Json stored = Json::Object({{"curday", CurDayManager::Today()},
                                      {"curLeftMenuCount", std::to_string(m_CurPopCount)},
                                      {"curFinishMenuCount", std::to_string(m_CurLobbyPopCount)},
                                      {"curdata", books}});
    Settings().SetText(kStoredOffers, stored.ToJson());
}

void RecommendBookLogic::OnReceive_GetRecommendBookData(NetProtocol& protocol) {
    if (protocol.code != 0) return core::Log::Info("No books to recommend, code {}", protocol.code);
    const Json& limits = protocol.data["leaveRecommendConfig"];
    m_BookPopTimes = limits.GetInt("bookPopTimes");
    m_LobbyPopTimes = limits.GetInt("lobbyPopTimes");
    m_ContinueTimes = limits.GetInt("continueTimes");
    exitRecommedList.clear();
    // Takes the restored records and leaves the temporary list empty, so they are used for this
    // answer only.
    const auto restored = std::exchange(tempLocalExitRecommedList, {});
    for (const Json& each : protocol.data["recommendBookList"].Items()) {
        const auto book = std::make_shared<BookInformation>(each);
        // The first record with the ID wins, which RemoveRecommentBookById relies on. A known book
        // keeps its counts and signs, a new one starts at zero, and restored books that are not in
        // the server's list are dropped.
        const auto known = std::ranges::find(restored, book->ID, &RecommendData::bookId);
        exitRecommedList.push_back(known == restored.end() ? std::make_shared<RecommendData>() : *known);
        exitRecommedList.back()->bookId = book->ID;
        BookLogic::Instance->Store(book);
    }
    if (!restored.empty()) SaveLocalData();  // with the books that were opened meanwhile
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::Recomment, 1);
}

// The test book goes out before any limit is looked at and is not counted. Styles other than the
// two menus get no offer.
std::string RecommendBookLogic::ExitGameStyle(ExitOPStyle style) {
    if (!testBookId.empty()) return testBookId;
    const bool paused = style == ExitOPStyle::LeftMenu;
    if (!paused && style != ExitOPStyle::FinishChpaterMenu) return {};
    // A reference, so that the increment below reaches the daily total of the menu in question.
    int& offersToday = paused ? m_CurPopCount : m_CurLobbyPopCount;
    if (offersToday >= (paused ? m_BookPopTimes : m_LobbyPopTimes)) return {};
    // The search starts at the front each time, so one book is offered again and again until its
    // own limit is reached, and only then the next.
    for (const auto& book : exitRecommedList) {
        if (!book || book->isRemoveSign || (paused ? book->isUseFinishMenuSign : book->isUseLeftMenuSign)) continue;
        int& offers = paused ? book->countLeftMenu : book->countFinishMenu;
        if (offers >= m_ContinueTimes) continue;
        ++offersToday;
        // With m_ContinueTimes at 2, the first offer raises the count to 1 and the book stays; the
        // second raises it to 2 and sets isRemoveSign, which ends it for both menus today.
        book->isRemoveSign = ++offers >= m_ContinueTimes;
        (paused ? book->isUseLeftMenuSign : book->isUseFinishMenuSign) = true;
        // Saved after all the changes, so that closing the app now does not give the offer back.
        SaveLocalData();
        return book->bookId;
    }
    return {};
}

// Scripts reach this one under the name ExitGameStyle and get an empty Any where C++ callers get
// an empty string.
core::Any RecommendBookLogic::OfferOrNull(ExitOPStyle style) {
    const std::string bookId = ExitGameStyle(style);
    return bookId.empty() ? core::Any() : core::Any(bookId);
}

void RecommendBookLogic::RemoveRecommentBookById(const std::string& bookId) {
    for (const auto& book : exitRecommedList)
        if (book && book->bookId == bookId) book->isRemoveSign = true;
    // A new list may be on its way.
    const auto opened = std::make_shared<RecommendData>();
    opened->bookId = bookId;
    opened->isRemoveSign = true;
    // Put in front because the merge takes the first match. If the book was also restored from the
    // settings without the sign, this record is found before it, and the book stays struck off in
    // the new list.
    tempLocalExitRecommedList.insert(tempLocalExitRecommedList.begin(), opened);
    SaveLocalData();
}

void RecommendBookLogic::OnClickRecommendBookButton(ExitOPStyle, const std::string& bookId) {
    if (!bookId.empty()) CountToday("Bookget_" + bookId);
}

// The number reported is the one before this event: the third time today sends "2", stores 3 and
// returns 2.
int RecommendBookLogic::CountToday(const std::string& event) {
    int before = 0;
    CurDayManager::ReadCurDayDataInt(event, before);
    StatisticsSDK::Instance->Trigger(event, {std::to_string(before)});
    CurDayManager::SaveCurDayDataInt(event, before + 1);
    return before;
}

CLASS_MEMBERS(RecommendData, core::Object, bookId, countLeftMenu, countFinishMenu, isUseLeftMenuSign,
              isUseFinishMenuSign, isRemoveSign)
CLASS_MEMBERS(BookAdData, core::Object, bookId, bookAdTextsList, bookAdImagesList)
CLASS_MEMBERS(RecommendBookLogic, HotFix::ScriptBase, PROPERTY(instance), Init, m_BookPopTimes, m_LobbyPopTimes,
              m_ContinueTimes, m_CurPopCount, m_CurLobbyPopCount, exitRecommedList, testBookId,
              SendGetRecommendBookData, OnReceive_GetRecommendBookData,
              NAMED(ExitGameStyle, &RecommendBookLogic::OfferOrNull), RemoveRecommentBookById,
              OnClickRecommendBookButton, SaveLocalData, bookAdspritesKey, bookAdDatasList, bookAdCurrentBookAdData,
              bookAdCurrentText, bookAdCurrentImage, bookAdTipTotalTimer, bookAdShowTotalTimer, bookAdShakeTotalTime,
              bookAdTimer, bookAdShowTimer, bookAdShakeTimer, bookAdGetDatas, bookAdCouldShow, bookAdIsDownTime,
              bookAdIsShow, bookAdShowCount, bookAdAllShowCount, loginDays, currentDate, GetBookAdData,
              OnReceiveBookAdData, Breathe, StartDownBookAdTime, StopDownBookAdTime, ShowBookAd, ShakeBookAd,
              HideBookAd, InitData, RandomData, GetLocalShowCount)
