// Certificates are checked, for requests and for the socket.

#include <cstdlib>

#include "app/Config.h"
#include "core/Files.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/transport/HttpClient.h"
#include "net/transport/IoThread.h"
#include "net/transport/WebSocket.h"

namespace {

class SecureTest : public AppTest {
protected:
    static void SetUpTestSuite() {
        core::Files::MakeFolders(Folder());
        for (const char* name : {"known", "stranger"}) {
            const std::string make = fmt::format(
                "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2 -subj /CN=localhost "
                "-addext subjectAltName=DNS:localhost,DNS:vorelle.test -keyout '{0}/{1}.key' -out '{0}/{1}.pem' "
                "2>/dev/null",
                Folder(), name);
            ASSERT_EQ(std::system(make.c_str()), 0);
        }
        // An address service that names a socket without TLS, for the test in which the app must
        // not follow it.
        core::Files::Write(Folder() + "/plain/srv/whichsrv",
                           R"({"serverWsUrl": "ws://127.0.0.1:1/ws", "cdnUrl": "https://localhost:1"})");
        server = std::make_unique<LocalServer>(std::vector<std::string>{"--tls", Folder() + "/known.pem",
                                                                        Folder() + "/known.key", "--content", Folder(),
                                                                        "--content", BINARY_DIR "/library/content"});
    }
    ~SecureTest() override { IoThread::authorities.clear(); }

    // Empty: the system's authorities.
    static void Trust(const std::string& file) {
        delete std::exchange(IoThread::instance, new IoThread);  // one that has read no certificates yet
        IoThread::authorities = file.empty() ? "" : Folder() + "/" + file;
    }

    static std::string Host() { return fmt::format("localhost:{}", server->Port()); }

    // With these in the app's configuration.
    void Connect(const std::string& socket, const std::string& addressService) {
        Trust("known.pem");
        ServerInfo& entry = Config::serverInfoList.begin()[Config::connectServerIndex].second;
        entry.serverPath = socket;
        entry.getServerPath = addressService;
        Config::UpdateConfig();
        Start();
        EXPECT_TRUE(Wait([] { return NetManager::NetIsOpen(); }));
    }

    // What comes of both; the socket's first.
    std::string Reach(const std::string& host, const char* authority) {
        Trust(authority);
        const std::string address = fmt::format("://{}:{}", host, server->Port());
        std::string socketEnd, requestEnd;
        WebSocket socket({.url = "wss" + address + "/ws", .protocol = "vorelle01", .read = nullptr});
        socket.onOpen = [&] { socketEnd = "open"; };
        socket.onError = [&](const std::string&, int) { socketEnd = "refused"; };
        socket.Open();
        HttpClient::Send(nullptr, {.url = "https" + address + "/srv/whichsrv"},
                         [&](HttpResponse& response) { requestEnd = response.Ok() ? "ok" : "refused"; });
        EXPECT_TRUE(Wait([&] { return !socketEnd.empty() && !requestEnd.empty(); }));
        return socketEnd + ", " + requestEnd;
    }
};

// Each refusal has its own reason: a name that the certificate lacks, a wrong authority, a file
// that is not there, and the system's authorities, which do not know this one. A missing file must
// not turn the check off.
TEST_F(SecureTest, OnlyAKnownCertificateOfTheRightHostCounts) {
    EXPECT_EQ(Reach("localhost", "known.pem"), "open, ok");
    EXPECT_EQ(Reach("127.0.0.1", "known.pem"), "refused, refused");
    EXPECT_EQ(Reach("localhost", "stranger.pem"), "refused, refused");
    EXPECT_EQ(Reach("localhost", "missing.pem"), "refused, refused");
    EXPECT_EQ(Reach("localhost", ""), "refused, refused");
}

TEST_F(SecureTest, AProxySeesNothingOfWhatIsSaid) {
    const LocalServer proxy({}, "tests/net/proxy.py");
    // The .test names lead nowhere without the proxy, so "open, ok" shows that both went through
    // it. The certificate is still compared with the name that was asked for, and stranger.test is
    // not in it.
    setenv("https_proxy", fmt::format("http://127.0.0.1:{}", proxy.Port()).c_str(), 1);
    EXPECT_EQ(Reach("vorelle.test", "known.pem"), "open, ok");
    EXPECT_EQ(Reach("stranger.test", "known.pem"), "refused, refused");
    // The variable belongs to the whole process and would send later tests to a proxy that is
    // gone.
    unsetenv("https_proxy");
}

// Whose redirects are not followed: to look their names up would hold up everything else.
TEST_F(SecureTest, ANetworksLogInPageEndsTheHandshakeAndNothingElse) {
    Trust("known.pem");
    const LocalServer plain({}, "tests/net/portal.py");
    const LocalServer secure({Folder() + "/known.pem", Folder() + "/known.key"}, "tests/net/portal.py");
    // The path picks the answer of portal.py, the number is what onError must be given. A 200 is
    // an error too, since a WebSocket handshake succeeds with 101. The last two bring no status
    // and count as 0, which is why told starts at -1.
    const std::pair<const char*, int> answers[] = {{"301", 301}, {"302", 302}, {"303", 303}, {"307", 307},
                                                   {"308", 308}, {"200", 200}, {"401", 401}, {"404", 404},
                                                   {"511", 511}, {"cut", 0},   {"closed", 0}};
    for (const auto& [answer, status] : answers) {
        for (const std::string& place :
             {fmt::format("ws://localhost:{}/", plain.Port()), fmt::format("wss://localhost:{}/", secure.Port())}) {
            int told = -1;
            WebSocket socket({.url = place + answer, .protocol = "vorelle01", .read = nullptr});
            socket.onError = [&](const std::string&, int given) { told = given; };
            socket.Open();
            EXPECT_TRUE(Wait([&] { return told >= 0; }));
            EXPECT_EQ(told, status) << place << answer;
        }
    }
}

TEST_F(SecureTest, ASecureSocketIsLookedUpSecurely) {
    // The configured socket is at a port where nothing answers, and the service is given without a
    // scheme. The address reached shows that the app asked for it by https, as fits a wss socket.
    Connect("wss://localhost:1/ws", Host());
    EXPECT_EQ(NetManager::address, "wss://" + Host() + "/ws");
}

TEST_F(SecureTest, NoAnswerLeadsFromASecureSocketToAPlainOne) {
    // The configured socket works, and the app has to stay with it whatever the service under
    // /plain names.
    Connect("wss://" + Host() + "/ws", "http://" + Host() + "/plain");
    EXPECT_EQ(NetManager::address, "wss://" + Host() + "/ws");
}

TEST_F(SecureTest, TheAppLogsInAndReadsALargeReply) {
    Trust("known.pem");
    Config::choiceServerAddress = fmt::format("https://localhost:{}", server->Port());
    std::size_t books = 0;
    // Takes the book list in place of the app's handler. The server is told of the titles before
    // the start, as that is when 900 is asked for; 1986 and 14 others make 2000.
    NetProtocolManager::Remove("900");
    NetProtocolManager::Add(900, [&](NetProtocol& reply) { books = reply.data["bookList"].Count(); });
    server->Tell("titles 1986");
    StartAndLogIn();
    EXPECT_THAT(NetManager::address, testing::StartsWith("wss://localhost:"));
    EXPECT_THAT(Config::abServerPath, testing::StartsWith("https://localhost:"));
    EXPECT_TRUE(Wait([&] { return books == 2000; }));
}

}  // namespace
