/*
 * Runs the SDK wrappers against the desktop bridge, which answers their calls from JSON that a
 * test supplies and writes down what it was asked. A test sets the answers, starts the SDKs, calls
 * a wrapper, ticks the engine so that results can arrive, and then compares the bridge's journal,
 * the captured log or the wrappers' own state. The journal is read through one shared position, so
 * an entry that was read once does not come back. Singletons and static hooks outlive a test,
 * which is why several tests put them back at their end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/DL.h"
#include "app/Platform.h"
#include "app/SystemLogic.h"
#include "app/start/Services.h"
#include "core/Log.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "sdk/Adsdk.h"
#include "sdk/AnySdkManager.h"
#include "sdk/CrashSdk.h"
#include "sdk/DesktopBridge.h"
#include "sdk/DeviceSdk.h"
#include "sdk/PushMessageSdk.h"
#include "sdk/PushNoticeSdk.h"
#include "sdk/ShareSdk.h"
#include "sdk/SocialSdk.h"
#include "sdk/StatisticsSDK.h"
#include "sdk/UserSdk.h"
#include "story/player/GameLogic.h"
#include "story/player/session/Session.h"
#include "ui/UIManager.h"
#include "ui/popups/UINotice.h"

namespace {

using core::Json;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Members are built in the order of their declaration and the constructor's body runs after them,
// so the log lines of the engine's and the services' own construction are not captured.
class Sdk : public testing::Test {
protected:
    Sdk() {
        core::Log::printLines = true;
        // The handler writes into a member through `this`, so it must be gone before the fixture
        // is.
        core::Log::onLine.Add([this](core::LogKind, const std::string& line) { log += line + "\n"; });
        UI::UIManager::instance->Init();
    }
    ~Sdk() override {
        core::Log::printLines = false;
        // Runs before the members are destroyed. Lines logged while the engine goes down would
        // otherwise be appended through a handler whose object is going away. Clear takes off the
        // other handlers of onLine, too.
        core::Log::onLine.Clear();
    }

    // The answers go in before Init, because Init itself already makes calls that look for them,
    // such as push.checkDependencies. The two ticks then give the results time to be delivered. A
    // test may call this again; the new answers replace the old ones as a whole.
    void Start(const Json& answers = Json::Object()) {
        bridge.answers = answers;
        AnySdkManager::instance->Init();
        engine.Tick(0.02f);
        engine.Tick(0.02f);
    }
    // The names of the calls since the last time, or what was sent with those of one name.
    std::vector<std::string> Calls() {
        std::vector<std::string> calls;
        // Moves the shared position to the end of the journal. Some tests therefore call this and
        // drop the result, just to leave the calls of the start behind.
        for (; read < bridge.Journal().size(); ++read)
            calls.push_back(Json::Parse(bridge.Journal()[read]).GetText("call"));
        return calls;
    }
    // Entries with other names are skipped for good, not kept for later. Asking for a second name
    // right after the first finds nothing, so an action has to be repeated for each name that is
    // to be checked.
    std::vector<std::string> Sent(std::string_view call) {
        std::vector<std::string> sent;
        for (; read < bridge.Journal().size(); ++read) {
            const Json line = Json::Parse(bridge.Journal()[read]);
            if (line.GetText("call") == call) sent.push_back(line["with"].ToJson());
        }
        return sent;
    }

    // Grows through the whole test unless the test clears it, with a line break after each line.
    std::string log;
    // The folder and the clock must stay above the engine, whose initializer reads both.
    TemporaryFolder folder;
    std::shared_ptr<core::ManualClock> clock = std::make_shared<core::ManualClock>();
    engine::Engine engine{{.dataFolder = folder.path, .assetFolder = BINARY_DIR "/assets", .clock = clock}};
    Services services;
    // The cast is not checked at run time; it holds as long as the platform's bridge is the
    // desktop one in this build.
    DesktopBridge& bridge = static_cast<DesktopBridge&>(PlatformBridge::Get());
    // Index of the first journal entry that neither Calls nor Sent has passed yet.
    std::size_t read = 0;
};

TEST_F(Sdk, StartsInItsOrderAndOnce) {
    AnySdkManager::instance->Init();
    // No tick has run, so this is what Init asks for by itself. The position still is 0, hence a
    // call made while the fixture was built would show up here as well. The two Facebook calls are
    // expected twice within the one Init.
    EXPECT_THAT(Calls(), ElementsAre("manifest.init", "google.configure", "facebook.init", "facebook.getAppLink",
                                     "push.checkDependencies", "facebook.init", "facebook.getAppLink", "analytics.init",
                                     "analytics.onResume", "device.init"));
    EXPECT_TRUE(UserSdk::instance->isAllowLogin);
    AnySdkManager::instance->Init();
    // The second Init must find the object of the first one instead of adding another to the
    // scene.
    EXPECT_EQ(engine.scene.Root().GetAll<ShareSdk>().size(), 1u);
}

TEST_F(Sdk, ASignInReachesTheLoginOrTellsTheReader) {
    const Json token = Json::Object({{"token", "fb-secret"}});
    // Google answers in one step. Facebook takes two: logIn yields the token and get yields the
    // profile. The profile's id decides: with id 9 and no name the login goes on with an empty
    // userName, while a name without an id counts as failed.
    const struct {
        LoginType type;
        Json answers;
        const char* loggedIn;  // null: the reader is told that it failed
    } cases[] = {
        {LoginType::Google, Json::Parse(R"({"google.signIn":{"id":"7","name":"Robin","token":"g-secret"}})"),
         "userName=Robin,thirdUserId=7"},
        {LoginType::Google, Json::Parse(R"({"google.signIn":{"cancelled":true}})"), nullptr},
        {LoginType::Google, Json::Parse(R"({"google.signIn":{"error":"no network"}})"), nullptr},
        {LoginType::FaceBook, Json::Object({{"facebook.logIn", token}, {"facebook.get", Json::Parse(R"({"id":"9"})")}}),
         "userName=,thirdUserId=9"},
        {LoginType::FaceBook,
         Json::Object({{"facebook.logIn", token}, {"facebook.get", Json::Object({{"name", "A"}})}}), nullptr},
        {LoginType::FaceBook, Json::Object({{"facebook.logIn", token}, {"facebook.get", Json::Object()}}), nullptr},
        {LoginType::FaceBook, Json::Parse(R"({"facebook.logIn":{"cancelled":true}})"), nullptr},
    };
    Start();
    auto& notice = *UI::UIManager::instance->GetController<UI::CtrlNotice>(UI::EUIPanel::UINotice);
    for (const auto& [type, answers, loggedIn] : cases) {
        bridge.answers = answers;
        // Both are emptied for each case, as the notice or the login line of the case before would
        // otherwise satisfy the checks.
        notice.content.clear();
        log.clear();
        UserSdk::instance->Login(type);
        // More than one frame, because the second Facebook call can be made only after the first
        // has been answered.
        for (int frame = 0; frame < 3; ++frame) engine.Tick(0.02f);
        EXPECT_EQ(notice.content, loggedIn ? "" : "Notice_LoginFailed") << answers.ToJson();
        // Where a failure is expected the search is for "thirdUserId", which must be missing: a
        // login without an account must not be sent at all.
        EXPECT_EQ(log.find(loggedIn ? loggedIn : "thirdUserId") != log.npos, loggedIn != nullptr) << log;
        // The tokens of the table end in "-secret", so one check covers Google's and Facebook's.
        EXPECT_THAT(log, Not(HasSubstr("-secret")));
    }
    // The same for what the bridge has written to disk during all the cases.
    EXPECT_THAT(*core::Files::Read(folder.path + "/platform.jsonl"), Not(HasSubstr("-secret")));
    UserSdk::instance->SignOut(LoginType::Google);
    EXPECT_EQ(UserSdk::instance->tokenString, "");
}

// The token sits inside the paging link of the answer, not in a field of its own, so leaving out a
// field named token would not be enough.
TEST_F(Sdk, FriendsAreLoggedWithoutTheReadersToken) {
    Start(Json::Parse(R"({"facebook.get":{"data":[{"name":"Ann"}],"paging":{"next":"//x/?access_token=a-secret"}}})"));
    SocialSdk::GetInvitableFriends();
    engine.Tick(0.02f);
    EXPECT_THAT(log, AllOf(HasSubstr("Ann"), Not(HasSubstr("-secret"))));
}

TEST_F(Sdk, ReportsBeginWithPushMessages) {
    // Comes before the start, when reporting is not on yet. The loop at the end checks that the
    // line was dropped and not saved up for later.
    CrashSdk::WriteCustomLog("too early");
    Start(Json::Parse(R"({"push.token":{"token":"push-secret"}})"));
    EXPECT_EQ(PushNoticeSdk().GetPushNoticeToken(), "push-secret");
    // A token that the platform sends later replaces the one fetched at the start.
    bridge.onPushToken.Emit(Json::Object({{"token", "push-new"}}));
    EXPECT_EQ(PushNoticeSdk().GetPushNoticeToken(), "push-new");

    const std::string id = SystemLogic::instance->deviceId();
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(DeviceSdk::instance->GetDeviceIdNew(), id);
    EXPECT_EQ(DeviceSdk::instance->GetDeviceId(), id);
    // An empty id must not be sent: the check of crash.setUserId below expects a single entry,
    // that of the next line.
    CrashSdk::SetUserID("");
    CrashSdk::SetUserID(id);
    CrashSdk::WriteCustomLog("line");
    // The id stands here twice, so replacing just its first occurrence would leave the second in
    // the journal.
    CrashSdk::WriteCustomLog("the server knows no " + id + ", nor " + id);
    CrashSdk::SetLogException(std::runtime_error(id));
    CrashSdk::SetCustomKey("device", id);
    const std::string journal = *core::Files::Read(folder.path + "/platform.jsonl");
    // What goes out is the mark of the device and not the id that was handed in.
    EXPECT_THAT(Sent("crash.setUserId"), ElementsAre(R"({"id":")" + SystemLogic::instance->deviceMark() + "\"}"));
    EXPECT_THAT(journal, HasSubstr(R"({"line":"line"})"));
    // "push-" is the common beginning of both push tokens, so the old and the new one are covered
    // together.
    for (const std::string& secret : {id, std::string("push-"), std::string("too early")}) {
        EXPECT_THAT(journal, Not(HasSubstr(secret)));
        EXPECT_THAT(log, Not(HasSubstr(secret)));
    }
}

TEST_F(Sdk, ErrorsAreReportedAndOtherLinesAreNot) {
    DL::Init();
    Start();
    // Stops the printing of the lines that follow; the reports below must not depend on it.
    core::Log::printLines = false;
    DL::Log("plain");
    DL::LogWarningFormat("w {0}", {"v"});
    DL::LogErrorFormat("a {0}", {"b"});
    // The plain line and the warning are missing here, and the error arrives with its argument
    // filled in: "a {0}" with "b" becomes "a b".
    EXPECT_THAT(Sent("crash.log"), ElementsAre(R"({"line":"a b"})"));
    DL::LogException(std::runtime_error("x"));
    // The position is already past the start and the error line, so this shows that an exception
    // makes one call and no crash.log besides.
    EXPECT_THAT(Calls(), ElementsAre("crash.exception"));
    // "{1}" asks for a second argument where just one is given. The loop's `log` hides the
    // fixture's member of that name.
    for (const auto log : {&DL::LogFormat, &DL::LogErrorFormat}) EXPECT_THROW(log("{1}", {"b"}), std::exception);
}

TEST_F(Sdk, TheStoreIsThatOfThePlatform) {
    std::string inBrowser;
    // The hook is static and refers to a local variable, so it has to be taken off before this
    // test returns.
    engine::Device::openUrlHook = [&](const std::string& url) { inBrowser = url; };
    // True must come first: inBrowser is not reset between the passes and has to be still empty
    // when the store app has taken the address.
    for (const bool hasStoreApp : {true, false}) {
        Start(hasStoreApp ? Json::Object({{"device.openStoreDownLoadApp", true}}) : Json::Object());
        EXPECT_TRUE(DeviceSdk::instance->OpenAppStrore("https://store.example/app", true));
        EXPECT_THAT(Sent("device.openStoreDownLoadApp"),
                    ElementsAre(HasSubstr(R"("url":"https://store.example/app")")));
        // The browser is the second choice, used when the platform does not answer that it opened
        // the store.
        EXPECT_EQ(inBrowser, hasStoreApp ? "" : "https://store.example/app");
    }
    // Swaps in the iOS folder and keeps the old one. The value is static, so the tests after this
    // one would run as iOS if it were not put back.
    const std::string before = std::exchange(Platform::folder, std::string(Platform::iOS));
    EXPECT_TRUE(DeviceSdk::instance->OpenAppStrore("https://store.example/ios", true));
    EXPECT_EQ(inBrowser, "https://store.example/ios");
    EXPECT_FALSE(DeviceSdk::instance->OpenAppStrore("", true)) << "there is no store on a desktop";
    // Without an address the iOS way builds its own link and hands it to device.openUrl. Nothing
    // on the desktop accepts it, hence the false above.
    EXPECT_THAT(Sent("device.openUrl"), ElementsAre(HasSubstr("/cn/app/id0?mt=8&action=write-review")));
    Platform::folder = before;
    engine::Device::openUrlHook = nullptr;
}

TEST_F(Sdk, WithoutPushMessagesNothingIsReported) {
    Start(Json::Parse(R"({"push.checkDependencies":{"status":3},"push.token":{"token":"x"}})"));
    // Drops the calls of the start, so that the empty list below speaks of the two crash calls
    // alone.
    Calls();
    CrashSdk::SetUserID("7");
    CrashSdk::SetLogException(std::runtime_error("x"));
    EXPECT_THAT(Calls(), ElementsAre());
    // A token was there to be had, but it is not used when the check of the dependencies ends with
    // status 3.
    EXPECT_EQ(PushNoticeSdk().GetPushNoticeToken(), "");
    EXPECT_THAT(log, HasSubstr("status 3"));

    // An error in place of a status must leave reporting off in the same way.
    Start(Json::Parse(R"({"push.checkDependencies":{"error":"no such service"}})"));
    EXPECT_FALSE(CrashSdk::GetIsInit());
}

TEST_F(Sdk, WhatReadersDoReachesTheThreeServices) {
    // A fixed moment, since the time is sent as text and compared as 12/26/2026 15:00:00 further
    // down.
    clock->now = std::chrono::sys_days(std::chrono::year(2026) / 12 / 26) + std::chrono::hours(15);
    Start();
    StatisticsSDK& statistics = *StatisticsSDK::Instance;
    Calls();
    // Amounts of 0 are not worth an event: neither of these two calls may reach a service.
    statistics.OnReward(0, "diamond", "sign-in");
    statistics.OnPurchase("diamond", 0, 0, 0, "");
    EXPECT_THAT(Calls(), ElementsAre());
    // One action goes to the three services, and their order is part of the check.
    statistics.SendChapterEnd("7", "101");
    EXPECT_THAT(Calls(), ElementsAre("attribution.sendEvent", "facebook.logAppEvent", "analytics.onEvent"));

    statistics.ChoiceBookOption("7", "101", "12", 15, "Stay", true);
    EXPECT_THAT(Sent("attribution.sendEvent"),
                ElementsAre(AllOf(HasSubstr(R"("event":"af_options")"), HasSubstr(R"("costCount":"15")"),
                                  HasSubstr(R"("isPlayVideo":"true")"), HasSubstr(R"("af_customer_user_id":)"),
                                  HasSubstr(R"("exccuteTime":"12/26/2026 15:00:00")"))));
    // Two purchases under one name: timeCount goes from 1 to 2, while count stays the 5 of the
    // single purchase. The third argument differs and does not appear in what Facebook gets.
    statistics.OnPurchase("diamond", 5, 20, 3, "x");
    statistics.OnPurchase("diamond", 5, 15, 3, "x");
    EXPECT_THAT(Sent("facebook.logAppEvent"),
                ElementsAre(R"({"event":"diamond","parameters":{"timeCount":1,"count":5}})",
                            R"({"event":"diamond","parameters":{"timeCount":2,"count":5}})"));
    statistics.Trigger("x");
    // Each value becomes both key and value of an entry; without values the field is left out
    // altogether.
    statistics.Trigger("x", {"a", "b"});
    EXPECT_THAT(Sent("analytics.onEvent"),
                ElementsAre(R"({"event":"x"})", R"({"event":"x","values":{"a":"a","b":"b"}})"));

    // The analytics event takes its book from currentBookId, so 8 is sent although 7 is passed.
    GameLogic::currentBookId = "8";
    statistics.SendBookEnd("7", "101");
    EXPECT_THAT(Sent("analytics.onEvent"), ElementsAre(R"({"event":"finishBook","values":{"8":"8"}})"));
    GameLogic::currentBookId.clear();

    // The first call starts the counter at 1, whatever the amount; later ones add theirs, so 5 and
    // 5 make 1 and then 6.
    EXPECT_EQ(StatisticsSDK::AddAccumlative("k", 5), 1);
    EXPECT_EQ(StatisticsSDK::AddAccumlative("k", 5), 6);
    StatisticsSDK::ClearAccumlative("k");
    EXPECT_EQ(StatisticsSDK::GetAccumlative("k"), 0);
}

TEST_F(Sdk, FinishedChaptersAreCountedByBookAndFinishedBooksTogether) {
    Start();
    // Which of so many ends sent which threshold's event.
    const auto counted = [this](void (*end)(), std::initializer_list<const char*> books) {
        std::vector<std::string> events;
        int number = 0;
        for (const char* book : books) {
            GameLogic::currentBookId = book;
            end();
            ++number;
            for (const std::string& sent : Sent("facebook.logAppEvent"))
                if (const std::string event = Json::Parse(sent).GetText("event"); event.find("Count") != event.npos)
                    events.push_back(std::to_string(number) + " " + event);
        }
        GameLogic::currentBookId.clear();
        return events;
    };
    // Book a has its third chapter at end 4, its fifth at end 6 and its sixth at end 7, where the
    // event for three comes again. Were the books counted together, b would shift these numbers.
    EXPECT_THAT(counted(session::ReportChapterEnd, {"a", "a", "b", "a", "a", "a", "a"}),
                ElementsAre("4 finishChapterCount3_", "6 finishChapterCount5", "7 finishChapterCount3_"));
    // Here the book does not matter: the second, third and fourth ends count, and four brings the
    // event for two again.
    EXPECT_THAT(counted(session::ReportBookEnd, {"a", "b", "c", "a"}),
                ElementsAre("2 finishBookCount2", "3 finishBookCount3", "4 finishBookCount2"));
}

TEST_F(Sdk, SharingAnswersToTheObjectThatDevicesCall) {
    Start();
    ShareSdk& share = *ShareSdk::Instance();
    // The device addresses the object by this name, so renaming it would cut off the answers.
    EXPECT_EQ(share.Name(), "Sdk");
    std::string outcome;
    share.onShareSuccess = [&](const std::string&) { outcome = "shared"; };
    share.onShareCancel = [&](const std::string&) { outcome = "cancelled"; };
    for (const char* wanted : {"shared", "cancelled"}) {
        share.NativeShare("Read this");
        engine.Tick(0.02f);
        EXPECT_EQ(outcome, wanted);
        // Changed at the end of a pass: the first share runs without an answer and counts as done,
        // the second is answered as cancelled.
        bridge.answers = Json::Parse(R"({"device.shareText":{"cancelled":true}})");
    }
    EXPECT_FALSE(Adsdk::instance->IsADOpen(AdPositon::Option));
    EXPECT_TRUE(Adsdk::instance->IsADOpen(static_cast<AdPositon>(2)));
}

}  // namespace
