// How often books are offered to a reader who leaves a story, and to one who idles at home.

#include "LibraryFixture.h"
#include "screens/library/home/UIMain.h"
#include "services/books/RecommendBookLogic.h"

using UI::EUIPanel;

class RecommendTest : public LibraryTest {
protected:
    // `opened`: meanwhile the reader begins this book.
    void ListComes(const std::string& opened = {}) {
        // The order is that of the real case: the request is out, the reader opens a book, and
        // then comes a list that still contains it.
        offers.SendGetRecommendBookData();
        if (!opened.empty()) RecommendBookLogic::RemoveRecommentBookById(opened);
        Reply(1097, R"({"leaveRecommendConfig":{"bookPopTimes":3,"lobbyPopTimes":5,"continueTimes":2},
                        "recommendBookList":[{"bookId":"a"},{"bookId":"b"},{"bookId":"c"}]})");
    }
    static std::string OnPause() { return RecommendBookLogic::ExitGameStyle(ExitOPStyle::LeftMenu); }
    static std::string AfterChapter() { return RecommendBookLogic::ExitGameStyle(ExitOPStyle::FinishChpaterMenu); }

    void AdvertsCome(int days) {
        Reply(1122, fmt::format(R"({{"popupRecommendation":[{{"bookId":"a","txt2":"Read me","pic1":"a.jpg"}}],
                                     "userRegisterDays":{}}})",
                                days));
    }
    // Needs the panel of the home screen to exist, so GoHome has to come first.
    bool AdvertIsSeen() const { return ui.GetPanel<UIMain>(EUIPanel::UIMain)->bookAd->Active(); }
    // The allowance is a text of three numbers for accounts of growing age. AdvertsCome(0) selects
    // the first, so "2_0_0" means two adverts a day here.
    void GoHomeWithAdverts(const std::string& allowance) {
        GoHome();
        Reply(1141, fmt::format(R"({{"infoList":[{{"infoKey":"bookAdShowTime","infoValue":"{}"}}]}})", allowance));
        engine.settings.Delete("BookAdShowTime");
        offers.InitData();
        // An advert comes after 2 seconds of idling and stays for 4. The tests pass slightly more
        // or less than these to be clearly on one side.
        offers.bookAdTipTotalTimer = 2;
        offers.bookAdShowTotalTimer = 4;
        AdvertsCome(0);
    }

    RecommendBookLogic& offers = *RecommendBookLogic::instance;
};

// With bookPopTimes 3 and continueTimes 2, pausing yields a, a and c: the same book twice and
// three offers altogether. The fourth pause yields nothing.
TEST_F(RecommendTest, OffersAreLimitedByBookAndByDay) {
    ListComes();
    EXPECT_EQ(OnPause(), "a");
    EXPECT_EQ(AfterChapter(), "b") << "the other menu has offered the first";
    EXPECT_EQ(OnPause(), "a");
    EXPECT_EQ(OnPause(), "c");
    EXPECT_EQ(OnPause(), "");

    RecommendBookLogic::m_CurPopCount = 0;  // as after a new start
    ListComes();
    // Resetting the static count does not bring the offers back, as those of the day are kept in
    // the settings.
    EXPECT_EQ(OnPause(), "");
    RecommendBookLogic::RemoveRecommentBookById("b");
    EXPECT_EQ(AfterChapter(), "c");

    // On the next day the offers start from the first book again.
    clock->Advance(24 * 3600);
    ListComes();
    EXPECT_EQ(OnPause(), "a");
    // Both the stored counts and the static list have to go, otherwise the offers made above would
    // still weigh on what follows.
    engine.settings.Delete("RecommendRestore");
    RecommendBookLogic::exitRecommedList.clear();
    // Book a is begun while its list is under way. The second list names it again, and still b is
    // offered, so a later list does not undo the choice.
    ListComes("a");
    ListComes();
    EXPECT_EQ(OnPause(), "b");
}

TEST_F(RecommendTest, UnreadableCountsAreDropped) {
    // JSON that was cut off. It must be replaced by an empty object, and the offers go on as if
    // nothing had been counted.
    engine.settings.SetText("RecommendRestore", "{\"curday\":");
    ListComes();
    EXPECT_EQ(engine.settings.GetText("RecommendRestore"), "{}");
    EXPECT_EQ(OnPause(), "a");
}

TEST_F(RecommendTest, OlderAccountsSeeFewerAdverts) {
    // Account age in days and the adverts it allows: 2 days give 5, 5 days give 2, and 10 days
    // give 1.
    for (const auto& [days, allowance] : {std::pair{2, 5}, {5, 2}, {10, 1}}) {
        AdvertsCome(days);
        EXPECT_EQ(offers.bookAdAllShowCount, allowance);
    }
    // Stored as the date, a space and the number shown. One shown today uses up the allowance of
    // 1; the same number under an old date does not count.
    engine.settings.SetText("BookAdShowTime", offers.currentDate + " 1");
    AdvertsCome(10);
    EXPECT_FALSE(offers.bookAdCouldShow);
    engine.settings.SetText("BookAdShowTime", "2001-01-01 1");
    AdvertsCome(10);
    EXPECT_TRUE(offers.bookAdCouldShow);
}

TEST_F(RecommendTest, TheAdvertComesOnlyWhileNothingButTheHomeScreenIsOpen) {
    GoHomeWithAdverts("2_0_0");
    // Three quarters of the waiting time pass here, which must be lost once other panels open.
    Pass(1.5);
    for (const EUIPanel panel : {EUIPanel::UIReset, EUIPanel::UIConfirmChapterVersion}) ui.OpenPanel(panel);
    ASSERT_TRUE(Wait([] { return IsOpen(EUIPanel::UIReset) && IsOpen(EUIPanel::UIConfirmChapterVersion); }));
    // One of the two panels stays, so the 3 seconds must not bring the advert although they exceed
    // the waiting time.
    ui.ClosePanel(EUIPanel::UIReset);
    Pass(3);
    EXPECT_FALSE(AdvertIsSeen());

    ui.RemovePanel(EUIPanel::UIConfirmChapterVersion);
    // 1.9 seconds are too few and 0.2 more make 2.1. Had the 1.5 from before been kept, the advert
    // would be there already.
    Pass(1.9);
    EXPECT_FALSE(AdvertIsSeen()) << "the time begins anew";
    Pass(0.2);
    EXPECT_TRUE(AdvertIsSeen());
    Pass(4.1);
    EXPECT_FALSE(AdvertIsSeen());
    Pass(2.1);
    EXPECT_TRUE(AdvertIsSeen());
    // The second advert is hidden by hand; 5 seconds would be enough for a third if the allowance
    // of two permitted it.
    offers.HideBookAd();
    Pass(5);
    EXPECT_FALSE(AdvertIsSeen()) << "two a day";
}

TEST_F(RecommendTest, TheLastAdvertOfTheDayGoesAlsoAfterAnotherLogin) {
    GoHomeWithAdverts("1_0_0");
    Pass(2.1);
    ASSERT_TRUE(AdvertIsSeen());
    // The adverts are announced again while the last one is showing. The allowance is used up by
    // then, but its 4 seconds must still end.
    AdvertsCome(0);
    Pass(4.1);
    EXPECT_FALSE(AdvertIsSeen());
}
