/*
 * Opens the home screen's panels in named, repeatable states. Each entry of the table pairs a name
 * with a function, and most of these first call StockedLibrary, which feeds made-up replies
 * through BookLogic's own receive handlers if the library is empty. The panels are thus filled
 * along the same path as from a server's reply. The entry for the advert goes straight to
 * RecommendBookLogic.
 */
#include <fmt/core.h>

#include "app/time/TimeUtils.h"
#include "net/NetProtocolManager.h"
#include "screens/library/discover/UIBookAll.h"
#include "screens/library/discover/UIBookCommingSoon.h"
#include "screens/library/discover/UIBookMore.h"
#include "screens/library/home/UIMain.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace UI {

namespace {

// Where no server has given a library: one book, in every place of the home screen.
BookLogic& StockedLibrary() {
    BookLogic& library = *BookLogic::Instance;
    // The first of today's entries decides: once there is one, from a server or from an earlier
    // call, nothing is fed in again.
    if (!library.bookToday().empty()) return library;
    // Wraps a text as a reply and hands it to the given handler, so the samples have to be valid
    // JSON in the shape that handler reads.
    const auto reply = [&library](void (BookLogic::*handler)(NetProtocol&), const std::string& data) {
        NetProtocol protocol;
        protocol.data = core::Json::Parse(data);
        (library.*handler)(protocol);
    };
    // The end of the free period is counted from the present, so that it still lies ahead when the
    // book is shown. Doubled braces are literal ones for fmt.
    const std::string book = fmt::format(
        R"({{"bookId": "rooftop-season", "bookName": "Rooftop Season", "categorys": "Romance,Comedy", "score": 9,
             "tags": "summer,friends", "brief": "The roof is open.", "percentage": 100,
             "limitFreeBeginMainChptNo": 1, "limitFreeEndMainChptNo": 12, "limitFreeEndTime": {}}})",
        Utils::TimeUtils::Ticks() + 3'600'000);
    // The same book twice gives each list two entries, though both have one id.
    const std::string books = fmt::format("[{0}, {0}]", book);
    std::string shelf;
    for (int row = 0; row < 16; ++row) {
        // Rows 0 to 13 have the default type and go through styles 0 to 13. Row 14 is Collect and
        // row 15 TimeLimit, whose styles wrap round: 14 % 14 = 0 and 15 % 14 = 1.
        const auto type = row == 14 ? BookcaseType::Collect : row == 15 ? BookcaseType::TimeLimit : BookcaseType{};
        shelf += fmt::format(R"({}{{"columnTopic": "For two", "columnType": {}, "columnStyle": {}, "bookList": {}}})",
                             row > 0 ? "," : "", static_cast<int>(type), row % 14, books);
    }
    reply(&BookLogic::OnReceive_BookCategories, R"({"categoryList": [{"catName": "Romance"}, {"catName": "Sea"}]})");
    reply(&BookLogic::OnReceive_BookCategoryList, fmt::format(R"({{"catName": "Romance", "bookList": {}}})", books));
    reply(&BookLogic::OnReceive_Today, R"({"todaySpecList": [{"id": 1, "mainTitle": "Love, with the bill",
        "subTitle": "For a long lunch", "brief": "Tables that are too small for two"}]})");
    reply(&BookLogic::OnReceive_TodayRecommentContent,
          fmt::format(R"({{"todaySpecContent": {{"id": 1, "content1": "Dessert is on the roof.", "bookList": {}}}}})",
                      books));
    reply(&BookLogic::OnReceive_BookSearchRecommend,
          R"({"allBookHeat": [{"bookName": "Rooftop Season", "minHeat": 18420, "hot": true, "new": true}],
              "allSearchKeywordBook": [{"keyword": "Lanterns"}, {"keyword": "Night trains"}]})");
    // Argument 0 is the joined rows and needs its brackets here; argument 1 is already an array
    // and serves both the carousel and the last three books.
    reply(&BookLogic::OnReceive_Shelf, fmt::format(R"({{"shelf": [{0}], "carouselBook": {1}, "lastThreeBooks": {1},
        "today": [{{"showType": 1, "roleName": "Jonas", "brief": "He winds the clocks.", "buttonText": "Meet him"}}]}})",
                                                   shelf, books));
    reply(&BookLogic::OnReceive_First, fmt::format(R"({{"firstRecommend": {}}})", books));
    // The first recommendations are taken off the screen here; ShowFirstRecommendations opens them
    // again itself.
    UIManager::instance->RemovePanel(EUIPanel::UIRecommend);
    return library;
}

void ShowHomeTab(UIMain::Tab tab) {
    StockedLibrary();
    UIManager::instance->OpenPanel_Main(tab);
}

void ShowSearch() {
    UIManager::instance->Open<CtrlBookAll>([](CtrlBookAll& search) { search.Init(StockedLibrary().books()); });
}

void ShowFirstRecommendations() {
    StockedLibrary();
    UIManager::instance->OpenPanel(EUIPanel::UIRecommend);
}

void ShowComingSoon() {
    const BookLogic& library = StockedLibrary();
    const BookRef announced = library.Get("a-crown-for-the-undertow");
    // The stocked library has no book with this id, so there the card falls back to the first
    // banner. The lambda captures locals by reference and must therefore run before Open returns.
    UIManager::instance->Open<CtrlBookCommingSoon>(
        [&](CtrlBookCommingSoon& card) { card.book = announced ? announced : library.bookBanner().at(0); });
}

// Names and descriptions of books end with "…" where they are too long: hence "-many".
const Situations kHomeSituations = {
    {"shelves-many", [] { ShowHomeTab(UIMain::kBooks); }},
    {"today-many", [] { ShowHomeTab(UIMain::kToday); }},
    {"explore-many", [] { ShowHomeTab(UIMain::kExplore); }},
    {"search-many", ShowSearch},
    {"more-many", [] { CtrlBookMore::OpenWith({}, StockedLibrary().bookBanner()); }},
    {"more-empty", [] { CtrlBookMore::OpenWith({}, {}); }},
    {"article-many", [] { CtrlRecommentContent::ShowRecommentContentUI(StockedLibrary().bookToday().at(0)->ID); }},
    {"first-books-many", ShowFirstRecommendations},
    {"coming-soon-many", ShowComingSoon},
    {"advert", [] { RecommendBookLogic::instance->ShowBookAd(); }, Situation::DrivenOnly},
};

}  // namespace

}  // namespace UI
