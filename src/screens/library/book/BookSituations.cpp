/*
 * Puts the screens around a book into a known state by name: kBookSituations pairs each name with
 * a function that prepares data and opens a panel. Sample supplies a book record, MakeCurrent
 * turns it into the library's current detail, and Opened replaces a panel that may still be open.
 * The state travels through shared objects such as BookLogic::Instance and GameLogic::process, so
 * what one situation sets stays until something overwrites it. Covers are filled after their panel
 * opens, the outline and the loading screens before, and the views depend on that order.
 */
#include "screens/library/ending/UIBookCompleted.h"
#include "screens/library/ending/UIChapterCompleted.h"
#include "screens/library/ending/UIChapterReward.h"
#include "screens/library/ending/UIExitRecommend.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace UI {

namespace {

constexpr const char* kLongDescription =
    "Your grandmother kept the light for forty years and was paid for none of them. Now the harbour office has sent "
    "you her bill, her key, and a logbook with tomorrow’s date in it. The ink is still wet, the hand is yours, and it "
    "says that the light went out at nine. It is a quarter past eight.";

// The library's record where the server has given one.
BookRef Sample(const char* id, const char* name, const char* categories) {
    // Name and categories matter only while the library has no record under this id. After that
    // the stored record is returned, whatever the arguments say.
    BookLogic& library = *BookLogic::Instance;
    if (!library.Get(id)) {
        library.Store(std::make_shared<BookInformation>(
            core::Json::Object({{"bookId", id},
                                {"bookName", name},
                                {"categorys", categories},
                                {"score", 9},
                                {"updateWeekday", "Fridays"},
                                {"brief", "Seven carriages left the city. The guard counts six."}})));
    }
    return library.Get(id);
}
BookRef NightTrain() { return Sample("the-23-40-to-norrhaven", "The 23:40 to Norrhaven", "Mystery,Adventure"); }

// The default book is evaluated at each call that names none, so it is looked up in the library
// anew. The reference returned points into library.bookDetail and serves only until that detail is
// replaced.
BookDetailInformation& MakeCurrent(const BookRef& book = Sample("lantern-quarter", "Lantern Quarter",
                                                                "Romance,Mystery,Festival")) {
    BookLogic& library = *BookLogic::Instance;
    library.bookDetail = BookDetailInformation::Of(book);
    library.UpdateDetection(book->ID, true);
    BookDetailInformation& detail = *library.bookDetail;
    // Chapter 3 of 3, so chapterNo < chapterCount is false until a situation raises the count.
    detail.chapterNo = detail.chapterMax = detail.chapterCount = 3;
    detail.time = 18;
    detail.chapterName = "The Paper Bridge";
    detail.chapterDescription = "At midnight the last lanterns of the year are read aloud. One name must not be.";
    detail.tips = {"A name written down belongs to whoever reads it"};
    detail.costType = CurrencyType::BookCoupon;
    detail.costValue = detail.resetChapterCost = 1;
    return detail;
}

// Controller must be the type that belongs to the panel, since the result is dereferenced and
// handed out as that type.
template <class Controller>
Controller& Opened(EUIPanel panel) {
    UIManager::instance->RemovePanel(panel);  // a new view reads its controller a frame later
    UIManager::instance->OpenPanel(panel);
    return *UIManager::instance->GetController<Controller>(panel);
}
void OpenAnew(EUIPanel panel) { Opened<UICtrlBase>(panel); }

// The detail is replaced in the same call that opens the panel, so fields the caller still changes
// through the reference are in place when the view reads them.
BookDetailInformation& OpenedCover() {
    OpenAnew(EUIPanel::UIBookCover);
    return MakeCurrent();
}

void ShowPricedCover() {
    BookDetailInformation& detail = OpenedCover();
    // Four digits bring the widest comment badge of UIBookCover, 100; the 77 of the long cover
    // gets 80 and the 8 of the ended one gets 64.
    detail.commentNumber = 1200;
    detail.achievement = true;
}

void ShowCoverWithLongText() {
    OpenAnew(EUIPanel::UIBookCover);
    BookDetailInformation& detail = MakeCurrent(Sample("what-the-lighthouse-owes-me", "The Lighthouse", "Mystery,Sea"));
    detail.chapterName = "Tomorrow’s Page";
    detail.chapterDescription = kLongDescription;
    // Above zero this outranks the price in UIBookCover::RefreshPlay, so an allowed play button
    // shows the countdown and not the coupon.
    detail.dayTicketCountdown = 63729;
    detail.commentNumber = 77;
}

// Both cases are completed, and the label depends on the rest. False gives chapter 3 of 9 with end
// unset, which the cover words as "To be continued"; true gives 3 of 3 with end set, which it
// words as "Completed".
void ShowCoverAtItsEnd(bool ofTheBook) {
    BookDetailInformation& detail = OpenedCover();
    detail.completed = true;
    detail.end = ofTheBook;
    detail.chapterCount = ofTheBook ? 3 : 9;
    detail.commentNumber = 8;
}

void ShowWaitingCover() {
    // A copy of the pointer and not a reference, because the next line replaces the detail it is
    // read from while the book is still needed for its ID.
    const BookRef book = OpenedCover().simple;
    BookLogic::Instance->bookDetail = BookDetailInformation::Placeholder(book->ID, book.get());
    BookLogic::Instance->UpdateDetection(book->ID, false);
}

void ShowOutline(bool voted) {
    MakeCurrent(Sample("ink-for-maps-that-lie", "Ink for Maps That Lie", "Fantasy"));
    // The library holds the shared pointer, so the reference stays good while the fields are
    // filled. A vote already given hides the love button in UIBookPreview and shows obj_voted
    // instead.
    BookPreviewInformation& outline = *(BookLogic::Instance->bookPreview = std::make_shared<BookPreviewInformation>());
    outline.poll = 2140;
    outline.vote = voted;
    outline.description =
        "A forger of sea charts is hired by her own victims. Twelve chapters, three coasts, and one island that exists "
        "only while somebody believes the map.";
    OpenAnew(EUIPanel::UIBookPreview);
}

void ShowLoading(EUIPanel panel, float loaded) {
    MakeCurrent();
    // Set before the panel opens, because UILoadingBase::OnEnable takes it as the starting point
    // of its stall check. The book's loading screen adds 0.045 to 0.06 to nine tenths of it, so
    // 0.65 shows as 63.00% to 64.50%, while the one inside a story shows 0.425 as 42.50%.
    GameLogic::process = loaded;
    OpenAnew(panel);
}

void ShowChapterEnd(bool more) {
    auto& panel = Opened<CtrlChapterCompleted>(EUIPanel::UIChapterCompleted);
    panel.isHasAchievement = panel.isNextChapter = more;
    panel.bookTicketNum = 1;
}

void ShowChapterReward(int diamonds, int tickets) {
    Opened<CtrlChapterReward>(EUIPanel::UIChapterReward).reward =
        std::make_shared<RewardInformation>(diamonds, tickets, std::vector<ItemRef>{});
}

void ShowBookEnd(ECompletedType type, const std::string& nextBook) {
    auto& panel = Opened<CtrlBookCompleted>(EUIPanel::UIBookCompleted);
    panel.completedType = type;
    panel.bookId = nextBook;
}

void ShowPause(EUIPanel panel, const std::string& offer) {
    // Both fields are static and outlive the panel, so they are written before each opening;
    // otherwise the offer of an earlier situation would still stand.
    RecommendBookLogic::exitRecommedList.clear();
    RecommendBookLogic::testBookId = offer;
    OpenAnew(panel);
}

// Samples are made inside the functions, when a situation is shown, and not while this table is
// initialised, when BookLogic::Instance need not exist yet.
const Situations kBookSituations = {
    {"cover", ShowPricedCover},
    {"cover-free", [] { OpenedCover().purchased = true; }},
    {"cover-diamonds", [] { OpenedCover().costType = CurrencyType::Diamond; }},
    {"cover-day-ticket", [] { OpenedCover().dayTicketCountdown = 63729; }},
    {"cover-long", ShowCoverWithLongText, Situation::DrivenOnly},  // it is cut short on purpose
    {"cover-continued", [] { ShowCoverAtItsEnd(false); }},
    {"cover-completed", [] { ShowCoverAtItsEnd(true); }},
    {"cover-waiting", ShowWaitingCover},
    {"outline", [] { ShowOutline(false); }},
    {"outline-voted", [] { ShowOutline(true); }},
    {"loading-book", [] { ShowLoading(EUIPanel::UILoadingBook, 0.65f); }},
    {"loading-in-story", [] { ShowLoading(EUIPanel::UIGameLoading, 0.425f); }},
    {"chapter-end", [] { ShowChapterEnd(true); }},
    {"chapter-end-last", [] { ShowChapterEnd(false); }},
    {"chapter-reward", [] { ShowChapterReward(5, 1); }},
    {"chapter-reward-one", [] { ShowChapterReward(2, 0); }},
    {"book-end",
     [] { ShowBookEnd(ECompletedType::BookEnd, Sample("orchard-of-small-bells", "Orchard", "Fantasy")->ID); }},
    {"book-ongoing", [] { ShowBookEnd(ECompletedType::MaxChapter, ""); }},
    {"new-version", [] { OpenAnew(EUIPanel::UIConfirmChapterVersion); }},
    {"reset",
     [] {
         MakeCurrent();
         OpenAnew(EUIPanel::UIReset);
     }},
    {"pause", [] { ShowPause(EUIPanel::UIPauseAndRecommend, ""); }},
    {"pause-recommend", [] { ShowPause(EUIPanel::UIPauseAndRecommend, NightTrain()->ID); }},
    {"pause-banner", [] { ShowPause(EUIPanel::UIPauseRecommend, NightTrain()->ID); }},
    {"exit-recommend", [] { Opened<CtrlExitRecommend>(EUIPanel::UIExitRecommend).book = NightTrain(); }},
};

}  // namespace

}  // namespace UI
