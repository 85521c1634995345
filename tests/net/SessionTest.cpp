// The way from a start to a reader who is logged in and stays so, whatever happens to the connection.

#include <map>

#include "app/Config.h"
#include "net/ENetProtocolId.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "net/transport/WebSocket.h"
#include "screens/start/UICheckVersion.h"
#include "sdk/UserSdk.h"
#include "story/player/GameLogic.h"
#include "ui/popups/UIMessageBox.h"

namespace {

// What a start asks for once it has an account.
constexpr int kFirstData[] = {900, 1002, 1015, 1032, 1067, 1086, 1090, 1092, 1097, 1114};

class SessionTest : public AppTest {
protected:
    LoginLogic& login = *LoginLogic::instance;

    // How often the server got each message since it last forgot.
    static std::map<std::string, int> Messages() {
        std::map<std::string, int> count;
        const core::Json list = server->Tell("received");
        for (const core::Json& message : list.Items()) ++count[message.GetText("mid")];
        return count;
    }
    // Once the server has the request whose answer is lost.
    void LosePatience() {
        const WebSocket::Patience usual = std::exchange(WebSocket::patience, {.ping = 1, .silence = 0});
        Tick();
        WebSocket::patience = usual;
    }
};

// By the server's numbers, 1040 asks for the version, 1001 is the full login and kFirstData
// follows it. One of each shows that no step of the start is made twice.
TEST_F(SessionTest, AStartChecksTheVersionLogsInAndAsksForTheReadersDataOnce) {
    StartAndLogIn();
    UserData& user = *UserLogic::instance->userData;
    EXPECT_FALSE(user.userId().empty());
    EXPECT_EQ(engine.settings.GetText("userId"), user.userId());
    EXPECT_EQ(PlayerLogic::playerData->name(), "UID" + user.userId());
    const std::map<std::string, int> messages = Messages();
    for (const int each : kFirstData) EXPECT_EQ(messages.at(std::to_string(each)), 1) << each;
    EXPECT_EQ(messages.at("1040"), 1);
    EXPECT_EQ(messages.at("1001"), 1);
}

TEST_F(SessionTest, ALostConnectionComesBackWithAShortLogin) {
    StartAndLogIn();
    // Forgetting before the drop leaves only what the new connection brings: the short login 1061,
    // without a full one and without the book list.
    server->Tell("forget\ndrop");
    EXPECT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
    EXPECT_THAT(Messages(), testing::Contains(testing::Pair("1061", 1)));
    EXPECT_EQ(Messages().count("1001"), 0u);
    EXPECT_EQ(Messages().count("900"), 0u);
}

TEST_F(SessionTest, ALostAnswerThatTheAppNeedsIsAskedForOnANewConnection) {
    server->Tell("lose 1040\nlose 1001\nlose 1061");
    // Waits until the server has the request, so that it is the answer that gets lost, then ends
    // the connection and expects the same message on the next. 1061 is sent when a connection
    // comes back, which is why a drop comes before its turn.
    const auto loseAnswer = [&](int message) {
        ASSERT_TRUE(Wait([&] { return Received(message) == 1; }));
        LosePatience();
        EXPECT_TRUE(Wait([&] { return Received(message) == 2; }));
    };
    Start();
    loseAnswer(1040);
    loseAnswer(1001);
    ASSERT_TRUE(Wait([&] { return login.loginSuccess; }));
    server->Tell("drop");
    loseAnswer(1061);
    EXPECT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
}

TEST_F(SessionTest, ALoginElsewhereWaitsForTheReader) {
    StartAndLogIn();
    const std::string question = "Message_LoginByOtherDevice";
    server->Tell("push 9001 9001");
    ASSERT_TRUE(Wait([&] { return login.isPause && Shows(question); }));

    // More attempts fail than would bring another question, and a lost login would bring a third.
    const LogLines lines;
    // The check for 1061 below counts from here: the connection comes back while the question is
    // still open, yet no short login may be sent.
    server->Tell("forget\nstop");
    ASSERT_TRUE(Wait([&] { return IsWaiting() || lines.Count("try connect") > 7; }));
    EXPECT_FALSE(IsWaiting()) << "it would cover the question";
    server->Tell("start");
    ASSERT_TRUE(Wait([] { return NetManager::NetIsOpen(); }));
    NetProtocolManager::AddMessage(R"({"mId":"1000","userId":""})");
    Pass(2);

    // Cleared by hand, so that only a new login after the reader's answer can end the wait below.
    login.loginSuccess = false;
    GameLogic::state = GameState::Run;
    ASSERT_TRUE(Confirm(question));
    EXPECT_EQ(GameLogic::state, GameState::Exit) << "the book is left, or it would be read on as another reader";
    EXPECT_TRUE(Wait([&] { return login.loginSuccess; }));
    EXPECT_FALSE(login.isPause);
    EXPECT_EQ(Received(1061), 0);

    NetProtocolManager::AddMessage(R"({"mId":"9001","userId":"7","code":5})");
    Tick();
    EXPECT_FALSE(login.isPause) << "only its own code counts";
}

TEST_F(SessionTest, ALoginThatIsSentBackToTheDeviceIsMadeAtOnceAndAgainAfterTheBox) {
    engine.settings.SetText("userId", "7");
    engine.settings.SetInt("platformId", 1);  // an account that the server does not know of this device
    StartAndLogIn();
    EXPECT_EQ(engine.settings.GetInt("platformId"), 0);
    ASSERT_TRUE(Confirm("Tips"));
    // There are three logins: with the stored account, by the device at once when that is sent
    // back, and again after the box. The last two bring the reader's data, hence two of 900.
    ASSERT_TRUE(Wait([] { return Received(900) == 2; }));
    EXPECT_EQ(Received(1001), 3);
    EXPECT_EQ(Received(1032), 1) << "a later login loads less";
}

struct Refusal {
    const char *command, *box;
};
class RefusalTest : public SessionTest, public testing::WithParamInterface<Refusal> {};

// Two of the refusals show their box during the start. A refused 1061 needs a connection that was
// lost after the login, so in that case the login is awaited and then the connection dropped. The
// app may ask to quit only once the box is confirmed.
TEST_P(RefusalTest, EndsTheAppOnceTheReaderHasReadIt) {
    server->Tell(GetParam().command);
    Start();
    ASSERT_TRUE(Wait([&] { return Box() || login.loginSuccess; }));
    if (login.loginSuccess) server->Tell("drop");
    EXPECT_FALSE(engine.QuitAsked());
    ASSERT_TRUE(Confirm(GetParam().box));
    EXPECT_TRUE(engine.QuitAsked());
}
INSTANTIATE_TEST_SUITE_P(, RefusalTest,
                         testing::Values(Refusal{"refuse 1040 1", "Message_CheckVersionFalse"},
                                         Refusal{"refuse 1001 9003", "Tips"}, Refusal{"refuse 1061 9003", "Tips"}));

TEST_F(SessionTest, AnAccountIsBoundOnlyOnceTheServerAgrees) {
    StartAndLogIn();
    UserData& user = *UserLogic::instance->userData;
    // A copy, because userId follows the account in use and the last line compares with the first
    // one.
    const std::string device = user.userId();
    // Ends with refreshed data or with a box that tells of a refusal. The count is taken before
    // the login, so that an earlier refresh does not end the wait.
    const auto signIn = [&] {
        const auto count = Count(EEvent::RefreshUserData);
        login.LoginInByToken(1, "Robin", "7", "", "a secret token");
        return Wait([&] { return Count(EEvent::RefreshUserData) > count || Box(); });
    };
    server->Tell("refuse 1004 220");
    UserSdk::instance->tokenString = "a secret token";
    ASSERT_TRUE(signIn());
    EXPECT_EQ(UserSdk::instance->tokenString, "") << "the social account is signed out, so another one can be chosen";
    EXPECT_FALSE(user.isLogin());
    EXPECT_EQ(engine.settings.GetInt("platformId"), 0);
    EXPECT_TRUE(login.loginSuccess) << "the device's account is still logged in";
    bool isAnswered = false;
    // loginSuccess is only a flag; an answer shows that the server still serves this reader.
    NetProtocolManager::Ask(ENetProtocolId::GetEvaluateInfo, {}, [&](NetProtocol&) { isAnswered = true; });
    EXPECT_TRUE(Wait([&] { return isAnswered; }));
    Box()->OnClickConfirm();
    ASSERT_TRUE(Wait([] { return !Box(); }));

    server->Tell("lose 1004");
    login.LoginInByToken(1, "Robin", "7", "", "a secret token");
    // The refused attempt counts as well, so 2 means that the server has this one. Its answer is
    // lost with the connection, the reader gets a notice, and signing in is done anew below.
    ASSERT_TRUE(Wait([&] { return IsWaiting() && Received(1004) == 2; }));
    LosePatience();
    EXPECT_TRUE(Wait([] { return UI::UIManager::instance->GetController(UI::EUIPanel::UINotice)->IsShow(); }));
    ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));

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
        ASSERT_TRUE(Wait([] { return Shows("Message_ServerLoginLose"); }));
        // This box has to wait behind the first and must still come up when the connection breaks
        // between the two.
        UI::UIManager::instance->OpenPanel_MessageBox("Another", "x", {}, {}, 0);
        // The first time the connection breaks just before the reader's answer closes it.
        if (i == 1) server->Tell("drop");
        EXPECT_TRUE(Confirm("Message_ServerLoginLose"));
        EXPECT_TRUE(Confirm("Another")) << "it has waited for that";
        EXPECT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == i; }));
    }
}

TEST_F(SessionTest, ListenersThatFailDoNotKeepTheConnectionAway) {
    StartAndLogIn();
    // Both throw from within the events and callbacks of connecting itself. The first loss comes
    // from the server, the other two from the app; after each, the app must be connected again
    // with no waiting panel left.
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
        ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == i; })) << i;
        EXPECT_FALSE(IsWaiting());
    }
}

// list goes as it stands into the server's answer; the other two are what the app must make of it
// at version 1.1.9.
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
    // This event lets the start go on, so it must not come while an update is needed.
    EXPECT_EQ(Count(EEvent::Version_CheckOk), GetParam().needsUpdate ? 0 : 1);
    const auto* const screen = UI::UIManager::instance->GetController<CtrlCheckVersion>(UI::EUIPanel::UICheckVersion);
    ASSERT_TRUE(screen);
    EXPECT_EQ(screen->forceUpdate, GetParam().force);
}
// An empty list, or something that is no list, lets the app go on. So does an unreadable version
// in the first entry marked newest, although 2.0.0 follows. 1.2.0 is above 1.1.9 and calls for an
// update, which is forced unless 1.1.9 is listed as compatible.
INSTANTIATE_TEST_SUITE_P(
    , VersionTest,
    testing::Values(Version{R"([])", false, false}, Version{R"(7)", false, false},
                    Version{R"([{"appVersion":"1.1.9","newest":true}])", false, false},
                    Version{R"([{"appVersion":"x","newest":true},{"appVersion":"2.0.0","newest":true}])", false, false},
                    Version{R"([{"appVersion":"1.2.0","newest":true}])", true, true},
                    Version{R"([{"appVersion":"1.1.9","compatible":true},{"appVersion":"1.2.0","newest":true}])", true,
                            false}));

}  // namespace
