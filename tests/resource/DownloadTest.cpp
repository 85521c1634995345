/*
 * Runs the download queue and its items against a scripted server on this machine. A test hands
 * Puppet the raw answers, adds an item with its address, sets the item's fields and then waits for
 * it to end. Puppet answers on a thread of its own and notes each request, so the test can compare
 * both the file that results and the exact requests that led to it. The order of the answers is
 * therefore part of each test: one request more or less shifts all that follow.
 */
#include <arpa/inet.h>
#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include <mutex>

#include "core/TemporaryFolder.h"
#include "resource/UpdateFixture.h"
#include "resource/bundles/PublisherKey.h"
#include "resource/renewable/RenewableResource.h"

using namespace Resource;
using core::Files;
using testing::ElementsAre;

namespace {

// Gives the answers that it was handed, one for each request and to the byte, and hangs up after each.
class Puppet {
public:
    explicit Puppet(std::vector<std::string> answers) {
        sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        socklen_t size = sizeof address;
        auto* const plain = reinterpret_cast<sockaddr*>(&address);
        // Port 0 lets the system pick a free one, which getsockname then reads back for the
        // address. Since the socket listens before the thread starts, an early client waits in the
        // backlog instead of being refused.
        if (bind(door, plain, size) != 0 || listen(door, 8) != 0 || getsockname(door, plain, &size) != 0)
            throw std::runtime_error("no port for the test");
        url = fmt::format("http://127.0.0.1:{}/file", ntohs(address.sin_port));
        thread = std::thread([this, answers = std::move(answers)] {
            std::size_t next = 0;
            // Closing the guest after each answer is what makes a short body break off: four bytes
            // under a Content-Length of 10 end in a lost connection. The loop itself ends when the
            // destructor shuts the door and accept fails.
            for (int guest; (guest = accept(door, nullptr, nullptr)) >= 0; close(guest)) {
                // Noted before the answer goes out, so whoever has received an answer finds its
                // request in Asked().
                Note(guest);
                // When the answers run out, the guest gets nothing and is hung up on, but the
                // request is still noted and shows up as one too many.
                const std::string answer = next < answers.size() ? answers[next++] : "";
                // The client may have hung up already. Without MSG_NOSIGNAL that could raise
                // SIGPIPE and end the whole test program.
                send(guest, answer.data(), answer.size(), MSG_NOSIGNAL);
            }
        });
    }
    ~Puppet() {
        // The shutdown wakes the thread from accept, or the join would wait forever. The door is
        // closed only after the join, so that its number can't be reused while the thread still
        // holds it.
        shutdown(door, SHUT_RDWR);
        thread.join();
        close(door);
    }
    // "HEAD GET GET@4": the last one asked for the bytes from 4 on.
    std::string Asked() {
        const std::lock_guard lock(mutex);
        return asked;
    }
    std::string url;

private:
    void Note(int guest) {
        std::string request;
        // Reads byte by byte up to the empty line that ends the headers, or until the client hangs
        // up.
        for (char c; !request.ends_with("\r\n\r\n") && read(guest, &c, 1) == 1;) request += c;
        const std::lock_guard lock(mutex);
        asked += (asked.empty() ? "" : " ") + request.substr(0, request.find(' '));
        if (const std::size_t range = request.find("bytes="); range != request.npos)
            asked += "@" + std::to_string(std::stoi(request.substr(range + 6)));
    }
    const int door = socket(AF_INET, SOCK_STREAM, 0);
    std::mutex mutex;
    std::string asked;
    std::thread thread;
};

std::string Answer(int status, const std::string& headers = {}, const std::string& body = {}) {
    // Each header passed in must bring its own line end, because the one before the body is the
    // empty line that closes the headers.
    return fmt::format("HTTP/1.1 {} X\r\nConnection: close\r\n{}\r\n{}", status, headers, body);
}
// A file of ten bytes, or as much of it as `body` has.
std::string Whole(const std::string& body, const char* tag = "a") {
    // The length is 10 whatever the body holds: an empty body suits a HEAD, and "0123" breaks off
    // after four bytes.
    return Answer(200, fmt::format("ETag: \"{}\"\r\nContent-Length: 10\r\n", tag), body);
}
std::string Part(int from, const std::string& body, const char* tag = "a") {
    // Part(4, "45") says bytes 4-5/10 with a length of 2, so a part is complete in itself even
    // when the file is not.
    return Answer(206,
                  fmt::format("ETag: \"{}\"\r\nContent-Length: {}\r\nContent-Range: bytes {}-{}/10\r\n", tag,
                              body.size(), from, from + std::ssize(body) - 1),
                  body);
}

class DownloadTest : public testing::Test {
protected:
    DownloadTest() { queue.StartDownLoad(); }
    bool Wait(const std::function<bool()>& holds) { return device.Wait(holds, 500); }

    Folder folder;
    Device device{folder.path};
    // Only a reference: the fixture doesn't own the queue, and some tests remove it themselves.
    DownloadManager& queue = DownloadManager::AddDownLoadManager();
};

TEST_F(DownloadTest, TheFileIsWholeOrNotThereWhateverTheServerAnswers) {
    const std::string file = "0123456789", head = Whole(""), cut = Whole("0123"), error = Answer(500);
    // In the first case HEAD announces ten bytes, GET brings 0123 and breaks off, a second HEAD
    // shows the same ETag, and GET@4 brings the rest. A part that doesn't fit, or a 416, discards
    // what was kept, and the whole file is asked for at once without another HEAD. A 429 or a
    // failed HEAD keeps it. Six attempts that bring nothing end the item, but those that bring new
    // bytes don't use these up, so a byte at a time still arrives after eight.
    const struct {
        const char* what;
        std::vector<std::string> answers;
        const char* asked;
        bool arrives = true;
        // Goes into autoDownloadSize. At 10 the ten-byte file is resumed; at 11 it counts as
        // small, and a broken attempt begins again from the first byte.
        int resumesFrom = 10;
    } cases[] = {
        {"goes on where it broke off", {head, cut, head, Part(4, "456789")}, "HEAD GET HEAD GET@4"},
        {"a small one begins anew", {head, cut, Whole(file)}, "HEAD GET GET", true, 11},
        {"the range is ignored", {head, cut, head, Whole(file)}, "HEAD GET HEAD GET@4"},
        {"a shorter part", {head, cut, head, Part(4, "45"), head, Part(6, "6789")}, "HEAD GET HEAD GET@4 HEAD GET@6"},
        {"another part", {head, cut, head, Part(2, "23"), Whole(file)}, "HEAD GET HEAD GET@4 GET"},
        {"an empty part", {head, cut, head, Part(4, ""), Whole(file)}, "HEAD GET HEAD GET@4 GET"},
        {"a part of a longer file", {head, cut, head, Part(4, "456789x"), Whole(file)}, "HEAD GET HEAD GET@4 GET"},
        {"parts are refused", {head, cut, head, Answer(416), Whole(file)}, "HEAD GET HEAD GET@4 GET"},
        {"parts are refused, and the whole file breaks off",
         {head, cut, head, Answer(416), Whole("012345"), head, Part(6, "6789")},
         "HEAD GET HEAD GET@4 GET HEAD GET@6"},
        {"a server that asks to wait",
         {head, cut, head, Answer(429), head, Part(4, "456789")},
         "HEAD GET HEAD GET@4 HEAD GET@4"},
        {"other content since", {Whole("", "old"), Whole("xxxx", "old"), head, Whole(file)}, "HEAD GET HEAD GET"},
        {"a part of other content", {head, cut, head, Part(4, "xxxxxx", "b"), Whole(file)}, "HEAD GET HEAD GET@4 GET"},
        {"a body without a length ends early", {head, Answer(200, "", "0123"), Whole(file)}, "HEAD GET GET", true, 11},
        {"questions are refused", {Answer(405), Whole(file)}, "HEAD GET"},
        {"a failed question keeps the part", {head, cut, error, head, Part(4, "456789")}, "HEAD GET HEAD HEAD GET@4"},
        {"a byte at a time",
         {head, Whole("0"), head, Part(1, "1"), head, Part(2, "2"), head, Part(3, "3"), head, Part(4, "4"), head,
          Part(5, "5"), head, Part(6, "6"), head, Part(7, "789")},
         "HEAD GET HEAD GET@1 HEAD GET@2 HEAD GET@3 HEAD GET@4 HEAD GET@5 HEAD GET@6 HEAD GET@7"},
        {"there is no such file", {Answer(404), Answer(404)}, "HEAD GET", false},
        {"six attempts", {head, error, error, error, error, error, error}, "HEAD GET GET GET GET GET GET", false, 11},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        Puppet server(each.answers);
        const DownloadItemRef item = queue.AddDownloadItemByUrl(each.what, server.url);
        item->autoDownloadSize = each.resumesFrom;
        ASSERT_TRUE(Wait([&] { return item->complate; }));
        EXPECT_EQ(item->successed, each.arrives);
        // A failed item must leave no file at all, since an empty one would read as an empty
        // string and not as nullopt.
        EXPECT_EQ(Files::Read(item->filePath()), each.arrives ? std::optional(file) : std::nullopt);
        EXPECT_EQ(server.Asked(), each.asked);
        // Neither the unfinished bytes nor the means to go on from them may remain, whether the
        // item succeeded or failed.
        const PartialFile part(item->filePath());
        EXPECT_FALSE(Files::Exists(part.Path()) || part.CanGoOn());
    }
}

TEST_F(DownloadTest, APictureOrSoundIsWholeWhicheverPartsTheServerSends) {
    const engine::SceneObject& view = engine::SceneObject::Create("view");
    // No HEAD is answered here, as these requests go straight to GET. In the second case the range
    // is refused, and the whole content then comes as a part that starts at 0.
    const std::vector<std::string> cases[] = {{Whole("0123"), Part(4, "45"), Part(6, "6789")},
                                              {Whole("0123"), Answer(416), Part(0, "0123456789")}};
    for (const auto& answers : cases) {
        Puppet server(answers);
        Config::abServerPath = server.url + "/";
        std::string got;
        RenewableResource::Get({.key = "song", .view = &view},
                               [&](const RenewableDownloadHandler& song) { got = song.buffer(); });
        EXPECT_TRUE(Wait([&] { return !got.empty(); }));
        EXPECT_EQ(got, "0123456789") << server.Asked();
    }
}

TEST_F(DownloadTest, WhatHasArrivedStaysInTheProgressWhileTheNextAttemptBegins) {
    Puppet server({Whole(""), Whole("0123"), Whole(""), Part(4, "456789")});
    const DownloadItemRef item = queue.AddDownloadItemByUrl("file", server.url);
    item->autoDownloadSize = 10;
    // Times ten turns the share of this ten-byte file into bytes. After the first break furthest
    // is 4, so the progress must not fall below 0.4 while the next attempt starts.
    item->LoadProcessEvent = [](DownloadItem& each) { EXPECT_GE(each.process() * 10, each.furthest); };
    ASSERT_TRUE(Wait([&] { return item->complate; }));
    EXPECT_TRUE(item->successed);
}

TEST_F(DownloadTest, WhoHasAskedForTheSizeAsksNoSecondTime) {
    Puppet server({Whole(""), Whole("0123456789")});
    const auto item = std::make_shared<DownloadItem>("file", server.url, "");
    item->autoDownloadSize = 0;
    // The download starts from within the answer to the question, so the size is already known and
    // HEAD GET is all that is asked.
    item->GetContentSize([](DownloadItem& asked) { asked.StartDown(); });
    ASSERT_TRUE(Wait([&] { return item->complate; }));
    EXPECT_EQ(server.Asked(), "HEAD GET");
}

TEST_F(DownloadTest, OnAFullDiskNothingUnfinishedStays) {
    Puppet server({Whole(""), Whole("0123"), Whole("")});
    const DownloadItemRef item = queue.AddDownloadItemByUrl("file", server.url);
    item->autoDownloadSize = 10;
    const PartialFile part(ResourceManager::PersistentPath("file"));
    // Waits for the moment between two attempts, when 0123 is kept and could be resumed. The disk
    // may only become full then, or there would be no part to clear away.
    ASSERT_TRUE(Wait([&] { return part.CanGoOn() && Files::Read(part.Path()) == "0123"; }));
    const FullDisk full;
    ASSERT_TRUE(Wait([&] { return item->complate; }));
    EXPECT_FALSE(item->successed || part.CanGoOn() || Files::Exists(part.Path()));
    EXPECT_EQ(server.Asked(), "HEAD GET HEAD") << "it would come for nothing";
}

TEST_F(DownloadTest, MoreThanUsualIsTakenOnlyOfWhatThePublisherHasSigned) {
    const core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();
    PublisherKey::Trust(keys.publicKey);
    const std::string song = Noise(300'000, 1);
    const auto signedAs = [&](const char* name) {
        return BundleWriter{.name = name, .assets = {{"song", AssetType::Audio, song}}}.Write(keys.privateKey);
    };
    const std::string bundle = signedAs("tides/audio");
    // Every case is about three times the limit of 100000 or more. Only the bundle signed as
    // tides/audio may pass it; a plain song, a bundle signed under another name and a bundle with
    // bytes added at the end are refused for good, without a second attempt.
    const struct {
        std::string comes;
        std::size_t announced;
        bool arrives;
    } cases[] = {{bundle, bundle.size(), true},
                 {song, song.size(), false},
                 {signedAs("moon/audio"), bundle.size(), false},
                 {bundle + song, bundle.size() + song.size(), false}};
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        const std::string head = fmt::format("ETag: \"a\"\r\nContent-Length: {}\r\n", each.announced);
        Puppet server({Answer(200, head), Answer(200, head, each.comes)});
        const DownloadItemRef item =
            queue.AddDownloadItemByUrl(std::to_string(&each - cases), server.url, "tides/audio");
        item->largest = 100'000;
        item->isBundle = true;
        ASSERT_TRUE(Wait([&] { return item->complate; }));
        EXPECT_EQ(item->successed, each.arrives);
        EXPECT_EQ(server.Asked(), "HEAD GET") << "it is not asked for again";
        EXPECT_FALSE(Files::Exists(PartialFile(item->filePath()).Path()));
    }
}

TEST_F(DownloadTest, PartsThatNeverEndMakeRoomForANewOne) {
    const auto part = [](const std::string& name) {
        return PartialFile(ResourceManager::PersistentPath("books/" + name)).Path();
    };
    const auto now = std::filesystem::file_time_type::clock::now();
    int hours = 0;
    // The parts are one, two and three hours old and 400 MiB each. All three together are too much
    // and 800 MiB are not, so only the oldest goes, along with its _origin file. The time is set
    // last because writing and resizing would change it.
    for (const char* name : {"new", "old", "oldest"}) {
        Files::Write(part(name) + "_origin", "");
        Files::Write(part(name), "");
        std::filesystem::resize_file(part(name), 400 << 20);  // takes no room on the disk
        std::filesystem::last_write_time(part(name), now - std::chrono::hours(++hours));
    }
    Puppet server({Whole(""), Whole("0123456789")});
    const DownloadItemRef item = queue.AddDownloadItemByUrl("file", server.url);
    item->autoDownloadSize = 10;
    ASSERT_TRUE(Wait([&] { return item->complate; }));
    EXPECT_TRUE(item->successed && Files::Exists(part("new")) && Files::Exists(part("old")));
    EXPECT_FALSE(Files::Exists(part("oldest")) || Files::Exists(part("oldest") + "_origin"));
}

TEST_F(DownloadTest, TheQueueWaitsForWhatWasRejected) {
    const std::string head = Whole(""), file = Whole("0123456789");
    // The size is set beforehand, so the first request is a GET. Its body has the wrong MD5 and is
    // rejected before the check is called. The second body fits, but the check throws, which
    // counts as a rejection too. The third passes, and only then may the queue report its end.
    Puppet server({Whole("xxxxxxxxxx"), head, file, head, file});
    const DownloadItemRef item = queue.AddDownloadItemByUrl("file", server.url);
    item->size = 10;
    item->md5 = core::Md5Text("0123456789");
    int checks = 0;
    item->DownloadTempFileCheckCorrect = [&](const std::string&) {
        if (++checks == 1) throw std::runtime_error("the check itself fails");
        return true;
    };
    bool ended = false;
    queue.downloadCompletedAction = [&] { ended = true; };
    ASSERT_TRUE(Wait([&] { return ended; }));
    EXPECT_TRUE(item->successed);
    EXPECT_EQ(server.Asked(), "GET HEAD GET HEAD GET");
}

TEST_F(DownloadTest, SmallPrioritiesAndThenTheLastAddedGoFirst) {
    Puppet server(std::vector(4, Whole("0123456789")));
    queue.maxLoading = 1;
    std::vector<std::string> order;
    // With one download at a time the order of ending is the order of starting. The stopped item
    // ends first and asks for nothing, so four answers are enough. Adding early again neither
    // makes a second item nor moves it ahead of late.
    for (const char* name : {"urgent", "early", "stopped", "late", "idle", "early"}) {
        const DownloadItemRef item = queue.AddDownloadItemByUrl(name, server.url);
        item->size = 10;
        item->priority = item->name == "urgent" ? -1 : item->name == "idle" ? 1 : 0;
        item->LoadCompletedEvent = [&](DownloadItem& ended) { order.push_back(ended.name); };
        if (item->name == "stopped") item->Stop();
    }
    bool ended = false;
    queue.downloadCompletedAction = [&] { ended = true; };
    ASSERT_TRUE(Wait([&] { return ended; }));
    EXPECT_THAT(order, ElementsAre("stopped", "urgent", "late", "early", "idle"));
}

TEST_F(DownloadTest, AnItemMayEndItsOwnQueue) {
    Puppet server({Whole(""), Whole("0123456789")});
    // Held weakly, so the test doesn't keep the item alive. It must last until its own callback
    // returns although its queue is gone, and must be freed after that.
    const std::weak_ptr item = queue.AddDownloadItemByUrl("file", server.url);
    item.lock()->LoadCompletedEvent = [&](DownloadItem&) {
        queue.Remove();
        EXPECT_FALSE(item.expired()) << "it is still running";
    };
    EXPECT_TRUE(Wait([&] { return item.expired(); }));
}

TEST_F(DownloadTest, AQueueMayEndWhileAllAreMovedOn) {
    // A second queue, so that one is removed while there are others to move on. The nested Breathe
    // must not reach the removed queue again, or ended would be more than 1 after this single
    // frame.
    DownloadManager::AddDownLoadManager();
    int ended = 0;
    queue.downloadCompletedAction = [&] {
        ++ended;
        queue.Remove();
        DownloadManager::Breathe();  // as a script may
    };
    device.Frame();
    EXPECT_EQ(ended, 1);
}

}  // namespace
