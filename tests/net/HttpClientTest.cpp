#include "net/transport/HttpClient.h"

#include <dlfcn.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <deque>

#include "app/start/StartAppMono.h"
#include "core/Files.h"
#include "net/HttpManager.h"
#include "net/NetFixture.h"
#include "net/transport/IoThread.h"
#include "net/transport/WebSocket.h"
#include "screens/start/UIInitDownLoad.h"

namespace {
std::atomic<bool> nameServerIsSilent = false, nameServerIsAsked = false;
}  // namespace

// Every look-up of this program comes here first.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wish, addrinfo** found) {
    static const auto usual = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    for (; name && std::string_view(name) == "silent.test" && nameServerIsSilent; usleep(1000))
        nameServerIsAsked = true;
    return usual(name, service, wish, found);
}

namespace {

class HttpClientTest : public NetTest {
protected:
    static void SetUpTestSuite() {
        const std::string folder = Folder();
        core::Files::MakeFolders(folder + "/content");
        for (std::size_t i = 0; i < 3'000'000; ++i) whole += static_cast<char>(i * i >> 7);
        core::Files::Write(folder + "/content/big.bin", whole);
        core::Files::Write(folder + "/content/empty.bin", "");
        core::Files::Write(folder + "/content/a café.bin", "open");
        server = std::make_unique<LocalServer>(std::vector<std::string>{"--content", folder + "/content"});
    }
    HttpClientTest() { core::Files::Remove(target); }

    HttpResponse Get(HttpRequest request, int outstanding = 1) {
        std::optional<HttpResponse> answer;
        if (request.url.find("://") == std::string::npos) request.url = server->Url(request.url);
        HttpClient::Send(nullptr, std::move(request), [&](HttpResponse& response) { answer = response; });
        EXPECT_EQ(engine::Outstanding::Count(), outstanding);
        EXPECT_TRUE(Wait([&] { return answer.has_value(); }));
        EXPECT_EQ(engine::Outstanding::Count(), outstanding - 1);
        return answer.value_or(HttpResponse{});
    }

    // The ranges that such requests wanted since the server forgot.
    static std::vector<std::string> Fetched(std::string_view method) {
        std::vector<std::string> ranges;
        const core::Json list = server->Tell("fetched");
        for (const core::Json& each : list.Items())
            if (each.GetText("path") == "/big.bin" && each.GetText("method") == method)
                ranges.push_back(each.GetText("range"));
        return ranges;
    }

    static inline std::string whole;
    std::string target = Folder() + "/target";
};

TEST_F(HttpClientTest, AnswersTellTheirStatusHeadersAndBody) {
    const HttpResponse answer = Get({.url = "big.bin"});
    EXPECT_TRUE(answer.Ok());
    EXPECT_EQ(answer.body, whole);
    EXPECT_EQ(answer.Header("content-length"), std::to_string(whole.size()));

    EXPECT_EQ(Get({.url = "a café.bin"}).body, "open");

    const HttpResponse head = Get({.url = "big.bin", .method = HttpRequest::Method::Head});
    EXPECT_EQ(head.length, static_cast<std::int64_t>(whole.size()));
    EXPECT_TRUE(head.body.empty());

    const HttpResponse missing = Get({.url = "nothing.bin", .file = target});
    EXPECT_EQ(missing.status, 404);
    EXPECT_FALSE(core::Files::Exists(target)) << "an error page is no content";

    const HttpResponse nobody = Get({.url = "http://127.0.0.1:1/"});
    EXPECT_EQ(nobody.status, 0);
    EXPECT_FALSE(nobody.error.empty());

    EXPECT_EQ(Get({.url = "big.bin", .onlySecure = true}).status, 0);

    const HttpResponse local = Get({.url = "file:///etc/hostname"});
    EXPECT_FALSE(local.Ok());
}

TEST_F(HttpClientTest, AFileGoesOnWhereItWasInterrupted) {
    ASSERT_TRUE(Get({.url = "empty.bin", .file = target}).Ok());
    EXPECT_EQ(core::Files::Read(target), "");

    server->Tell("cut 1000000");
    EXPECT_FALSE(Get({.url = "big.bin", .file = target}).error.empty());
    const auto part = static_cast<std::int64_t>(core::Files::Size(target));
    ASSERT_GT(part, 0);
    ASSERT_LT(part, 3'000'000);
    server->Tell("cut off");
    const HttpResponse rest = Get({.url = "big.bin", .file = target, .resumeAt = part});
    EXPECT_EQ(rest.status, 206);
    EXPECT_EQ(core::Files::Read(target), whole);

    // A server that cannot go on sends all, and nothing may be in the file twice.
    core::Files::Write(target, "something older");
    server->Tell("ranges off");
    EXPECT_EQ(Get({.url = "big.bin", .file = target, .resumeAt = 9}).status, 200);
    EXPECT_EQ(core::Files::Read(target), whole);
}

TEST_F(HttpClientTest, MoreThanMayComeIsNotTaken) {
    const auto size = std::ssize(whole);
    for (const std::string& file : {std::string(), target}) {
        EXPECT_TRUE(Get({.url = "big.bin", .file = file, .limit = size}).Ok());
        EXPECT_TRUE(Get({.url = "big.bin", .file = file, .limit = size - 1}).isTooLong);
    }
    for (const std::int64_t length : {size, size - 1}) {
        const auto tells = [&](const std::string& file) { return core::Files::Size(file) > 0 ? length : 0; };
        EXPECT_EQ(Get({.url = "big.bin", .file = target, .limit = 1, .limitOf = tells}).isTooLong, length < size);
    }
    const HttpResponse missing = Get({.url = "nothing.bin", .limit = 1});
    EXPECT_TRUE(missing.status == 404 && missing.error.empty()) << "a page in place of it may be longer";
}

TEST_F(HttpClientTest, NobodyIsAnsweredAfterAnAbortOrTheOwnersEnd) {
    server->Tell("slow 20000");
    bool answered = false;
    const auto note = [&](HttpResponse&) { answered = true; };
    auto owner = std::make_unique<core::Handled>();
    HttpClient::Send(owner.get(), {.url = server->Url("empty.bin")}, note);
    owner.reset();
    HttpTransfer transfer = HttpClient::Send(nullptr, {.url = server->Url("big.bin"), .file = target}, note);
    ASSERT_TRUE(Wait([&] { return transfer.Received() > 0; }));
    EXPECT_GT(transfer.Progress(), 0);
    EXPECT_LT(transfer.Progress(), 1);
    transfer.Abort();
    EXPECT_FALSE(transfer.Running());
    EXPECT_TRUE(Wait([&] { return engine::Outstanding::Count() == 0; }));
    const HttpResponse late = Get({.url = "big.bin", .timeout = 0.1});
    EXPECT_FALSE(late.Ok());
    EXPECT_FALSE(answered);
}

TEST_F(HttpClientTest, RequestsGoOnWhenTheirConnectionsAreDead) {
    const WebSocket::Patience usual = WebSocket::patience;
    enum class Sign { OfTheDevice, OfTheSocket, None };
    for (const Sign sign : {Sign::OfTheDevice, Sign::OfTheSocket, Sign::None}) {
        SCOPED_TRACE(static_cast<int>(sign));
        WebSocket::patience = {.ping = 0.2, .silence = sign == Sign::OfTheSocket ? 3 : 3600.};
        server->Tell("slow 300000");
        WebSocket socket(
            {.url = fmt::format("ws://127.0.0.1:{}/ws", server->Port()), .protocol = "vorelle01", .read = nullptr});
        socket.Open();
        std::vector<HttpResponse> answers;
        const auto note = [&](HttpResponse& response) { answers.push_back(response); };
        const HttpTransfer halfWay = HttpClient::Send(nullptr, {.url = server->Url("big.bin"), .file = target}, note);
        ASSERT_TRUE(Wait([&] { return socket.IsOpen() && halfWay.Received() > 0; }));
        ASSERT_TRUE(Get({.url = "empty.bin"}, 2).Ok());  // its connection stays, and is taken for the next one

        server->Tell("strand\nslow off\nforget");
        HttpClient::Send(nullptr, {.url = server->Url("empty.bin")}, note);
        if (sign == Sign::OfTheDevice) IoThread::instance->OnNetworkChange();
        ASSERT_TRUE(Wait([&] { return answers.size() == 2; }));
        for (const HttpResponse& each : answers) EXPECT_EQ(each.status, 200) << each.error;
        EXPECT_EQ(core::Files::Read(target), whole);
        EXPECT_THAT(Fetched("GET"), testing::ElementsAre(testing::StartsWith("bytes="))) << "nothing comes twice";
    }
    WebSocket::patience = usual;
}

TEST_F(HttpClientTest, ASilentConnectionStaysWhereNewOnesAreSilentToo) {
    server->Tell("forget\nhang");
    std::optional<HttpResponse> answer;
    HttpClient::Send(nullptr, {.url = server->Url("big.bin")}, [&](HttpResponse& response) { answer = response; });
    ASSERT_TRUE(Wait([] { return !Fetched("HEAD").empty(); }));
    server->Tell("hang off");
    ASSERT_TRUE(Wait([&] { return answer.has_value(); }));
    EXPECT_EQ(answer->body, whole);
    EXPECT_EQ(Fetched("GET").size(), 1u);
}

// Says nothing but its `answers`, one each, and to the question for a sign of life, on which it hangs up when it
// `isLeaving`.
struct SilentServer {
    explicit SilentServer(bool isLeaving) : isLeaving(isLeaving) {
        sockaddr_in address{};
        socklen_t size = sizeof address;
        listen(door, 8);
        getsockname(door, reinterpret_cast<sockaddr*>(&address), &size);
        url = fmt::format("http://127.0.0.1:{}", ntohs(address.sin_port));
    }
    ~SilentServer() {
        for (const int guest : guests) close(guest);
        close(door);
    }
    void Listen() {
        for (int guest; (guest = accept4(door, nullptr, nullptr, SOCK_NONBLOCK)) >= 0;) guests.push_back(guest);
        for (const int guest : guests) {
            char text[1000];
            const ssize_t size = read(guest, text, sizeof text);
            if (size <= 0) continue;
            const std::string request(text, static_cast<std::size_t>(size));
            asked.push_back(request.substr(0, request.find(" HTTP")));
            if (!request.starts_with("HEAD")) {
                if (answers.empty()) continue;
                send(guest, answers.front().data(), answers.front().size(), MSG_NOSIGNAL);
                answers.pop_front();
                continue;
            }
            const std::string_view answer = "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n";
            if (!isLeaving) send(guest, answer.data(), answer.size(), MSG_NOSIGNAL);
            shutdown(guest, SHUT_RDWR);
        }
    }
    const bool isLeaving;
    const int door = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
    std::string url;
    std::vector<int> guests;
    std::vector<std::string> asked;
    std::deque<std::string> answers;
};

TEST_F(HttpClientTest, ASilentServerIsAskedForLittleMore) {
    if (auto screen = StartAppMono::Start(engine.scene.Root()).initDownLoad) screen->Owner().Destroy();
    for (const bool isLeaving : {false, true}) {
        SCOPED_TRACE(isLeaving);
        SilentServer silent(isLeaving);
        int ended = 0;
        const auto note = [&](HttpResponse&) { ++ended; };
        const auto ask = [&](HttpRequest request) {
            request.url = silent.url + request.url;
            request.timeout = 8;
            HttpClient::Send(nullptr, request, note);
        };
        ask({.url = "/file?of=today"});
        ask({.url = "/log", .isOnce = true});
        ask({.url = "/text", .method = HttpRequest::Method::Post});
        HttpManager::GetJson(
            silent.url + "/script", {}, [&](const std::shared_ptr<HttpRetJson>&) { ++ended; }, 8);
        ASSERT_TRUE(Wait([&] { return silent.Listen(), ended == 4; }));
        const auto count = [&](const char* request) { return std::ranges::count(silent.asked, request); };
        EXPECT_EQ(count("GET /log") + count("POST /text") + count("GET /script"), 3) << "they may do something";
        EXPECT_EQ(count("GET /file?of=today"), isLeaving ? 1 : 2);
        EXPECT_LE(silent.asked.size(), 7u);
    }
}

TEST_F(HttpClientTest, AnAnswerThatOnlyBeganIsNotWhole) {
    SilentServer slow(false);
    slow.answers = {"HTTP/1.1 200 OK\r\n\r\n", "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nwhole"};
    std::optional<HttpResponse> answer;
    HttpClient::Send(nullptr, {.url = slow.url}, [&](HttpResponse& response) { answer = response; });
    ASSERT_TRUE(Wait([&] { return slow.Listen(), answer.has_value(); }));
    EXPECT_EQ(answer->body, "whole") << answer->error;
}

TEST_F(HttpClientTest, WhoGivesUpWaitsForNoNameServer) {
    nameServerIsSilent = true;
    HttpTransfer transfer = HttpClient::Send(nullptr, {.url = "http://silent.test/"});
    ASSERT_TRUE(Wait([] { return nameServerIsAsked.load(); }));
    transfer.Abort();
    EXPECT_TRUE(Get({.url = "empty.bin"}).Ok());
    nameServerIsSilent = false;
}

TEST_F(HttpClientTest, JsonRequestsSayHowTheyEnded) {
    if (auto screen = StartAppMono::Start(engine.scene.Root()).initDownLoad) screen->Owner().Destroy();
    const auto ask = [&](auto send, const std::string& path) {
        std::string outcome;
        const auto note = [&](const std::shared_ptr<HttpRetJson>& answer) {
            outcome = fmt::format("{} {} {} {}{}", answer->isSuccessed, answer->errorCode, answer->status, answer->msg,
                                  answer->content.Count());
        };
        send(server->Url(path), core::Json::Object({{"chapterContent", "a&b"}}), note, 60);
        Wait([&] { return !outcome.empty(); });
        return outcome;
    };
    EXPECT_EQ(ask(&HttpManager::GetJson, "srv/whichsrv"), "true 0 0 2");
    EXPECT_EQ(ask(&HttpManager::GetJson, "empty.bin"), "true 0 0 0");
    EXPECT_EQ(ask(&HttpManager::GetJson, "nothing"), "false 404 404 0");
    EXPECT_EQ(ask(&HttpManager::GetJson, "log/eventlog"), "false 10001 0 ParseJson Error!0");
    ask(&HttpManager::PostJson, "log/eventlog");
    EXPECT_EQ(server->Tell("events").ToJson(), R"([{},{"chapterContent":"a&b"}])") << "only a post sends its form";
}

}  // namespace
