// What the screens of mail, activities, achievements and the bag show of their records; and the mail's file.

#include "app/Config.h"
#include "app/time/TimeUtils.h"
#include "core/Files.h"
#include "core/TemporaryFolder.h"
#include "engine/platform/Window.h"
#include "net/account/UserLogic.h"
#include "screens/user/achievements/UIAchievement.h"
#include "screens/user/achievements/UIAchievementOther.h"
#include "screens/user/activities/UIActivity.h"
#include "screens/user/activities/UIDayTicketFree.h"
#include "screens/user/activities/UISignIn.h"
#include "screens/user/bag/UIItemInfo.h"
#include "screens/user/bag/UIMyBag.h"
#include "screens/user/invite/UIInvite.h"
#include "screens/user/mail/UIMail.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "services/items/ItemLogic.h"
#include "services/mail/MailLogic.h"
#include "ui/PanelFixture.h"
#include "ui/Situations.h"

using testing::ElementsAre;
using UI::EUIPanel;

// Shows the screens of mail, activities, achievements and the bag in prepared situations, with no
// content server behind them. A test changes the records that the logic classes or the view hold,
// refreshes the view directly or by an event, and compares what is visible. Pass moves time on
// where a countdown or a missing answer is what matters. The mail's file is tested on its own,
// without a screen.
class GiftScreensTest : private TemporaryFolder, public UI::PanelTest {
protected:
    // Bases are built in the order they are declared, so the temporary folder exists before
    // PanelTest receives its path. Swapping the two bases would hand over a path that is not yet
    // constructed.
    GiftScreensTest() : PanelTest(TemporaryFolder::path) {}
    ~GiftScreensTest() override { Config::abServerPath = contentServer; }

    // The name must be one of the listed situations, because an unknown one shows nothing and
    // leaves no panel to return.
    template <class View>
    View& Show(std::string_view situation, EUIPanel panel) {
        for (const UI::Situation& each : UI::Situations::All())
            if (each.name == situation) each.show();
        Pass(0.4);
        return *ui.GetPanel<View>(panel);
    }
    static bool Seen(const auto& part) { return part->Owner().Active(); }
    // Counts active rows, not the size of the vector: rows that are not needed are hidden and kept
    // for later use.
    template <class Row>
    static int Rows(const std::vector<engine::Ref<Row>>& rows) {
        return static_cast<int>(std::ranges::count_if(rows, [](const auto& row) { return Seen(row); }));
    }

    // The exchange changes a static setting and keeps its old value, which the destructor puts
    // back so that later tests find it unchanged.
    const std::string contentServer = std::exchange(Config::abServerPath, "http://127.0.0.1:1/");  // none
    MailLogic& mail = *MailLogic::Instance;
};

TEST_F(GiftScreensTest, MailComesBackFromItsFileUnlessItExpiredOrTheFileIsDamaged) {
    UserLogic::instance->userData->SetUserId("7");
    // Built from the server's names, such as inId and qty, whereas the file uses ID and count. An
    // end of 0 lies in the past, so letter 1 is written but not loaded, and letter 2 is the one
    // that returns.
    const auto letter = [](int ID, std::int64_t end) {
        return std::make_shared<MailInformation>(core::Json::Parse(fmt::format(
            R"({{"inId":{},"mailTitle":"É","expireTime":{},"propsToList":[{{"propId":1,"icon":"gift","qty":2}}]}})", ID,
            end)));
    };
    const std::string file = mail.local->MailFile();
    ASSERT_TRUE(mail.local->Save(MailKind::Mail, {letter(1, 0), letter(2, Utils::TimeUtils::Ticks() + 3'600'000)}));
    EXPECT_THAT(*core::Files::Read(file),
                testing::HasSubstr(R"("status":0,"props":[{"propID":1,"name":"","sprite":"gift","count":2}])"));
    MailList read;
    EXPECT_TRUE(mail.local->Load(MailKind::Mail, read));
    ASSERT_EQ(read.size(), 1);
    EXPECT_TRUE(read[0]->ID == 2 && read[0]->title == "É" && read[0]->props.at(0)->count == 2);

    const std::string before = *core::Files::Read(file);
    // Saves just letter 2, yet the file keeps its size, so letter 1, which Load left out, must
    // still be in it.
    ASSERT_TRUE(mail.local->Save(MailKind::Mail, read));
    EXPECT_EQ(core::Files::Read(file)->size(), before.size());  // the clock may be wrong

    // The first text breaks off in the middle and the second is valid JSON but no list. Both make
    // Load fail, leave the letters already read alone and keep the damaged text under another
    // name.
    for (const char* damaged : {R"([{"ID":2,"ti)", "{}"}) {
        core::Files::Write(file, damaged);
        EXPECT_FALSE(mail.local->Load(MailKind::Mail, read));
        EXPECT_EQ(read.size(), 1);
        EXPECT_EQ(core::Files::Read(file + ".broken"), damaged);
    }
    // The user's ID becomes part of the file's path, so one with slashes and dots must be refused
    // before anything is written.
    UserLogic::instance->userData->SetUserId("/../../7");
    EXPECT_FALSE(mail.local->Save(MailKind::Mail, read));
}

TEST_F(GiftScreensTest, TheMailboxShowsFiftyAndOtherPeoplesWordsAsTheyAre) {
    UIMail& view = Show<UIMail>("mail", EUIPanel::UIMail);
    const UIMailContent& tab = *view.contents[0];
    const std::string words = "<size=900><b>שלום 🏮</b>" + std::string(5000, 'w');
    mail.mails.clear();
    for (int i = 0; i < 70; ++i) {
        MailInformation& each = *mail.mails.emplace_back(std::make_shared<MailInformation>());
        each.title = each.sender = each.content = i == 0 ? words : "";
        // The last of the 70 letters is the one with something to collect. It lies behind the
        // fifty that are shown, and the award button must be usable all the same.
        each.status = i == 69 ? TaskStatus::Undone : TaskStatus::Received;
        if (i == 69) each.props.push_back(std::make_shared<PropInformation>());
    }
    EventManager::SendEvent(EEvent::Book_Refresh_Mail);
    Pass(0.05);
    EXPECT_EQ(view.txt_title->Text(), "Mailbox 50/50");
    EXPECT_EQ(Rows(tab.items), 50);
    EXPECT_TRUE(tab.btn_award->Interactable() && tab.btn_clear->Interactable());
    EXPECT_EQ(tab.items[0]->txt_title->PlainText(), words);
    // The whole text is in the label, but its 5000 letters may not stretch the row.
    EXPECT_LT(tab.items[0]->txt_title->Transform().Height(), 100);

    tab.items[0]->button->Click();
    EXPECT_EQ(view.mailDetail->txt_mail->PlainText(), words);
    // Letter 0 is already received and carries no gift, so it can be deleted but offers nothing to
    // collect.
    EXPECT_TRUE(Seen(view.mailDetail->btn_delete) && !Seen(view.mailDetail->btn_award));
    EXPECT_EQ(view.mailDetail->bottom->Height(), 390);

    view.toggle->DesignatedIndex(1);
    EXPECT_EQ(view.txt_title->Text(), "Notification 0/50");
    EXPECT_TRUE(view.contents[1]->empty->Active() && !view.contents[1]->menu->Active() && !Seen(view.btn_tips));
}

TEST_F(GiftScreensTest, TheDailyGiftSaysWhenTheNextOneComes) {
    UISignIn& view = Show<UISignIn>("daily-gift", EUIPanel::UISignIn);
    ActivitySignInInformation& signIn = *ActivityLogic::Instance->signIn;
    signIn.available = false;
    // The number is how many of the ten entries are taken. Entries are not days: after seven, the
    // eighth stands for day 14. With all ten taken the help is hidden, which the check below
    // treats as an empty text.
    for (const auto& [taken, caption, help] :
         {std::tuple{3, "Come back tomorrow", "Login tomorrow to get awesome reward!"},
          {7, "Next gift on day 14", "Login every day to get awesome reward"},
          {10, "All gifts taken", ""}}) {
        for (int day = 0; day < 10; ++day)
            signIn.data.at(day)->status = day < taken ? TaskStatus::Received : TaskStatus::Undone;
        view.Refresh();
        EXPECT_EQ(view.txt_completed->Text(), caption);
        EXPECT_EQ(Seen(view.txt_help) ? view.txt_help->Text() : "", help);
    }
}

TEST_F(GiftScreensTest, AFilmCountsDownAndThenSaysThatThereIsNone) {
    UIActivity& view = Show<UIActivity>("activities-films", EUIPanel::UIActivity);
    const ItemActivity &waiting = *view.items[2], &usedUp = *view.items[3];
    EXPECT_TRUE(Seen(waiting.txt_countdown) && !waiting.btn_enter->Interactable());
    EXPECT_EQ(usedUp.txt_button->Text(), "Watched all 3 times");
    // Two seconds pass for a countdown of one, so the row has to change its caption by itself
    // without another Refresh.
    waiting.activity->countdown = 1;
    view.Refresh(false);
    Pass(2);
    EXPECT_EQ(waiting.txt_button->Text(), "Not available");

    // A row that is used again keeps nothing of the film.
    ActivityConfigInformation& codes = *view.config->Get(ActivityType::Exchange);
    codes.description = "Open it <emoji=wrapped_present/>";
    // The row that told of a used-up film now gets a different activity. Its caption must return
    // to the normal size, and the one emoji in the description must leave exactly one child.
    view.items[3]->Refresh(std::make_shared<ActivityInformation>(), &codes);
    EXPECT_EQ(usedUp.txt_button->FontSize(), waiting.txt_button->FontSize());
    EXPECT_EQ(usedUp.txt_description->Owner().Children().size(), 1);

    // The height is 225 plus 290 for each row: 515 for one and 1095 for three. Seven rows get
    // 1675, the height of five.
    for (const auto& [rows, height] : {std::pair{1, 515}, {3, 1095}, {7, 1675}}) {
        view.AdjustWidget(rows, true);
        EXPECT_EQ(view.height, height);
    }
    view.btn_close->Click();
    Pass(0.3);
    EXPECT_TRUE(ActivityLogic::Instance->activities.empty() && !view.Owner().Active());
}

TEST_F(GiftScreensTest, AFriendsCodeIsEnteredOnceAndOnlyByWhoMay) {
    UIInvite& view = Show<UIInvite>("invited", EUIPanel::UIInvite);
    EXPECT_TRUE(Seen(view.btn_confirm));
    const auto& tasks = view.contents[0]->items;
    EXPECT_TRUE(!Seen(tasks[0]->slider_progress) && tasks[1]->txt_progress->Text() == "3/3");
    // An entered code hides the confirm button and locks the field, so no second one can follow.
    view.invite->invitedCode = "<b>P3";
    view.Refresh();
    EXPECT_TRUE(!Seen(view.btn_confirm) && !view.input_invite->Interactable());

    view.invite->invitedStatus = false;
    // One step fewer must hide its row, which leaves two visible.
    view.invite->progress.pop_back();
    view.Refresh();
    EXPECT_TRUE(view.views[1]->Active() && !view.views[0]->Active());
    EXPECT_EQ(Rows(view.progress), 2);
    view.btn_copy->Click();
    EXPECT_THAT(engine::Device::Clipboard(), testing::HasSubstr("code K7RM42 to get free diamonds! \r\n"));
}

TEST_F(GiftScreensTest, DayTicketsAreShownOneAfterAnother) {
    UIDayTicketFree& view = Show<UIDayTicketFree>("day-ticket", EUIPanel::UIDayTicketFree);
    // Closing leads to the next book while one is left, and the panel goes away after the last.
    const BookList books = {view.m_book, std::make_shared<BookInformation>(core::Json::Object({{"bookId", "b"}}))};
    view.Init(books);
    for (const BookRef& book : books) {
        EXPECT_TRUE(view.Owner().Active() && view.m_book == book);
        view.btn_close->Click();
    }
    EXPECT_FALSE(view.Owner().Active());
}

TEST_F(GiftScreensTest, DeedsThatWaitComeFirstAndNoRowOutlivesItsBook) {
    UIAchievement& view = Show<UIAchievement>("deeds", EUIPanel::UIAchievement);
    const auto& rows = view.view[2]->Get<UIAchievementOther>()->items;
    BookAchievement& reached = *BookLogic::Instance->bookAchievement;
    // Deeds 3 and 5 are reached but not collected, so they come first, by ID and not in the order
    // received. Deed 2 is not reached yet, and deed 1, already collected, is left for the fourth
    // place.
    reached.Read(core::Json::Parse(R"({"extraList":[{}],"otherList":[{"achieveId":1,"get":true,"receive":true},
        {"achieveId":2},{"achieveId":5,"get":true},{"achieveId":3,"get":true,"freeDiamond":10}]})"));
    EventManager::SendEvent(EEvent::Book_Refresh_Achievement);
    ASSERT_EQ(Rows(rows), 4);
    EXPECT_THAT((std::array{rows[0]->achievement->ID, rows[1]->achievement->ID, rows[2]->achievement->ID}),
                ElementsAre(3, 5, 2));
    EXPECT_EQ(Rows(rows[0]->items), 1);
    EXPECT_TRUE(!view.toggles[0]->Interactable() && view.toggles[1]->Interactable());

    ui.ClosePanel(EUIPanel::UIAchievement);
    // The records are cleared between closing and opening. The rows still exist, so they must be
    // hidden while the screen waits for new records.
    reached.Reset();
    ui.OpenPanel(EUIPanel::UIAchievement);
    Pass(0.1);
    EXPECT_TRUE(Rows(rows) == 0 && view.obj_waiting->Active());
}

TEST_F(GiftScreensTest, WhatIsNotAnsweredCanBeAskedForAgain) {
    for (const EUIPanel panel :
         {EUIPanel::UIActivity, EUIPanel::UISignIn, EUIPanel::UIInvite, EUIPanel::UIAchievement}) {
        SCOPED_TRACE(core::EnumName(panel));
        ui.OpenPanel(panel);
        Pass(8.5);
        // The four panels have different types, so the button is looked up by name through their
        // common base. It appears within 8.5 seconds without an answer, and a click hides it while
        // the question is asked again.
        engine::SceneObject* const retry = ui.GetPanel<UIBase>(panel)->Owner().FindDeep("btn_retry");
        ASSERT_TRUE(retry && retry->Active());
        retry->Get<engine::Button>()->Click();
        Pass(1);
        EXPECT_FALSE(retry->Active());
        ui.ClosePanel(panel);
    }
}

TEST_F(GiftScreensTest, TheAmountStaysWithinWhatIsOwned) {
    UIItemInfo& view = Show<UIItemInfo>("item", EUIPanel::UIItemInfo);
    EXPECT_EQ(view.countText->Text(), "Own:3");
    // With 3 owned, 7 is cut to 3 and -2 raised to 0. The empty entry keeps the value before it,
    // so it relies on the 2 just ahead.
    for (const auto& [typed, shown] : {std::pair{"7", "3"}, {"-2", "0"}, {"2", "2"}, {"", "2"}}) {
        view.OnEndEdit(typed);
        EXPECT_EQ(view.valueInput->Value(), shown) << typed;
    }
    view.Refresh(ItemLogic::itemDataWithCountDic["1_0"]);
    // Holding the button for 62 frames adds ten, as from 11 to 21. The third round stops at the 25
    // owned instead of reaching 31.
    for (const int amount : {11, 21, 25}) {
        for (int frame = 0; frame < 62; ++frame) view.OnAddBtnPress();
        EXPECT_EQ(view.currentCount, amount);
    }
    view.Refresh(ItemLogic::itemDataWithCountDic["2_0"]);
    EXPECT_TRUE(!Seen(view.useBtn) && !Seen(view.valueInput) && view.content->Height() == 520);
}

TEST_F(GiftScreensTest, NoLongTextHidesWhatABoxHolds) {
    const UIItemInfo& view = Show<UIItemInfo>("item-full", EUIPanel::UIItemInfo);
    // The lower edge of the gifts must lie above the upper edge of the part for use, so a long
    // description cannot push one over the other.
    EXPECT_GT(view.giftObj->Transform().WorldRect().y, view.obj_use->Transform().WorldRect().Top());
}

TEST_F(GiftScreensTest, AnItemThatRanOutGoesWhenItIsPressed) {
    UIMyBag& view = Show<UIMyBag>("bag", EUIPanel::UIMyBag);
    view.items[1]->itemDatas[0]->remainSecond = 0;
    // Long enough for a countdown that moves by the second to show zero. The item stays in the bag
    // until it is pressed; then its row goes and no item panel opens.
    Pass(1.1);
    EXPECT_EQ(view.items[1]->txt_downTime->Text(), "00:00:00");
    view.items[1]->btn_click->Click();
    EXPECT_EQ(Rows(view.items), 4);
    EXPECT_FALSE(ui.GetPanel<UIItemInfo>(EUIPanel::UIItemInfo));

    // Opening an item clears its own mark and leaves that of its neighbour.
    view.items[0]->btn_click->Click();
    view.Refresh();
    EXPECT_TRUE(!Seen(view.items[0]->img_tip) && Seen(view.items[1]->img_tip));
}
