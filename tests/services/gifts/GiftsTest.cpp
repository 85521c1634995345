// Mail, activities and the bag: what replies do to their records, and which requests go out.

#include "app/time/TimeUtils.h"
#include "engine/platform/Window.h"
#include "screens/user/activities/UIDayTicketFree.h"
#include "services/RedDotLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/LibraryFixture.h"
#include "services/items/ItemLogic.h"
#include "services/mail/MailLogic.h"
#include "ui/popups/UINotice.h"
#include "ui/popups/UIReward.h"
#include "ui/popups/UIRewardWithEffect.h"

using testing::ElementsAre;
using UI::EUIPanel;

// Works on the app's own mail and activity objects. A test either hands them an answer directly
// through Reply or instructs the test server how to treat the next requests, then checks the
// records, the red dots and the reward boxes.
class GiftsTest : public LibraryTest {
protected:
    void SetUp() override {
        // Marks both daily panels as already shown. This has to happen before GoHome, or they
        // would pop up over the home screen.
        activity.initial = {{"SignIn", true}, {"FreeDiamond", true}};
        GoHome();
    }
    // A test sets this hook to a lambda that refers to its own local string. Left in place, it
    // would outlive that string.
    ~GiftsTest() override { engine::Device::openUrlHook = nullptr; }

    static bool Dot(RedKey key) { return RedDotLogic::Instance->Get({key}); }
    // Takes the reward out of the controller, so a second call returns null unless another box has
    // come in the meantime. That is how the tests tell one gift from two.
    RewardRef TakeReward() {
        ui.ClosePanel(EUIPanel::UIReward);  // the next one waits for that
        return std::exchange(ui.GetController<CtrlReward>(EUIPanel::UIReward)->reward, nullptr);
    }
    template <class Records, class Member>
    static auto Each(const Records& records, Member member) {
        // The element type is that of the member without reference or const. The access to
        // records[0] stands inside decltype and is not evaluated, so an empty list is fine.
        std::vector<std::remove_cvref_t<decltype((*records[0]).*member)>> values;
        for (const auto& record : records) values.push_back((*record).*member);
        return values;
    }
    // Waits until the traffic has settled, so that 0 means nothing was sent rather than nothing
    // has arrived yet.
    int Sent(int message) {
        Settle();
        return NetTest::Received(message);
    }

    MailLogic& mail = *MailLogic::Instance;
    ActivityLogic& activity = *ActivityLogic::Instance;
};

TEST_F(GiftsTest, MailIsSortedClaimedAndDeleted) {
    using enum TaskStatus;
    const std::int64_t now = Utils::TimeUtils::Ticks(), day = 86'400'000;
    mail.mails.clear();
    Reply(1114, fmt::format(R"({{"mailList":[{{"inId":5,"rcvTime":3,"expireTime":{},"propsToList":[{{"propId":1}}]}},
        {{"inId":7,"rcvTime":2}},{{"inId":9,"rcvTime":1}}]}})",
                            now + 30 * day));
    // All three are unread, so the time of receipt decides, the oldest first: times 1, 2 and 3
    // give 9, 7, 5.
    EXPECT_THAT(Each(mail.mails, &MailInformation::ID), ElementsAre(9, 7, 5));
    mail.UpdateStatus(MailKind::Mail, Available, 9);
    Reply(1112, R"({"inId":7,"propsList":[]})");
    // The state outranks the time: the unread 5 comes first, then 9, which was read, then 7, which
    // was just claimed.
    EXPECT_THAT(Each(mail.mails, &MailInformation::ID), ElementsAre(5, 9, 7));
    // An empty list of props completes the claim without opening an empty box.
    EXPECT_FALSE(TakeReward());

    Reply(1113, R"({"inId":5})", 404);
    // The refused deletion above leaves letter 5 in place. Id 0 stands for all that are finished,
    // which here takes 7 and spares the unread 5 and the read 9.
    Reply(1113, R"({"inId":0})");
    EXPECT_THAT(Each(mail.mails, &MailInformation::ID), ElementsAre(5, 9));
    // The claim for all gets no answer from the server, which leaves room for a new list to come
    // in between before the answer is given by hand.
    server->Tell("swallow 1112");
    mail.RequestAwardAll(MailKind::Mail);
    Reply(1114, R"({"mailList":[{"inId":9}]})");
    // The list named just 9, yet 5 is still there. Letter 9 is unread again, because the server's
    // state replaces the one on the device.
    EXPECT_THAT(Each(mail.mails, &MailInformation::status), ElementsAre(Undone, Undone));
    EXPECT_TRUE(Dot(RedKey::Mail));

    // This answer names no letter and so covers the whole claim. Letter 5 had a gift and is now
    // taken, while 9 had none and stays unread.
    Reply(1112, R"({"propsList":[{"propId":1,"icon":"diamond","qty":10}]})");
    EXPECT_THAT(Each(mail.mails, &MailInformation::status), ElementsAre(Undone, Received))
        << "nobody has read that one";
    // Letter 5 had 30 days to run; once taken it has seven.
    EXPECT_EQ(mail.Get(MailKind::Mail, 5)->endTime, now + 7 * day);
    EXPECT_THAT(Each(TakeReward()->props, &ItemData::number), ElementsAre(10));
    // With 9 done and 5 deleted, nothing is left that could light the dot.
    mail.UpdateStatus(MailKind::Mail, Received, 9);
    Reply(1113, R"({"inId":5})");
    EXPECT_FALSE(Dot(RedKey::Mail));
}

TEST_F(GiftsTest, ALetterLeavesWithItsTimeAndAGiftWithoutAListWasNotTakenElsewhere) {
    const auto& notice = ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content;
    mail.mails.clear();
    Reply(1114, fmt::format(R"({{"mailList":[{{"inId":5,"expireTime":{},"propsToList":[{{"propId":1}}]}},
        {{"inId":7,"propsToList":[{{"propId":1}}]}}]}})",
                            Utils::TimeUtils::Ticks() + 60'000));
    // An answer without any list of props differs from an empty one: it must not claim that the
    // gift was taken on another device.
    Reply(1112, R"({"inId":7})");
    EXPECT_NE(notice, "Notice_TakenElsewhere");
    // One second more than the 60 that letter 5 had.
    clock->Advance(61);
    server->Tell("refuse 1112 500 1 This letter is gone.");
    mail.RequestAward(MailKind::Mail, 5);
    Settle();
    // The refusal of an expired letter removes it, and the reader sees the server's own words.
    // Letter 7 has no end and stays.
    EXPECT_THAT(Each(mail.mails, &MailInformation::ID), ElementsAre(7));
    EXPECT_EQ(notice, "This letter is gone.");

    Reply(1114, fmt::format(R"({{"mailList":[{{"inId":8,"expireTime":{},"propsToList":[{{"propId":1}}]}}]}})",
                            Utils::TimeUtils::Ticks() + 60'000));
    clock->Advance(61);
    // The empty list has a plain reason here: letter 8 ran out before the claim. It must not be
    // reported as taken elsewhere.
    server->Tell(R"(answer 1112 {"propsList":[]})");
    mail.RequestAwardAll(MailKind::Mail);
    Settle();
    EXPECT_NE(notice, "Notice_TakenElsewhere");
}

TEST_F(GiftsTest, WhatAnItemOpenedIsToldAlsoAfterALostAnswer) {
    // Shortens the wait for an answer, so that the repeated request comes within the time of the
    // test.
    Questions::patience = std::chrono::milliseconds(300);
    const auto use = [&](int code) {
        // The first request gets no answer at all, and its repeat is refused with the given code.
        // The app must work out from the refusal what became of the first.
        server->Tell(fmt::format("swallow 1087\nrefuse 1087 {} 1 Every chapter is open.", code));
        ItemLogic::UseItem(1);
    };
    use(258);
    EXPECT_TRUE(Wait([] { return IsOpen(EUIPanel::UIMessageBox); }));
    // With 404 and no item at hand to tell about, all that can be said is that the answer was
    // lost.
    use(404);
    const auto& notice = ui.GetController<UI::CtrlNotice>(EUIPanel::UINotice)->content;
    EXPECT_TRUE(Wait([&] { return notice == "Notice_AnswerLost"; }));

    // The old box has to be closed first, or the last wait would find it and prove nothing.
    ui.ClosePanel(EUIPanel::UIMessageBox);
    ItemLogic::itemDataList = {std::make_shared<ItemData>()};  // which the server no longer has
    ItemLogic::itemDataList[0]->id = 1;
    // The item is known on the device but gone on the server, so the lost request did use it. Its
    // text is there to tell what it did, and the box opens after the same 404.
    ItemLogic::itemDataList[0]->brief = "Opens every chapter.";
    use(404);
    EXPECT_TRUE(Wait([] { return IsOpen(EUIPanel::UIMessageBox); }));
}

TEST_F(GiftsTest, MailThatIsNotOnTheDeviceIsNeverAcknowledged) {
    ASSERT_FALSE(mail.mails.empty());  // and this app has no folder
    // Without a folder the letter cannot be stored. Telling the server that it was read would risk
    // losing it, so no 1111 goes out.
    mail.RequestRead(MailKind::Mail, mail.mails[0]->ID, TaskStatus::Available);
    EXPECT_EQ(Sent(1111), 0);
}

TEST_F(GiftsTest, WhatGivesIsAskedForOnceAndNeverBlockedForGood) {
    OpenCover(kBook);
    const std::pair<int, std::function<void()>> claims[] = {
        {1112, [&] { mail.RequestAwardAll(MailKind::Mail); }},
        {1113, [&] { mail.RequestDelete(MailKind::Mail, 1); }},
        {1068, [&] { activity.RequestActivitySignInAward(); }},
        {1035, [&] { activity.RequestSurveyAward("1"); }},
        {1038, [&] { activity.RequestAdvertisementAward(1); }},
        {1115, [&] { activity.RequestActivityInvitedCode("X"); }},
        {1117, [&] { activity.RequestActivityInvitedTaskAward(11); }},
        {1118, [&] { activity.RequestActivityInviterTaskAward(21); }},
        {1119, [&] { activity.RequestActivityInviterProgressAward(31); }},
        {1055, [&] { library.RequestAchievementAward(2); }}};
    // Must come before the claims: if this call left the logic waiting for an answer, the first
    // claim below would be blocked.
    mail.RequestAward(MailKind::Notice, 1);  // sends nothing, so it waits for nothing
    for (const auto& [message, claim] : claims) {
        claim();
        // Comes while the first claim is still unanswered, so it must be dropped rather than sent
        // or queued.
        claim();
        EXPECT_EQ(Sent(message), 1) << message;
    }
}

TEST_F(GiftsTest, AClaimWhoseAnswerWasLostShowsWhatItGave) {
    ASSERT_TRUE(Wait([&] { return activity.signIn && activity.signIn->available; }));
    activity.RequestActivity();
    Settle();
    // Finds the first activity of a type. The type has to be in the list, since the result of the
    // search is dereferenced unchecked.
    const auto row = [&](ActivityType type) {
        return *std::ranges::find(activity.activities, type, &ActivityInformation::type);
    };
    const std::string survey = row(ActivityType::Survey)->deputyID;
    activity.RequestSurveyOpen(survey);
    const int letter = mail.mails[0]->ID;
    OpenCover(kBook);
    constexpr int kDeed = 2;
    // Reports the deed to the server directly, so that there is an achievement whose award can be
    // claimed.
    NetProtocolManager::Send(ENetProtocolId::Achievement,
                             core::Json::Object({{"bookId", kBook}, {"achieveId", kDeed}}));
    // The message to disturb, the call that sends it, and the sign in the app's records that the
    // claim has taken effect.
    const std::tuple<int, std::function<void()>, std::function<bool()>> claims[] = {
        {1055, [&] { library.RequestAchievementAward(kDeed); },
         [&] {
             const auto& deeds = library.bookAchievement->achievement;
             return !deeds.empty() && deeds[0]->status == TaskStatus::Received;
         }},
        {1112, [&] { mail.RequestAward(MailKind::Mail, letter); },
         [&] { return mail.Get(MailKind::Mail, letter)->status == TaskStatus::Received; }},
        {1113, [&] { mail.RequestDelete(MailKind::Mail, letter); }, [&] { return !mail.Get(MailKind::Mail, letter); }},
        {1035, [&] { activity.RequestSurveyAward(survey); },
         [&] { return row(ActivityType::Survey)->status == TaskStatus::Received; }},
        {1038, [&] { activity.RequestAdvertisementAward(1); },
         [&] { return row(ActivityType::Advertisement)->countdown > 0; }},
        {1068, [&] { activity.RequestActivitySignInAward(); }, [&] { return !activity.signIn->available; }}};
    for (const auto& [message, claim, isShown] : claims) {
        // The answer to the claim fails while a question about the sign-in is also lost. The
        // records must still come to show what the server has done.
        server->Tell(fmt::format("lose 1067\nbreak {}", message));
        activity.RequestActivitySignIn();
        claim();
        EXPECT_TRUE(Wait(isShown)) << message;
        // Deleting a letter gives nothing, and the sign-in has a panel of its own, which is
        // checked after the loop.
        const bool hasBox = message != 1113 && message != 1068;
        EXPECT_TRUE(!hasBox || Wait([&] { return TakeReward() != nullptr; })) << message;
        // The claim may have reached the server more than once, but its gift is shown once.
        EXPECT_FALSE(TakeReward()) << message;
        EXPECT_FALSE(mail.Requesting() || activity.Requesting());
    }
    // A reference into the controller, so the wait below sees a reward that is set later.
    const auto& gift = ui.GetController<CtrlRewardWithEffect>(EUIPanel::UIRewardWithEffect)->reward;
    EXPECT_TRUE(Wait([&] { return gift && gift->diamond == 5; }));
}

TEST_F(GiftsTest, AClaimIsRepeatedUntilItsAnswerComes) {
    Questions::patience = std::chrono::milliseconds(300);
    // Three tries in a row fail, so a single repeat would not be enough.
    server->Tell("lose 1112 3");
    const int letter = mail.mails[0]->ID;
    mail.RequestAward(MailKind::Mail, letter);
    EXPECT_TRUE(Wait([&] { return mail.Get(MailKind::Mail, letter)->status == TaskStatus::Received; }));
    EXPECT_TRUE(TakeReward());
    EXPECT_FALSE(mail.Requesting());
}

TEST_F(GiftsTest, ActivitiesAreListedInTheirOrder) {
    using enum ActivityType;
    std::string opened;
    engine::Device::openUrlHook = [&](const std::string& url) { opened += url; };
    const std::string list = fmt::format(R"({{"activityLogin":{{"activityType":5,"activitySeq":1}},
        "activityQuestionnaireList":[{{"activityType":"Survey","activitySeq":10,"questionUrl":"https://a.example/",
            "freeDiamond":6.9}}],
        "activityAdvList":[{{"activityType":4,"activitySeq":2,"viewTimes":2,"nextTimestamp":{0}}},
            {{"activityType":4,"activitySeq":3,"viewTimes":0,"nextTimestamp":{0}}}]}})",
                                         Utils::TimeUtils::Ticks() + 30'000);
    Reply(1031, list);
    // The server numbers the sign-in 1, the advertisements 2 and 3, and the survey 10. The first
    // entry and Exchange are not in its answer and are added by the app. The survey's type comes
    // as a word, the others as numbers, and both must be understood.
    EXPECT_THAT(Each(activity.activities, &ActivityInformation::type),
                ElementsAre(TimeLimitFreeDiamond, SignIn, Advertisement, Advertisement, Exchange, Survey));
    EXPECT_NEAR(activity.activities[2]->countdown, 30, 1);
    // Both advertisements have the same countdown. The views left decide: 2 means there is more to
    // come, 0 that it is finished.
    EXPECT_EQ(activity.activities[2]->status, TaskStatus::Undone);
    EXPECT_EQ(activity.activities[3]->status, TaskStatus::Received);

    // The second answer must not open the page again, so the address appears once.
    for (int tap = 0; tap < 2; ++tap) Reply(1034, "{}");
    EXPECT_EQ(opened, "https://a.example/");
    Reply(1035, "{}");
    // 6.9 diamonds are cut down to 6, not rounded to 7.
    EXPECT_EQ(TakeReward()->diamond, 6);

    // Of two surveys, the one that was asked about
    activity.activities.push_back(std::make_shared<ActivityInformation>(
        core::Json::Parse(R"({"activityType":1,"questionId":"2","questionUrl":"https://b.example/"})")));
    // The answer itself does not say which survey it is about, so the id is read from the question
    // it belongs to. Reply carries no question, hence the direct call.
    NetProtocol about;
    Question second;
    second.body = core::Json::Object({{"questionId", "2"}});
    about.question = std::make_shared<Question>(second);
    activity.OnReceive_ActivitySurveyOpen(about);
    EXPECT_EQ(opened, "https://a.example/https://b.example/");

    Reply(1068, "{}");
    EXPECT_FALSE(Dot(RedKey::SignIn));
    // Once claimed, the sign-in moves to the end. It stays there when the same list arrives again,
    // although that list numbers it 1.
    EXPECT_EQ(activity.activities.back()->type, SignIn);
    Reply(1031, list);
    EXPECT_EQ(activity.activities.back()->type, SignIn);
}

TEST_F(GiftsTest, TheMarkOfTheDailyGiftIsThatOfTheAccountAndOfTheDay) {
    const char* const claimed = R"({"activityLogin":{},"userLoginPeriodList":[{"got":1,"received":1}]})";
    ASSERT_TRUE(Dot(RedKey::SignIn));
    Reply(1067, claimed);
    EXPECT_FALSE(Dot(RedKey::SignIn));
    // The first question is refused, so the dot can come back only with the second answer.
    // Forgetting the earlier requests makes the count below start at 0.
    server->Tell("refuse 1067 500\nforget");
    for (int asked = 1; asked <= 2; ++asked) {
        // Seventy minutes, so that the next question is due whatever moment this device has
        // picked.
        clock->Advance(4200);  // each device asks at a moment of its own
        ASSERT_TRUE(Wait([&] { return NetTest::Received(1067) == asked; }));
        Settle();  // while an answer is awaited, the same is not asked again
    }
    EXPECT_TRUE(Wait([] { return Dot(RedKey::SignIn); })) << "the server has one";
}

TEST_F(GiftsTest, TheSignInHasTenDaysAndTasksTheirBounds) {
    using enum TaskStatus;
    // Twelve days are sent and ten are kept, so the last two, though ready, do not count. The
    // third was received without having been earned and stays Undone; the second is the one that
    // can be taken.
    Reply(1067, R"({"activityLogin":{"freeDiamond14":4},"userLoginPeriodList":[{"got":1,"received":1},{"got":1},
        {"received":1},{},{},{},{},{},{},{},{"got":1},{"got":1}]})");
    EXPECT_THAT(Each(activity.signIn->data, &ActivitySignInDayInformation::status),
                ElementsAre(Received, Available, Undone, Undone, Undone, Undone, Undone, Undone, Undone, Undone));
    // The amount under the key with 14 belongs to the eighth entry, not to a fourteenth.
    EXPECT_EQ(activity.signIn->data[7]->diamond, 4);
    EXPECT_TRUE(activity.signIn->available);

    Reply(1116, R"({"invitedNumber":4,"transmittedTask":[{"targetNum":9}],"countAwardList":[
        {"invitedNum":1,"receiveStatus":true},{"awardId":2,"invitedNum":3,"diamondNum":15,"rewardStatus":true}]})");
    const InviteTasks milestones = activity.invite->progress;
    EXPECT_EQ(activity.invite->inviterTask[0]->max, 4);
    // Each milestone begins where the one before ends: targets 1 and 3 give the lower bounds 0 and
    // 1.
    EXPECT_THAT(Each(milestones, &TaskInformation::min), ElementsAre(0, 1));
    EXPECT_TRUE(milestones[0]->rewards.empty() && Dot(RedKey::Invite));
    // The answer names just the milestone. The 15 diamonds come from the record on the device.
    Reply(1119, R"({"taskId":2})");
    EXPECT_THAT(Each(TakeReward()->props, &ItemData::number), ElementsAre(15));
    // The device must already know that this one is taken, without waiting for the server's next
    // list.
    activity.RequestActivityInviterProgressAward(2);  // before the new state is in
    EXPECT_EQ(Sent(1119), 0);
}

TEST_F(GiftsTest, PopUpsComeOneAtATimeAndOnceEach) {
    const EUIPanel chain[] = {EUIPanel::UISignIn, EUIPanel::UITimeLimitFreeDiamond, EUIPanel::UIDayTicketFree};
    // Gives the last panel of the chain a book to offer.
    ui.GetController<CtrlDayTicketFree>(EUIPanel::UIDayTicketFree)->books = {library.Get(kBook)};
    Reply(1141, R"({"infoList":[{"infoKey":"TLfreediamond","infoValue":"1"}]})");  // off while a daily gift waits
    // The chain runs once by itself and once begun by opening the sign-in by hand. Both must lead
    // through the same panels.
    for (const bool byHand : {false, true}) {
        // Undoes the marks from SetUp and from the round before. Dispose then drops the sign-in,
        // so Popup has to wait for a new answer before it can show anything.
        activity.initial.clear();
        activity.Dispose();
        byHand ? ui.OpenPanel(EUIPanel::UISignIn) : activity.Popup();
        ASSERT_TRUE(byHand || Wait([&] { return activity.signIn != nullptr; }));
        for (const EUIPanel panel : chain) {
            ASSERT_TRUE(Wait([&] { return IsOpen(panel); }));
            // Each panel must wait for the one before it to be closed; the click below is what
            // brings the next.
            EXPECT_EQ(std::ranges::count_if(chain, IsOpen), 1);
            ui.GetPanel<UIBase>(panel)->OnClickClose();
        }
    }
    // The marks of the last round still stand, so a further call opens nothing.
    activity.Popup();
    Settle();
    EXPECT_EQ(std::ranges::count_if(chain, IsOpen), 0);
}

TEST_F(GiftsTest, TheBagGroupsCountsDownAndSpendsWhatEndsFirst) {
    // No ticket is in the bag yet, so there is nothing to spend and no request to send.
    ItemLogic::UseCommonBook(kBook);
    EXPECT_EQ(Sent(1087), 0);
    // Four tickets of one kind and a stray number, which is skipped. One has no end, one ends at
    // 500 and two at 300, so they form the groups 4_0, 4_500 and 4_300.
    const std::string bag = R"({"bagPropList":[{"bagItemId":1,"propId":4,"propType":3},7,
        {"bagItemId":2,"propId":4,"propType":3,"endTime":500,"limitMinute":1,"remainSecond":900},
        {"bagItemId":3,"propId":4,"propType":3,"endTime":300,"limitMinute":1,"remainSecond":10},
        {"bagItemId":4,"propId":4,"propType":3,"endTime":300,"limitMinute":1,"remainSecond":10}]})";
    Reply(1086, bag);
    EXPECT_EQ(ItemLogic::itemDataWithCountDic.size(), 3);
    // The ticket that ends first is chosen, and of the two that end at 300 the one listed first.
    EXPECT_EQ(ItemLogic::GetItemByPropType(ItemPropType::CommonTicket)->id, 3);
    EXPECT_TRUE(Dot(RedKey::UserBag));
    // Marks each group as seen, under the same name that the dictionary uses. The same bag then
    // has nothing new and lights no dot.
    for (const char* group : {"4_0", "4_500", "4_300"}) engine.settings.SetInt("itemDataShow_" + std::string(group), 1);
    Reply(1086, bag);
    EXPECT_FALSE(Dot(RedKey::UserBag));

    // After 9.2 of their 10 seconds tickets 3 and 4 are already treated as over, and their group
    // goes with them.
    Pass(9.2);
    ItemLogic::CheckIsOverTime();
    EXPECT_THAT(Each(ItemLogic::itemDataList, &ItemData::id), ElementsAre(1, 2));
    EXPECT_FALSE(ItemLogic::itemDataWithCountDic.contains("4_300"));
    server->Tell("lose 1087");
    ItemLogic::UseCommonBook(kBook);
    ASSERT_EQ(Sent(1087), 1);
    // Of the two left, 2 has an end and 1 has none, so 2 is spent.
    EXPECT_EQ(server->Tell("received 1087")[0]["data"].ToJson(), R"({"bagItemIds":"2","bookId":"lantern-quarter"})");

    // A code other than success still carries what was given, and the box must show it.
    Reply(1087, R"({"propList":[{"icon":"task_1","quantity":3}]})", 258);
    const ItemRef given = TakeReward()->props.at(0);
    EXPECT_TRUE(given->number == 3 && given->icon());
    Settle();
    EXPECT_TRUE(ItemLogic::itemDataList.empty());  // as the server has it
}
