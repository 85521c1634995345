/*
 * Takes devices through updates from a real server and compares the bundles in their data folder
 * with what the publisher listed. The tests of a suite share one Publisher, whose list is emptied
 * and whose server is healed before each test, while the data folder is new each time. Most tests
 * publish an edition, update, disturb the server, the list or the files, and update again. The
 * later part runs the app in a forked child that is killed in the middle of an update or may not
 * write beyond a limit, and then starts it again on the folder it left.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/resource.h>

#include <atomic>
#include <limits>
#include <set>

#include "net/transport/HttpClient.h"
#include "resource/UpdateFixture.h"
#include "resource/bundles/PublisherKey.h"
#include "script/host/StaticCall.h"

using Resource::AssetData;
using Resource::BundleFile;
using Resource::ResourceManager;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

class UpdateTest : public testing::Test {
protected:
    // The server is started once for a suite. Its list's version goes on rising from test to test,
    // so a test may compare versions but not expect a certain one.
    static void SetUpTestSuite() { publisher = std::make_unique<Publisher>(); }
    static void TearDownTestSuite() { publisher.reset(); }
    UpdateTest() {
        // Every Publisher has new keys, and Content opens bundles in this process, which has to
        // trust them.
        Resource::PublisherKey::Trust(publisher->keys.publicKey);
        // Takes back the troubles that an earlier test told the server and may have left on.
        publisher->Tell("heal");
        // Walks a copy, since each removal changes the list.
        for (const auto& each : std::vector(publisher->list.assetDataList()))
            publisher->list.RemoveAssetDataByName(each->name);
    }

    std::string Installed(const std::string& name) const { return data + "/files/" + name; }
    // Gives the bundle's text, or "missing" when there is no file, so that one comparison covers
    // both.
    std::string Content(const std::string& name) const {
        const auto bytes = core::Files::Read(Installed(name));
        if (!bytes) return "missing";
        const auto bundle = BundleFile::FromBytes(*bytes);
        return bundle->Read(*bundle->Find("text"));
    }
    // Every bundle that the list wants, byte for byte, and nothing besides.
    void ExpectWhole() const {
        // Starts with all files on the device and strikes out the ones that are accounted for.
        // What remains was left behind, such as a part of a download or a bundle that is no longer
        // listed.
        std::set<std::string> left;
        for (const auto& each : fs::recursive_directory_iterator(data + "/files"))
            if (each.is_regular_file()) left.insert(each.path().lexically_relative(data + "/files"));
        left.erase("local.xml");
        for (const auto& each : publisher->list.assetDataList()) {
            // Compared inside EXPECT_TRUE, so a mismatch prints the bundle's name and not its
            // bytes.
            EXPECT_TRUE(core::Files::Read(Installed(each->name)) == core::Files::Read(publisher->Path(each->name)))
                << each->name;
            left.erase(each->name);
        }
        EXPECT_THAT(left, testing::IsEmpty());
    }

    std::string LocalList() const { return core::Files::Read(Installed("local.xml")).value_or(""); }

    static inline std::unique_ptr<Publisher> publisher;
    Folder folder;
    const std::string data = folder.path + "/data";
};

TEST_F(UpdateTest, FetchesWhatIsNewOrHasChangedAndDeletesWhatIsGone) {
    using State = AssetData::EState;
    publisher->Put("text/same", "one");
    publisher->Put("text/changes", "one");
    publisher->Put("text/goes", "one");
    // It stands in the list, but a bundle with this state is not fetched.
    publisher->Put("text/never", "one", State::Ignore);
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/changes"), "one");
    EXPECT_EQ(Content("text/never"), "missing");
    // An unchanged time at the end proves that the file was not written again, which equal content
    // could not.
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
    // The bundle was loaded before the update, so this fails if the loader goes on giving the old
    // asset.
    EXPECT_EQ(ResourceManager::LoadTextRes("changes", "text")->text, "two");

    // Whatever took a file away, the next start brings it back.
    core::Files::Remove(Installed("text/same"));
    // Nothing was published since, so the version is the same, and the missing file alone brings
    // about the download.
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/same"), "one");
}

// Withdrawn while the app was killed, or its own list was lost.
TEST_F(UpdateTest, WhatNoListNamesIsDeleted) {
    for (const char* name : {"text/a", "text/hotfix"}) publisher->Put(name, "one");
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    core::Files::Write(Installed("text/notes"), "mine");
    // Without its own list the device cannot tell what it once installed. It has to find the
    // withdrawn bundle by looking through the folder.
    core::Files::Remove(Installed("local.xml"));
    publisher->list.RemoveAssetDataByName("text/hotfix");
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "one");
    EXPECT_EQ(Content("text/hotfix"), "missing");
    EXPECT_EQ(core::Files::Read(Installed("text/notes")), "mine") << "it is no bundle";
}

TEST_F(UpdateTest, ANewDeviceFetchesOnlyWhatDiffersFromWhatCameWithTheApp) {
    publisher->Put("text/same", "one");
    publisher->Put("text/changed", "one");
    publisher->Publish();
    const std::string shipped = publisher->App() + "/shipped.xml";
    // This list tells the app which bundles it was shipped with. What is the same there needs no
    // download and stays "missing" in the data folder.
    publisher->list.Write(shipped);
    publisher->Put("text/changed", "two");
    publisher->Publish();
    const auto start = [&] {
        Device device(*publisher, data);
        ASSERT_TRUE(device.Update());
        EXPECT_EQ(Content("text/same"), "missing");
        EXPECT_EQ(Content("text/changed"), "two");
    };
    // The second start has a list of its own from the first and must come to the same result.
    start();
    start();
    // What was downloaded stands in front of what came with the app, also when the list of it is lost.
    publisher->Put("text/same", "two");
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    core::Files::Remove(Installed("local.xml"));
    // The publisher's text is now the one that was shipped, but the downloaded "two" still lies in
    // front of it. The test wants "one" in the data folder, so agreeing with the shipped list is
    // not enough.
    publisher->Put("text/same", "one");
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/same"), "one");
    // The app's folder is shared by the suite, and a list left there would change the later tests.
    core::Files::Remove(shipped);
}

TEST_F(UpdateTest, ANewerAppTakesNothingThatIsOlderThanWhatItBrings) {
    const auto start = [&](const char* expected) {
        Device device(*publisher, data);
        // Asked before any update, so the start itself has to remove a download that is older than
        // the app.
        EXPECT_EQ(Content("ui/mail"), "missing") << "also while there is no connection yet";
        ASSERT_TRUE(device.Update());
        EXPECT_EQ(Content("ui/mail"), expected);
    };
    publisher->Put("ui/mail", "one");
    publisher->Publish();
    start("one");
    const std::string shipped = publisher->App() + "/shipped.xml";
    // The app now claims version 1000, above the publisher's. Neither the kept "one" nor the
    // published one may be used from here on.
    core::Files::Write(shipped, "<Root version='1000'><_0 n='ui/mail' k='ui/mail' s='9' st='1' m='newer'/></Root>");
    start("missing");
    start("missing");
    publisher->Put("ui/mail", "two");
    // Publish makes it 1001, which is newer than the app, and the download is taken again.
    publisher->list.version = 1000;
    publisher->Publish();
    start("two");
    core::Files::Remove(shipped);
}

TEST_F(UpdateTest, APageInPlaceOfTheListDeletesNothing) {
    publisher->Put("text/a", "one");
    publisher->Publish();
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    core::Files::Write(publisher->Path("portal.xml"), "<html><body>Please log in</body></html>");
    // The server now answers a request for the list with this page. The update has to end all the
    // same, and no bundle may be taken as withdrawn.
    publisher->Tell("manifest portal.xml");
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "one");
}

TEST_F(UpdateTest, WhatThePublisherHasNotSignedAsThisIsNotInstalled) {
    Device device(*publisher, data);
    // Offers a file under an unsigned list that always names its true MD5, so the MD5 never stops
    // it. What decides is the bundle's signature, the name inside it and the announced size.
    const auto offer = [&](const std::string& bytes, double size) {
        core::Files::Write(publisher->Path("text/a"), bytes);
        publisher->list.GetAssetDataByName("text/a")->md5 = core::Md5Text(bytes);
        publisher->list.GetAssetDataByName("text/a")->size = size;
        ++publisher->list.version;
        publisher->list.Write(publisher->Path("wwwResourceS.xml"));
        EXPECT_TRUE(device.Update(100));
    };
    publisher->Put("text/a", "one");
    const std::string &own = publisher->keys.privateKey, foreign = core::Ed25519::MakeKeys().privateKey;
    const auto bundle = [](const char* name, const std::string& key) {
        return Resource::BundleWriter{.name = name, .assets = {{"text", Resource::AssetType::Text, "two"}}}.Write(key);
    };
    offer(*core::Files::Read(publisher->Path("text/a")), 1000);
    // Signed with a key that the app does not trust.
    offer(bundle("text/a", foreign), 1000);
    EXPECT_EQ(Content("text/a"), "one");
    // Properly signed, but as another bundle. The name belongs to what is checked, or one bundle
    // could be passed off as another.
    offer(bundle("text/b", own), 1000);
    EXPECT_EQ(Content("text/a"), "one");
    offer(bundle("text/a", own), 100);
    EXPECT_EQ(Content("text/a"), "one") << "more came than was announced";
    // The same bytes that were refused a moment ago. The announced size is a limit and need not be
    // exact.
    offer(bundle("text/a", own), 1000);
    EXPECT_EQ(Content("text/a"), "two");
}

// Whoever stands in the line can write a list, but not sign it.
TEST_F(UpdateTest, AFalseListKeepsNoLaterOneAway) {
    // Serves a list without a signature that claims the highest version there is. Its first two
    // entries aim at a file of the device's own and at a path beneath the local list's temporary
    // file. The text is returned for comparison with the list on the device.
    const auto serveFalseList = [&](int entries) {
        const auto list = publisher->list.Copy();
        list->version = std::numeric_limits<int>::max();
        for (int i = 0; i < entries; ++i) {
            constexpr const char* harmful[] = {"mail/letters", "local.xml_temp/x"};
            const std::string name = i < 2 ? harmful[i] : "text/x" + std::to_string(i);
            list->AddAssetData(std::make_shared<AssetData>(name, 0, name, "", 100));
        }
        list->Write(publisher->Path("wwwResourceS.xml"));
        return list->ToText();
    };
    const std::string letters = Installed("mail/letters");
    core::Files::Write(letters, "mine");
    Device device(*publisher, data);
    publisher->Put("text/a", "one");
    const std::string followed = serveFalseList(1000);
    ASSERT_TRUE(device.Update());
    // A device that has not yet seen a signed list follows this one.
    EXPECT_EQ(LocalList(), followed);
    serveFalseList(5000);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(LocalList(), followed) << "nobody answers for so many";

    publisher->Put("text/a", "two");
    // The signed list has a far lower version than the false one and still takes its place.
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "two");
    EXPECT_EQ(core::Files::Read(letters), "mine");
    const std::string list = LocalList();
    // Short again, so none of the thousand false entries was carried over.
    EXPECT_LT(list.size(), 1000u);
    serveFalseList(10);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(LocalList(), list) << "the publisher is known to sign";

    // As a device may have it from before.
    core::Files::Write(Installed("local.xml"), serveFalseList(100'000));
    // serveFalseList has also replaced the list on the server, so the signed one must be written
    // after it.
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/a"), "two");
    EXPECT_LT(LocalList().size(), 1000u);
}

TEST_F(UpdateTest, LayoutsAndTheirBlocksChangeTogetherOrNotAtAll) {
    const auto publish = [&](const char* content) {
        for (const char* name : {"ui/blocks", "ui/mail", "text/a"}) publisher->Put(name, content);
        // Put makes a new entry each time, so the dependency has to be set again for every
        // edition.
        publisher->list.GetAssetDataByName("ui/mail")->dependencies = "ui/blocks";
        publisher->Publish();
    };
    Device device(*publisher, data);
    publish("one");
    ASSERT_TRUE(device.Update());
    publish("two");
    publisher->Tell("http 500 ui/blocks 0");
    ASSERT_TRUE(device.Update(100));
    // "ui/mail" could be fetched, but it needs "ui/blocks", which fails, so both stay at "one".
    // "text/a" depends on neither and goes ahead.
    EXPECT_EQ(Content("ui/mail") + Content("ui/blocks") + Content("text/a"), "oneonetwo");
    publisher->Tell("heal");
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("ui/mail"), "two");
    ExpectWhole();
}

TEST_F(UpdateTest, AFailedDownloadKeepsItsOldFileAndIsTriedAtTheNextStart) {
    publisher->Put("text/a", "one");
    publisher->Put("text/b", "one");
    publisher->Publish();
    {
        Device device(*publisher, data);
        ASSERT_TRUE(device.Update());
        const auto before = publisher->list.Copy();
        // The device got this list with a signature and notes that in its own, so the copy must
        // say the same to give the same text.
        before->giver = Resource::ResourceXmlData::Giver::Publisher;
        publisher->Put("text/b", "two, and longer");
        publisher->Put("text/a", "two");
        publisher->Publish();
        publisher->Tell("http 404 text/b 0");
        ASSERT_TRUE(device.Update());
        EXPECT_EQ(Content("text/a"), "two");
        EXPECT_EQ(Content("text/b"), "one");
        // The expected list is the earlier edition with the new entry for "text/a" alone. It has
        // the old version and the old "text/b", so the next start sees that something is still to
        // be done.
        before->AddAssetData(publisher->list.GetAssetDataByName("text/a"));
        EXPECT_EQ(LocalList(), before->ToText());
    }
    publisher->Tell("heal");
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(Content("text/b"), "two, and longer");
}

TEST_F(UpdateTest, WhatIsNeededWaitsForTheReaderToTryAgain) {
    publisher->Put("text/a", "one");
    Device device(*publisher, data);
    Resource::DownloadManager& queue = Resource::DownloadManager::AddDownLoadManager();
    const auto item =
        queue.AddDownloadItemByUrl("a", publisher->addresses.GetText("content") + "android/UI_10013/text/a", "text/a");
    // The item is one that must arrive, so after the failure it stays the current task until
    // somebody asks for another try.
    item->isNeedDownloadThenComplated = true;
    publisher->Tell("http 404 text/a");
    queue.StartDownLoad();
    // `complate` says that the attempt is over, not that it went well, which is what `successed`
    // is for.
    ASSERT_TRUE(device.Wait([&] { return item->complate; }));
    EXPECT_FALSE(item->successed);
    publisher->Tell("heal");
    queue.TryCurrentTask();
    ASSERT_TRUE(device.Wait([&] { return item->successed; }, 10));
    EXPECT_EQ(Content("text/a"), "one");
}

// An update is taken back while a device has a part of it.
TEST_F(UpdateTest, AnOlderListComesBack) {
    const auto publish = [&](const char* content) {
        publisher->Put("text/a", content);
        publisher->Put("text/b", content);
        publisher->Publish();
    };
    publish("one");
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    publish("two");
    publisher->Tell("http 404 text/b");
    ASSERT_TRUE(device.Update());
    publisher->Tell("heal");
    // If the first edition was 5, the second was 6. Less two and raised again by Publish it is 5,
    // so the version on offer is below the one the device was half way to.
    publisher->list.version -= 2;
    publish("one");
    ASSERT_TRUE(device.Update());
    ExpectWhole();
}

TEST_F(UpdateTest, AForcedBundleComesWithEveryNewVersion) {
    publisher->Put("text/a", "one", AssetData::EState::Force);
    publisher->Publish();
    Device device(*publisher, data);
    // The first update fetches the bundle. The second meets the same version and fetches nothing.
    for (const std::size_t fetched : {1, 0}) {
        ASSERT_TRUE(device.Update());
        EXPECT_EQ(ResourceManager::updateResList.size(), fetched);
    }
    // Only the version rises here while the bundle's bytes stay the same, and a forced bundle is
    // fetched even so.
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(ResourceManager::updateResList.size(), 1u);
}

TEST_F(UpdateTest, TheListIsAskedForOnceASecondUntilItComes) {
    publisher->Put("text/a", "one");
    publisher->Publish();
    core::Files::Write(Installed("local.xml"), "<Root vers");  // counts as none
    publisher->Tell("http 500 wwwResourceS 3");
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update(5));
    // Three failures with a second after each make at least three seconds of app time before the
    // list comes.
    EXPECT_GE(device.engine.time.app, 3);
    ExpectWhole();
}

// Scripts may ask for it at any time.
TEST_F(UpdateTest, TheListIsReadOnceInAStart) {
    // Counts how often a name appears in the server's record of requests.
    const auto count = [](const char* file) {
        const std::string fetched = publisher->Tell("fetched");
        int found = 0;
        for (std::size_t at = 0; (at = fetched.find(file, at)) != fetched.npos; ++at) ++found;
        return found;
    };
    const auto ask = [] { ASSERT_TRUE(Quelba::CallStatic(ResourceManager::StaticType(), "DownServerXml", {})); };
    publisher->Publish();
    Device device(*publisher, data);
    const int before = count("wwwResourceS");
    ResourceManager::StartDonwload();
    // Asked once while the first request is on its way and once more after the update. Neither may
    // lead to a second request.
    ask();
    ASSERT_TRUE(device.Wait([] { return ResourceManager::isDownloadXmlRes; }));
    ask();
    // A request that serves as a marker: the count below is read after the server has recorded it,
    // so a second request for the list would have had time to show up.
    HttpClient::Send(nullptr, {.url = MainLogic::downServerUIVersionPath() + "/last"});
    ASSERT_TRUE(device.Wait([&] { return count("/last") > 0; }));
    EXPECT_EQ(count("wwwResourceS"), before + 1);
}

// Both happen to the texts, which are read before the update.
TEST_F(UpdateTest, NothingOutOfDateIsGivenOutAfterwards) {
    const auto loadLater = [](Device& device, const char* bundle) {
        // Empty until the callback has run, so that no answer differs from an answer without an
        // asset.
        std::optional<std::string> text;
        ResourceManager::LoadTextRes(bundle, "text", true,
                                     [&](const Resource::TextRef& asset) { text = asset ? asset->text : ""; });
        device.Wait([&] { return text.has_value(); });
        return text;
    };
    publisher->Put("text/shipped", "one");
    // One bundle lies with the app and the other in the data folder, and no list names either.
    // Both can be loaded before the first update.
    core::Files::Write(publisher->App() + "/bundles/text/shipped", *core::Files::Read(publisher->Path("text/shipped")));
    publisher->Put("text/orphan", "one");
    core::Files::Write(Installed("text/orphan"), *core::Files::Read(publisher->Path("text/orphan")));
    Device device(*publisher, data);
    for (const char* bundle : {"shipped", "orphan"}) {
        // Loading them here puts the old assets in use, so the update has to replace what was
        // already given out.
        EXPECT_EQ(loadLater(device, bundle), "one");
        publisher->Put(std::string("text/") + bundle, "two");
    }
    ResourceManager::RemoveObjectRes("orphan", "another");  // takes the loader, and leaves its other assets
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    for (const char* bundle : {"shipped", "orphan"}) EXPECT_EQ(loadLater(device, bundle), "two") << bundle;
}

TEST_F(UpdateTest, ALargeDownloadGoesOnInTheNextRun) {
    publisher->Put("text/large", Noise(3'000'000, 1));
    publisher->Publish();
    publisher->Tell("cut 1000000");
    const std::string part = Installed("_parts/text/large_temp"), first = folder.path + "/first";
    // Two runs that stop half way. The first ends as soon as anything has arrived, the second once
    // the part is larger than the first connection could make it.
    for (const std::uint64_t arrived : {0, 1'000'000}) {
        Device device(*publisher, data);
        ResourceManager::StartDonwload();
        ASSERT_TRUE(device.Wait([&] { return core::Files::Exists(part) && core::Files::Size(part) > arrived; }, 10));
    }
    // A second name for the same file on disk. If the download ends in that very file it was
    // continued, while one begun anew would be another file.
    fs::create_hard_link(part, first);
    // As earlier versions of the app left it.
    core::Files::MakeFolders(Installed("text"));
    // The part and its companion are moved together to the old place, and the new folder is
    // removed, so nothing else is left to go on from.
    for (const char* name : {"text/large_temp", "text/large_temp_origin"})
        fs::rename(Installed("_parts/") + name, Installed(name));
    fs::remove_all(Installed("_parts"));
    publisher->Tell("heal");
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update());
    ExpectWhole();
    EXPECT_TRUE(fs::equivalent(first, Installed("text/large"))) << "it began anew";
}

TEST_F(UpdateTest, ACacheOnTheWayKeepsNoEditionAway) {
    publisher->Tell("cache");
    Device device(*publisher, data);
    for (const char* edition : {"one", "two"}) {
        // The same address gives other bytes in each round, and an answer stored from the first
        // round must not be taken for the second edition.
        publisher->Put("text/a", edition);
        publisher->Publish();
        ASSERT_TRUE(device.Update());
        EXPECT_EQ(Content("text/a"), edition);
    }
}

// A cache on the way goes on giving the earlier one.
TEST_F(UpdateTest, ALargeFileThatIsNotTheListedOneHoldsNobodyUp) {
    publisher->Put("text/large", Noise(4'000'000, 1));
    publisher->Publish();
    // Put replaces the served file, but there is no Publish after it. The server's list still
    // names the first noise while the file holds the second.
    publisher->Put("text/large", Noise(4'000'000, 2));
    Device device(*publisher, data);
    // The update has to end although this file can never match, and what came is not installed.
    ASSERT_TRUE(device.Update(10));
    EXPECT_EQ(Content("text/large"), "missing");
}

TEST_F(UpdateTest, AFolderThatCannotBeListedKeepsNothingElseBack) {
    for (const char* name : {"text/a", "ui/mail"}) publisher->Put(name, "one");
    publisher->Publish();
    // A plain file stands where the folder "ui" should be, so nothing can be listed or stored in
    // it.
    core::Files::Write(Installed("ui"), "what a damaged disk has left");
    Device device(*publisher, data);
    ASSERT_TRUE(device.Update(100));
    EXPECT_EQ(Content("text/a"), "one");
}

// --- The app as a process of its own

class KillTest : public UpdateTest {
protected:
    KillTest() {
        // The flags are built in the shared memory before any fork, so parent and child use the
        // same ones.
        new (shared) Shared;
        core::Files::Write(outside + "/precious", "mine");
        core::Files::MakeFolders(data);
    }
    ~KillTest() override { munmap(shared, sizeof(Shared)); }

    // Gives the process once its update has begun. With `room`, no file can grow beyond so many bytes.
    int Start(rlim_t room = RLIM_INFINITY) noexcept {
        // Reset before the fork. A progress of -1 means that the child's update has not begun.
        shared->progress = -1;
        shared->ended = false;
        // The parent waits for the first sign of progress, or for the child's end, which would
        // otherwise leave it waiting for ever.
        if (const int child = fork()) {
            while (shared->progress < 0 && !HasEnded(child)) std::this_thread::sleep_for(100us);
            return child;
        }
        // Wherever else a program would write, it is seen.
        for (const char* place : {"HOME", "TMPDIR", "XDG_DATA_HOME"}) setenv(place, outside.c_str(), 1);
        fs::current_path(outside);
        // From here on this is the child. Start is noexcept, so an exception ends the child and
        // does not lead it back into the test runner.
        Device device(*publisher, data);
        // The earlier run may have been killed between the two. A start on a layout that does not
        // fit its blocks ends with 2, which the tests take as a failure.
        if (Content("ui/mail") != Content("ui/blocks")) _exit(2);
        // Beyond the limit the system would end the process with this signal. Ignored, the write
        // fails with an error that the app has to handle, as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{room, room};
        // Set after the start, so that it meets the update alone.
        if (room != RLIM_INFINITY) setrlimit(RLIMIT_FSIZE, &limit);
        ResourceManager::StartDonwload();
        const auto ended = [&] {
            ResourceManager::UpdateProcess();
            shared->progress = ResourceManager::process;
            // `ended` is set in the same step that ends the wait, so the parent can tell a kill
            // during the update from one that came too late.
            return shared->ended = ResourceManager::isDownloadXmlRes;
        };
        // `_exit` runs no destructors. The child has copies of the parent's objects, and their end
        // would kill the server and remove the folders that the parent still uses.
        _exit(device.Wait(ended, 100) ? 0 : 1);
    }
    static bool HasEnded(int child) {
        siginfo_t info{};
        // WNOWAIT leaves the child's status in place for StatusOf, and WNOHANG returns at once
        // with a pid of 0 while the child still runs. An error means that there is no such child.
        return waitid(P_PID, static_cast<id_t>(child), &info, WEXITED | WNOHANG | WNOWAIT) != 0 || info.si_pid != 0;
    }
    static int StatusOf(int child) {
        // Keeps -1 if there is nothing to wait for, which none of the callers takes for success.
        int status = -1;
        waitpid(child, &status, 0);
        return status;
    }

    // Old or new, none is half a file.
    void ExpectNoneHalf() const {
        for (const auto& each : core::Files::List(Installed("text"))) {
            // Opens every bundle and checks all of it, since a file cut off in its later part
            // could still open.
            EXPECT_NO_THROW(BundleFile::Open(Installed("text/" + each.name))->CheckAll()) << each.name;
        }
    }
    // A folder's time changes also when something comes and goes in it.
    std::map<fs::path, fs::file_time_type> Surroundings() const {
        // Takes the times of all that lies around the data folder, in the test's folder and the
        // app's. Two equal maps mean that nothing was added, removed or written there.
        std::map<fs::path, fs::file_time_type> times;
        for (const std::string& top : {folder.path, publisher->App()}) {
            times[top] = fs::last_write_time(top);
            for (const auto& each : fs::recursive_directory_iterator(top))
                if (!each.path().string().starts_with(data)) times[each] = each.last_write_time();
        }
        return times;
    }

    struct Shared {
        std::atomic<float> progress;
        std::atomic<bool> ended;
    };
    // Shared between the processes: with private memory the fork would give each its own copy, and
    // the parent would not see the child's progress.
    Shared* const shared =
        static_cast<Shared*>(mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const std::string outside = folder.path + "/outside";
};

// The parameter is the first round's number, which picks the first trouble, and also the seed for
// sizes and moments.
class KilledTest : public KillTest, public testing::WithParamInterface<unsigned> {};

// Whatever the server does and whenever the app dies, the next start against a healthy server ends whole.
TEST_P(KilledTest, AtTenMoments) {
    constexpr unsigned kKills = 10;
    constexpr unsigned kBundles = 24;
    // The bundles have from 20,000 to just under 620,000 bytes, so with this limit some can be
    // written and others cannot.
    constexpr rlim_t kNearlyFull = 100'000;
    const struct {
        const char* commands;
        bool large = false;  // only a file of 8 MB or more is asked for in parts
        rlim_t room = RLIM_INFINITY;
    } troubles[] = {
        {"heal", true},
        {"cut 30000"},
        {"cut 2000000", true},
        {"cut 5000000\nranges off", true},
        {"http 500 text 9"},
        {"http page text 12"},
        {"http page"},
        {"http 404 text/b1"},
        {"slow 3000000"},
        {"http 503 UI_10013 2"},
        {"heal", true, kNearlyFull},
    };
    // Each entry's save path leads out of the folder for downloads. From "data/files" two steps up
    // is the test's folder, where "outside/precious" lies.
    const std::pair<const char*, std::string> escapes[] = {
        {"text/up", "../../outside/precious"}, {"text/root", outside + "/precious"}, {"text/new", "a/../../../new/b"}};

    // Taken before the first round and compared after the last, so a write outside the data folder
    // in between shows up.
    const auto surroundings = Surroundings();
    std::mt19937 random(GetParam());
    const auto change = [&](const std::string& name, std::size_t size) { publisher->Put(name, Noise(size, random())); };

    // Every round moves on to the next trouble, but only those that were killed during their
    // update count. The loop therefore runs longer than ten rounds when updates end first.
    for (unsigned round = GetParam(), kills = 0; kills < kKills; ++round) {
        ASSERT_LT(round, GetParam() + 100) << "the updates end before they are killed";
        const auto& trouble = troubles[round % std::size(troubles)];
        SCOPED_TRACE("round " + std::to_string(round) + ": " + trouble.commands);
        // Up to ten of the 24 bundles get new bytes, as a name may come up twice. One more is
        // taken off the list below, if it is there at all.
        for (int i = 0; i < 10; ++i)
            change("text/b" + std::to_string(random() % kBundles), 20'000 + random() % 600'000);
        if (trouble.large) change("text/large", 8'100'000);
        for (const char* linked : {"ui/blocks", "ui/mail"}) publisher->Put(linked, std::to_string(round));
        publisher->list.GetAssetDataByName("ui/mail")->dependencies = "ui/blocks";
        publisher->list.RemoveAssetDataByName("text/b" + std::to_string(random() % kBundles));
        for (const auto& [name, savePath] : escapes) {
            publisher->Put(name, "evil");
            publisher->list.GetAssetDataByName(name)->path = savePath;
        }
        publisher->Publish();
        // "heal" comes first, so the trouble of the last round does not add to this one.
        publisher->Tell(std::string("heal\n") + trouble.commands);

        // The moment is a place of the bar, so that it lies inside the update on any machine. Some bars never get
        // there.
        const float moment = std::uniform_real_distribution(-0.1f, 1.f)(random);
        const int child = Start(trouble.room);
        // A limit of 100 to 399 ms for bars that stop before the chosen place.
        const auto latest = std::chrono::steady_clock::now() + 100ms + 1ms * (random() % 300);
        while (shared->progress < moment && !shared->ended && std::chrono::steady_clock::now() < latest)
            std::this_thread::sleep_for(100us);
        // Up to 2 ms more, so that the kill is not tied to the instant at which the bar moves.
        std::this_thread::sleep_for(1us * (random() % 2000));
        kill(child, SIGKILL);
        const int status = StatusOf(child);
        // Either the update ended before the kill or the kill ended it. Any other status means
        // that the app failed or crashed by itself.
        ASSERT_TRUE(status == 0 || (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL))
            << "it ended by itself: " << status;
        kills += !shared->ended;
        ExpectNoneHalf();
        // In every fourth round the damage stays for the next one, so a start must also cope with
        // two in a row. After the last kill the full check is made in any case.
        if (round % 4 == 0 && kills < kKills) continue;  // the next trouble meets what this one left

        // These entries could never be installed as listed, and ExpectWhole asks for every bundle
        // in the list.
        for (const auto& [name, savePath] : escapes) publisher->list.RemoveAssetDataByName(name);
        publisher->WriteList();  // under the same version
        publisher->Tell("heal");
        ASSERT_EQ(StatusOf(Start()), 0);
        ExpectWhole();
    }
    EXPECT_TRUE(Surroundings() == surroundings);
    EXPECT_EQ(core::Files::Read(outside + "/precious"), "mine");
}
// Parts that run side by side. Each begins with other troubles.
INSTANTIATE_TEST_SUITE_P(First, KilledTest, testing::Values(0));
// There are eleven troubles, so 12, 24, 36 and 48 begin with the second, third, fourth and fifth,
// while the first part begins at 0.
INSTANTIATE_TEST_SUITE_P(Second, KilledTest, testing::Values(12));
INSTANTIATE_TEST_SUITE_P(Third, KilledTest, testing::Values(24));
INSTANTIATE_TEST_SUITE_P(Fourth, KilledTest, testing::Values(36));
INSTANTIATE_TEST_SUITE_P(Fifth, KilledTest, testing::Values(48));

TEST_F(KillTest, OnAFullDiskTheStartGoesOnWithWhatIsThere) {
    publisher->Put("text/a", "one");
    publisher->Publish();
    ASSERT_EQ(StatusOf(Start()), 0);
    const std::string list = LocalList();
    publisher->Put("text/a", "two");
    publisher->Put("text/b", "two");
    publisher->Publish();
    // No file may grow beyond 50 bytes, so neither a bundle nor a new list fits. The update has to
    // end all the same, and the old bundle and the old list stay.
    ASSERT_EQ(StatusOf(Start(50)), 0);
    EXPECT_EQ(Content("text/a"), "one");
    EXPECT_EQ(Content("text/b"), "missing");
    EXPECT_EQ(core::Files::List(Installed("text")).size(), 1u) << "a useless part takes room";
    EXPECT_EQ(LocalList(), list);
    // With room again the next start catches up, since the kept list still names the old edition.
    ASSERT_EQ(StatusOf(Start()), 0);
    ExpectWhole();
}

}  // namespace
