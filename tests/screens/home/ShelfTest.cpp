// The home screen's tabs, and the rows of its shelf.

#include "app/time/TimeUtils.h"
#include "screens/home/HomeFixture.h"
#include "screens/library/discover/UIBookMore.h"
#include "screens/library/home/CarouselItems.h"
#include "screens/library/home/UIBOOKAd.h"
#include "screens/library/home/UIMainBook.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/effects/TimerText.h"

using testing::ElementsAre;

class ShelfTest : public HomeTest {
protected:
    // The markup starts in the middle of the word, so that tests can tell a title that is shown
    // whole from a trigger that is cut short.
    static std::string Row(BookcaseStyle style, const std::string& books, BookcaseType type = BookcaseType::Normal) {
        return fmt::format(R"({{"columnTopic":"Rom<b>ance</b>","columnType":{},"columnStyle":{},"bookList":{}}})",
                           static_cast<int>(type), static_cast<int>(style), books);
    }
    // The extra text follows the shelf inside the same object and has to begin with a comma. The
    // reply also brings up the home screen, which is why it comes before the view is fetched.
    UIMainBook& Shelf(const Texts& rows, const std::string& more = {}) {
        Reply(&BookLogic::OnReceive_Shelf, fmt::format(R"({{"shelf":[{}]{}}})", fmt::join(rows, ","), more));
        return *core::As<UIMainBook>(Home().view[UIMain::kBooks].Get());
    }
    std::vector<bool> ShownTabs() {
        std::vector<bool> shown;
        for (const auto& tab : Home().view) shown.push_back(tab->Owner().Active());
        return shown;
    }
};

TEST_F(ShelfTest, ItOpensOnTheServersTabAndOnTheBooksWhenThereIsNoSuchTab) {
    // 2 and 0 are taken as they stand. 7 and -1 lie outside the four tabs and "soon" is no number,
    // so these three lead to tab 1.
    for (const auto& [setting, tab] : {std::pair("2", 2), {"7", 1}, {"0", 0}, {"-1", 1}, {"soon", 1}}) {
        Setting("mainIndex", setting);
        Shelf({});
        EXPECT_EQ(Home().currentIndex, tab) << setting;
        EXPECT_THAT(ShownTabs(), ElementsAre(tab == 0, tab == 1, tab == 2, false)) << setting;
        EXPECT_TRUE(Home().menu[tab]->On());
    }
}

TEST_F(ShelfTest, ATabBringsTheActivitiesEntryBackAndAProfileChangeLeadsToTheFirstTab) {
    Shelf({});
    // Hidden first, so that the check below can hold only if the change of tab brought the entry
    // back.
    Home().SetActiveActivity(false);
    Home().menu[0]->SetOn(true);
    EXPECT_THAT(ShownTabs(), ElementsAre(true, false, false, false));
    EXPECT_TRUE(Home().activity->Active());
    EventManager::SendEvent(EEvent::RefreshUserData);
    EXPECT_THAT(ShownTabs(), ElementsAre(false, true, false, false));
}

TEST_F(ShelfTest, TheAdvertComesToAnIdleReaderButNotOnTheOwnPage) {
    Shelf({});
    NetProtocol reply;
    reply.data = core::Json::Parse(R"({"popupRecommendation":[{"bookId":"b0","txt1":"Look up.","pic1":"b0.jpg"}]})");
    RecommendBookLogic& adverts = *RecommendBookLogic::instance;
    adverts.OnReceiveBookAdData(reply);
    EXPECT_TRUE(adverts.bookAdIsDownTime);
    // The wait for the advert stops on the reader's own page and starts again on another tab.
    Home().menu[UIMain::kMe]->SetOn(true);
    EXPECT_FALSE(adverts.bookAdIsDownTime);
    Home().menu[UIMain::kToday]->SetOn(true);
    EXPECT_TRUE(adverts.bookAdIsDownTime);

    // With the advert on screen a change of tab must not start the wait again, although it did so
    // just above.
    adverts.ShowBookAd();
    Home().menu[UIMain::kBooks]->SetOn(true);
    EXPECT_FALSE(adverts.bookAdIsDownTime) << "it would come, and count, once more";
    UIBOOKAd& advert = *Home().bookAd->Get<UIBOOKAd>();
    EXPECT_EQ(advert.text->Text().PlainText(), "Look up.");
    // Shaken twice, because the first shake has to come to rest at 0 and leave the advert able to
    // shake again.
    for (int shake = 0; shake < 2; ++shake) {
        adverts.ShakeBookAd();
        Pass(0.1);
        EXPECT_NE(advert.shakeAnim->Transform().LocalEuler().z, 0);
        Pass(1);
        EXPECT_NEAR(advert.shakeAnim->Transform().LocalEuler().z, 0, 0.001);
    }
    advert.closeBtn->Get<engine::Button>()->Click();
    EXPECT_FALSE(Home().bookAd->Active());
    // The wait for the next advert begins when this one is closed.
    EXPECT_TRUE(adverts.bookAdIsDownTime);
}

TEST_F(ShelfTest, EachStyleHasItsKindOfRowAndShowsItsBooks) {
    // The place in the list is the style's number, and the count beside it is how many of the 12
    // books offered a row shows. A style that is added or moved needs its entry at the same place.
    const std::pair<const char*, std::size_t> byStyle[] = {
        {"Default", 10},     {"HorizontalAD", 10}, {"HorizontalAD", 10}, {"HorizontalAD", 10}, {"HorizontalAD", 10},
        {"HorizontalE", 10}, {"Default", 10},      {"Default", 10},      {"Default", 3},       {"Default", 2},
        {"Single", 4},       {"Single", 4},        {"Single", 4},        {"Matrix2x2", 4},     {"Default", 10}};
    Texts rows;
    for (std::size_t style = 0; style < std::size(byStyle); ++style)
        rows.push_back(Row(static_cast<BookcaseStyle>(style), Books(12)));
    // Goes in last, so that the rows before it keep the same index as their style.
    rows.push_back(Row(BookcaseStyle::SingleA, Books(1), BookcaseType::Collect));
    const UIMainBook& tab = Shelf(rows);

    std::set<std::string> looks;
    for (std::size_t i = 0; i < std::size(byStyle); ++i) {
        const ItemBookGroup& row = *tab.groups[i];
        EXPECT_EQ(row.GetType().name, std::string("ItemBookGroup") + byStyle[i].first) << i;
        EXPECT_EQ(Shown(row).size(), byStyle[i].second) << i;
        EXPECT_EQ(row.txt_title->PlainText(), "Romance") << i;
        looks.insert(row.Name());
    }
    // The fifteen styles share five types but have eleven looks, told apart by the name of the
    // row's object. Styles of the same type may thus still differ in layout.
    EXPECT_EQ(looks.size(), 11u);
    // A trigger takes the start of the title up to three letters: "Romance" gives "Rom". "Öl" is
    // shorter and stays whole, and an empty title gives no trigger at all. The collection has a
    // fixed one.
    EXPECT_EQ(tab.groups[1]->items[0]->trigger, "book_Rom_");
    EXPECT_EQ(tab.groups[1]->Trigger("Öl"), "book_Öl_");
    EXPECT_EQ(tab.groups[1]->Trigger(""), "");
    EXPECT_EQ(tab.collect->items.at(0)->trigger, "my_");
    EXPECT_FALSE(tab.view_empty->Active());

    core::As<ItemBookGroupDefault>(tab.groups[1].Get())->btn_more->Click();
    // The row stopped at ten books, and the page behind its button has all twelve.
    EXPECT_EQ(Shown(ViewOf<UIBookMore>(EUIPanel::UIBookMore)).size(), 12u);
}

TEST_F(ShelfTest, RowsBelowTheScreenAreFilledInLaterFrames) {
    UIMainBook& tab = Shelf({});
    EXPECT_TRUE(tab.view_empty->Active());
    NetProtocol reply;
    reply.data = core::Json::Parse(
        fmt::format(R"({{"shelf":[{}]}})", fmt::join(Texts(12, Row(BookcaseStyle::None, Books(2))), ",")));
    // Called directly, since Reply would let half a second pass and the lower rows would be filled
    // before they can be seen empty.
    library.OnReceive_Shelf(reply);
    EXPECT_FALSE(Shown(*tab.groups[2]).empty());
    EXPECT_TRUE(Shown(*tab.groups[11]).empty());
    Pass(0.3);
    EXPECT_THAT(Shown(*tab.groups[11]), ElementsAre("b0", "b1"));
}

TEST_F(ShelfTest, ARowChangesItsKindWithItsBookcase) {
    Shelf({Row(BookcaseStyle::SingleB, Books(2)), Row(BookcaseStyle::None, Books(1))});
    // The first row needs another type of object than before, and the second has lost its only
    // book. A row without books is hidden rather than left as a bare title.
    const UIMainBook& tab = Shelf({Row(BookcaseStyle::VerticalA, Books(2)), Row(BookcaseStyle::None, "[]")});
    EXPECT_THAT(Shown(tab), ElementsAre("b0", "b1"));
    EXPECT_FALSE(tab.groups[1]->Owner().Active());
    Shelf({});
    EXPECT_THAT(Shown(tab), testing::IsEmpty());
}

TEST_F(ShelfTest, AKindOfRowThatAPublishedLayoutLacksLooksLikeTheFirst) {
    // Leaves a single kind of row to copy from. Both bookcases below ask for others and must still
    // show their books with this one.
    Shelf({}).rows.resize(1);
    const UIMainBook& tab =
        Shelf({Row(BookcaseStyle::SingleB, Books(2)), Row(BookcaseStyle::None, Books(2), BookcaseType::TimeLimit)});
    EXPECT_THAT(Shown(tab), ElementsAre("b0", "b1", "b0", "b1"));
}

TEST_F(ShelfTest, TheCollectionHasEmptyPlacesAndFollowsTheReader) {
    const UIMainBook& tab = Shelf({Row(BookcaseStyle::None, "[]", BookcaseType::Collect)});
    const auto& places = core::As<ItemBookGroupCollect>(tab.collect.Get())->defaultIcons;
    EXPECT_TRUE(places[0]->Active());
    library.bookCollection->Insert("a", std::make_shared<BookInformation>(core::Json::Object({{"bookId", "a"}})));
    // Tells the open tab that the collection has changed; no new shelf is sent here.
    EventManager::SendEvent(EEvent::Book_Refresh_Collect);
    EXPECT_THAT(Shown(*tab.collect), ElementsAre("a"));
    // Each book takes the place of one empty icon: with one book the first icon goes and the
    // second stays. The book also has to stand before the icons that are left.
    EXPECT_FALSE(places[0]->Active());
    EXPECT_TRUE(places[1]->Active());
    EXPECT_LT(tab.collect->items[0]->Owner().SiblingIndex(), places[1]->SiblingIndex());
}

TEST_F(ShelfTest, WhatWasReadLastStandsWhereTheServerSaysAndASingleBookIsNotRepeated) {
    Setting("indexLast", "3");
    const UIMainBook& tab = Shelf({R"({"columnSeq":1})", R"({"columnSeq":2})"},
                                  R"(,"lastThreeBooks":)" + Books(1, R"(,"percentage":62.5)"));
    EXPECT_EQ(tab.final->Owner().SiblingIndex(), 3);
    EXPECT_EQ(tab.final->txt_title->Text(), "Recently read");
    // One book was read, and it must appear exactly once.
    EXPECT_THAT(Shown(*tab.final), ElementsAre("b0"));
    // Looked up again for each check, as a reply may fill the row with other cells.
    const auto card = [&tab] { return tab.final->Owner().GetAll<ItemBookProgress>().at(0); };
    // The text is a whole number, while the bar keeps the exact share, 62.5 / 100 = 0.625.
    EXPECT_EQ(card()->txt_progress->Text(), "62%");
    EXPECT_FLOAT_EQ(card()->sld_progress->Value(), 0.625f);
    Reply(&BookLogic::OnReceive_BookProgress, R"({"bookId":"b0","percentage":100})");
    EXPECT_EQ(card()->txt_progress->Text(), "100%") << "of a chapter, or all but its end";
    Reply(&BookLogic::OnReceive_Information, R"({"bookId":"b0","isChapterComplete":true})");
    EXPECT_TRUE(tab.final->Owner().Active()) << "it was read all the same";
}

TEST_F(ShelfTest, HeadingsRunThroughAllRowsAndBeginAnewWithEachHomeScreen) {
    // Both signs divide the text, so there are three headings for six labels. The first row uses
    // them up and the second gets empty ones rather than the same again.
    Setting("topbook", "New%Hot|Top");
    for (int visit = 0; visit < 2; ++visit) {
        Texts headings;
        const UIMainBook& tab =
            Shelf({Row(BookcaseStyle::HorizontalE, Books(1)), Row(BookcaseStyle::HorizontalE, Books(2))});
        for (const engine::Label* label : tab.Owner().GetAll<engine::Label>())
            if (label->Name().starts_with("Title")) headings.push_back(label->Text());
        EXPECT_THAT(headings, ElementsAre("New", "Hot", "Top", "", "", ""));
        // The next round needs a new home screen. If the count of used headings lived on, all six
        // labels would be empty then.
        ui.CloseAllPanel();
    }
}

TEST_F(ShelfTest, ABookLeavesTheFreeRowWhenItsTimeIsOver) {
    const std::string free =
        fmt::format(R"(,"limitFreeBeginMainChptNo":1,"limitFreeEndMainChptNo":3,"limitFreeEndTime":{})",
                    Utils::TimeUtils::Ticks() + 3'600'000);
    // Only b0 and b1 are free in the library. The row below lists three books, so b2 has to be
    // left out.
    Reply(&BookLogic::OnReceive_Library, R"({"bookList":)" + Books(2, free) + "}");
    const ItemBookGroup& row = *Shelf({Row(BookcaseStyle::None, Books(3), BookcaseType::TimeLimit)}).groups[0];
    EXPECT_THAT(Shown(row), ElementsAre("b0", "b1"));
    EXPECT_EQ(row.Owner().FindDeep("txt_free")->Get<engine::Label>()->Text(), "CH.1 - 3");
    for (const Texts& left : {Texts{"b1"}, Texts{}}) {
        // 1 lies far in the past. Restarting the timer at 0 with its own callback makes it run out
        // now, and the row then drops the book whose time is over. In the next round the first
        // item is b1.
        row.items[0]->book->bookExtra->endTime = 1;
        TimerText& timer = *row.Owner().GetAll<TimerText>().at(0);
        timer.CountDown(0, timer.callBack);
        Pass(1);
        EXPECT_EQ(Shown(row), left);
    }
    EXPECT_FALSE(row.Owner().Active());
}

TEST_F(ShelfTest, BannersTurnByThemselvesAndThePointsFollow) {
    UIMainBook& tab = Shelf({}, R"(,"carouselBook":)" + Books(3));
    // The chosen point is the widest one, so its index is found by comparing widths.
    const auto chosen = [&tab] {
        const auto width = [](const auto& point) { return point->Transform().Width(); };
        return std::ranges::max_element(tab.item_points, {}, width) - tab.item_points.begin();
    };
    // Three banners take four cells, with b2 in two of them.
    EXPECT_THAT(Shown(*tab.scroll_banner), ElementsAre("b0", "b1", "b2", "b2"));
    EXPECT_EQ(chosen(), 0);
    Pass(5);
    EXPECT_EQ(chosen(), 1);
    // Such a reference turns false when its object is destroyed. It shows that a shelf with the
    // same banners keeps both the cells and the position, while one with fewer starts again at 0.
    const engine::Ref<InfiniteLoopItem> cell = tab.scroll_banner->items[0];
    Shelf({}, R"(,"carouselBook":)" + Books(3));
    EXPECT_EQ(chosen(), 1);
    EXPECT_TRUE(cell) << "a finger may be on it";
    Shelf({}, R"(,"carouselBook":)" + Books(2));
    EXPECT_EQ(chosen(), 0);
    // The position counts on without end and is wrapped to the number of banners: 7 % 2 = 1.
    tab.OnValueChanged(7, {});
    EXPECT_EQ(chosen(), 1);
    // A hot-fix takes a cell away or shows something of its own, and then the next shelf comes.
    tab.scroll_banner->items[0]->Owner().Destroy();
    Shelf({}, R"(,"carouselBook":)" + Books(2));
    EXPECT_TRUE(tab.scroll_banner->items[0]);
    // The next shelf brings the same two books as the last one. The banners must still be set
    // again, because what they show now is no longer those books.
    tab.scroll_banner->Refresh({std::string("Sale"), core::Any()});
    Shelf({}, R"(,"carouselBook":)" + Books(2));
    EXPECT_TRUE(tab.scroll_banner->source[0].Get<BookRef>());
    Shelf({});
    EXPECT_FALSE(tab.scroll_banner->Owner().Active());
    EXPECT_TRUE(tab.view_empty->Active());
    Shelf({}, R"(,"carouselBook":)" + Books(2));
    // The empty shelf hid the banners, and the next one with books has to bring them back.
    EXPECT_TRUE(tab.scroll_banner->Owner().Active());
}
