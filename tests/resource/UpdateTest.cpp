#include <gtest/gtest.h>
#include <sys/resource.h>

#include "resource/UpdateFixture.h"

using Resource::AssetData;
using Resource::BundleFile;
using Resource::ResourceManager;
namespace fs = std::filesystem;

namespace {

class UpdateTest : public testing::Test {
protected:
    static void SetUpTestSuite() { publisher = std::make_unique<Publisher>(); }
    static void TearDownTestSuite() { publisher.reset(); }
    UpdateTest() {
        publisher->Tell("heal");
        for (const auto& each : std::vector(publisher->list.assetDataList()))
            publisher->list.RemoveAssetDataByName(each->name);
    }

    std::string Installed(const std::string& name) const { return data + "/files/" + name; }
    std::string Content(const std::string& name) const {
        const auto bytes = core::Files::Read(Installed(name));
        if (!bytes) return "missing";
        const auto bundle = BundleFile::FromBytes(*bytes);
        return bundle->Read(*bundle->Find("text"));
    }
    // Every bundle that the list wants, byte for byte, and nothing besides.
    void ExpectWhole() const {
        std::size_t files = 0;
        for (const auto& each : publisher->list.assetDataList()) {
            EXPECT_TRUE(core::Files::Read(Installed(each->name)) == core::Files::Read(publisher->Path(each->name)))
                << each->name;
            ++files;
        }
        for (const auto& each : fs::recursive_directory_iterator(data + "/files"))
            if (each.is_regular_file() && each.path().filename() != "local.xml") --files;
        EXPECT_EQ(files, 0u) << "something is left over";
    }

    static inline std::unique_ptr<Publisher> publisher;
    Folder folder;
    const std::string data = folder.path + "/data";
};

TEST_F(UpdateTest, FetchesWhatIsNewOrHasChangedAndDeletesWhatIsGone) {
    using State = AssetData::EState;
    publisher->Put("text/same", "one");
    publisher->Put("text/changes", "one");
    publisher->Put("text/goes", "one");
    publisher->Put("text/never", "one", State::Ignore);
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/changes"), "one");
    EXPECT_EQ(Content("text/never"), "missing");
    const auto before = fs::last_write_time(Installed("text/same"));

    publisher->Put("text/changes", "two");
    publisher->Put("text/comes", "two");
    publisher->list.RemoveAssetDataByName("text/goes");
    publisher->Publish();
    // The old one is in use.
    EXPECT_EQ(ResourceManager::LoadTextRes("changes", "text")->text, "one");
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/changes"), "two");
    EXPECT_EQ(Content("text/comes"), "two");
    EXPECT_EQ(Content("text/goes"), "missing");
    EXPECT_EQ(fs::last_write_time(Installed("text/same")), before);
    EXPECT_EQ(ResourceManager::LoadTextRes("changes", "text")->text, "two");

    // Whatever took a file away, the next start brings it back.
    core::Files::Remove(Installed("text/same"));
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/same"), "one");
}

TEST_F(UpdateTest, APageInPlaceOfTheListDeletesNothing) {
    publisher->Put("text/a", "one");
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    core::Files::Write(publisher->Path("portal.xml"), "<html><body>Please log in</body></html>");
    publisher->Tell("manifest portal.xml");
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "one");
}

TEST_F(UpdateTest, AFailedDownloadKeepsItsOldFileAndIsTriedAtTheNextStart) {
    publisher->Put("text/a", "one");
    publisher->Put("text/b", "one");
    publisher->Publish();
    {
        Device device(*publisher, data);
        ASSERT_TRUE(device.Update());
        publisher->Put("text/a", "two");
        publisher->Put("text/b", "two");
        publisher->Publish();
        publisher->Tell("http 404 text/b 0");
        ASSERT_TRUE(device.Update());
        EXPECT_EQ(Content("text/a"), "two");
        EXPECT_EQ(Content("text/b"), "one");
    }
    publisher->Tell("heal");
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/b"), "two");
}

TEST_F(UpdateTest, WhatIsNeededWaitsForTheReaderToTryAgain) {
    publisher->Put("text/a", "one");
    Device device(*publisher, data);
    Resource::DownloadManager& queue = Resource::DownloadManager::AddDownLoadManager();
    const auto item =
        queue.AddDownloadItemByUrl("a", publisher->addresses.GetText("content") + "android/UI_10013/text/a", "text/a");
    item->isNeedDownloadThenComplated = true;
    publisher->Tell("http 404 text/a");
    queue.StartDownLoad();
    ASSERT_TRUE(device.Wait([&] { return item->complate; }));
    EXPECT_FALSE(item->successed);
    publisher->Tell("heal");
    queue.TryCurrentTask();
    ASSERT_TRUE(device.Wait([&] { return item->successed; }, 5, 10));
    EXPECT_EQ(Content("text/a"), "one");
}

// An update is taken back while a device has a part of it.
TEST_F(UpdateTest, AnOlderListComesBackAfterACrash) {
    publisher->Put("text/a", "one");
    publisher->Put("text/slow", "one");
    publisher->Publish();
    const auto version = publisher->list.version;
    Device(*publisher, data).Update();
    {
        Device device(*publisher, data);
        publisher->Put("text/a", "two");
        publisher->Put("text/slow", "two");
        publisher->Publish();
        publisher->Tell("http 500 text/slow 0");
        ResourceManager::StartDonwload();
        ASSERT_TRUE(device.Wait([&] { return Content("text/a") == "two"; }));
    }
    publisher->Tell("heal");
    publisher->Put("text/a", "one");
    publisher->Put("text/slow", "one");
    publisher->list.version = version - 1;
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "one");
    EXPECT_EQ(Content("text/slow"), "one");
}

TEST_F(UpdateTest, NamesInTheListCannotLeadOutOfTheFolder) {
    core::Files::Write(folder.path + "/precious", "mine");
    publisher->Put("text/a", "one");
    publisher->Put("text/evil", "one");
    publisher->list.GetAssetDataByName("text/evil")->path = "../../precious";
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "one");
    EXPECT_EQ(core::Files::Read(folder.path + "/precious"), "mine");

    // Its own list cannot make it delete anything outside, either.
    publisher->list.RemoveAssetDataByName("text/evil");
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(core::Files::Read(folder.path + "/precious"), "mine");
}

TEST_F(UpdateTest, ALargeDownloadGoesOnWhereItBrokeOff) {
    const std::string content = Noise(9'000'000, 1);
    publisher->Put("text/large", content);
    publisher->Publish();
    publisher->Tell("cut 4000000");  // no single answer brings it all
    {
        Device device(*publisher, data);
        ResourceManager::StartDonwload();
        ASSERT_TRUE(device.Wait([&] { return core::Files::Exists(Installed("text/large_temp")); }));
    }
    // Also in the next run of the app.
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update(20, 30));
    EXPECT_TRUE(Content("text/large") == content);

    // What is left of older content is not mixed with the new.
    core::Files::Write(Installed("text/large_temp"), std::string(5'000'000, 'x'));
    publisher->Put("text/large", Noise(9'000'000, 2));
    publisher->Publish();
    publisher->Tell("heal");
    ASSERT_TRUE(device.Update(20, 30));
    ExpectWhole();
}

// Whatever the server does and whenever the app dies, the next start against a healthy server ends whole.
TEST_F(UpdateTest, KilledAtFiftyMoments) {
    core::Files::Write(folder.path + "/beside", "mine");
    for (unsigned i = 0; i < 24; ++i) publisher->Put("text/b" + std::to_string(i), Noise(20000 + 9000 * i, i));
    publisher->Put("text/large", Noise(9'000'000, 99));

    // Gives the child's process once its update has begun.
    const auto start = [&](bool full) {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        const int child = fork();
        char begun = 0;
        if (child != 0) {
            close(ends[1]);
            EXPECT_EQ(read(ends[0], &begun, 1), 1);
            close(ends[0]);
            return child;
        }
        bool ended = false;
        {
            Device device(*publisher, data);
            if (full) {
                signal(SIGXFSZ, SIG_IGN);
                const rlimit little{100'000, 100'000};
                setrlimit(RLIMIT_FSIZE, &little);
            }
            (void)!write(ends[1], &begun, 1);
            ended = device.Update(60, 30);
        }
        _exit(ended ? 0 : 1);
    };
    const char* const troubles[] = {
        "heal",         "cut 30000",        "ranges off\ncut 5000000", "http 500 text 3", "http page",
        "slow 3000000", "http 404 text/b1", "cut 200000\nranges off",  "slow 900000",     "http 503 UI_10013 2"};
    std::mt19937 random(7);
    for (unsigned round = 0; round < 50; ++round) {
        publisher->Put("text/b" + std::to_string(round % 24), Noise(30000 + 7000 * round, 1000 + round));
        if (round % 7 == 0) publisher->Put("text/large", Noise(9'000'000, 2000 + round));
        publisher->Publish();
        publisher->Tell(std::string("heal\n") + troubles[round % std::size(troubles)]);
        const int child = start(round == 25);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 120'000));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        if (round % 3 == 0) continue;  // the next one meets what this one left

        publisher->Tell("heal");
        const int healthy = start(false);
        int status = 1;
        waitpid(healthy, &status, 0);
        ASSERT_EQ(status, 0) << "round " << round;
        ExpectWhole();
    }
    EXPECT_EQ(core::Files::List(folder.path).size(), 2u);
    EXPECT_EQ(core::Files::Read(folder.path + "/beside"), "mine");
}

}  // namespace
