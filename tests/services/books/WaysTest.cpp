// The ways to the home screen, to a cover and into a book, also when the server is slow, refuses, or says nothing.

#include "LibraryFixture.h"
#include "net/account/UserLogic.h"
#include "net/transport/WebSocket.h"
#include "screens/library/book/UIBookCover.h"
#include "screens/library/home/UIMain.h"
#include "screens/user/activities/UIDayTicketFree.h"
#include "sdk/StatisticsSDK.h"
#include "services/books/RecommendBookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/popups/UINotice.h"

using UI::EUIPanel;

class WaysTest : public LibraryTest {
protected:
    // The patience is static. Without this, a shortened one would reach the tests that follow,
    // also when this one ends early.
    ~WaysTest() override { WebSocket::patience = patience; }

    // How often the event was sent from now on.
    const int& Counter(EEvent event) {
        // An element of a std::map keeps its address when others are added, so the handler and the
        // caller can hold on to this reference.
        int& count = counts[event];
        EventManager::AddStaticHandler([&count](int, const EventArgs&) { ++count; }, {event});
        return count;
    }
    bool HomeComes() {
        return Wait([] { return IsOpen(EUIPanel::UIMain); });
    }

    const WebSocket::Patience patience = WebSocket::patience;
    std::map<EEvent, int> counts;
};

TEST_F(WaysTest, ARefusedShelfIsAskedForAgainByTheReader) {
    server->Tell("refuse 1002 500");
    StartAndLogIn();
    EXPECT_FALSE(IsOpen(EUIPanel::UIMain));
    ASSERT_TRUE(Confirm("Message_BookLibrary"));
    EXPECT_TRUE(HomeComes());
    // The refused request and the one that the confirmed message box sent.
    EXPECT_EQ(Received(1002), 2);
}

TEST_F(WaysTest, WhatADropTookIsAskedForAgainAndOnlyThat) {
    // Three replies get lost before the connection drops, while the one to 1080 arrives. After the
    // reconnect the first three must be asked for again and 1080 must not.
    server->Tell("lose 1002\nlose 1092\nlose 1094");
    StartAndLogIn();
    server->Tell("drop");
    ASSERT_TRUE(HomeComes());
    Settle();
    // By now everything has been answered, so this second drop must not cause further requests:
    // the counts below stay at 2.
    server->Tell("drop");
    ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 2; }));
    Settle();
    for (const int message : {1002, 1092, 1094}) EXPECT_EQ(Received(message), 2) << message;
    EXPECT_EQ(Received(1080), 1);
    EXPECT_FALSE(library.bookToday().empty());
}

TEST_F(WaysTest, AShelfThatNeverComesEndsTheConnection) {
    GoHome();
    ui.RemovePanel(EUIPanel::UIMain);
    server->Tell("lose 1002");
    // Short just for the request that Enter sends. The old value returns at once, so the waiting
    // afterwards has the usual time.
    WebSocket::patience.silence = 0.05;
    library.Enter(false);
    WebSocket::patience = patience;
    EXPECT_TRUE(HomeComes());
}

TEST_F(WaysTest, AShelfDuringAStoryLeavesTheStoryOnTheScreen) {
    GoHome();
    ui.RemovePanel(EUIPanel::UIMain);
    server->Tell("heal");
    GameLogic::state = GameState::Run;
    library.Enter(false);
    // The first 1122 belonged to the login. The second shows that the shelf was taken in although
    // a story is running.
    ASSERT_TRUE(Wait([] { return Received(1122) == 2; }));
    Settle();
    // The home screen must not even have begun to load, which IsShow alone would not tell.
    EXPECT_EQ(ui.GetController(EUIPanel::UIMain)->loadState, UI::UICtrlBase::EState::Null);
    EXPECT_FALSE(ui.GetController(EUIPanel::UIRecommend)) << "nobody has opened it";
    // The state is static and has to be put back for the tests that follow.
    GameLogic::state = GameState::Idel;
}

TEST_F(WaysTest, ADetailIsAskedForOnceUntilItIsOutOfDate) {
    GoHome();
    OpenCover(kBook);
    const std::vector<std::string> tips = library.bookDetail->tips;
    EXPECT_FALSE(tips.empty());
    OpenCover(kBook);
    Settle();
    EXPECT_EQ(Received(1003), 1);

    // Three events that make a stored detail out of date: a lost connection, a new list of day
    // tickets, and an answer with free books. After each, the cover asks once more, so 1003 counts
    // 2, 3 and 4.
    const std::function<void()> changes[] = {
        [&] { library.NetworkConnectionFailure(); },
        [&] { Reply(1057, R"({"dayTicketList":[{"bookId":"lantern-quarter","endTime":9999999999999}]})"); },
        [&] { Reply(1058, R"({"dayTicketBooks":["lantern-quarter"]})"); },
    };
    for (int asked = 2; const auto& change : changes) {
        change();
        OpenCover(kBook);
        EXPECT_EQ(Received(1003), asked++);
    }
    // The later details must not overwrite the tips of the first with nothing.
    EXPECT_EQ(library.bookDetail->tips, tips) << "the server sends them only once";
}

TEST_F(WaysTest, ABookThatWasWithdrawnLeavesNoCoverThatWaits) {
    GoHome();
    OpenCover(kBook);
    library.RequestBookDetail("withdrawn", false);
    EXPECT_TRUE(Wait([] { return !IsOpen(EUIPanel::UIBookCover); }));
    EXPECT_EQ(ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content, "This book is no longer in the library.");
}

TEST_F(WaysTest, ALateDetailDoesNotTakeThePlaceOfTheBookOnTheCover) {
    GoHome();
    OpenCover(kBook);
    // Asked for with the wish to enter it, and then the reader turns back to the first book. When
    // the answer arrives it must neither change the cover nor start loading a book.
    library.RequestBookDetail("saffron-at-six", true);
    library.RequestBookDetail(kBook, false);
    Settle();
    EXPECT_TRUE(library.IsBookSelf(kBook));
    EXPECT_EQ(GameLogic::currentBookId, kBook);
    EXPECT_FALSE(GameLogic::GetInGameOrLoadGame());
}

TEST_F(WaysTest, AnotherAccountSeesNothingOfTheFirst) {
    GoHome();
    OpenCover(kBook);
    library.Get(kBook)->progress = 40;
    const auto& gift = *ui.GetController<CtrlDayTicketFree>(EUIPanel::UIDayTicketFree);
    Reply(1058, R"({"dayTicketBooks":["lantern-quarter"]})");
    EXPECT_EQ(gift.books.size(), 1u);
    // The account changes without a restart. The checks follow without a wait, so Enter itself has
    // to clear what belongs to the first reader.
    UserLogic::instance->userData->SetUserId("another");
    library.Enter(false);
    EXPECT_EQ(library.Get(kBook)->progress, 0);
    const UIBookCover& cover = *ui.GetPanel<UIBookCover>(EUIPanel::UIBookCover);
    EXPECT_FALSE(cover.btn_play->Interactable()) << "it would cost this reader a ticket for the other one's chapter";
    EXPECT_TRUE(gift.books.empty());
}

TEST_F(WaysTest, ADayTicketThatHasRunOutLeavesTheTilesOfItsBook) {
    GoHome();
    Reply(1057,
          fmt::format(R"({{"dayTicketList":[{{"bookId":"{}","endTime":{}}}]}})", kBook, Timer::RealNowTime() + 60'000));
    EXPECT_TRUE(library.IsDayTicket(kBook));
    // The ticket runs out exactly now. Its removal is waited for, as moving the clock alone does
    // not run the code that notices it.
    clock->Advance(60);
    EXPECT_TRUE(Wait([&] { return !library.IsDayTicket(kBook); }));
}

TEST_F(WaysTest, AnAppThatStaysOpenHasTheBooksAndAdvertsOfTheNewDay) {
    GoHome();
    const auto areFree = [&] { return !library.bookTimeLimit()->empty(); };
    ASSERT_TRUE(areFree());
    RecommendBookLogic& adverts = *RecommendBookLogic::instance;
    // Five adverts already shown today, read back by GetLocalShowCount, so that the 0 at the end
    // can only come from the new day.
    engine.settings.SetText("BookAdShowTime", adverts.currentDate + " 5");
    adverts.GetLocalShowCount();
    // Server and device must move together, or the new shelf would still belong to the old day.
    server->Tell("clock 80");
    clock->Advance(80 * 3600);
    // The old free books have expired at once, before a new shelf has come; the wait below is for
    // their successors.
    EXPECT_FALSE(areFree());
    EXPECT_TRUE(Wait([&] { return areFree() && adverts.bookAdShowCount == 0; }));
}

TEST_F(WaysTest, TheShelfOfALaterHourTakesNobodyHomeAlsoWhereAScriptHandsItOn) {
    GoHome();
    // Puts a handler in place that calls OnReceive_Shelf directly. The way home must stay closed
    // on this path, too.
    NetProtocolManager::Remove("1002");
    NetProtocolManager::Add("1002", [this](NetProtocol& reply) { library.OnReceive_Shelf(reply); });
    ui.RemovePanel(EUIPanel::UIMain);
    // Later hours make the app ask for the shelf again by itself.
    clock->Advance(2 * 3600);
    ASSERT_TRUE(Wait([] { return Received(1002) == 2; }));
    Settle();
    EXPECT_FALSE(IsOpen(EUIPanel::UIMain));
}

TEST_F(WaysTest, WhereTheDevicesClockIsWrongTheServersCounts) {
    // Taken before the device's clock is moved. After the login the time may differ by less than
    // an hour, although the device is five hours ahead.
    const std::int64_t now = Timer::RealNowTime();
    clock->now += std::chrono::hours(5);
    GoHome();
    EXPECT_NEAR(static_cast<double>(Timer::RealNowTime() - now), 0, 3'600'000);
}

TEST_F(WaysTest, ADetailToEnterLeadsIntoTheBookUnlessSomethingIsToBeDecided) {
    // The values are positions in the vector that `outcomes` returns, so both have to keep the
    // same order.
    enum Outcome { Loads, Cover, Version, Box };
    // A price of 1 stops at the cover, unless the chapter is purchased or a day ticket is left, as
    // with 60 seconds remaining. A completed chapter leads to the cover even when purchased, and a
    // changed version asks first.
    const std::pair<const char*, Outcome> cases[] = {
        {R"("enterable":true)", Loads},
        {R"("enterable":true,"coinCnt":1)", Cover},
        {R"("enterable":true,"coinCnt":1,"purchased":true)", Loads},
        {R"("enterable":true,"coinCnt":1,"dayTicketRemain":60)", Loads},
        {R"("enterable":true,"purchased":true,"isChapterComplete":true)", Cover},
        {R"("enterable":true,"verChanged":true)", Version},
        {R"("enterable":false)", Box},
    };
    GoHome();
    // The server's own details would compete with the made-up ones below.
    server->Tell("lose 1003 0\nlose 1006 0");
    const auto outcomes = [&] {
        const auto openings = [&](EUIPanel panel) { return ui.GetController(panel)->Openings(); };
        return std::vector{GameLogic::loadBookCount, openings(EUIPanel::UIBookCover),
                           openings(EUIPanel::UIConfirmChapterVersion), openings(EUIPanel::UIMessageBox)};
    };
    for (const auto& [detail, outcome] : cases) {
        std::vector<int> expected = outcomes();
        // One counter must rise by one. Since the whole vector is compared, anything else that
        // opens besides fails the case.
        ++expected[outcome];
        library.RequestBookDetail(kBook, true);
        Reply(1003, fmt::format(R"({{"bookId":"{}",{}}})", kBook, detail));
        EXPECT_EQ(outcomes(), expected) << detail;
        // A case that loads a book changes the state, which would influence the next one.
        GameLogic::state = GameState::Idel;
    }
}

TEST_F(WaysTest, AChapterIsBoughtOnceAndOpenedOnceHoweverLateTheReplyIs) {
    GoHome();
    OpenCover(kBook);
    server->Tell("lose 1024 0");
    // Takes off the app's own handlers, so the event is counted here and does not go on into a
    // chapter.
    EventManager::ClearStaticHandler(EEvent::Stage_Chapters_Continue);
    const int& continued = Counter(EEvent::Stage_Chapters_Continue);
    GameLogic::SetInGameNextChapter(true);
    StatisticsSDK::ClearAccumlative("buy chapter");
    for (int tap = 0; tap < 3; ++tap) library.RequestBuy(kBook, 2, 1);
    Settle();
    EXPECT_EQ(Received(1024), 1);

    // With no patience left, the unanswered purchase is given up at the next tick and the waiting
    // ends. It is raised again afterwards so that the next purchase is not given up as well.
    Questions::patience = std::chrono::milliseconds(0);
    Tick();
    EXPECT_FALSE(IsWaiting());
    Questions::patience = std::chrono::seconds(10);
    library.RequestBuy(kBook, 2, 1);
    Settle();
    // After a purchase without an answer the detail is fetched anew, since the chapter may have
    // been paid for in the meantime.
    EXPECT_EQ(Received(1003), 2) << "what it costs now";
    EXPECT_EQ(Received(1024), 2);
    // Both requests are answered late. The second reply must not continue the story or count the
    // purchase again.
    for (int reply = 0; reply < 2; ++reply) Reply(1024, R"({"bookId":"lantern-quarter"})");
    EXPECT_EQ(continued, 1);
    EXPECT_EQ(StatisticsSDK::GetAccumlative("buy chapter"), 1) << "also from a chapter that cost nothing";
    GameLogic::SetInGameNextChapter(false);
}

TEST_F(WaysTest, ARefusalPutsTheCoverBackAsItWas) {
    GoHome();
    OpenCover(kBook);
    UIBookCover& cover = *ui.GetPanel<UIBookCover>(EUIPanel::UIBookCover);
    server->Tell("refuse 1019 500\nrefuse 1014 500");
    library.RequestResetBook();
    cover.OnClickCollect();
    // Before the server has answered, the cover already shows the result of both taps; the
    // refusals then have to take it back.
    EXPECT_FALSE(cover.btn_play->Interactable());
    EXPECT_TRUE(cover.obj_favorite->ActiveSelf());
    EXPECT_TRUE(Wait([&] { return cover.btn_play->Interactable(); }));
    EXPECT_FALSE(cover.obj_favorite->ActiveSelf());
}

TEST_F(WaysTest, TheHeartShowsTheLastTapAlsoWhenTheRepliesAreLate) {
    GoHome();
    OpenCover(kBook);
    const UIBookCover& cover = *ui.GetPanel<UIBookCover>(EUIPanel::UIBookCover);
    server->Tell("lose 1014 0");
    // Two taps end where they began, with the heart off. Its look must follow the last tap after
    // each reply, whichever of the two arrives first.
    for (const auto& order : {Ids{"true", "false"}, Ids{"false", "true"}}) {
        for (int tap = 0; tap < 2; ++tap) cover.btn_collect->Click();
        for (const std::string& favourite : order) {
            Reply(1014, fmt::format(R"({{"bookId":"{}","favourite":{}}})", kBook, favourite));
            EXPECT_FALSE(cover.obj_favorite->ActiveSelf()) << favourite;
        }
    }
    EXPECT_FALSE(library.IsCollect(kBook));
}

TEST_F(WaysTest, AHeartWhoseAnswerWasLostIsSaidAgain) {
    GoHome();
    Questions::patience = std::chrono::milliseconds(300);
    // The request is lost twice, so it takes a third to reach the collection.
    server->Tell("lose 1014 2");
    library.RequestCollect(kBook, true);
    EXPECT_TRUE(library.IsCollect(kBook)) << "who comes back to the cover sees it, too";
    // The heart shows at once, but the book enters the collection only with the server's answer,
    // which is why this is waited for.
    EXPECT_TRUE(Wait([&] { return library.bookCollection->Exist(kBook); }));
}

TEST_F(WaysTest, AHeartThatWasTakenBackIsNotSaidAgain) {
    GoHome();
    server->Tell("lose 1014");
    // The heart's first answer is lost, and the second tap takes back what it said.
    for (const bool favourite : {true, false}) library.RequestCollect(kBook, favourite);
    Settle();
    // Lets the lost question run out. Saying it again would set a heart that the reader has
    // removed, so the count stays at two requests.
    Questions::patience = std::chrono::milliseconds(0);
    Tick();
    Questions::patience = std::chrono::seconds(10);
    Settle();
    EXPECT_EQ(Received(1014), 2);
    EXPECT_FALSE(library.IsCollect(kBook));
}

TEST_F(WaysTest, EachBookIsResetByItself) {
    GoHome();
    server->Tell("lose 1019 0");
    // The second tap on a book is ignored while its reset is unanswered, but a pending reset of
    // one book must not hold back the other: one request each.
    for (const char* const book : {"lantern-quarter", "saffron-at-six"}) {
        OpenCover(book);
        for (int tap = 0; tap < 2; ++tap) library.RequestResetBook();
    }
    Settle();
    EXPECT_EQ(Received(1019), 2);
}

TEST_F(WaysTest, AFreeDayIsOfferedThoughTheAnswerThatNamedItsBookWasLost) {
    GoHome();
    // An end time of 1 lies far in the past, so this ticket has run out by the time the list
    // arrives.
    server->Tell(R"(answer 1057 {"dayTicketList":[{"bookId":"lantern-quarter","endTime":1}]})");
    server->Tell("break 1058");
    library.RequestDayTicketFree();
    const auto& gift = *ui.GetController<CtrlDayTicketFree>(EUIPanel::UIDayTicketFree);
    // The list of tickets alone names the book as well, so the offer can be made without the
    // broken answer.
    EXPECT_TRUE(Wait([&] { return IdsOf(gift.books) == Ids{kBook}; }));
}

TEST_F(WaysTest, WhoeverHasChosenABookIsOfferedNoFirstOnes) {
    GoHome();
    OpenCover(kBook);
    Reply(1021, R"({"firstRecommend":[{"bookId":"saffron-at-six"}]})");
    EXPECT_FALSE(ui.IsOpen(EUIPanel::UIRecommend));
}

TEST_F(WaysTest, FirstBooksThatComeLateDoNotCoverWhatTheReaderHasBegunAtHome) {
    const std::string books = R"({"firstRecommend":[{"bookId":"saffron-at-six"}]})";
    GoHome();
    Reply(1021, books);
    EXPECT_TRUE(ui.IsOpen(EUIPanel::UIRecommend)) << "as soon as its layout is there";
    const engine::Rect tab = ui.GetPanel<UIMain>(EUIPanel::UIMain)->menu[0]->Transform().WorldRect();
    // Just the press, without a release: touching a tab is enough to close the recommendation.
    engine.pointers->Feed({engine::RawInput::Down, engine.pointers->ToPixels(tab.Center())});
    Tick();
    EXPECT_FALSE(ui.IsOpen(EUIPanel::UIRecommend));
    // The same books once more, now after the reader has begun something. They must not open the
    // panel again.
    Reply(1021, books);
    EXPECT_FALSE(ui.IsOpen(EUIPanel::UIRecommend));
}

TEST_F(WaysTest, WhenADayTicketRunsOutTheCoverShowsThePrice) {
    GoHome();
    server->Tell(R"(answer 1003 {"bookId":"lantern-quarter","coinCnt":2})");
    OpenCover(kBook);
    const UIBookCover& cover = *ui.GetPanel<UIBookCover>(EUIPanel::UIBookCover);
    Reply(1023, R"({"bookId":"lantern-quarter","dayTicketRemain":70})");
    EXPECT_TRUE(library.IsDayTicket(kBook) && cover.obj_countdown->ActiveSelf());
    // More than the 70 seconds of the ticket in a single step, so a countdown that subtracts frame
    // times would still show time left.
    clock->Advance(75);  // the device sleeps
    Pass(1);
    EXPECT_TRUE(cover.obj_costBookCoupons->ActiveSelf());
    // The price shows, and opening the cover again must not bring the expired ticket back.
    OpenCover(kBook);
    EXPECT_FALSE(library.IsDayTicket(kBook));
}
