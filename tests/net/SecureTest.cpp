// Certificates are checked, for requests and for the socket.

#include <cstdlib>

#include "net/HttpClient.h"
#include "net/IoThread.h"
#include "net/NetFixture.h"
#include "net/WebSocket.h"

namespace {

class SecureTest : public NetTest {
protected:
    static void SetUpTestSuite() {
        NetTest::SetUpTestSuite();
        for (const char* name : {"known", "stranger"}) {
            const std::string file = testing::TempDir() + name;
            const std::string make =
                "openssl req -x509 -newkey rsa:2048 -nodes -days 2 -subj /CN=localhost -addext "
                "subjectAltName=DNS:localhost -keyout " +
                file + ".key -out " + file + ".pem 2>/dev/null";
            ASSERT_EQ(std::system(make.c_str()), 0);
        }
        front = std::make_unique<Helper>("tests/net/secure.py",
                                         std::vector{std::to_string(server->Port()), testing::TempDir() + "known.pem",
                                                     testing::TempDir() + "known.key"});
    }
    static void TearDownTestSuite() {
        front.reset();
        NetTest::TearDownTestSuite();
    }
    ~SecureTest() override { IoThread::authorities.clear(); }

    // What comes of both; the socket's first.
    std::string Reach(const std::string& host, const char* authority) {
        IoThread::authorities = *authority ? testing::TempDir() + authority : "";
        delete std::exchange(IoThread::instance, new IoThread);  // one that has read no certificates yet
        const std::string address = "://" + host + ":" + std::to_string(front->addresses.GetInt("port"));
        std::string socketEnd, requestEnd;
        WebSocket socket({.url = "wss" + address + "/ws", .protocol = "vorelle01", .read = nullptr});
        socket.onOpen = [&] { socketEnd = "open"; };
        socket.onError = [&](const std::string&, int) { socketEnd = "refused"; };
        socket.Open();
        HttpClient::Send(nullptr, {.url = "https" + address + "/srv/whichsrv?appver=1.0.0&platform=1"},
                         [&](HttpResponse& response) { requestEnd = response.Ok() ? "ok" : "refused"; });
        EXPECT_TRUE(Wait([&] { return !socketEnd.empty() && !requestEnd.empty(); }));
        return socketEnd + ", " + requestEnd;
    }

    static inline std::unique_ptr<Helper> front;
};

TEST_F(SecureTest, OnlyAKnownCertificateOfTheRightHostCounts) {
    EXPECT_EQ(Reach("localhost", "known.pem"), "open, ok");
    EXPECT_EQ(Reach("127.0.0.1", "known.pem"), "refused, refused");
    EXPECT_EQ(Reach("localhost", "stranger.pem"), "refused, refused");
    EXPECT_EQ(Reach("localhost", ""), "refused, refused");
}

}  // namespace
