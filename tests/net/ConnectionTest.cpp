// Finding the server, frames, and how a lost connection comes back.

#include <chrono>
#include <cstdlib>
#include <map>

#include "app/Config.h"
#include "app/start/MainLogic.h"
#include "core/Digest.h"
#include "core/Gzip.h"
#include "net/ENetProtocolId.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "net/transport/HttpClient.h"
#include "net/transport/WebSocket.h"
#include "ui/UIManager.h"

namespace {

// Adds the steps that the reconnection tests share. NextAttempt and WaitForItsEnd take turns: the
// first returns when an attempt has begun, the second when it is over and nothing is open. Two
// calls of NextAttempt in a row would measure nothing, as isConnecting would still be true.
class ConnectionTest : public AppTest {
protected:
    void Choose(int entry) {
        // UpdateConfig comes second, so that it works with the new index. Call this before the app
        // starts to connect.
        Config::connectServerIndex = entry;
        Config::UpdateConfig();
    }
    // Seconds of app time until the next attempt begins.
    double NextAttempt() {
        const double start = engine.time.real;
        // The result of Wait is dropped, so a caller that cares whether an attempt began has to
        // judge by the time returned.
        Wait([] { return NetManager::isConnecting; });
        return engine.time.real - start;
    }
    void WaitForItsEnd() {
        // Both halves are needed: during an attempt nothing is open yet, and with a working
        // connection nothing is connecting. After a drop this also waits until the app has noticed
        // the loss.
        Wait([] { return !NetManager::isConnecting && !NetManager::NetIsOpen(); });
    }
};

TEST_F(ConnectionTest, TheFirstEntryConnectsDirectlyAndSpeaksPlainText) {
    // Requests below /srv/ now fail, so the login succeeds only if this entry does without them.
    server->Tell("http 500 /srv/");
    Choose(0);
    StartAndLogIn();
    EXPECT_FALSE(server->Tell("received 1001")[0].GetBool("packed"));
}

TEST_F(ConnectionTest, TheLastEntryTakesBothAddressesFromTheService) {
    // Both addresses lead to a closed port, so a login proves that the answer of the service has
    // replaced them.
    Config::ChangeServerAddress("ws://127.0.0.1:1/ws", "http://127.0.0.1:1/");
    StartAndLogIn();
    EXPECT_EQ(Config::abServerPath, server->Url("")) << "with the slash that the service leaves out";
    EXPECT_TRUE(server->Tell("received 1001")[0].GetBool("packed"));
}

TEST_F(ConnectionTest, AStartGetsPastNoNetworkNoServiceAndAnAnswerThatIsNone) {
    NetManager::isReachable = false;
    Start();
    NetManager::isReachable = true;
    // The server stops before the first box is answered, so that the confirmed retry finds a
    // network but no service.
    server->Tell("stop");
    ASSERT_TRUE(Confirm("Message_NetErrorCheck"));
    ASSERT_TRUE(Confirm("Message_NetErrorCheckPermission"));
    // The third obstacle, a page in place of an answer, gets no Confirm: the app has to get past
    // it by itself.
    server->Tell("start\nhttp page /srv/");
    EXPECT_TRUE(Wait([] { return LoginLogic::instance->loginSuccess; }));
}

TEST_F(ConnectionTest, AStartGoesOnByItselfOnceTheServerIsThere) {
    server->Tell("stop");
    Start();
    ASSERT_TRUE(Wait([] { return Shows("Message_NetErrorCheckPermission"); }));
    server->Tell("start");
    EXPECT_TRUE(Wait([] { return LoginLogic::instance->loginSuccess; }));
    EXPECT_FALSE(Box());
}

TEST_F(ConnectionTest, ASecondAnswerOfTheServiceLeavesAConnectionThatWorks) {
    StartAndLogIn();
    // Emptied so that its return shows that the second answer came; the old value would end the
    // wait at once.
    Config::abServerPath.clear();
    NetManager::ChoiceServerAddress();
    ASSERT_TRUE(Wait([] { return !Config::abServerPath.empty(); }));
    EXPECT_TRUE(NetManager::NetIsOpen());
}

TEST_F(ConnectionTest, WhatAReplacedConnectionLeftUnansweredIsAskedOnTheNewOne) {
    StartAndLogIn();
    server->Tell("lose 1094");
    NetProtocolManager::Ask(ENetProtocolId::BookHistory);
    ASSERT_TRUE(Wait([] { return Received(1094) > 0; }));
    // The count is taken once the lost request has arrived, so only a repetition on the new
    // connection can raise it.
    const int before = Received(1094);
    NetManager::ConnectServer();
    EXPECT_TRUE(Wait([&] { return Received(1094) > before; }, 5));
}

class ProxyTest : public ConnectionTest {
protected:
    ~ProxyTest() override {
        for (const char* name : kNames) unsetenv(name);
    }
    // Every variable that a test here sets must be in this list. The environment belongs to the
    // process, and a name left over would lead later tests through a proxy that is gone.
    static constexpr const char* kNames[] = {"http_proxy", "HTTP_PROXY", "https_proxy", "all_proxy", "no_proxy"};
    const LocalServer proxy{{}, "tests/net/proxy.py"};
    // Stands after proxy, since members are initialized in the order of their declaration and this
    // one needs the port.
    const std::string address = fmt::format("127.0.0.1:{}", proxy.Port());
};

TEST_F(ProxyTest, ThisMachineIsReachedWithoutIt) {
    setenv("http_proxy", "http://127.0.0.1:1", 1);
    StartAndLogIn();
}

TEST_F(ProxyTest, AServerThatOnlyTheProxyKnowsIsReached) {
    setenv("http_proxy", address.c_str(), 1);
    // Names under .test are reserved and have no public address, so only the proxy can lead to
    // this one.
    const std::string host = fmt::format("vorelle.test:{}", server->Port());
    Config::choiceServerAddress = host;
    StartAndLogIn();
    EXPECT_EQ(NetManager::address, "ws://" + host + "/ws");
}

// Nobody listens at 127.0.0.2, and the proxy leads there all the same.
TEST_F(ProxyTest, TheSocketFollowsTheSameRuleAsRequests) {
    using Names = std::map<std::string, std::string>;
    const std::pair<Names, bool> cases[] = {
        {{}, false},
        {{{"http_proxy", "http://name:p%40ss@" + address + "/"}}, true},
        {{{"http_proxy", "http://name:" + std::string(300, 'p') + "@" + address}}, true},
        {{{"http_proxy", fmt::format("http://[::ffff:127.0.0.1]:{}", proxy.Port())}}, true},
        {{{"all_proxy", address}}, true},
        {{{"HTTP_PROXY", address}}, false},
        {{{"https_proxy", address}}, false},
        {{{"http_proxy", address}, {"no_proxy", "example.test, 127.0.0.2"}}, false},
        {{{"http_proxy", address}, {"no_proxy", "127.0.0.0/30"}}, false},
        {{{"http_proxy", address}, {"no_proxy", "127.0.0.4/30,0.0.2"}}, true},
        {{{"http_proxy", address}, {"no_proxy", "*"}}, false},
    };
    for (const auto& [names, isLedThere] : cases) {
        // Cleared first, so that a no_proxy of one case does not decide the next.
        for (const char* name : kNames) unsetenv(name);
        for (const auto& [name, value] : names) setenv(name.c_str(), value.c_str(), 1);
        std::string socketEnd, requestEnd;
        const std::string place = fmt::format("://127.0.0.2:{}/", server->Port());
        WebSocket socket({.url = "ws" + place + "ws", .protocol = "vorelle01", .read = nullptr});
        socket.onOpen = [&] { socketEnd = "came"; };
        socket.onError = [&](const std::string&, int) { socketEnd = "failed"; };
        socket.Open();
        HttpClient::Send(nullptr, {.url = "http" + place + "srv/whichsrv"},
                         [&](HttpResponse& response) { requestEnd = response.Ok() ? "came" : "failed"; });
        EXPECT_TRUE(Wait([&] { return !socketEnd.empty() && !requestEnd.empty(); }));
        EXPECT_THAT((std::vector{socketEnd, requestEnd}), testing::Each(isLedThere ? "came" : "failed"))
            << testing::PrintToString(names);
    }
}

TEST_F(ConnectionTest, BadFramesCostOneLineEachAndABurstKeepsItsOrder) {
    StartAndLogIn();
    std::vector<int> heard;
    for (const int id : {77, 78}) NetProtocolManager::Add(id, [&heard, id](NetProtocol&) { heard.push_back(id); });
    const LogLines lines;
    // Three bad frames: one is not Base64, one is Base64 but not gzip, and one unpacks to text
    // that is not JSON. The first two give the lines about unpacking, the third its own.
    server->Tell("push 78\nframe no Base64!\nframe AAAA\nframe " + core::ToBase64(core::Gzip("{no JSON")) +
                 "\nburst 10000 77\npush 78");
    // One push before the bad frames, 10000 in the burst and one after it make 10002. The two with
    // id 78 must be first and last.
    ASSERT_TRUE(Wait([&] { return heard.size() == 10'002; }));
    EXPECT_EQ(heard.front(), 78);
    EXPECT_EQ(heard.back(), 78);
    EXPECT_EQ(lines.Count("cannot be unpacked"), 2);
    EXPECT_EQ(lines.Count("{no JSON"), 1);
    // Still the one of the login: bad frames do not cost the connection.
    EXPECT_EQ(Count(EEvent::Net_Connect_Ret), 1);
}

TEST_F(ConnectionTest, FiveAttemptsAndThenTheReaderIsAsked) {
    StartAndLogIn();
    LoginLogic::instance->ForceCloseaAndTryConnect();  // asks what needs an answer, and a script takes it away
    Pass(1);
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIMessageBox);
    server->Tell("stop");
    WaitForItsEnd();
    NetProtocolManager::Send(ENetProtocolId::BookCommentInformation, {}, true);
    for (int attempt = 1; attempt <= 5; ++attempt) {
        // Counted from the end of the attempt before: 1 second to the first, then 3 to each of the
        // other four. The waiting sign appears only with the second, so a short loss goes
        // unnoticed.
        EXPECT_NEAR(NextAttempt(), attempt == 1 ? 1 : 3, 0.1);
        EXPECT_EQ(IsWaiting(), attempt > 1);
        WaitForItsEnd();
    }
    // More than three times the usual pause, in which no sixth attempt may show itself as waiting.
    Pass(10);
    EXPECT_FALSE(IsWaiting());
    ASSERT_TRUE(Confirm("Message_NetError"));
    EXPECT_TRUE(IsWaiting());
    ASSERT_TRUE(Wait([] { return Shows("Message_NetError"); }));
    server->Tell("start");
    ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
    EXPECT_TRUE(Wait([] { return !Box(); })) << "it needs no answer";
    EXPECT_EQ(Received(1123), 0) << "what was sent meanwhile is not kept";
}

TEST_F(ConnectionTest, BehindABoxThatNeedsItsAnswerNoOtherOneWaits) {
    StartAndLogIn();
    LoginLogic::instance->ForceCloseaAndTryConnect();
    server->Tell("stop");
    WaitForItsEnd();
    NetProtocolManager::Send(ENetProtocolId::BookCommentInformation, {}, true);
    // One more than the five after which the test above meets the network box, here with the login
    // box still unanswered.
    for (int attempt = 1; attempt <= 6; ++attempt) {
        NextAttempt();
        WaitForItsEnd();
    }
    server->Tell("start");
    ASSERT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
    ASSERT_TRUE(Confirm("Message_ServerLoginLose"));
    // Gives a box that had queued behind the answered one time to appear.
    Pass(1);
    EXPECT_FALSE(Shows("Message_NetError"));
}

TEST_F(ConnectionTest, ADeadLineIsToldAsSoonAsOneThatIsRefused) {
    StartAndLogIn();
    // Hanging comes before the drop, so that the new attempts meet silence and not a refusal.
    server->Tell("hang\ndrop");
    WaitForItsEnd();
    NetProtocolManager::Send(ENetProtocolId::BookCommentInformation, {}, true);
    const double start = engine.time.real;
    ASSERT_TRUE(Wait([] { return IsWaiting(); }));
    EXPECT_LT(engine.time.real - start, 2.5);
    ASSERT_TRUE(Wait([] { return Shows("Message_NetError"); }));
    // Counted from the same start as the limit above, so the 10 seconds include the time until the
    // waiting sign.
    EXPECT_LT(engine.time.real - start, 10);
    server->Tell("heal");
    EXPECT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
}

TEST_F(ConnectionTest, ABoxAboutAConnectionThatCameBackNeedsNoAnswer) {
    StartAndLogIn();
    server->Tell("drop");
    WaitForItsEnd();
    // The connection is down, so the check returns false and the box follows. The server was only
    // dropped, not stopped, and the app's own retry can close it.
    EXPECT_FALSE(MainLogic::ForceCheckNet(false, true));
    ASSERT_TRUE(Wait([] { return Shows("Message_NetError"); }));
    EXPECT_TRUE(Wait([] { return !Box(); }));
    EXPECT_TRUE(NetManager::NetIsOpen());
}

TEST_F(ConnectionTest, NobodyTriesAgainWhileRetriesAreClosed) {
    // Every message opens the retries again, so the home screen must have sent its last. It goes on fetching pictures,
    // and would report an advert when its own has come.
    server->Tell("answer 1122 {}");
    StartAndLogIn();
    ASSERT_TRUE(Wait([] { return UI::UIManager::instance->GetController(UI::EUIPanel::UIMain)->IsShow(); }));
    int quietFrames = 0;
    ASSERT_TRUE(Wait([&] {
        // Reads the flag and resets it, so that a message sent since the last look starts the
        // count anew. A frame with something outstanding adds nothing but does not reset it: 200
        // quiet frames, 5 busy ones and 101 quiet ones make 301 and end the wait.
        if (std::exchange(NetManager::needRetryServerNet, false)) quietFrames = 0;
        return (quietFrames += engine::Outstanding::Count() == 0) > 300;
    }));
    int losses = 0;
    NetManager::AddNetErrorCallBack([&] { ++losses; });
    NetManager::CloseRetryServer();
    server->Tell("drop");
    WaitForItsEnd();
    Pass(10);
    // The loss is told once, and ten seconds without a retry add no other.
    EXPECT_EQ(losses, 1);
    EXPECT_FALSE(NetManager::isReConnect || NetManager::NetIsOpen());
    NetManager::OpenRetryServer();
    EXPECT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
}

TEST_F(ConnectionTest, ARetryThatWasNotNeededDoesNotBlockTheNextOne) {
    StartAndLogIn();
    // The connection is open here, so this retry has nothing to mend; Close then makes a real
    // loss.
    NetManager::TryConnect();
    Pass(2);
    NetManager::Close();
    EXPECT_TRUE(Wait([&] { return Count(EEvent::Net_ReConnect_Success) == 1; }));
}

// It takes its time, and so is a suite by itself.
class PatienceTest : public NetTest {};

TEST_F(PatienceTest, SilenceIsAnErrorAfterFifteenSeconds) {
    const WebSocket::Setup setup{
        .url = fmt::format("ws://127.0.0.1:{}/ws", server->Port()), .protocol = "vorelle01", .read = nullptr};
    // Three kinds of silence are timed: an open socket that hears nothing more, a socket whose
    // handshake stays unanswered, and a request without a response.
    WebSocket withoutPongs(setup), inItsHandshake(setup);
    const auto start = std::chrono::steady_clock::now();
    std::vector<double> ends;
    const auto note = [&] {
        ends.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    };
    withoutPongs.onError = inItsHandshake.onError = [&](const std::string&, int) { note(); };
    withoutPongs.Open();
    // The first socket must be open before the server hangs, or it would be a second case of an
    // unanswered handshake.
    ASSERT_TRUE(Wait([&] { return withoutPongs.IsOpen(); }));
    server->Tell("hang");
    inItsHandshake.Open();
    HttpClient::Send(nullptr, {.url = server->Url("srv/whichsrv")}, [&](HttpResponse&) { note(); });
    ASSERT_TRUE(Wait([&] { return ends.size() == 3; }));
    // The lower limit leaves half a second for inexact timers; the upper one is wide because a
    // busy machine may be late.
    EXPECT_THAT(ends, testing::Each(testing::AllOf(testing::Gt(14.5), testing::Lt(60))));
}

}  // namespace
