// What the library makes of the server's replies.

#include "LibraryFixture.h"
#include "app/time/TimeUtils.h"

using testing::ElementsAre;
using testing::IsEmpty;

using RecordsTest = LibraryTest;

TEST_F(RecordsTest, ABookIsOneRecordThatLaterRepliesOnlyAddTo) {
    // The id comes as a number here and as text in the next reply; both must lead to the same
    // record. The empty part between the commas is no category.
    Reply(900, R"({"bookList":[{"bookId":7,"bookName":"Bells","seq":4,"updateStatus":1,"categorys":"Sea,,School"}]})");
    const BookRef book = library.Get("7");
    Reply(1091, R"({"catName":"Sea","bookList":[
        {"bookId":"7","bookName":"","seq":0,"score":8,"updateStatus":3,"coverPic":"new"}, {"bookName":"No id"}]})");
    // The entry without an id has made no record. For the known book, the empty name and the 0 for
    // its order are taken as not given, while score and status are taken over.
    ASSERT_THAT(library.books(), ElementsAre(book));
    EXPECT_EQ(book->name, "Bells");
    EXPECT_EQ(book->order, 4);
    EXPECT_EQ(book->score, 8);
    EXPECT_EQ(book->status, BookSerialStatus::Complete);
    // The path is made from the id, so the coverPic of the reply does not show up in it.
    EXPECT_EQ(book->cover, "android/picture/cover/cover_7");
    // The second reply came for the category Sea, which the book already had, and it must not be
    // listed twice.
    EXPECT_THAT(book->categories, ElementsAre("Sea", "School"));
}

TEST_F(RecordsTest, TheShelfIsSortedAndFillsTheReadersOwnLists) {
    EXPECT_FALSE(library.bookTimeLimit());
    // In milliseconds: one book stays free for another minute, one ceased to be free a moment ago,
    // and one has no end at all. Just the first belongs to the limited ones.
    const std::int64_t now = Utils::TimeUtils::Ticks();
    // The type of a column may be a number or a name. The rows do not come in the order of the
    // reply: the column with the sequence -1 goes to the front, and the one with 2 to the end.
    Reply(1002, fmt::format(R"({{"shelf":[
        {{"columnId":1,"columnSeq":2,"columnType":5,"bookList":[
            {{"bookId":"free","limitFreeEndTime":{}}}, {{"bookId":"over","limitFreeEndTime":{}}}, {{"bookId":"never"}}]}},
        {{"columnId":2,"columnSeq":-1,"columnType":"Collect","bookList":[{{"bookId":"b","seq":2}},{{"bookId":"a","seq":1}}]}}],
        "lastThreeBooks":[{{"bookId":"z"}},{{"bookId":"a"}}],
        "today":[{{"showType":1,"bookId":"a","rolePic":"mira.png"}},{{"showType":2}}]}})",
                            now + 60'000, now - 1));
    std::vector<BookcaseType> rows;
    for (const BookcaseRef& row : library.bookShelf()) rows.push_back(row->type);
    EXPECT_THAT(rows, ElementsAre(BookcaseType::Collect, BookcaseType::Last, BookcaseType::TimeLimit));
    // The collection is ordered by seq, whereas the last read books below stay as the server lists
    // them.
    EXPECT_THAT(IdsOf(library.bookCollection->books()), ElementsAre("a", "b"));
    EXPECT_THAT(IdsOf(library.bookFinalReading->books()), ElementsAre("z", "a"));
    EXPECT_THAT(IdsOf(*library.bookTimeLimit()), ElementsAre("free"));
    // The second entry of today names no book and is dropped.
    ASSERT_EQ(library.engagement().size(), 1u);
    EXPECT_EQ(library.engagement()[0]->character, "android/picture/character/character_mira");

    // A reply without data empties the shelf but does not take the reader's collection away.
    Reply(1002, "null");
    EXPECT_THAT(library.bookShelf(), IsEmpty());
    EXPECT_TRUE(library.IsCollect("a"));
}

TEST_F(RecordsTest, TheLastReadAreThreeAndTheCollectionHasItsOrder) {
    // The argument is the highest index and not the size, so three books fit. After a, b, c, d the
    // row is d, c, b; inserting c once more moves it to the front without a duplicate.
    BookcaseVariable last(2);
    for (const char* id : {"a", "b", "c", "d", "c"}) last.Insert(id, Book(id));
    EXPECT_THAT(IdsOf(last.books()), ElementsAre("c", "d", "b"));

    BookcaseVariable all;
    // The order decides first, which puts "late" with its 2 behind those with 1; among these the
    // newer time wins, which puts "newer" in front.
    all._list = {Book("late", 2), Book("b", 1), Book("c", 1), Book("B", 1), Book("A", 1), Book("newer", 1, 5)};
    for (int i = 0; i < 40; ++i) all._list.push_back(Book("", 3));  // equals must not upset the sorting
    all.Sort();
    // The forty fillers have order 3 and so stand behind the six that are compared.
    all._list.resize(6);
    EXPECT_THAT(IdsOf(all.books()), ElementsAre("newer", "c", "b", "A", "B", "late"));
}

TEST_F(RecordsTest, OpenedBooksAreKeptOnTheDevice) {
    library.local->AddOrReplace(Book("a"), 1);
    library.local->AddOrReplace(Book("b"), 2);
    // Opening a again replaces its entry, so two remain. The time is larger than 32 bits can hold
    // and has to survive being written and read.
    library.local->AddOrReplace(Book("a"), 5'000'000'000);
    LocalBookLogic nextRun;
    nextRun.Load();
    ASSERT_EQ(nextRun.infomation.size(), 2u);
    EXPECT_EQ(nextRun.infomation[0]->time, 5'000'000'000);

    engine.settings.SetText("LocalBooks", "[{");
    // A text that cannot be read leaves an empty list, also in place of the entries loaded before.
    nextRun.Load();
    EXPECT_THAT(nextRun.infomation, IsEmpty());
}

TEST_F(RecordsTest, ATitleWhoseColourCannotBeReadIsWhite) {
    Reply(1092, R"({"todaySpecList":[{"id":1,"mainTitleColor":"no colour"}]})");
    // The default colour is the fallback, and the package itself is kept.
    EXPECT_EQ(library.GetBookPackageById(1)->title.color, engine::Color());
}

TEST_F(RecordsTest, TheSuggestedKeywordIsDrawnByWeightAndStays) {
    std::map<std::string, int> drawn;
    // With the weights 0, 1 and 9, about 40 of 400 draws fall on Seldom and 360 on Love. The
    // checks below ask for much less, so chance hardly ever fails them.
    for (int i = 0; i < 400; ++i) {
        Reply(1080, R"({"allSearchKeywordBook":[]})");
        ASSERT_THAT(library.searchFirst(), testing::IsEmpty());  // a shorter list makes it draw anew
        Reply(1080, R"({"allSearchKeywordBook":[{"keyword":"Never","weight":0},{"keyword":"Seldom","weight":1},
            {"keyword":"Love","weight":9,"bookList":[{"bookId":"a"}]}]})");
        const std::string first = library.searchFirst().at(0);
        ++drawn[first];
        ASSERT_THAT(library.searchFirst(), ElementsAre(first));
        // The other two keywords are listed without the drawn one, even the one with the weight 0.
        ASSERT_THAT(library.searchParameter(),
                    testing::AllOf(testing::SizeIs(2), testing::Not(testing::Contains(first))));
    }
    EXPECT_EQ(drawn["Never"], 0);
    EXPECT_GT(drawn["Seldom"], 0);
    EXPECT_GT(drawn["Love"], 2 * drawn["Seldom"]);
    // Keywords are found by their lower-case form, and the caller has to convert the text: "Love"
    // as the server wrote it finds nothing.
    EXPECT_THAT(IdsOf(*library.SearchKeyword("love")), ElementsAre("a"));
    EXPECT_FALSE(library.SearchKeyword("Love"));
}

TEST_F(RecordsTest, ACategoryIsFetchedWhenItIsFirstWanted) {
    GoHome();
    bool waiting = true;
    // Without the wish to fetch, waiting is set back to false. The call stands left of ||, so
    // waiting is read after it.
    EXPECT_FALSE(library.Category("Festival", false, waiting) || waiting);
    EXPECT_FALSE(library.Category("Festival", true, waiting));
    EXPECT_TRUE(waiting);
    Settle();
    EXPECT_THAT(IdsOf(*library.Category("Festival", true, waiting)), testing::Contains(kBook));
    // Three calls, but a single request: the last one is served from what has arrived.
    EXPECT_EQ(Received(1091), 1);
}

TEST_F(RecordsTest, ClaimingTheLastAchievementTakesTheMarkOffTheCover) {
    library.bookDetail = BookDetailInformation::Of(Book("a"));
    library.bookDetail->achievement = true;
    // The list must replace the earlier one; appending would leave four posters.
    for (int time = 0; time < 2; ++time)  // a late reply and the one after it
        Reply(1054, R"({"bookId":"a","posterList":[{"achieveId":1,"get":true},{"achieveId":3,"receive":true}],
                        "otherList":[{"achieveId":1,"get":true,"freeDiamond":4}]})");
    const BookAchievement& model = *library.bookAchievement;
    ASSERT_EQ(model.poster.size(), 2u);
    EXPECT_EQ(model.poster[1]->status, TaskStatus::Undone);

    // Claims the poster with the id 1. The same id in the other list is a separate achievement and
    // still open, so the mark stays.
    Reply(1055, R"({"bookId":"a","achieveId":1,"rewardType":"Poster"})");
    // A reply about another book must not touch the book on the cover.
    Reply(1055, R"({"bookId":"other","achieveId":1,"rewardType":0})");
    EXPECT_TRUE(library.bookDetail->achievement);
    EXPECT_EQ(ui.GetController(UI::EUIPanel::UIReward)->Openings(), 0);

    // This was the last one to claim. The mark goes, and the reward window opens for the first
    // time; the poster had not opened it.
    Reply(1055, R"({"bookId":"a","achieveId":1,"rewardType":0})");
    EXPECT_FALSE(library.bookDetail->achievement);
    EXPECT_EQ(model.Reward(AchievementType::Other, 1)->diamond, 4);
    EXPECT_EQ(ui.GetController(UI::EUIPanel::UIReward)->Openings(), 1);
}
