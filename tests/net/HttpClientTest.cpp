/*
 * Runs the HTTP client against a local server process and checks status, body, resumed files,
 * limits, aborts and broken connections. The set-up writes the served files once per suite; Get
 * then sends one request, runs frames until it is answered and checks the count of outstanding
 * requests. Tests steer the server with Tell, so the order of Tell, Send and Wait is what creates
 * the situation under test. A replacement for getaddrinfo lets one test hold a name look-up open.
 */
#include "net/transport/HttpClient.h"

#include <dlfcn.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>

#include "app/start/StartAppMono.h"
#include "core/Files.h"
#include "net/HttpManager.h"
#include "net/NetFixture.h"
#include "screens/start/UIInitDownLoad.h"

namespace {
// Atomic because the look-up runs on another thread than the test; on the same one, the waiting
// loop below could never be ended.
std::atomic<bool> nameServerIsSilent = false, nameServerIsAsked = false;
}  // namespace

// Every look-up of this program comes here first.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wish, addrinfo** found) {
    // RTLD_NEXT finds the definition that follows this one, the C library's; calling getaddrinfo
    // by its name would come back here.
    static const auto usual = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    // getaddrinfo allows a null name, so that is tested before a string_view is made of it. The
    // flag is read again after each millisecond.
    for (; name && std::string_view(name) == "silent.test" && nameServerIsSilent; usleep(1000))
        nameServerIsAsked = true;
    return usual(name, service, wish, found);
}

namespace {

class HttpClientTest : public NetTest {
protected:
    // Hides the set-up of NetTest, so that the server gets this suite's own folder. The inherited
    // tear-down still stops it and removes the folder.
    static void SetUpTestSuite() {
        const std::string folder = Folder();
        core::Files::MakeFolders(folder + "/content");
        // The bytes differ and zeros are among them (i = 11 gives 121 >> 7 = 0, i = 12 gives 144
        // >> 7 = 1), so a body handled as a C string would come back short.
        for (std::size_t i = 0; i < 3'000'000; ++i) whole += static_cast<char>(i * i >> 7);
        core::Files::Write(folder + "/content/big.bin", whole);
        core::Files::Write(folder + "/content/empty.bin", "");
        core::Files::Write(folder + "/content/a café.bin", "open");
        server = std::make_unique<LocalServer>(std::vector<std::string>{"--content", folder + "/content"});
    }
    HttpClientTest() { core::Files::Remove(target); }

    // The expected count includes this request and must fall by one with its answer. If no answer
    // comes in time, the caller gets an empty response and its own checks run on that.
    HttpResponse Get(HttpRequest request, int outstanding = 1) {
        std::optional<HttpResponse> answer;
        if (request.url.find("://") == std::string::npos) request.url = server->Url(request.url);
        HttpClient::Send(nullptr, std::move(request), [&](HttpResponse& response) { answer = response; });
        EXPECT_EQ(engine::Outstanding::Count(), outstanding);
        EXPECT_TRUE(Wait([&] { return answer.has_value(); }));
        EXPECT_EQ(engine::Outstanding::Count(), outstanding - 1);
        return answer.value_or(HttpResponse{});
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
    // The older text has 15 bytes, and 9 lies inside it. Status 200 brings the whole body, so
    // going on at 9 would leave 3,000,009 bytes in the file.
    EXPECT_EQ(Get({.url = "big.bin", .file = target, .resumeAt = 9}).status, 200);
    EXPECT_EQ(core::Files::Read(target), whole);
}

TEST_F(HttpClientTest, MoreThanMayComeIsNotTaken) {
    const auto size = std::ssize(whole);
    for (const std::string& file : {std::string(), target}) {
        // The limit itself is still allowed: 3,000,000 bytes pass a limit of 3,000,000 and fail
        // one of 2,999,999, in memory as in a file.
        EXPECT_TRUE(Get({.url = "big.bin", .file = file, .limit = size}).Ok());
        EXPECT_TRUE(Get({.url = "big.bin", .file = file, .limit = size - 1}).isTooLong);
    }
    for (const std::int64_t length : {size, size - 1}) {
        // The limit can depend on what has been written: this gives 0 while the file is empty and
        // the length afterwards. Its result must outweigh the limit of 1, or the round with the
        // full size would be too long as well.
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
    // No frame has run since the request was sent, so the owner is gone before an answer can be
    // delivered.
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

TEST_F(HttpClientTest, TheSystemEndsAConnectionOnWhichNothingArrives) {
    if (geteuid() != 0) GTEST_SKIP() << "Only root can have packets dropped.";
    server->Tell("slow 300000");
    std::optional<HttpResponse> half, late;
    const HttpTransfer halfWay = HttpClient::Send(nullptr, {.url = server->Url("big.bin"), .file = target},
                                                  [&](HttpResponse& response) { half = response; });
    ASSERT_TRUE(Wait([&] { return halfWay.Received() > 0; }));
    // The count is 2 because the half-finished download is still running.
    ASSERT_TRUE(Get({.url = "empty.bin"}, 2).Ok());  // its connection stays, and is taken for the next one
    server->Tell("strand\nslow off");
    HttpClient::Send(nullptr, {.url = server->Url("empty.bin")}, [&](HttpResponse& response) { late = response; });
    ASSERT_TRUE(Wait([&] { return half && late; }));
    EXPECT_THAT(half->error, testing::HasSubstr("Connection timed out")) << "and not our own patience";
    EXPECT_TRUE(late->Ok()) << late->error;
}

TEST_F(HttpClientTest, AfterATimeOutNoOlderConnectionIsTaken) {
    server->Tell("forget\nhang");
    int ended = 0;
    // Two at once, so that two connections are left behind. With only one, the first Get below
    // would use it up and the second would prove nothing about older ones.
    for (int i = 0; i < 2; ++i)
        HttpClient::Send(nullptr, {.url = server->Url("empty.bin")}, [&](HttpResponse&) { ++ended; });
    ASSERT_TRUE(Wait([] { return server->Tell("fetched").Count() == 2; }));
    server->Tell("hang off");
    ASSERT_TRUE(Wait([&] { return ended == 2; }));
    server->Tell("strand");
    EXPECT_FALSE(Get({.url = "empty.bin", .timeout = 3}).Ok());
    EXPECT_TRUE(Get({.url = "empty.bin", .timeout = 5}).Ok());
}

// The library sends a request again when it was the second one of its connection, and that ends without an answer.
TEST_F(HttpClientTest, WhatMayDoSomethingIsSentOnce) {
    if (auto screen = StartAppMono::Start(engine.scene.Root()).initDownLoad) screen->Owner().Destroy();
    int ended = 0;
    const auto note = [&](auto&&) { ++ended; };
    const std::string url = server->Url("something");
    const std::function<void()> questions[] = {
        [&] { HttpClient::Send(nullptr, {.url = url, .isOnce = true}, note); },
        [&] { HttpClient::Send(nullptr, {.url = url, .method = HttpRequest::Method::Post}, note); },
        [&] { HttpManager::GetJson(url, {}, note, 60); }};
    for (const auto& ask : questions) {
        // Leaves an open connection behind, which makes the question below the second request on
        // it.
        ASSERT_TRUE(Get({.url = "empty.bin"}).Ok());
        server->Tell("forget\nhang");
        ask();
        ASSERT_TRUE(Wait([] { return server->Tell("fetched").Count() > 0; }));
        server->Tell("drop\nhang off");
        // The exchange also empties the counter for the next question. Two answers within one
        // frame would read as 2 and not pass.
        ASSERT_TRUE(Wait([&] { return std::exchange(ended, 0) == 1; }));
        EXPECT_EQ(server->Tell("fetched").Count(), 1u);
    }
}

TEST_F(HttpClientTest, WhoGivesUpWaitsForNoNameServer) {
    nameServerIsSilent = true;
    HttpTransfer transfer = HttpClient::Send(nullptr, {.url = "http://silent.test/"});
    ASSERT_TRUE(Wait([] { return nameServerIsAsked.load(); }));
    transfer.Abort();
    // The look-up is still blocked here. Get expects a count of 1, so the aborted request must
    // have left the count at once.
    EXPECT_TRUE(Get({.url = "empty.bin"}).Ok());
    nameServerIsSilent = false;
}

TEST_F(HttpClientTest, JsonRequestsSayHowTheyEnded) {
    if (auto screen = StartAppMono::Start(engine.scene.Root()).initDownLoad) screen->Owner().Destroy();
    const auto ask = [&](auto send, const std::string& path) {
        std::string outcome;
        const auto note = [&](const std::shared_ptr<HttpRetJson>& answer) {
            // Message and content count stand together without a space: "true 0 0 2" is success,
            // error code 0, status 0, an empty message and two entries.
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
    // The empty object is from the GetJson to the same path just above. The & separates fields in
    // a form, so it also shows that values are escaped.
    EXPECT_EQ(server->Tell("events").ToJson(), R"([{},{"chapterContent":"a&b"}])") << "only a post sends its form";
}

}  // namespace
