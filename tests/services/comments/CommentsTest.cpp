// The store of comments, the file of today's likes, and what is said to the server.

#include "app/texts/BlockedTextLogic.h"
#include "core/Files.h"
#include "net/account/UserLogic.h"
#include "services/RedDotLogic.h"
#include "services/comments/CommentFixture.h"
#include "ui/PanelFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Column = CommentColumn;

namespace {
// Reduces a list to its ids, so that order and content are compared in one go. A null entry reads
// as 0, so a hole in a list fails the comparison instead of crashing the test.
template <class Records>
std::vector<int> CommentIds(const Records& records) {
    std::vector<int> ids;
    for (const auto& each : records) ids.push_back(each ? each->ID : 0);
    return ids;
}
}  // namespace

// One id is one record, however many columns list it, while each column keeps an order of its own.
// The steps build on one another: the later ones count on what the earlier ones left in Hot, New
// and the list of likes.
TEST_F(CommentTest, ColumnsShareRecordsAndKeepTheirOrder) {
    // Index -1 appends, so Hot reads 1, 2. The 0 on the next line puts 3 in front, which makes it
    // 3, 1, 2.
    for (const int id : {1, 2}) store.AddOrReplace(0, Row(id), -1);
    store.AddOrReplace(0, Row(3), 0);
    // Comment 2 comes again through the other column, at an index far past the end of that list.
    // Hot must show the 9 likes without having been touched itself.
    store.AddOrReplace(1, Row(2, R"("likesCnt":9)"), 77);
    // An id that is already listed stays where it is: index 0 does not bring 2 to the front.
    store.AddOrReplace(0, store.Find(2), 0);
    EXPECT_THAT(CommentIds(store.Comments(Column::Hot)), ElementsAre(3, 1, 2));
    EXPECT_EQ(store.Comments(Column::Hot)[2]->laud, 9);

    // A reply with the id of a comment is another entry, and a second copy none.
    for (const char* members : {R"("cmntId":1)", R"("likesCnt":4)", R"("likesCnt":5)"})
        store.AddOrReplaceLike(Row(2, members));
    // The first row is reply 2 of comment 1, the second is comment 2, and the third repeats the
    // second. Two entries remain, and the 4 below shows that the first copy is kept rather than
    // overwritten with 5.
    ASSERT_EQ(store.Like().size(), 2u);
    EXPECT_EQ(store.Like()[1]->laud, 4);
    // The two calls reach different entries although both ids are 2. This one needs the comment's
    // id as well and sets the reply's likes to 30; the next sets comment 2 to 8, both in the list
    // of likes and in the store.
    store.AttitudeChangeAdditional(1, 2, CommentAttitude::Laud, 30, 0);
    store.AttitudeChange(2, CommentAttitude::Trample, 8, 1);
    EXPECT_THAT((std::vector{store.Like()[0]->laud, store.Like()[1]->laud, store.Find(2)->laud}),
                ElementsAre(30, 8, 8));

    // Removing a comment empties New, which held nothing else, but takes nothing out of the list
    // of likes.
    store.Remove(2);
    EXPECT_THAT(store.Comments(Column::New), IsEmpty());
    EXPECT_EQ(store.Like().size(), 2u);
    // The count starts at 0 here, so taking one away must stop there instead of giving -1.
    store.UpdateCommentAdditionalNumber(1, -1);
    EXPECT_EQ(store.Find(1)->number, 0);

    // A server may number replies apart from comments.
    store.AddOrReplace(2, Row(3, R"("cmntId":9)"), -1);
    // Reply 3 of comment 9 went into Dynamic, and it must not replace comment 3, which still has
    // no parent.
    EXPECT_EQ(store.Find(3)->deputyID, 0);
    EXPECT_EQ(store.Comments(Column::Dynamic)[0]->deputyID, 9);
    // No comment 9 is in the store. Its reply is found by the parent's id and leaves Dynamic all
    // the same.
    store.Remove(9);
    EXPECT_THAT(store.Comments(Column::Dynamic), IsEmpty()) << "it went with its comment";

    // Comment 7 keeps Dynamic from being empty, so resetting the two other lists does not drop the
    // records. Record 1 stood in Hot alone and can still be found until Dynamic is reset as well.
    store.AddOrReplace(2, Row(7), -1);
    store.Reset({Column::Hot, Column::New});
    EXPECT_TRUE(store.Find(1)) << "the reader's own list still shows records";
    store.Reset({Column::Dynamic});
    EXPECT_FALSE(store.Find(1));
}

TEST_F(CommentTest, WhatComesAgainKeepsItsRepliesAndAVoteThatIsOnItsWay) {
    // Neither vote gets an answer, so both stay unconfirmed while the same rows arrive a second
    // time.
    server->Tell("lose 1045\nlose 1102");
    const core::Json reply = core::Json::Parse(R"({"id":2,"cmntId":1})");
    // The rows as a server sends them that has not heard of the votes: 7 likes and no attitude.
    // The second call must not set the reader's own vote back.
    const auto arrive = [&] {
        store.AddOrReplace(0, Row(1, R"("cmntCnt":1,"likesCnt":7)"), -1);
        store.AddOrReplaceAdditional(1, std::make_shared<CommentInformationAdditional>(reply), -1);
        store.AddOrReplaceLike(Row(1, R"("likesCnt":7)"));
    };
    arrive();
    store.StepUpdateAdditional(1, 1, 1);
    const ThreadRef thread = store.Find(1);
    library.RequestCommentAttitude("", 1, CommentAttitude::Laud);
    library.RequestCommentAdditionalAttitude("", 1, 2, CommentAttitude::Trample);
    // Clearing the likes makes the second arrival build that entry anew from the bare row, so the
    // vote has to be carried over to it too.
    store.Reset({Column::Like});
    arrive();
    // The record is updated in place. Whoever holds the thread from before goes on seeing the
    // current state.
    EXPECT_EQ(store.Find(1), thread);
    ASSERT_EQ(thread->additionals.size(), 1u);
    EXPECT_EQ(thread->additionals[0]->attitude, CommentAttitude::Trample);
    // The 7 likes of the row and the reader's own that is on its way make 8. Adding it again on
    // each arrival would give 9, dropping it 7.
    for (const ThreadRef& each : {thread, store.Like().at(0)})
        EXPECT_EQ(std::pair(each->attitude, each->laud), std::pair(CommentAttitude::Laud, 8));
}

TEST_F(CommentTest, AThreadThatIsReadAnewHasItsNewestFirstAndNoneThatIsGone) {
    // Feeds one page of replies to comment 1, as an answer of the server would, and returns the
    // ids the thread holds afterwards.
    const auto arrive = [&](int page, const char* rows) {
        store.ReadPageOfAdditionals(
            1, core::Json::Parse(fmt::format(R"({{"currentPage":{},"totalPage":2,"rows":[{}]}})", page, rows)));
        return CommentIds(store.Find(1)->additionals);
    };
    store.AddOrReplace(0, Row(1), -1);
    arrive(1, R"({"id":4},{"id":3})");
    const ReplyRef third = store.Find(1)->additionals[1];
    EXPECT_THAT(arrive(2, R"({"id":2})"), ElementsAre(4, 3, 2));
    // The comment arriving again starts the reading of its thread over, so page 1 is due next. The
    // page 2 that follows belongs to the earlier reading and must add nothing.
    store.AddOrReplace(0, Row(1), -1);
    EXPECT_THAT(arrive(2, R"({"id":9})"), ElementsAre(4, 3, 2)) << "asked for before";
    // The first page of a new reading replaces the whole list: 4 and 2 are gone, 5 is new, and 3
    // was there before.
    EXPECT_THAT(arrive(1, R"({"id":5},{"id":3})"), ElementsAre(5, 3));
    EXPECT_EQ(store.Find(1)->additionals[1], third) << "a row shows it";
}

TEST_F(CommentTest, ABookIsPagedToItsEndAndAnOutlineByItsOwnMessages) {
    // Before the first answer no pages are known, and a list without known pages counts as
    // complete.
    EXPECT_TRUE(store.Complete(Column::Hot));
    library.RequestComment(CommentType::Preview);
    EXPECT_EQ(Sent(1064).size(), 2u);
    EXPECT_EQ(store.Comments(Column::Hot).size(), 10u);
    EXPECT_FALSE(store.Complete(Column::Hot));

    library.RequestComment(Column::Hot);
    // Asked again while the answer is awaited, it must not skip ahead to page 3. The last request
    // still names page 2, and the two rows of that page are added once.
    library.RequestComment(Column::Hot);
    EXPECT_EQ(Sent(1064).back().GetInt("currentPage"), 2);
    EXPECT_EQ(store.Comments(Column::Hot).size(), 12u);
    EXPECT_TRUE(store.Complete(Column::Hot));
    // The step is the page to ask for next. With both pages read it is 3, past the last one, which
    // is what makes the list complete.
    EXPECT_EQ(store.Step(0), 3);
    EXPECT_EQ(Received(1044), 0);

    // Four answers that must leave the twelve rows and the paging alone: a page of another book,
    // an unknown type with the largest 32-bit page number and rows that are no list, one without a
    // page, and an empty one.
    for (const char* data :
         {R"({"bookId":"other","type":0,"page":{"currentPage":1,"totalPage":9,"rows":[{"id":900}]}})",
          R"({"bookId":"lantern-quarter","type":99,"page":{"currentPage":2147483647,"rows":7}})",
          R"({"bookId":"lantern-quarter"})", "{}"}) {
        Reply(1044, data);
        EXPECT_EQ(store.Comments(Column::Hot).size(), 12u) << data;
        EXPECT_TRUE(store.Complete(Column::Hot)) << data;
    }
    // The reset drops the rows but not the number of pages, so the list is open to be read again,
    // unlike the untouched one at the start.
    store.Reset({Column::Hot});
    EXPECT_FALSE(store.Complete(Column::Hot)) << "it remembers how many pages there were";
}

TEST_F(CommentTest, EachTextGetsItsOwnIdAlsoWhenOneBetweenIsRefused) {
    BlockedTextLogic::Instance->Load(R"([{"word":"kraken"}])");
    library.RequestComment(CommentType::Normal);
    Settle();
    // The count is read once, when the lambda is made. Later calls therefore give the difference
    // from the time before the first text, not from the last check.
    const auto onCover = [&, before = library.bookDetail->commentNumber](int written) {
        return Wait([&] { return library.bookDetail->commentNumber == before + written; });
    };
    // All three go out without waiting for an answer. The blank one yields no comment, so an
    // answer matched by mere position would give its neighbour's id to the third text.
    for (const char* text : {"First, a Kraken", " ", "Third"}) library.RequestCommentSubmit("", text);
    // The blocked word is found in spite of its capital letter, and its six letters become six
    // asterisks before the text is sent.
    EXPECT_EQ(Sent(1042).front().GetText("commentText"), "First, a ******");
    for (const Column column : {Column::Hot, Column::New}) {
        const auto rows = store.Comments(column);
        EXPECT_EQ(rows[0]->content, "Third");
        EXPECT_EQ(rows[1]->content, "First, a ******");
        EXPECT_EQ(rows[0]->ID, rows[1]->ID + 1);
    }
    EXPECT_TRUE(Wait([&] { return player.commentCount() == 2; }));
    EXPECT_TRUE(onCover(2));

    library.RequestCommentDelete(store.Comments(Column::New)[0]->ID);
    // Two of the reader's own stand on top at first, so index 2 is a stranger's row whether or not
    // the first deletion has already shortened the list.
    library.RequestCommentDelete(store.Comments(Column::New)[2]->ID);  // somebody else's
    Settle();
    // Ten rows from the server and two of the reader's make twelve. One deletion went through, and
    // the refused one took nothing.
    EXPECT_EQ(store.Comments(Column::Hot).size(), 11u);
    EXPECT_TRUE(Wait([&] { return player.commentCount() == 1; }));
    EXPECT_TRUE(onCover(1));
}

TEST_F(CommentTest, WhatTheReaderWroteAndLikedIsCountedByTheServer) {
    library.RequestComment(CommentType::Normal);
    library.RequestCommentSubmit("", "Mine");
    Settle();
    const int mine = store.Comments(Column::New)[0]->ID;
    library.RequestCommentAdditionalSubmit(Submitter(kBook, mine), "To myself");
    // The count on the device is raised first and the request follows, so the number is a guess
    // until the server's own count comes in.
    const auto like = [&](int comment) {  // as its row does
        player.SetGiveLikeCount(player.giveLikeCount() + 1);
        library.RequestCommentAttitude(kBook, comment, CommentAttitude::Laud);
    };
    // Waits for both numbers at once, since they change only when the server's count has arrived.
    const auto shows = [&](int comments, int likes) {
        return Wait([&] { return player.commentCount() == comments && player.giveLikeCount() == likes; });
    };
    like(mine);
    EXPECT_TRUE(shows(2, 1));
    // The reply and the like hung on this comment. Deleting it takes both numbers to 0, not just
    // the comments down by one.
    library.RequestCommentDelete(mine);
    EXPECT_TRUE(shows(0, 0));

    server->Tell("refuse 1045 500");
    like(1);
    EXPECT_EQ(player.giveLikeCount(), 1);
    EXPECT_TRUE(shows(0, 0));
    // Forgetting the requests so far lets the counts of 1107 below start at 0. The refusal holds
    // for one vote, and the delay keeps the count that follows it under way while the next vote is
    // given.
    server->Tell("forget\nrefuse 1045 500\ndelay 1107 0.5");
    like(1);
    ASSERT_TRUE(Wait([] { return Received(1107) == 1; }));
    // The first count was made when no like had been accepted, so it says 0. Were it the last
    // word, this like would vanish from the player's number; a second 1107 has to follow and bring
    // the 1.
    like(1);  // before the server's count comes, which does not know of it
    EXPECT_TRUE(Wait([] { return Received(1107) == 2; }) && shows(0, 1));
    for (int each = 1; each <= 12; ++each) library.RequestCommentSubmit("", "On two pages");
    EXPECT_TRUE(shows(12, 1));
}

TEST_F(CommentTest, AThreadIsFetchedAnsweredAndThinned) {
    library.RequestCommentInformation(kBook, 1);
    ASSERT_TRUE(Wait([&] { return store.Find(1) && store.Find(1)->step == 1; }));
    const ThreadRef thread = store.Find(1);
    ASSERT_EQ(thread->additionals.size(), 4u);

    Submitter submitter(kBook, 1);
    library.RequestCommentAdditionalSubmit(submitter, "To the comment");
    // From here on the submitter names a reply as its target. The first text had to be sent before
    // this, so as to go to the comment itself.
    submitter.Answer(*thread->additionals[0]);
    library.RequestCommentAdditionalSubmit(submitter, "To a reply");
    const auto sent = Sent(1101);
    // An answer to the comment leaves both keys out altogether instead of sending them empty.
    EXPECT_FALSE(sent.at(0).Find("parentId") || sent.at(0).Find("beCmntdUserId"));
    EXPECT_EQ(sent.at(1).GetInt("parentId"), submitter.target);
    EXPECT_EQ(sent.at(1).GetText("beCmntdUserId"), submitter.userID);
    // Four replies were fetched and two written.
    EXPECT_EQ(thread->number, 6);
    EXPECT_EQ(BookComment::FormatReply(thread->additionals[0]->reply, thread->additionals[0]->content),
              "Reply<color=#7F5CF4>@Jonas</color>:To a reply");

    // The newest reply stands first, so this deletes the answer to a reply and moves the other one
    // up.
    library.RequestCommentAdditionalDelete("", 1, thread->additionals[0]->ID);
    library.RequestCommentInformation(kBook, 1);
    EXPECT_EQ(Sent(1123).size(), 1u) << "it is held";
    EXPECT_EQ(thread->number, 5);
    EXPECT_EQ(thread->additionals[0]->content, "To the comment");

    store.AddOrReplace(2, thread, -1);  // a page that came after its list was closed
    library.RequestCommentInteraction();
    // The news arrives while the list of interactions is being read. It raises no mark, but it
    // makes the held thread count as outdated, so the next visit asks for it again.
    Reply(1109, R"({"interactStatus":true})");
    EXPECT_FALSE(RedDotLogic::Instance->Get({RedKey::Interact})) << "the reader is looking at them";
    library.RequestCommentInformation(kBook, 1);
    EXPECT_EQ(Sent(1123).size(), 2u) << "news lead to the thread as it is now";
}

TEST_F(CommentTest, ADeletedReplyLeavesTheReadersOwnListToo) {
    library.RequestCommentInformation(kBook, 1);
    library.RequestCommentAdditionalSubmit(Submitter(kBook, 1), "Mine");
    library.RequestCommentDynamic(0);
    Settle();
    ASSERT_EQ(store.Comments(Column::Dynamic).size(), 1u);
    // The id comes from the reader's own list, and the deletion must be carried back to that list
    // as well as to the thread.
    library.RequestCommentAdditionalDelete(kBook, 1, store.Comments(Column::Dynamic)[0]->ID);
    Settle();
    EXPECT_THAT(store.Comments(Column::Dynamic), IsEmpty());
}

TEST_F(CommentTest, ADeletedTextIsNoLongerAmongTodaysLikes) {
    library.RequestCommentSubmit("", "Mine");
    Settle();
    const int mine = store.Comments(Column::New)[0]->ID;
    const std::string replyToIt = fmt::format(R"("cmntId":{})", mine);
    // The newest like goes in front, which gives 1, 900, 800, mine. Of these, 800 is a reply to
    // the text about to be deleted, while 900 belongs to comment 1 and has to stay.
    for (const ThreadRef& liked : {Row(mine), Row(800, replyToIt), Row(900, R"("cmntId":1)"), Row(1)})
        likes.AddOrReplace(liked);
    library.RequestCommentDelete(mine);
    Settle();
    EXPECT_THAT(CommentIds(likes.List()), ElementsAre(1, 900));
    // This deletes a reply alone: 900 goes, and its comment 1 remains among the likes.
    Reply(1103, R"({"bookId":"lantern-quarter","cmntId":1,"secondCommentId":900})");
    EXPECT_THAT(CommentIds(likes.List()), ElementsAre(1));
}

// A 404 to a vote, a report, a deletion or an answer means that the text is gone. It must leave
// the lists just as if the reader had deleted it.
TEST_F(CommentTest, WhatItsAuthorHasDeletedLeavesTheListsWhateverTellsOfIt) {
    constexpr int kReply = 2;
    const auto like = CommentAttitude::Laud;
    Submitter toReply(kBook, 1);
    toReply.target = kReply;
    // Each case pairs what the server refuses with the act that meets the refusal. The flag says
    // what was missing: true if just the reply has gone and comment 1 stays, false if the comment
    // goes with all its replies. In the last case 1123 is refused too, and then a vote on a reply
    // also ends the comment.
    const struct {
        const char* refusals;
        std::function<void()> act;
        bool leavesThread;
    } cases[] = {
        {"refuse 1045 404", [&] { library.RequestCommentAttitude(kBook, 1, like); }, false},
        {"refuse 1046 404", [&] { library.RequestCommentReport(1); }, false},
        {"refuse 1043 404", [&] { library.RequestCommentDelete(1); }, false},
        {"refuse 1101 404", [&] { library.RequestCommentAdditionalSubmit(Submitter(kBook, 1), "Late"); }, false},
        {"refuse 1101 404", [&] { library.RequestCommentAdditionalSubmit(toReply, "Late"); }, true},
        {"refuse 1102 404", [&] { library.RequestCommentAdditionalAttitude(kBook, 1, kReply, like); }, true},
        {"refuse 1102 404\nrefuse 1123 404", [&] { library.RequestCommentAdditionalAttitude(kBook, 1, kReply, like); },
         false},
    };
    for (const auto& each : cases) {
        // An earlier case may have removed the comment or its reply, so both are put back before
        // each act.
        store.AddOrReplace(0, Row(1, R"("cmntCnt":1)"), -1);
        store.AddOrReplaceAdditional(
            1, std::make_shared<CommentInformationAdditional>(core::Json::Parse(R"({"id":2,"cmntId":1})")), -1);
        server->Tell(each.refusals);
        each.act();
        Settle();
        EXPECT_TRUE(Wait([&] { return (store.Find(1) != nullptr) == each.leavesThread; })) << each.refusals;
        EXPECT_TRUE(!store.Find(1) || store.Find(1)->additionals.empty()) << each.refusals;
    }
}

TEST_F(CommentTest, TodaysLikesStandFirstAndOnlyOnce) {
    library.RequestCommentAttitude("", 1, CommentAttitude::Laud);
    // A new like goes in front, so 700 stands before 1. The last 1 is listed already and neither
    // moves up nor appears twice.
    for (const int id : {1, 700, 1}) likes.AddOrReplace(Row(id));
    library.RequestCommentDynamic(1);
    EXPECT_THAT(CommentIds(store.Like()), ElementsAre(700, 1));
    // The answer also contains the like of comment 1. It merges with the row shown before, and the
    // step moves on to page 2.
    Settle();
    EXPECT_THAT(CommentIds(store.Like()), ElementsAre(700, 1));
    EXPECT_EQ(store.Step(3), 2);
}

class LikedCommentsTest : public UI::PanelTest {
protected:
    // The process id keeps test runs side by side from writing to the same folder.
    static std::string Folder() { return testing::TempDir() + "vorelle_likes_" + std::to_string(getpid()); }
    static void TearDownTestSuite() { core::Files::Remove(Folder()); }
    LikedCommentsTest() : PanelTest(Folder()) {}

    BookCommentCache likes;
};

TEST_F(LikedCommentsTest, OutliveARestartButNeitherTheDayNorTheReader) {
    UserData& user = *UserLogic::instance->userData;
    user.SetUserId("7");
    likes.Reload();
    const std::string file = BookCommentCache::UserCommentCache();
    // A fresh cache that knows nothing but the file, as after a new start of the app.
    const auto afterARestart = [] {
        BookCommentCache cache;
        cache.Reload();
        return CommentIds(cache.List());
    };
    likes.AddOrReplace(std::make_shared<CommentInformation>(core::Json::Parse(
        R"({"id":5,"cmntId":2,"nickName":"Ann","avatarId":"w1","attitude":1,"createTime":1798324800000})")));
    // The text is compared to the letter, so renaming, dropping or reordering a stored field fails
    // here.
    EXPECT_EQ(core::Files::Read(file),
              R"({"list":[{"name":"Ann","ID":5,"deputyID":2,"userID":"","bookID":"","index":0,"head":"w1","reply":"",)"
              R"("attitude":1,"laud":0,"trample":0,"content":"","time":1798324800000}]})");
    EXPECT_THAT(afterARestart(), ElementsAre(5));

    // The user id becomes part of the file's name. One that would lead out of the folder, or an
    // empty one, gets no file at all and shows no likes of the reader before.
    for (const char* unfit : {"../other", ""}) {
        user.SetUserId(unfit);
        likes.Reload();
        EXPECT_THAT(likes.List(), IsEmpty());
        EXPECT_EQ(BookCommentCache::UserCommentCache(), "") << unfit;
    }
    user.SetUserId("7");
    likes.Reload();
    EXPECT_THAT(CommentIds(likes.List()), ElementsAre(5));

    const std::string sound = *core::Files::Read(file);
    // A file cut off in the middle, a list where an object belongs, and entries that are no
    // objects. Each reads as no likes at all.
    for (const std::string& damaged : {sound.substr(0, 40), std::string("[1]"), std::string(R"({"list":[null,3]})")}) {
        core::Files::Write(file, damaged);
        EXPECT_THAT(afterARestart(), IsEmpty()) << damaged;
    }

    // The intact file is put back first, so what empties the list below is the change of day and
    // not the damage.
    core::Files::Write(file, sound);
    // The setting holds the day the likes belong to. One less makes them yesterday's, and
    // reloading then clears the file as well as the list.
    engine.settings.SetInt(BookCommentCache::KEY, engine.settings.GetInt(BookCommentCache::KEY) - 1);
    likes.Reload();
    EXPECT_THAT(likes.List(), IsEmpty());
    EXPECT_EQ(core::Files::Read(file), "");
}
