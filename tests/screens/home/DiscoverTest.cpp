// Search, categories, today's picks and the first recommendations.

#include "screens/home/HomeFixture.h"
#include "screens/library/discover/UIBookAll.h"
#include "screens/library/discover/UIMainCategory.h"
#include "screens/library/home/UIMainBook.h"
#include "screens/library/picks/UIMainRecommend.h"
#include "screens/library/picks/UIRecommend.h"
#include "screens/library/picks/UIRecommentContent.h"

using testing::ElementsAre;

// Reaches the search page through the button on the books tab, so each Open also brings up the
// home screen first. The page is then fetched as a view, which throws if the click opened nothing.
class SearchTest : public HomeTest {
protected:
    UIBookAll& Open() {
        OpenTab<UIMainBook>(UIMain::kBooks).btn_search->Click();
        return ViewOf<UIBookAll>(EUIPanel::UIBookAll);
    }
};

TEST_F(SearchTest, BooksAreFoundByKeywordNameOrTag) {
    Reply(&BookLogic::OnReceive_Library, R"({"bookList":[{"bookId":"a","bookName":"Sea, Glass","tags":"Storms"},
        {"bookId":"b","bookName":"Overseas"},{"bookId":"c","bookName":"Bells"},
        {"bookId":"d","bookName":"Café Lumière","tags":"Été"},{"bookId":"e","bookName":"Rosa’s Day/Night"},
        {"bookId":"f","bookName":"Đường Kızıl Øresund Łódź Straße Þórður"},{"bookId":"g","bookName":"सात बजे की बस 7"}]})");
    UIBookAll& page = Open();
    EXPECT_TRUE(page.search->fhistory->empty->Active());
    // Arrives while the page is already open, so the keyword list has to fill in place. Its first
    // chip is clicked further down.
    Reply(&BookLogic::OnReceive_BookSearchRecommend,
          R"({"allSearchKeywordBook":[{"keyword":"Café nights","weight":1,"bookList":[{"bookId":"c"}]},
              {"keyword":"夜","bookList":[{"bookId":"b"}]}]})");
    // "SEA" also finds "Overseas", so a name matches on a part of it, while a tag has to match
    // whole: "storms " finds the tag Storms and "storm" finds nothing. Case, accents, punctuation,
    // emoji and outer spaces do not count. "!" has nothing left to search for and must not match
    // every book. "Café nights" stands in no name or tag and finds c through the recommended
    // keyword.
    const std::pair<const char*, Texts> cases[] = {{"SEA", {"a", "b"}},
                                                   {"storms ", {"a"}},
                                                   {"storm", {}},
                                                   {"sea glass ", {"a"}},
                                                   {"!", {}},
                                                   {"be🚌lls", {"c"}},
                                                   {"बजे 🚌 की बस 7", {"g"}},
                                                   {"Café Lumière", {"d"}},
                                                   {"cafe lumiere", {"d"}},
                                                   {"rosa’s day", {"e"}},
                                                   {"Day/Night", {"e"}},
                                                   {"day night", {"e"}},
                                                   {"ete", {"d"}},
                                                   {"duong kizil oresund lodz strasse thordur", {"f"}},
                                                   {"Café nights", {"c"}},
                                                   {"cafe nights", {"c"}},
                                                   {"", {}}};
    for (const auto& [typed, found] : cases) {
        page.search->input->SetValue(typed);
        Pass(0.1);
        EXPECT_EQ(Shown(page), found) << typed;
        // The notice needs a typed text without a result. "!" shows it, whereas an empty field,
        // which finds nothing either, shows the histories.
        EXPECT_EQ(page.empty->Active(), found.empty() && *typed) << typed;
        EXPECT_EQ(page.search->view->Active(), !*typed) << typed;
        EXPECT_EQ(page.search->btn_cancel->Owner().Active(), *typed != 0) << typed;
    }
    // A chip puts its keyword into the field and searches at once. Neither this nor the typing
    // above counts as a submitted search, so the reader's own history stays empty.
    page.search->fhistory->items.at(0)->button->Click();
    EXPECT_EQ(page.search->input->Value(), "Café nights");
    EXPECT_THAT(Shown(page), ElementsAre("c"));
    EXPECT_THAT(page.search->history, testing::IsEmpty());

    ui.ClosePanel(EUIPanel::UIBookAll);  // as when a book is played that then does not open
    // Closing the panel from outside keeps the search, so the page comes back with the one book of
    // "Café nights".
    EXPECT_THAT(Shown(Open()), ElementsAre("c"));
}

TEST_F(SearchTest, TheTenNewestSearchesAreKept) {
    UISearch* search = Open().search.Get();
    EXPECT_EQ(search->placeholder->Text(), "Search");
    EXPECT_TRUE(search->shistory->empty->Active());
    // "0" to "9" fill the ten places and "a,b" pushes out "0". The blank is ignored. "3 " is
    // trimmed and moves the "3" that is already there to the front, so ten remain and none is
    // doubled.
    for (const char* text : {"0", "1", "2", "3", "4", "5", "6", "7", "8", "9", "a,b", " ", "3 "})
        search->OnSubmit(text);
    EXPECT_THAT(search->history, ElementsAre("3", "a,b", "9", "8", "7", "6", "5", "4", "2", "1"));
    ViewOf<UIBookAll>(EUIPanel::UIBookAll).btn_cancel->Click();

    // Taken afresh because the page was closed in between; what it lists now comes from the stored
    // setting.
    search = Open().search.Get();
    // The setting is one text divided at commas, so "a,b" returns as two searches. That makes
    // eleven, as the limit of ten is applied when a search is submitted.
    EXPECT_THAT(search->history, ElementsAre("3", "a", "b", "9", "8", "7", "6", "5", "4", "2", "1"));
    search->btn_clear->Click();
    EXPECT_EQ(engine.settings.GetText("search"), "");
    EXPECT_THAT(search->Owner().GetAll<ItemSearch>(), testing::IsEmpty());
}

TEST_F(SearchTest, OwnSearchesShowTwoRowsUntilTheyAreExpanded) {
    const UISearch& search = *Open().search;
    SearchHistory& own = *search.shistory;
    own.Refresh(Texts(9, "a search that is far too long for a chip"));
    // The three rounds are folded, expanded and folded again, since the click at the end of a
    // round sets up the next. Two of these long chips fit in a row: two rows hold 4, and 9 chips
    // need five.
    for (const auto& [rows, chips] : {std::pair(2.f, 4u), {5.f, 9u}, {2.f, 4u}}) {
        EXPECT_EQ(own.Owner().GetAll<ItemSearch>().size(), chips);
        // There is one gap fewer than there are rows, so two rows have one and five rows have
        // four.
        EXPECT_EQ(own.Height(), own.min + rows * own.CellSize + (rows - 1) * own.CellSpace);
        // The third list hangs below the other two and has to move whenever this one changes its
        // height. Downwards is negative.
        EXPECT_EQ(search.lhistory->Transform().AnchoredPosition().y, -search.fhistory->Height() - own.Height());
        ASSERT_TRUE(own.button->Owner().Active());
        own.button->Click();
    }
}

TEST_F(HomeTest, ACategoryWaitsForItsOwnBooksAndLongOnesShareTheirCells) {
    Reply(&BookLogic::OnReceive_BookCategories, R"({"categoryList":[{"catName":"Sea"},{"catName":"Knitting"}]})");
    UIMainCategory& tab = OpenTab<UIMainCategory>(UIMain::kExplore);
    const auto answer = [this](const char* name, int books) {
        Reply(&BookLogic::OnReceive_BookCategoryList,
              fmt::format(R"({{"catName":"{}","bookList":{}}})", name, Books(books)));
    };
    EXPECT_EQ(tab.current, "Sea");
    tab.categories[1]->Select();
    // Knitting is already chosen when the answer for Sea comes. It may neither be drawn under
    // Knitting nor end the waiting.
    answer("Sea", 2);
    EXPECT_TRUE(tab.view_waiting->Active());
    EXPECT_FALSE(tab.view_empty->Active());
    EXPECT_THAT(Shown(tab), testing::IsEmpty());

    // 30 is the largest number that gets a cell for each book. From 31 on the second view takes
    // over with seven cells that are reused while scrolling, so 31 and 2000 books look alike here.
    for (const int books : {0, 30, 31, 2000}) {
        answer("Knitting", books);
        EXPECT_FALSE(tab.view_waiting->Active());
        EXPECT_EQ(tab.view_empty->Active(), books == 0);
        EXPECT_EQ(tab.views[1]->Active(), books > 30);
        EXPECT_EQ(Shown(tab).size(), books > 30 ? 7u : books);
    }
    // Goes to the far end of the list, so that the reused cells have to take on other books.
    tab.scrolls[1]->SetNormalized({0, 0});
    Pass(0.1);
    for (const auto* cell : tab.Owner().GetAll<ItemBookDynamicInfinity>())
        EXPECT_EQ(cell->book->ID, "b" + std::to_string(std::stoi(cell->rank->text->Text()) - 1));
    EXPECT_THAT(Shown(tab), testing::Contains("b1999"));
    tab.categories[0]->Select();
    // The early answer for Sea was kept for its own category, so its books appear without another
    // reply.
    EXPECT_THAT(Shown(tab), ElementsAre("b0", "b1"));
}

TEST_F(HomeTest, AnArticleFillsWithItsOwnReply) {
    Reply(&BookLogic::OnReceive_Library, R"({"bookList":)" + Books(7) + "}");
    const UIMainRecommend& today = OpenTab<UIMainRecommend>(UIMain::kToday);
    EXPECT_TRUE(today.view_waiting->Active());
    // An empty list ends the waiting just as a full one does, and a later reply can still replace
    // it.
    Reply(&BookLogic::OnReceive_Today, R"({"todaySpecList":[]})");
    EXPECT_TRUE(today.view_empty->Active() && !today.view_waiting->Active());
    Reply(&BookLogic::OnReceive_Today, R"({"todaySpecList":[{"id":1,"mainTitle":"Trains"},{"id":2}]})");
    today.items.at(0)->button->Click();
    UIRecommentContent& article = ViewOf<UIRecommentContent>(EUIPanel::UIRecommentContent);
    const auto answer = [this](int id, int books) {
        Reply(&BookLogic::OnReceive_TodayRecommentContent,
              fmt::format(R"({{"todaySpecContent":{{"id":{},"content2":"All aboard.","bookList":{}}}}})", id,
                          Books(books)));
    };
    // The article with ID 1 is open, so the answer for 2 must leave it waiting. Its title is there
    // already, as it comes from the list and not from this reply.
    answer(2, 3);
    EXPECT_EQ(article.mainTitleText->Text(), "Trains");
    EXPECT_TRUE(article.view_waiting->Active());
    EXPECT_THAT(Shown(article), testing::IsEmpty());

    // Beyond three books only full rows of three are shown: 5 books give 3 and 7 give 6. Fewer
    // than three are shown as they are, or the row would be missing.
    for (const auto& [books, shown] : {std::pair(0, 0), {2, 2}, {5, 3}, {7, 6}}) {
        answer(1, books);
        EXPECT_EQ(std::ssize(Shown(article)), shown);
        const float rows = std::ceil(static_cast<float>(shown) / 3);
        // The content has to be as tall as its parts or the scrolling ends too early. With 7 books
        // there are two rows, 2 * 590 = 1180, which makes 2476 and the height of the text.
        EXPECT_FLOAT_EQ(article.m_Content->Height(),
                        996 + 100 + article.text[1]->PreferredHeight() + 50 + rows * 590 + 150);
    }
    EXPECT_FALSE(article.view_waiting->Active());
    article.closeBtn->Click();
    // The current article is static and outlives the panel, so closing has to let go of it.
    EXPECT_FALSE(CtrlRecommentContent::currentData);
}

class FirstBooksTest : public HomeTest {
protected:
    // The list is static; what one test puts in would otherwise still apply in the next.
    ~FirstBooksTest() override { BookLogic::whiteList.clear(); }
    // Nothing is clicked here: the reply itself has to bring up the screen.
    UIRecommend& Open(int books) {
        Reply(&BookLogic::OnReceive_First, R"({"firstRecommend":)" + Books(books) + "}");
        return ViewOf<UIRecommend>(EUIPanel::UIRecommend);
    }
};

TEST_F(FirstBooksTest, ThreeBooksGoRoundTwiceAndCanBeSkippedWhenAllWereSeen) {
    UIRecommend& screen = Open(3);
    EXPECT_EQ(screen.number, 6);
    // Three books make six cards, 0 to 5, and the first step to the right lands on 5. The button
    // is still hidden before the third click and there after it.
    for (const int card : {5, 4, 3}) {
        EXPECT_FALSE(screen.btn_skip->Owner().Active());
        screen.btn_right->Click();
        EXPECT_EQ(screen.index, card);
    }
    EXPECT_TRUE(screen.btn_skip->Owner().Active());
    // Point 1 could mean card 1 or card 4, which are the same book in different rounds. From card
    // 3 the nearer one, 4, is taken.
    screen.item_points[1]->button->Click();
    EXPECT_EQ(screen.index, 4);
    Pass(1);
    EXPECT_NEAR(screen.items[4]->Transform().AnchoredPosition().x, 0, 0.5);
    screen.btn_skip->Click();
    EXPECT_FALSE(IsOpen(EUIPanel::UIRecommend));
}

TEST_F(FirstBooksTest, TheWayPastThemComesWithTimeOrWhenNoneIsLeft) {
    Setting("firstRecommendSkipTime", "2.5");
    EXPECT_FALSE(Open(4).btn_skip->Owner().Active());
    // Open has let 0.8 seconds pass since the reply, which is short of 2.5. With these 2 and the
    // 0.3 of ViewOf it is 3.1.
    Pass(2);
    EXPECT_TRUE(ViewOf<UIRecommend>(EUIPanel::UIRecommend).btn_skip->Owner().Active());
    ui.RemovePanel(EUIPanel::UIRecommend);
    Open(4);
    // Only 1.6 seconds have passed since the screen was made anew, so it is the empty list and not
    // the time that brings the button.
    EXPECT_TRUE(Open(0).btn_skip->Owner().Active());
}

TEST_F(FirstBooksTest, ABookThatMayNotBePlayedStaysOnItsCard) {
    BookLogic::whiteList = {"b1"};
    // Only b1 is on the list, so the tap on the first card ends in a notice, and the
    // recommendations must still be open behind it.
    Open(2).items[0]->btn_book->Click();
    EXPECT_TRUE(IsOpen(EUIPanel::UINotice));
    EXPECT_TRUE(IsOpen(EUIPanel::UIRecommend));
}
