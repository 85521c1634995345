// The way from a start to a reader who is logged in and stays so, whatever happens to the connection.

#include <map>
#include <random>
#include <set>
#include <thread>

#include "app/Config.h"
#include "engine/ui/Label.h"
#include "net/LoginLogic.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/PlayerLogic.h"
#include "net/UserLogic.h"
#include "net/WebSocket.h"
#include "screens/UICheckVersion.h"
#include "ui/UIMessageBox.h"

namespace {

// What a start asks for once it has an account.
constexpr int kFirstData[] = {900, 1002, 1015, 1032, 1067, 1086, 1090, 1092, 1097, 1114};

constexpr int kConnected = 10000, kLoggedInAgain = 10002, kVersionOk = 3004, kNewData = 4005;

class SessionTest : public AppTest {
protected:
    SessionTest() { WebSocket::patience = {.ping = 0.05, .silence = 0.5}; }
    ~SessionTest() override { WebSocket::patience = {1, 15}; }

    LoginLogic& login = *LoginLogic::instance;

    // How often the server got each message since it last forgot.
    static std::map<std::string, int> Messages() {
        std::map<std::string, int> count;
        const core::Json list = server->Tell("received");
        for (const core::Json& message : list.Items()) ++count[message.GetText("mid")];
        return count;
    }
};

TEST_F(SessionTest, AStartChecksTheVersionLogsInAndAsksForTheReadersDataOnce) {
    const auto start = std::chrono::steady_clock::now();
    Start();
    ASSERT_TRUE(Wait([&] { return login.loginSuccess; }));
    const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
    EXPECT_LT(took.count(), 1) << "seconds; decoding the app's pictures is a part of it";

    UserData& user = *UserLogic::instance->userData;
    EXPECT_FALSE(user.userId().empty());
    EXPECT_EQ(engine.settings.GetText("userId"), user.userId());
    EXPECT_EQ(PlayerLogic::playerData->name(), "UID" + user.userId());
    ASSERT_TRUE(Wait([&] { return Received(1114) > 0; }));
    const std::map<std::string, int> messages = Messages();
    for (const int each : kFirstData) EXPECT_EQ(messages.at(std::to_string(each)), 1) << each;
    EXPECT_EQ(messages.at("1040"), 1);
    EXPECT_EQ(messages.at("1001"), 1);
}

TEST_F(SessionTest, ALostConnectionComesBackWithAShortLogin) {
    StartAndLogIn();
    Wait([&] { return Received(1114) > 0; });
    server->Tell("forget\ndrop");
    EXPECT_TRUE(Wait([&] { return std::ranges::count(events, kLoggedInAgain) == 1; }));
    EXPECT_THAT(Messages(), testing::Contains(testing::Pair("1061", 1)));
    EXPECT_EQ(Messages().count("1001"), 0u);
    EXPECT_EQ(Messages().count("900"), 0u);
}

TEST_F(SessionTest, TwoHundredLossesLeaveAReaderWhoIsLoggedIn) {
    StartAndLogIn();
    Wait([&] { return Received(1114) > 0; });
    server->Tell("forget");
    events.clear();
    std::mt19937 random(7);
    const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const auto reader = [] {
        if (UI::UIMessageBox* const box = Box()) box->OnClickConfirm();
    };
    for (int i = 0; std::ranges::count(events, kConnected) < 200; ++i) {
        ASSERT_LT(i, 5000);
        server->Tell("drop");
        if (i % 40 == 20) server->Tell("stop");
        if (i % 40 == 30) server->Tell("start");
        if (pick(6) == 0) server->Tell("delay 1061 0.01\ndelay 1086 0.02\nswap all\nlose 1061");
        NetProtocolManager::Send(ENetProtocolId::UserItemData, core::Json::Object({{"number", i}}), true);
        for (int frames = pick(400); frames > 0; --frames) {
            Tick();
            reader();
        }
    }
    server->Tell("heal\nstart\ndrop");
    const auto logins = std::ranges::count(events, kLoggedInAgain);
    ASSERT_TRUE(Wait([&] {
        reader();
        return std::ranges::count(events, kLoggedInAgain) > logins && !IsWaiting();
    }));
    EXPECT_TRUE(NetManager::NetIsOpen());
    EXPECT_FALSE(Box());

    // Each connection logged in once, nothing was loaded again, and no request went out twice.
    const std::map<std::string, int> messages = Messages();
    EXPECT_LE(messages.at("1061"), std::ranges::count(events, kConnected));
    EXPECT_EQ(messages.count("1001"), 0u);
    EXPECT_EQ(messages.count("900"), 0u);
    std::set<int> numbers;
    const core::Json requests = server->Tell("received 1086");
    for (const core::Json& each : requests.Items()) EXPECT_TRUE(numbers.insert(each["data"].GetInt("number")).second);
}

TEST_F(SessionTest, AStartSurvivesLossesAndAServerThatComesLate) {
    server->Tell("stop");
    Start();
    ASSERT_TRUE(Wait([&] { return Box(); })) << "the address service is not there";
    server->Tell("start");
    Box()->OnClickConfirm();
    for (int i = 0; i < 20; ++i) {
        Wait([] { return NetManager::NetIsOpen(); });
        for (int frames = i % 7; frames > 0; --frames) Tick();
        server->Tell("drop");
    }
    EXPECT_TRUE(Wait([&] { return login.loginSuccess && NetManager::NetIsOpen(); }));
    EXPECT_EQ(UserLogic::instance->userData->userId(), engine.settings.GetText("userId"));
}

TEST_F(SessionTest, ASilentServerCountsAsALostConnection) {
    StartAndLogIn();
    server->Tell("hang");
    ASSERT_TRUE(Wait([] { return !NetManager::NetIsOpen(); })) << "no pong came";
    ASSERT_TRUE(Wait([] { return NetManager::isConnecting; }));
    ASSERT_TRUE(Wait([] { return !NetManager::isConnecting; })) << "the handshake does not end";
    server->Tell("heal");
    EXPECT_TRUE(Wait([&] { return std::ranges::count(events, kLoggedInAgain) > 0; }));
}

TEST_F(SessionTest, ALoginElsewhereWaitsForTheReader) {
    StartAndLogIn();
    server->Tell("push 9001 5");
    server->Tell("push 9001 9001");
    ASSERT_TRUE(Wait([&] { return login.isPause && Box(); }));
    const UI::UIMessageBox* const question = Box();
    const std::string text = question->txt_content->Text();
    server->Tell("forget\ndrop\nstop");
    // Long enough for all attempts to fail, which must not put another question in the place of this one.
    for (int frames = 0; frames < 2000; ++frames) Tick();
    server->Tell("start");
    ASSERT_TRUE(Wait([] { return NetManager::NetIsOpen(); }));
    NetProtocolManager::AddMessage(R"({"mId":"1000","userId":""})");
    for (int frames = 0; frames < 100; ++frames) Tick();
    ASSERT_TRUE(Box());
    EXPECT_EQ(Box()->txt_content->Text(), text);
    EXPECT_EQ(Messages().count("1061"), 0u);

    login.loginSuccess = false;
    Box()->OnClickConfirm();
    EXPECT_TRUE(Wait([&] { return login.loginSuccess; }));
    EXPECT_FALSE(login.isPause);
}

TEST_F(SessionTest, AnAccountIsBoundOnlyOnceTheServerAgrees) {
    StartAndLogIn();
    UserData& user = *UserLogic::instance->userData;
    const std::string device = user.userId();
    const auto signIn = [&] {
        const auto count = std::ranges::count(events, kNewData);
        login.LoginInByToken(1, "Robin", "7", "", "a secret token");
        return Wait([&] { return std::ranges::count(events, kNewData) > count || Box(); });
    };
    server->Tell("refuse 1004 220");
    ASSERT_TRUE(signIn());
    EXPECT_FALSE(user.isLogin());
    EXPECT_EQ(engine.settings.GetInt("platformId"), 0);
    EXPECT_TRUE(login.loginSuccess) << "the device's account is still logged in";
    Box()->OnClickConfirm();
    Wait([] { return !Box(); });

    ASSERT_TRUE(signIn());
    EXPECT_EQ(user.platformId, 1);
    EXPECT_EQ(engine.settings.GetText("thirdUserId"), "7");
    EXPECT_EQ(PlayerLogic::playerData->name(), "Robin");

    // Any other refusal of a login forgets the account and logs in by device.
    server->Tell("refuse 1001 7 1 Try again.\nforget");
    login.LoginUser();
    ASSERT_TRUE(Wait([] { return Box(); }));
    Box()->OnClickConfirm();
    EXPECT_EQ(user.platformId, 0);
    EXPECT_TRUE(Wait([&] { return login.loginSuccess; }));
    EXPECT_EQ(user.userId(), device);
}

TEST_F(SessionTest, ALostLoginIsMadeAgain) {
    StartAndLogIn();
    for (int i = 1; i <= 2; ++i) {
        NetProtocolManager::AddMessage(R"({"mId":"1000","userId":"7"})");
        ASSERT_TRUE(Wait([] { return Box(); }));
        // The first time the connection breaks just before the reader's answer closes it.
        if (i == 1) {
            server->Tell("drop");
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        Box()->OnClickConfirm();
        EXPECT_TRUE(Wait([&] { return std::ranges::count(events, kLoggedInAgain) == i; }));
    }
}

TEST_F(SessionTest, ListenersThatFailDoNotKeepTheConnectionAway) {
    StartAndLogIn();
    struct Faulty : core::Handled {
        void OnEvent(int, const EventArgs&) { throw std::runtime_error("it went wrong"); }
        void OnLoss() { throw std::runtime_error("it went wrong"); }
    } faulty;
    EventManager::AddStaticHandler({&faulty, &Faulty::OnEvent}, {EEvent::Net_Connect_Ret, EEvent::Net_Close_Ret});
    NetManager::AddNetErrorCallBack({&faulty, &Faulty::OnLoss});
    for (int i = 1; i <= 3; ++i) {
        if (i == 1)
            server->Tell("drop");
        else
            NetManager::Close();
        ASSERT_TRUE(Wait([&] { return std::ranges::count(events, kLoggedInAgain) == i; })) << i;
        EXPECT_FALSE(IsWaiting());
    }
}

struct Version {
    const char* list;
    bool needsUpdate, force;
};
class VersionTest : public SessionTest, public testing::WithParamInterface<Version> {};

TEST_P(VersionTest, AnswerDecidesWhetherTheAppGoesOn) {
    server->Tell(std::string("answer 1040 {\"appVersionList\":") + GetParam().list + "}");
    Config::appVersion = "1.1.9";
    Start();
    ASSERT_TRUE(Wait([&] { return login.isCheckVersionOver; }));
    Config::appVersion = "1.0.0";
    EXPECT_EQ(login.needUpdate, GetParam().needsUpdate);
    EXPECT_EQ(std::ranges::count(events, kVersionOk), GetParam().needsUpdate ? 0 : 1);
    const auto* const screen = UI::UIManager::instance->GetController<CtrlCheckVersion>(UI::EUIPanel::UICheckVersion);
    ASSERT_TRUE(screen);
    EXPECT_EQ(screen->forceUpdate, GetParam().force);
}
INSTANTIATE_TEST_SUITE_P(
    , VersionTest,
    testing::Values(Version{R"([])", false, false}, Version{R"(7)", false, false},
                    Version{R"([{"appVersion":"1.1.9","newest":true}])", false, false},
                    Version{R"([{"appVersion":"1.2.0","newest":true}])", true, true},
                    Version{R"([{"appVersion":"1.1.9","compatible":true},{"appVersion":"1.2.0","newest":true}])", true,
                            false}));

}  // namespace
