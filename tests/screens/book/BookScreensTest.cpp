// What the screens around a book show of their records, and what they ask before they act.

#include "app/Config.h"
#include "app/time/CoroutineManager.h"
#include "app/time/TimeUtils.h"
#include "core/TemporaryFolder.h"
#include "net/account/PlayerLogic.h"
#include "screens/library/book/UIBookCover.h"
#include "screens/library/book/UIBookPreview.h"
#include "screens/library/book/UILoadingBook.h"
#include "screens/library/book/UIReset.h"
#include "screens/library/ending/UIChapterCompleted.h"
#include "screens/library/ending/UIChapterReward.h"
#include "screens/library/ending/UIPauseAndReCommend.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/data/download/BookTransfer.h"
#include "ui/PanelFixture.h"
#include "ui/popups/UINotice.h"

using UI::EUIPanel;

// Opens book panels against a record built from a few JSON members, then reads labels, active
// objects and message boxes off the views. A test mostly calls Detail to set the record, Open to
// show a panel, a click method on the view, and Question to learn what the reader is asked. The
// record, the reader's tickets and static fields such as GameLogic::process are shared with the
// screens, so tests that hand out tickets set them to zero again before they end.
class BookScreensTest : public UI::PanelTest {
protected:
    // The destructor body runs before the members are destroyed, so contentServer still holds the
    // address to put back.
    ~BookScreensTest() override { Config::abServerPath = contentServer; }

    // The server's word on the current book.
    BookDetailInformation& Detail(const std::string& members = R"("enterable":true)") {
        // The members are spliced in after the name, so "coinCnt":2 yields
        // {"bookId":"a","bookName":"Bells","coinCnt":2}. Passing members replaces the default
        // "enterable":true instead of adding to it. Each call builds a whole new record, so
        // nothing set by an earlier call carries over.
        library.bookDetail = std::make_shared<BookDetailInformation>(
            core::Json::Parse(fmt::format(R"({{"bookId":"a","bookName":"Bells",{}}})", members)));
        library.UpdateDetection("a", true);
        // Sent last, when the new record is in place: tests call this with a panel already open
        // and check its look straight afterwards.
        EventManager::SendEvent(EEvent::Book_Refresh_Detail);
        return *library.bookDetail;
    }

    // View has to fit the panel, as the pointer is dereferenced; a shared base such as
    // UILoadingBase will do.
    template <class View>
    View& Open(EUIPanel panel) {
        ui.OpenPanel(panel);
        Pass(0.3);
        return *ui.GetPanel<View>(panel);
    }
    // A panel may have no controller yet, which counts as not open.
    bool IsOpen(EUIPanel panel) const { return ui.GetController(panel) && ui.GetController(panel)->IsShow(); }

    // The title of the message box; empty when there is none.
    std::string Question() {
        // The wait serves both ways: a box just asked for can appear, and one just withdrawn can
        // go, so an empty answer also proves that a question was taken back.
        Pass(0.3);
        return IsOpen(EUIPanel::UIMessageBox) ? Box().txt_title->PlainText() : "";
    }
    UI::UIMessageBox& Box() const { return *ui.GetPanel<UI::UIMessageBox>(EUIPanel::UIMessageBox); }

    // The exchange keeps the old address and sets the new one while the fixture is built, before
    // the test body can open a panel.
    const std::string contentServer = std::exchange(Config::abServerPath, "http://127.0.0.1:1/");  // none
    BookLogic& library = *BookLogic::Instance;
};

TEST_F(BookScreensTest, ThePlayButtonSaysWhatItTakesToReadOn) {
    const UIBookCover& cover = Open<UIBookCover>(EUIPanel::UIBookCover);
    EXPECT_FALSE(cover.btn_play->Interactable());
    // A null closedWith means the button can be pressed. A price of 2 gives way to a purchase or
    // to remaining day ticket time. Finishing chapter 2 of 3 reads "To be continued", unless the
    // whole book is marked complete.
    const struct {
        const char* detail;
        engine::Ref<engine::SceneObject> look;
        const char* closedWith = nullptr;
    } cases[] = {
        {R"("coinCnt":0)", cover.obj_normal},
        {R"("coinCnt":2)", cover.obj_costBookCoupons},
        {R"("coinCnt":2,"purchased":true)", cover.obj_normal},
        {R"("coinCnt":2,"dayTicketRemain":60)", cover.obj_countdown},
        {R"("isChapterComplete":true,"readMainChptNo":2,"chapterCnt":3)", cover.obj_completed, "To be continued"},
        {R"("isChapterComplete":true,"readMainChptNo":3,"chapterCnt":3)", cover.obj_completed, "Completed"},
        {R"("isBookComplete":true,"readMainChptNo":2,"chapterCnt":3)", cover.obj_completed, "Completed"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.detail);
        Detail(each.detail);
        // Checking every look, not just the expected one, catches a look left on by the case
        // before. No case expects obj_costDiamond, so it has to stay off throughout.
        for (const auto& look : {cover.obj_default, cover.obj_normal, cover.obj_costBookCoupons, cover.obj_costDiamond,
                                 cover.obj_countdown, cover.obj_completed})
            EXPECT_EQ(look->Active(), look == each.look) << look->name;
        EXPECT_EQ(cover.btn_play->Interactable(), !each.closedWith);
        if (each.closedWith) {
            EXPECT_EQ(cover.txt_completed->PlainText(), each.closedWith);
        }
    }
}

TEST_F(BookScreensTest, TheCoversBadgesFitTheirNumbers) {
    UIBookCover& cover = Open<UIBookCover>(EUIPanel::UIBookCover);
    // The badge widens with its text, and the number is cut off from 1000 upwards: 999 is still
    // written out, 1000 becomes "999+".
    for (const auto& [comments, text, width] : {std::tuple{9, "9", 64}, {999, "999", 96}, {1000, "999+", 100}}) {
        Detail(fmt::format(R"("commentCnt":{})", comments));
        EXPECT_EQ(cover.txt_message->PlainText(), text);
        EXPECT_EQ(cover.obj_commentNumber->Transform().Width(), width);
    }
    // Gives the badge's text, or nothing when the badge is hidden. The offer begins at chapter 3
    // and ends the given seconds from now, counted in milliseconds: 3600 adds 3600000, while -1
    // lies a second in the past and hides the badge.
    const auto freeUntil = [&](int chapter, int seconds) {
        Detail(fmt::format(R"("limitFreeBeginMainChptNo":3,"limitFreeEndMainChptNo":{},"limitFreeEndTime":{})", chapter,
                           Utils::TimeUtils::Ticks() + seconds * 1000));
        return cover.obj_diamondFree->Active() ? cover.txt_diamondFreeChapter->PlainText() : "";
    };
    EXPECT_EQ(freeUntil(3, 3600), "Chapter 3");
    EXPECT_EQ(freeUntil(5, 3600), "Chapter 3 - 5");
    EXPECT_EQ(freeUntil(5, -1), "");
    // The records made by freeUntil carry no comment count, so the "999+" badge from above has to
    // be gone.
    EXPECT_FALSE(cover.obj_commentNumber->Active());
}

TEST_F(BookScreensTest, OnlyALongDescriptionUnfoldsAndIsFoldedForTheNextBook) {
    std::string brief;
    for (int i = 0; i < 12; ++i) brief += "The guard counts six carriages. ";
    Detail(fmt::format(R"("chapterBrief":"{}")", brief));
    UIBookCover& cover = Open<UIBookCover>(EUIPanel::UIBookCover);
    // The sentence is 32 bytes long, so twelve make 384. One byte less is enough, because the
    // trailing space need not count as visible.
    const auto isWhole = [&] { return cover.txt_chapterDescription->Lines().VisibleBytes() >= brief.size() - 1; };
    EXPECT_TRUE(!isWhole() && cover.obj_iconB->Active());
    cover.OnClickDescription();
    Pass(1);
    EXPECT_TRUE(isWhole() && cover.obj_iconA->Active());
    cover.OnClickClose();
    // The record is unchanged, so the same long text is shown and only the fold can differ.
    Open<UIBookCover>(EUIPanel::UIBookCover);
    EXPECT_FALSE(isWhole());

    Detail(R"("chapterBrief":"Short.")");
    EXPECT_FALSE(cover.btn_description->Interactable() || cover.obj_iconB->Active());
}

TEST_F(BookScreensTest, WhatTheReaderCannotPayForIsNotOffered) {
    Detail(R"("coinCnt":1,"resetChapterTicket":2)");
    Open<UIBookCover>(EUIPanel::UIBookCover).OnClickPlay();
    EXPECT_EQ(Question(), "Not enough book tickets");

    UIReset& reset = Open<UIReset>(EUIPanel::UIReset);
    EXPECT_TRUE(reset.obj_cost->Active());
    reset.OnClickReset();
    EXPECT_EQ(Question(), "Start this story again?");
    reset.OnClickResetChapter();
    EXPECT_EQ(Question(), "Not enough book tickets");
    // This record has no chapter price and the reader has no tickets, so charging the 5 would
    // bring up the shortage message instead of the question.
    Detail().resetBookCost = 5;  // counts only where a chapter's has a price
    reset.OnClickReset();
    EXPECT_EQ(Question(), "Start this story again?");

    const auto give = [](const char* tickets) {
        PlayerLogic::playerData->bank->UpdateCurrency(core::Json::Parse(tickets));
    };
    give(R"({"freeTicket":2})");
    // Two tickets against a price of 2: having exactly enough is sufficient.
    Detail(R"("resetChapterTicket":2)");
    reset.OnClickResetChapter();
    EXPECT_EQ(Question(), "Start this chapter again?");
    EXPECT_TRUE(Box().txt_content->PlainText().starts_with("This takes 2 of your book tickets."));
    EXPECT_TRUE(Box().btn_confirm[1]->PricedSince()) << "a hasty tap takes no ticket";
    Detail(R"("resetChapterTicket":0)");
    reset.OnClickResetChapter();
    EXPECT_EQ(Question(), "Start this chapter again?");
    EXPECT_FALSE(Box().btn_confirm[1]->PricedSince());
    give(R"({"freeTicket":0})");
}

TEST_F(BookScreensTest, AChapterThatMayNotBeOpenedIsNotSold) {
    library.Store(Detail(R"("coinCnt":1)").simple);
    PlayerLogic::playerData->bank->UpdateCurrency(core::Json::Parse(R"({"freeTicket":2})"));
    // The reader holds 2 tickets for a price of 1, so the refusal can only come from this list,
    // which lacks "a". It is static and is cleared right after the click, so that it cannot shut
    // the book in later tests.
    BookLogic::whiteList = {"another"};
    Open<UIBookCover>(EUIPanel::UIBookCover).OnClickPlay();
    BookLogic::whiteList.clear();
    PlayerLogic::playerData->bank->UpdateCurrency(core::Json::Parse(R"({"freeTicket":0})"));
    EXPECT_EQ(ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content, "Notice_NoGamesAllowed");
}

TEST_F(BookScreensTest, ABookOfTextAloneIsResetAsAWhole) {
    Detail(R"("readType":"TextRead")");
    UIBookCover& cover = Open<UIBookCover>(EUIPanel::UIBookCover);
    EXPECT_FALSE(cover.btn_collect->Owner().Active() || cover.btn_achievement->Owner().Active());
    // With this read type the click goes straight to the message box and skips the panel that
    // offers a choice between chapter and book.
    cover.OnClickReset();
    EXPECT_EQ(Question(), "Start this story again?");
    EXPECT_FALSE(IsOpen(EUIPanel::UIReset));
}

TEST_F(BookScreensTest, AnOutlineShowsNothingOfTheOneBefore) {
    Detail();
    library.bookPreview = std::make_shared<BookPreviewInformation>(
        core::Json::Parse(R"({"bookId":"a","voteCnt":1500,"outlineContent":"Twelve chapters"})"));
    const UIBookPreview& card = Open<UIBookPreview>(EUIPanel::UIBookPreview);
    EXPECT_EQ(card.txt_loveNumber->PlainText(), "1k+ Voted");
    EXPECT_TRUE(card.btn_love->Owner().Active());

    ui.ClosePanel(EUIPanel::UIBookPreview);
    // No server answers here, so nothing arrives for "b". Votes or text still on the card could
    // only come from "a".
    library.RequestBookPreview(std::make_shared<BookInformation>(core::Json::Object({{"bookId", "b"}})));
    Pass(0.3);
    EXPECT_EQ(card.txt_loveNumber->PlainText(), "0 Voted");
    EXPECT_EQ(card.txt_description->PlainText(), "");
    EXPECT_FALSE(card.btn_love->Owner().Active());
}

TEST_F(BookScreensTest, TheLoadingBarNeverGoesBackAndTipsDoNotRepeat) {
    Detail(R"("tips":"one,two,three")");
    // A progress that is not a number must not reach the slider, since the comparison below would
    // then fail.
    GameLogic::process = std::nanf("");
    UILoadingBook& screen = Open<UILoadingBook>(EUIPanel::UILoadingBook);
    EXPECT_NEAR(screen.slider_progress->Value(), 0.0525, 0.0076);
    // The 7 drives the bar to its upper stop near 0.95; the 0.2 that follows must leave it there.
    for (const float loaded : {7.f, 0.2f}) {
        GameLogic::process = loaded;
        Pass(0.2);
        EXPECT_NEAR(screen.slider_progress->Value(), 0.9525, 0.0076);
    }

    std::vector<std::string> tips;
    // The first tip is the one chosen on opening, and each later one comes from RandomShowTips.
    // Order is free, but a repeat within the three fails the match.
    for (int i = 0; i < 3; ++i, screen.RandomShowTips()) tips.push_back(screen.m_PromptText->PlainText());
    EXPECT_THAT(tips, testing::UnorderedElementsAre("one", "two", "three"));

    EXPECT_FALSE(screen.m_ReturnButton->Owner().Active());
    EventManager::SendEvent(EEvent::GetBookInfoCompleted);
    EXPECT_TRUE(screen.m_ReturnButton->Owner().Active());
}

TEST_F(BookScreensTest, ALoadThatStandsStillAsksAndTakesItsQuestionAwayWithIt) {
    for (const EUIPanel panel : {EUIPanel::UILoadingBook, EUIPanel::UIGameLoading}) {
        GameLogic::process = 0.3f;
        Open<UILoadingBase>(panel);
        Pass(5);
        // Progress restarts the wait. At the first Question about 15.6 seconds have passed since
        // opening but only 10.3 since this change; at the second it is 16.6 since the change, and
        // the box is up.
        GameLogic::process = 0.4f;
        Pass(10);
        EXPECT_EQ(Question(), "");
        Pass(6);
        EXPECT_EQ(Question(), "The next pages are missing");
        ui.ClosePanel(panel);
        EXPECT_EQ(Question(), "");
    }
}

TEST_F(BookScreensTest, AFullDeviceIsNamedAtOnce) {
    const FullDisk full;
    const engine::RoutineId download = CoroutineManager::StartCoroutine(BookTransfer::Room("/tmp/book", 1));
    GameLogic::state = GameState::GetServerInfo;
    Open<UILoadingBook>(EUIPanel::UILoadingBook);
    Pass(5);
    EXPECT_EQ(Question(), "") << "the book has fetched nothing yet, and this is for another one";
    // The same lack of room now concerns this book, and it is reported within about two seconds,
    // well before a standstill would be.
    GameLogic::state = GameState::DownLoadTxt;
    Pass(2);
    EXPECT_EQ(Question(), "Your device is full");
    GameLogic::state = GameState::Idel;
    CoroutineManager::StopCoroutine(download);
    EXPECT_FALSE(BookTransfer::AwaitsRoom());
}

TEST_F(BookScreensTest, TheNextChapterCostsOnlyWhatIsNotPaidFor) {
    auto& end = *ui.GetController<CtrlChapterCompleted>(EUIPanel::UIChapterCompleted);
    UIChapterCompleted& box = Open<UIChapterCompleted>(EUIPanel::UIChapterCompleted);
    EXPECT_FALSE(box.btnContinue->Owner().Active());
    EXPECT_EQ(box.btnBack->Transform().AnchoredPosition().y, -204);

    int continued = 0;
    EventManager::AddStaticHandler([&](int, const EventArgs&) { ++continued; }, {EEvent::Stage_Chapters_Continue});
    // A click must do exactly one of two things: raise the continue event or show the ticket
    // panel.
    const auto goesOn = [&] {
        const int before = continued;
        box.OnClickContinue();
        EXPECT_EQ(box.bookTicketPanel->Owner().Active(), continued == before);
        return continued > before;
    };
    Detail().simple->ID = "A";
    GameLogic::SetCurrentBookID("A");  // which the player spells in lower case
    end.isNextChapter = true;
    // The unpaid case comes last on purpose: its price of 1 stays in force for the question and
    // the day pass checks below.
    for (const auto& [price, purchased, free] : {std::tuple{0, false, true}, {1, true, true}, {1, false, false}}) {
        end.bookTicketNum = price;
        end.purchased = purchased;
        box.UpdateUI();
        EXPECT_EQ(goesOn(), free);
    }
    EXPECT_EQ(Question(), "Not enough book tickets");

    // A pass for another book changes nothing; one for the current book lets the reader go on
    // although the price still stands.
    for (const std::string book : {"another", "A"}) {
        EventManager::SendEvent(EEvent::Book_BuyDayPass, {book, 60});
        EXPECT_EQ(goesOn(), book == "A");
    }
    end.bookDayPassTicketRemainTime = 0.2f;
    Pass(0.3);
    EXPECT_FALSE(goesOn()) << "the ticket has ended while the reader looked at it";
}

TEST_F(BookScreensTest, TheEndOfAChapterWaitsBehindItsReward) {
    // The reward is handed to the controller before the panel opens, so the view has it to show: 3
    // coupons, no diamonds and no items.
    ui.GetController<CtrlChapterReward>(EUIPanel::UIChapterReward)->reward =
        std::make_shared<RewardInformation>(0, 3, std::vector<ItemRef>{});
    UIChapterReward& reward = Open<UIChapterReward>(EUIPanel::UIChapterReward);
    const UIChapterCompleted& end = Open<UIChapterCompleted>(EUIPanel::UIChapterCompleted);
    EXPECT_EQ(reward.txt_coupons->PlainText(), "x3");
    EXPECT_FALSE(reward.obj_diamond->Active() || end.btnBack->Owner().Active());
    reward.OnClickClaimReward();
    Pass(0.3);
    EXPECT_TRUE(end.btnBack->Owner().Active());
}

TEST_F(BookScreensTest, APauseOffersOnlyABookThatTheLibraryHas) {
    library.Store(Detail().simple);
    ui.OpenPanel(EUIPanel::UIPauseRecommend);
    Pass(0.3);
    EXPECT_FALSE(IsOpen(EUIPanel::UIPauseRecommend));
    int shows = 0;
    // Only "a" was stored in the library, so the other two offers fall back to the plain pause
    // panel.
    for (const std::string offer : {"", "withdrawn", "a"}) {
        RecommendBookLogic::testBookId = offer;
        UIPauseAndReCommend& pause = Open<UIPauseAndReCommend>(EUIPanel::UIPauseAndRecommend);
        EXPECT_EQ(pause.recommendPanel->Active(), offer == "a");
        EXPECT_NE(pause.pausePanel->Active(), offer == "a");
        // The count is compared before shows is raised, so the three openings see 0, 1 and 2: a
        // showing is not yet counted while it is on screen.
        EXPECT_EQ(UIPauseAndReCommend::s_ShowCount, shows++);
        pause.OnClickNoButton();
    }
}
