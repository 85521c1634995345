// A book's files on their way from a real content server onto the device. reading/test_downloads.py has what the reader
// sees of it.

#include <dlfcn.h>

#include <atomic>
#include <cerrno>
#include <cstdio>

#include "core/TemporaryFolder.h"
#include "hotfix/ScriptManager.h"
#include "resource/UpdateFixture.h"
#include "resource/bundles/PublisherKey.h"
#include "script/Script.h"
#include "story/data/DataFixture.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

using namespace testing;
using core::Files;
using enum DownloadData::DownLoadType;

namespace {
// While this is true, the fwrite below refuses whatever is not meant for stdout or stderr. It
// outlives a test, as it is global, so a test that sets it must leave it false. It is atomic
// because fwrite may be called from any thread.
std::atomic<bool> isOverQuota = false;
}  // namespace

// All that arrives is written by it. What a quota refuses, the disk has room for.
extern "C" std::size_t fwrite(const void* data, std::size_t size, std::size_t count, std::FILE* file) {
    // RTLD_NEXT finds the definition that comes after this one in the search order, which is the C
    // library's. A plain call of fwrite would end up here again without end. The static keeps the
    // lookup to the first call.
    static const auto usual = reinterpret_cast<decltype(&fwrite)>(dlsym(RTLD_NEXT, "fwrite"));
    // Both output streams pass even under the quota, or the messages of a failing test would be
    // lost.
    if (!isOverQuota || file == stdout || file == stderr) return usual(data, size, count, file);
    errno = EDQUOT;
    return 0;
}

namespace {

using Down = ZelGameDownLogic;
// They have the length of a hash but belong to no bundle that is written here. A list with one of
// them therefore names a version that the server cannot deliver.
const std::string kOld(32, '1'), kNew(32, '2');

// These tests start no transfer. They put files, recorded hashes and the list in place by hand and
// then ask the static classes what they make of them.
class BookCache : public DataFixture {
protected:
    BookCache() {
        ZelBookManager::Init();
        Down::LoadInit();
    }
};

TEST_F(BookCache, NamesKeysAndFiles) {
    // The key joins type and name with an underscore, the path with a slash, both in lower case:
    // Park gives background_park and background/park. The type profab is spelled prefab in both.
    // Audio and scriptableobject have no folder of their own, and a slash inside a name stays in
    // the key, as in atlas_a/b.
    const std::tuple<DownLoadType, const char*, const char*, const char*> cases[] = {
        {background, "Park", "background_park", "background/park"},
        {profab, "Box", "prefab_box", "prefab/box"},
        {audio, "audio", "audio", "audio"},
        {scriptableobject, "Rules", "rules", "rules"},
        {atlas, "a/b", "atlas_a/b", "atlas/a/b"}};
    for (const auto& [type, name, key, path] : cases) {
        EXPECT_EQ(DownloadData(type, name).GetKey(), key);
        EXPECT_EQ(Down::GetSavePath(type, name), ZelBookManager::bookPathFolder + "/tides/" + path);
    }
    // A name that is empty or leads out of the book's folder yields an empty path and no
    // exception, so whoever calls GetSavePath has to expect one. AddBook throws for such an id
    // instead.
    for (const char* name : {"../../other/book", "", ".."}) EXPECT_EQ(Down::GetSavePath(background, name), "") << name;
    for (const char* id : {"", "..", "a/../.."}) EXPECT_ANY_THROW(ZelBookManager::AddBook(id)) << id;
}

TEST_F(BookCache, WhatIsNeeded) {
    const core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();
    // The bundles below are signed with this pair's private key. Without the trust in its public
    // half they would count as damaged, and the cases with a file in place would fail.
    Resource::PublisherKey::Trust(keys.publicKey);
    const std::string bytes = Resource::BundleWriter{"x"}.Write(keys.privateKey);
    // Before the call: is the file there, which hash is recorded for it and which one is listed.
    // After it: is a download needed and is the file still there. In the second row the list has
    // gone from kOld to kNew, so a download is needed, yet the old file stays usable until then. A
    // ui file matters only while it is listed: unlisted it is not fetched, and in the last row one
    // that is there is removed.
    const struct {
        DownLoadType type;
        bool there;
        std::string installed, listed;
        bool needed, stays;
    } cases[] = {
        {background, true, kOld, kOld, false, true}, {background, true, kOld, kNew, true, true},
        {background, true, "", "", false, true},     {background, false, kOld, kOld, true, false},
        {background, false, "", "", true, false},    {ui, false, "", kNew, true, false},
        {ui, false, "", "", false, false},           {ui, true, kOld, "", false, false},
    };
    for (const auto& each : cases) {
        // The trace shows the row's index, as each refers to the array's own element.
        SCOPED_TRACE(&each - cases);
        const DownloadData item(each.type, "x");
        const std::string file = Down::GetSavePath(each.type, "x");
        Files::Remove(file);
        if (each.there) Files::Write(file, bytes);
        InstalledHash::Record(item.GetKey(), each.installed);
        ZelResourceManager::hash128Dict = {{item.GetKey(), each.listed}};
        // This call also tidies up, so the two checks after it depend on it: it removes a ui file
        // that is no longer listed and drops the recorded hash of a file that is not there. A hash
        // never outlives its file, or a later file could pass for that version.
        EXPECT_EQ(DownloadDataExt::IsNeedDown(item), each.needed);
        EXPECT_EQ(Files::Exists(file), each.stays);
        EXPECT_TRUE(each.stays || InstalledHash::Of(item.GetKey()) == InstalledHash::kNone);
    }
    // The hash in the settings may be another book's.
    const DownloadData item(background, "x");
    Files::Write(Down::GetSavePath(background, "x"), bytes);
    // The record says kOld both times, so it cannot decide. If the list names the hash of the
    // bytes on the disk, nothing is fetched, although the record differs from it. With kNew
    // neither the record nor the bytes fit.
    for (const auto& [listed, needed] : {std::pair{Resource::BundleWriter::HashOf(bytes), false}, {kNew, true}}) {
        InstalledHash::Record(item.GetKey(), kOld);
        ZelResourceManager::hash128Dict = {{item.GetKey(), listed}};
        EXPECT_EQ(DownloadDataExt::IsNeedDown(item), needed);
    }
    // The list still names kNew from the last round. A record that agrees with it is enough,
    // although the bytes have another hash.
    InstalledHash::Record(item.GetKey(), kNew);
    EXPECT_FALSE(DownloadDataExt::IsNeedDown(item));
    // Without its first byte the file is no bundle any more, and a fitting record does not help
    // it.
    Files::Write(Down::GetSavePath(background, "x"), bytes.substr(1));
    EXPECT_TRUE(DownloadDataExt::IsNeedDown(item));
    // The app that fetched it may have trusted another publisher.
    InstalledHash::OnNewList();
    // This bundle is whole, but a fresh key has signed it that PublisherKey was not told to trust.
    // It has to be fetched again like a damaged one.
    Files::Write(Down::GetSavePath(background, "x"),
                 Resource::BundleWriter{"x"}.Write(core::Ed25519::MakeKeys().privateKey));
    EXPECT_TRUE(DownloadDataExt::IsNeedDown(item));
    // A background may also be a colour, written as a code or as a name. There is no file behind
    // it, so nothing is to be fetched.
    for (const char* colour : {"#fff", "Black"}) EXPECT_FALSE(DownloadDataExt::IsNeedDown({background, colour}));
}

TEST_F(BookCache, TheListOfHashes) {
    // In turn: nothing at all, the sign-in page of a network, a version that is no number, a key
    // that comes twice, a list without entries and one that breaks off. If Parse took one of
    // these, the hashes known so far would give way to nonsense.
    for (const char* faulty : {"", "<html><p>Sign in</p></html>", "<R version='x'/>", "<R version='1'><a/><a/></R>",
                               "<R version='1'><!-- --></R>", "<R version='1'><a/>"})
        EXPECT_FALSE(ZelResourceManager::Parse(faulty)) << faulty;
    // The element's name is the key and hc its hash. An entry without hc, like audio, is valid and
    // reads as kNone.
    ASSERT_TRUE(ZelResourceManager::Parse("<R version='1'><book hc='" + kNew + "'/><audio/></R>"));
    EXPECT_EQ(ZelResourceManager::GetHash128("book"), kNew);
    EXPECT_EQ(ZelResourceManager::GetHash128("audio"), InstalledHash::kNone);
}

TEST_F(BookCache, ABookIsMeasuredAndDeleted) {
    for (const char* file : {"/moon/book", "/moon/atlas/a"})
        Files::Write(ZelBookManager::bookPathFolder + file, "12345");
    // Files in this folder belong to a book by the id before the underscore. Removing moon takes
    // moon_1 along and has to leave tides_1 alone.
    for (const char* file : {"/moon_1", "/tides_1"}) Files::Write(GameLogic::GetSaveTempFolder() + file, "");
    ZelBookManager::Init();
    EXPECT_TRUE(ZelBookManager::RemoveCacheRes("moon"));
    EXPECT_THAT(ZelBookManager::GetBookCacheList(), ElementsAre("tides"));
    EXPECT_THAT(Files::List(GameLogic::GetSaveTempFolder()), ElementsAre(Field(&Files::Entry::name, "tides_1")));

    const ZelBookRef moon = ZelBookManager::GetBook("moon", false);
    // The two files of 5 bytes make 10, and that is still the answer after the removal. Only Init
    // on the book itself brings it to 0.
    EXPECT_EQ(moon->fileSize(), 10);
    moon->Init();
    EXPECT_EQ(moon->fileSize(), 0);
}

// Runs the downloads against a real server. Publish puts a bundle on the server and its hash into
// the device's list, Open gives the device a chapter, and then Batch fetches as the start of a
// chapter does, or LookAhead as the game does while it runs. Fetched tells what that cost in
// requests, OnDevice what came of it.
class BookDownloads : public Test {
protected:
    BookDownloads() {
        GameLogic::currentBookId = "tides";
        GameLogic::currentKey = GameLogic::startKey;
        ZelBookManager::Init();
        Down::Init();
        Down::LoadInit();
        ZelResourceManager::LoadInit();
        // Set by hand, so that the figures are known without fetching the book's bundle. Ann has a
        // second model, ann_tied, for her hair.
        ZelResourceManager::bookInfoObject = std::make_shared<BookInfoObject>(R"({
            "characters": [{"name": "ann", "path": "ann"}, {"name": "bo", "path": "bo"}, {"name": "cy", "path": "cy"}],
            "characterModelList": [{"name": "ann_tied", "characterName": "ann", "partValue": ["Part_Hair_tied.png"]}]})"_json);
    }
    // All this is static and would reach into the next test. The body runs before the members are
    // destroyed, so the device is still there when the managers shut down.
    ~BookDownloads() override {
        GameLogic::inGame = false;
        GameLogic::state = GameState::Idel;
        ZelDataManager::Exit();
        ZelResourceManager::Exit();
    }

    void Serve(const std::string& path, const std::string& bytes) const {
        Files::Write(publisher.folder.path + '/' + path, bytes, Files::Access::Normal, Files::Flush::Later);
    }
    // A bundle of about 20 kB, which the book's list names from now on.
    std::string Publish(const std::string& path, unsigned version = 1) const {
        // Only the noise depends on the version, which is enough to give each version another
        // hash. The entries info and common matter when the path is "book": scenes() and
        // GetScriptFile read them.
        const std::string bytes = Resource::BundleWriter{
            "bookdata/tides/" + path,
            {},
            {{"noise", Resource::AssetType::Audio, Noise(20'000, version)},
             {"info", Resource::AssetType::Data, R"({"scenes": [{"name": "quay"}]})"},
             {"common", Resource::AssetType::Text,
              "tab = {}"}}}.Write(publisher.keys.privateKey);
        ServeOfBook(path, bytes);
        // The served list names the book alone and gives no hash. The device learns the bundle's
        // hash from hash128Dict below and not from this list.
        ServeOfBook("info.xml", "<R version='1'><book/></R>");
        std::string key = path;
        // Turns background/a into background_a, the key that DownloadData gives. That holds for
        // paths with one slash at most: atlas/a/b would become atlas_a_b here, while GetKey says
        // atlas_a/b.
        std::ranges::replace(key, '/', '_');
        ZelResourceManager::hash128Dict[key] = Resource::BundleWriter::HashOf(bytes);
        return bytes;
    }
    void ServeOfBook(const std::string& path, const std::string& bytes) const {
        // The app's address for the books begins with abServerPath. What is left after cutting
        // that off is the path below the server's root, so the file lies just where the app will
        // ask for it.
        const std::string books = MainLogic::downServerBookVersionPath().substr(Config::abServerPath.size());
        Serve(books + "/bookdata/tides/" + path, bytes);
    }
    static std::optional<std::string> OnDevice(const std::string& path) {
        return Files::Read(Down::cachePath + '/' + path);
    }

    // What has been asked for since the last call, each with the range that was wanted.
    std::vector<std::string> Fetched() {
        // The server reports all requests since its start, and fetchedBefore marks how far they
        // have been read. Each call thus uses them up, and a bare Fetched() discards what came
        // before. A path shrinks to its last part with the range behind it: a resumed background/a
        // reads "abytes=15000-".
        std::vector<std::string> paths;
        const core::Json list = core::Json::Parse(publisher.Tell("fetched"));
        for (; fetchedBefore < list.Count(); ++fetchedBefore) {
            const core::Json& each = list[fetchedBefore];
            const std::string path = each.GetText("path");
            if (each.GetText("method") == "GET")
                paths.push_back(path.substr(path.rfind('/') + 1) + each.GetText("range"));
        }
        return paths;
    }
    bool Wait(const std::function<bool()>& holds) { return device.Wait(holds, 100); }
    void WaitForRequests(std::size_t count) {
        // Fetched gives each request only once, so the sum has to be kept from one poll to the
        // next. The requests counted here are gone for a later Fetched. A failure leaves only this
        // function, and the test goes on.
        ASSERT_TRUE(Wait([&, seen = std::size_t{0}]() mutable { return (seen += Fetched().size()) >= count; }));
    }
    bool Batch(int units) {
        // Empty means that the callback has not come yet, which is not the same as a batch that
        // reports false. Both make Batch return false, but only the first one fails the check
        // below.
        std::optional<bool> result;
        Down::LoadGameStartDownJson(units, [&](bool allThere) { result = allThere; });
        EXPECT_TRUE(Wait([&] { return result.has_value(); }));
        return result == true;
    }

    static std::string Unit(int begin, int end, const std::string& background) {
        return fmt::format(R"({{"n": "{0}", "l": [{1}, {2}], "down": [{{"t": "background", "n": "{0}"}}]}})",
                           background, begin, end);
    }
    static std::string Says(int line, const std::string& who) {
        return fmt::format(R"({{"k": {0}, "li": {0}, "t": "cd", "cd": {{"c": {{"n": "{1}"}}}}}})", line, who);
    }
    // It starts at line 50.
    static void Open(const std::string& units, const std::string& nodes = {}) {
        ASSERT_TRUE(ZelDataManager::ParseJson(
            fmt::format(R"({{"info": {{"start": 50}}, "download": [{}], "content": [{{"k": 50, "li": 50}}{}{}]}})",
                        units, nodes.empty() ? "" : ",", nodes)));
    }
    static void LookAhead() {
        // The place and the state of the game are set before the start of the look-ahead, which
        // goes by them. The destructor takes inGame and state back.
        GameLogic::currentKey = "50";
        GameLogic::inGame = true;
        GameLogic::state = GameState::Run;
        Down::StartSyncDownload();
    }

    Publisher publisher;
    Folder data;
    // It takes the publisher and the folder, so both are declared before it. They are destroyed
    // after it too, and it never runs without its server or its data.
    Device device{publisher, data.path};
    LogWatch log;
    std::size_t fetchedBefore = 0;
};

TEST_F(BookDownloads, OnlyAChapterThatUnpacksIsKept) {
    // These values make up the file's name: book, chapter 3, 0, the version without its dots and
    // the time, hence tides_3_0_1210_T16 on the server. On the device the same name is in lower
    // case.
    GameLogic::SetChapter(3, 0);
    GameLogic::m_CurrentChapter.version = "1.2.10";
    GameLogic::m_CurrentChapter.time = "T16";
    const std::string bytes = ChapterFile::Pack(R"({"content": []})"),
                      file = GameLogic::GetSaveTempFolder() + "/tides_3_0_1210_t16";
    bool arrived = false;
    Down::DownLoadBookChapter([&] { arrived = true; });
    for (const std::string& wrong : {std::string(), bytes.substr(0, 20), std::string("<html/>")}) {
        Serve("chapters/tides_3_0_1210_T16", wrong);
        // DownLoadBookChapter was called once, so the repeated requests are its own. Waiting for
        // three of them gives an answer time to come in and be refused before the file is looked
        // for.
        WaitForRequests(3);
        EXPECT_FALSE(arrived || Files::Exists(file));
    }
    Serve("chapters/tides_3_0_1210_T16", bytes);
    ASSERT_TRUE(Wait([&] { return arrived; }));
    EXPECT_EQ(Files::Read(file), bytes);

    Serve("chapters/tides_3_0_1210_T16", Noise(20'000, 1));
    // Slowed down, the transfer is still under way when TryDownLoadCurrent is called. That call
    // must neither begin it anew nor put a second one beside it.
    publisher.Tell("slow 2000");
    Fetched();
    Down::DownLoadBookChapter([] {});
    WaitForRequests(1);
    Down::TryDownLoadCurrent();
    const double later = device.engine.time.app + 3;
    ASSERT_TRUE(Wait([&] { return device.engine.time.app > later; }));
    EXPECT_THAT(Fetched(), IsEmpty()) << "it goes on, however often the reader asks";
}

TEST_F(BookDownloads, TheBooksBundleIsFetchedWhenItIsNewOrDamaged) {
    const auto open = [&] {
        ZelResourceManager::bookInfoObject = nullptr;
        Down::DownloadBookInfo();
    };
    const auto opened = [&] {
        // The 99 marks scenes that never came, and it fails the comparisons with 0 and 1.
        // Otherwise it is the number of requests since the last look.
        return Wait([] { return !ZelResourceManager::scenes().empty(); }) ? Fetched().size() : 99;
    };
    const std::string first = Publish("book");
    // The comma makes open() run before opened() is counted. The first opening costs one request,
    // the second none, because the copy on the disk has the listed hash.
    EXPECT_EQ((open(), opened()), 1u);
    EXPECT_EQ((open(), opened()), 0u);
    EXPECT_EQ(ZelResourceManager::GetScriptFile("common")->text, "tab = {}");

    std::string second = Publish("book", 2);
    publisher.Tell("http page");
    open();
    WaitForRequests(2);
    EXPECT_EQ(OnDevice("book"), first);
    publisher.Tell("heal");
    opened();
    EXPECT_EQ(OnDevice("book"), second);

    // One flipped bit in the file on the disk. The list has not changed, so only a look at the
    // content can show that the bundle is due again.
    second[second.size() / 2] ^= 1;
    Files::Write(Down::bookPath, second);
    EXPECT_EQ((open(), opened()), 1u);

    // The server has no file with this hash, so what it delivers is still the second version. The
    // first opening asks several times before it settles for that, each later one asks once.
    ZelResourceManager::hash128Dict["book"] = kNew;  // a cache still gives the one of before
    EXPECT_GT((open(), opened()), 1u);
    EXPECT_EQ((open(), opened()), 1u) << "it is waited for only once";

    ZelResourceManager::hash128Dict["book"] = kOld;
    publisher.Tell("http 403 tides/book 0");
    EXPECT_GT((open(), opened()), 1u) << "it opens with the copy that is there";
    Files::Write(Down::bookPath, second);
    open();
    WaitForRequests(4);
    EXPECT_TRUE(ZelResourceManager::scenes().empty()) << "but not with a damaged one";

    GameLogic::currentBookId = "another";
    EXPECT_FALSE(ZelResourceManager::GetScriptFile("common"));
}

TEST_F(BookDownloads, AChapterStartsWithTwoUnitsAndTheFiguresNearby) {
    for (const char* path : {"background/a", "background/b", "background/c", "background/d", "character/ann",
                             "character/bo", "character/cy", "audio"})
        Publish(path);
    Open(Unit(0, 40, "a") + ',' + Unit(40, 80, "b") + ',' + Unit(80, 120, "c") + ',' + Unit(120, 200, "d") +
             R"(, {"n": "init", "down": [{"t": "audio", "n": "audio"}, {"t": "ui", "n": "stage"}]})",
         Says(30, "bo") + ',' + Says(169, "ann") + ',' + Says(170, "cy"));
    EXPECT_TRUE(Batch(2));
    EXPECT_THAT(Fetched(), UnorderedElementsAre("b", "c", "ann", "audio"));
    EXPECT_TRUE(Batch(2));
    EXPECT_THAT(Fetched(), IsEmpty());
    EXPECT_EQ(GameLogic::process, 0.9f);

    // The place of a reader whose line a new version of the chapter has lost.
    GameLogic::currentKey = "130";
    EXPECT_TRUE(Batch(1));
    EXPECT_THAT(Fetched(), UnorderedElementsAre("d", "cy"));
}

TEST_F(BookDownloads, ASectionsBatchBringsAllThatItsCheckAsksFor) {
    for (const char* path : {"background/a", "character/bo", "character/cy"}) Publish(path);
    Open(Unit(0, 300, "a"), Says(1, "bo") + ',' + Says(300, "cy"));
    const ZelJDNode& node = *ZelDataManager::data->startJNode;
    // True means that something is still missing. The batch and this check have to agree on what a
    // section needs, or the check would go on asking for files that no batch brings.
    EXPECT_TRUE(Down::CheckSectionUseRes(node));
    EXPECT_TRUE(Batch(1));
    EXPECT_FALSE(Down::CheckSectionUseRes(node));
}

TEST_F(BookDownloads, AFullDiskLeavesTheOldCopy) {
    Open(Unit(0, 60, "a"));
    const std::string first = Publish("background/a");
    EXPECT_TRUE(Batch(2));
    const std::string second = Publish("background/a", 2);
    {
        // The batch reports success although the new version could not be stored, because the old
        // copy can be shown. Without any copy it waits instead, as the next test shows.
        const FullDisk full;
        EXPECT_TRUE(Batch(2));
        EXPECT_EQ(OnDevice("background/a"), first);
    }
    // Stands for opening the book again. From then on what was given up is tried once more.
    Down::LoadInit();
    EXPECT_TRUE(Batch(2));
    EXPECT_EQ(OnDevice("background/a"), second);
    // Nothing unfinished may be left beside the background.
    EXPECT_THAT(Files::List(Down::backgroundPath), SizeIs(1));
}

TEST_F(BookDownloads, AChapterDoesNotBeginWithoutWhatItShows) {
    Open(Unit(0, 60, "a"));
    const std::string bytes = Publish("background/a");
    std::optional<bool> result;
    auto full = std::make_unique<FullDisk>();
    Down::LoadGameStartDownJson(2, [&](bool allThere) { result = allThere; });
    ASSERT_TRUE(Wait(&BookTransfer::AwaitsRoom));
    Fetched();
    const double later = device.engine.time.app + 60;
    ASSERT_TRUE(Wait([&] { return device.engine.time.app > later; }));
    EXPECT_THAT(Fetched(), IsEmpty()) << "which would cost data, and for nothing";

    full.reset();
    for (const char* trouble : {"http page", "http 503"}) {
        // The commands are separated by line breaks, and heal first lifts the trouble of the round
        // before. The trouble concerns the whole server here, so the batch must not give up. In
        // ABrokenFileKeepsNobodyOutOfTheStory only the background fails, and there it does.
        publisher.Tell(std::string("heal\n") + trouble);
        Fetched();
        WaitForRequests(25);
        EXPECT_FALSE(result || BookTransfer::AwaitsRoom()) << trouble;
    }
    publisher.Tell("heal");
    ASSERT_TRUE(Wait([&] { return result.has_value(); }));
    EXPECT_TRUE(*result);
    EXPECT_EQ(OnDevice("background/a"), bytes);
}

TEST_F(BookDownloads, ABrokenFileKeepsNobodyOutOfTheStory) {
    Open(Unit(0, 60, "a"));
    unsigned version = 0;
    for (const bool hasOldCopy : {false, true}) {
        for (const std::string fault : {"empty", "zeros", "damaged", "http 403", "http 404", "http page"}) {
            SCOPED_TRACE(fault + (hasOldCopy ? " in place of a newer one" : ""));
            // Stays empty without an old copy. OnDevice is empty for a file that is not there, so
            // one comparison covers both: the faulty file never appears, and the old copy is never
            // touched.
            std::optional<std::string> old;
            if (hasOldCopy) {
                old = Publish("background/a", ++version);
                ASSERT_TRUE(Batch(2));
            }
            // The version rises with each bundle, so no file of an earlier round can pass for the
            // one that is wanted now.
            const std::string whole = Publish("background/a", ++version);
            std::string damaged = whole;
            damaged[9'000] ^= 1;
            if (fault.starts_with("http")) publisher.Tell(fault + " background 0");
            if (fault == "empty") ServeOfBook("background/a", "");
            if (fault == "zeros") ServeOfBook("background/a", std::string(whole.size(), '\0'));
            if (fault == "damaged") ServeOfBook("background/a", damaged);
            Fetched();
            EXPECT_TRUE(Batch(2));
            EXPECT_EQ(OnDevice("background/a"), old);
            EXPECT_TRUE(Batch(2));
            // This counts both batches together. The second one must not start all over with a
            // file that has just been found broken.
            EXPECT_LT(std::ranges::count(Fetched(), "a"), 5) << "all of it comes each time";

            publisher.Tell("heal");
            ServeOfBook("background/a", whole);
            Down::LoadInit();
            EXPECT_TRUE(Batch(2));
            EXPECT_EQ(OnDevice("background/a"), whole) << "when the book is opened again";
            Files::Remove(Down::backgroundPath + "/a");
        }
    }
}

TEST_F(BookDownloads, EachWaitForAFileHasAnEndAndAPause) {
    Open(Unit(0, 60, "a"));
    Publish("background/a");
    // Each row has the status, the least time the batch has to hold out and the most requests it
    // may spend. A 500 is borne for 100 seconds with 21 requests at most, whereas a 404 is final
    // after a single one.
    const std::tuple<int, double, int> cases[] = {{500, 100, 21}, {429, 100, 21}, {403, 10, 3}, {404, 0, 1}};
    for (const auto& [status, seconds, attempts] : cases) {
        SCOPED_TRACE(status);
        publisher.Tell(fmt::format("http {} background", status));
        Down::LoadInit();
        Fetched();
        const double begun = device.engine.time.app;
        EXPECT_TRUE(Batch(2));
        EXPECT_GE(device.engine.time.app, begun + seconds);
        EXPECT_LE(std::ranges::count(Fetched(), "a"), attempts);

        publisher.Tell("http 503 background");
        // A new section asks for the file again, but only once, even with a status that could
        // pass. LoadInit at the top of the loop gives the full patience back.
        Down::BeginSection();
        EXPECT_TRUE(Batch(2));
        EXPECT_EQ(std::ranges::count(Fetched(), "a"), 1) << "the next section waits no more";
    }
    // Each answer breaks off after 15000 of about 20000 bytes and cannot be resumed, so the file
    // never gets complete. The batch still has to come to an end.
    publisher.Tell("heal\ncut 15000\nranges off");
    Down::LoadInit();
    EXPECT_TRUE(Batch(2));
    EXPECT_LT(Fetched().size(), 90u) << "each costs data";
}

TEST_F(BookDownloads, WhoTriesAgainFetchesNothingInVain) {
    Open(Unit(0, 60, "a") + ',' + Unit(60, 120, "b"));
    Publish("background/b");
    publisher.Tell("http 503 background/b");
    std::optional<bool> result;
    const auto begin = [&] {
        result.reset();
        Down::LoadGameStartDownJson(2, [&](bool allThere) { result = allThere; });
    };
    begin();
    // The background a has not been published yet, so it ends up among the broken files while b is
    // still being tried. That it appears on the server afterwards changes nothing before the next
    // LoadInit.
    ASSERT_TRUE(Wait([] { return !Down::brokenFiles.empty(); }));
    Publish("background/a");
    publisher.Tell("heal");
    Fetched();
    Down::TryDownLoadCurrent();
    ASSERT_TRUE(Wait([&] { return result.has_value(); }));
    EXPECT_THAT(Fetched(), ElementsAre("b")) << "the story has gone on without the other one";

    Down::LoadInit();
    publisher.Tell("cut 15000\nranges off\nhttp 503 info.xml");
    begin();
    // Every call uses up the requests made so far. The last check therefore sees only those that
    // came after the wait for "a" had ended.
    const auto hasAsked = [&](std::string_view name) {
        return std::ranges::any_of(Fetched(), [=](const std::string& each) { return each.starts_with(name); });
    };
    ASSERT_TRUE(Wait([&] { return hasAsked("info.xml"); }));
    // With info.xml still refused, a starts again, slowly enough to be under way when the list
    // arrives. The list must not make the running transfer begin anew.
    publisher.Tell("cut off\nslow 40000");
    Down::TryDownLoadCurrent();
    ASSERT_TRUE(Wait([&] { return hasAsked("a"); }));
    publisher.Tell("http off");
    ASSERT_TRUE(Wait([&] { return result.has_value(); }));
    EXPECT_FALSE(hasAsked("a")) << "it was on its way when the list came";
    EXPECT_TRUE(OnDevice("background/a"));
}

TEST_F(BookDownloads, AnErrorBehindABatchIsLogged) {
    // Without units there is nothing to wait for, and the callback is soon called. Its exception
    // has to show up as a warning or an error, since LogWatch leaves out the rest.
    Open("");
    Down::LoadGameStartDownJson(2, [](bool) { throw std::runtime_error("there is no stage"); });
    EXPECT_TRUE(Wait([&] {
        return std::ranges::any_of(log.Take(), [](const auto& line) { return line.find("no stage") != line.npos; });
    }));
}

TEST_F(BookDownloads, TheBarMovesAlsoWhenTheLineWasAwayAtFirst) {
    Open(Unit(0, 60, "a"));
    Publish("background/a");
    publisher.Tell("http 503");
    std::optional<bool> result;
    Down::LoadGameStartDownJson(2, [&](bool allThere) { result = allThere; });
    WaitForRequests(2);
    publisher.Tell("heal\nslow 10000");
    GameLogic::process = 0;
    // Each poll moves the bar first and asks for the result after that. The failed requests at the
    // start must not keep the bar from following the real transfer.
    ASSERT_TRUE(Wait([&] { return Down::UpdateProcess(), result.has_value(); }));
    EXPECT_GT(GameLogic::process, 0.15f);
}

TEST_F(BookDownloads, TheNextSectionAndTheNextChapterAskAgainForWhatIsListed) {
    ServeOfBook("info.xml", "<R version='1'/>");
    Open(Unit(0, 60, "a"));
    for (const auto next : {&Down::BeginSection, &Down::DownloadBookCompareFile}) {
        for (const bool isListed : {false, true}) {
            // The file is on no server in either case. An unlisted one stays given up, while a
            // listed one may still turn up, so the next section or chapter asks for it again.
            ZelResourceManager::hash128Dict["background_a"] = isListed ? kNew : "";
            Down::LoadInit();
            EXPECT_TRUE(Batch(2));
            const ZelJDNode& node = *ZelDataManager::data->startJNode;
            EXPECT_FALSE(Down::CheckSectionUseRes(node));
            next();
            EXPECT_EQ(Down::CheckSectionUseRes(node), isListed);
        }
    }
}

TEST_F(BookDownloads, AQuotaThatIsUsedUpCostsLittleData) {
    Open(Unit(0, 60, "a"));
    Publish("background/a");
    std::optional<bool> result;
    // Unlike on a full disk, there seems to be room, and the refusal shows only when data is
    // written. Some requests are unavoidable for that reason, but they have to be few.
    isOverQuota = true;
    Down::LoadGameStartDownJson(2, [&](bool allThere) { result = allThere; });
    const double later = device.engine.time.app + 60;
    ASSERT_TRUE(Wait([&] { return device.engine.time.app > later; }));
    EXPECT_LT(std::ranges::count(Fetched(), "a"), 10);
    ASSERT_TRUE(Wait(&BookTransfer::AwaitsRoom)) << "the reader is told";
    isOverQuota = false;
    ASSERT_TRUE(Wait([&] { return result.has_value(); }));
    EXPECT_TRUE(*result);
}

TEST_F(BookDownloads, WhatABookOpensWithIsFetchedRarelyWhileItCannotBeSaved) {
    bool hasChapter = false;
    GameLogic::SetChapter(3, 0);
    GameLogic::m_CurrentChapter.version = GameLogic::m_CurrentChapter.time = "1";
    Serve("chapters/tides_3_0_1_1", ChapterFile::Pack("{}"));
    Publish("book");
    const std::tuple<std::string, std::function<void()>, std::function<bool()>> steps[] = {
        {GameLogic::CurrentChapterFile(), [&] { Down::DownLoadBookChapter([&] { hasChapter = true; }); },
         [&] { return hasChapter; }},
        {Resource::PartialFile(Down::bookPath).Path(), &Down::DownloadBookInfo,
         [] { return !ZelResourceManager::scenes().empty(); }}};
    for (const auto& [file, fetch, hasCome] : steps) {
        SCOPED_TRACE(file);
        // A folder with the file's name stands where the file has to be written, so saving fails
        // although the disk has room. Removing it below clears the way, and the waiting download
        // has to finish by itself.
        Files::MakeFolders(file + "/in its place");
        Fetched();
        fetch();
        ASSERT_TRUE(Wait(&BookTransfer::AwaitsRoom)) << "the reader is told";
        const double later = device.engine.time.app + 60;
        ASSERT_TRUE(Wait([&] { return device.engine.time.app > later; }));
        EXPECT_LT(Fetched().size(), 10u);
        Files::Remove(file);
        EXPECT_TRUE(Wait(hasCome));
    }
}

TEST_F(BookDownloads, WhatCannotBeKeptIsFetchedRarelyAhead) {
    std::string damaged = Publish("background/a");
    damaged[9'000] ^= 1;
    ServeOfBook("background/a", damaged);
    for (const std::string_view trouble : {"damaged", "full", "a login page"}) {
        SCOPED_TRACE(trouble);
        // This also switches the quota off again in the round after "full". The damaged file stays
        // on the server all the while, and its hash never fits the list, which names the whole
        // one.
        isOverQuota = trouble == "full";
        if (trouble == "a login page") publisher.Tell("http page");
        Open(Unit(0, 60, "a"));
        LookAhead();
        WaitForRequests(1);
        const double later = device.engine.time.app + 60;
        ASSERT_TRUE(Wait([&] { return device.engine.time.app > later; }));
        EXPECT_LT(Fetched().size(), 10u);
        Down::LoadInit();
        ZelDataManager::Reset();
    }
}

TEST_F(BookDownloads, AnOldCopyOnTheWayServesUntilTheBookIsOpenedAgain) {
    Open(Unit(0, 60, "a"));
    const std::string old = Publish("background/a");
    const auto announce = [](const std::string& hash) {
        ASSERT_TRUE(ZelResourceManager::Parse("<R version='1'><background_a hc='" + hash + "'/></R>"));
    };
    // The list already announces a version that the server does not have yet. The old file is
    // taken after one request, and the second batch must not ask again.
    announce(kNew);
    for (int time = 0; time < 2; ++time) EXPECT_TRUE(Batch(2));
    EXPECT_EQ(Fetched().size(), 1u) << "and not at every line";
    EXPECT_EQ(OnDevice("background/a"), old);

    const std::string released = Publish("background/a", 2);
    // Publish has just put the real hash into hash128Dict. It goes through Parse once more, so
    // that it arrives the way a new list does, and this makes the file due again.
    announce(ZelResourceManager::GetHash128("background_a"));
    EXPECT_TRUE(Batch(2));
    EXPECT_EQ(OnDevice("background/a"), released);
}

TEST_F(BookDownloads, NodesAskForMissingHairButNotForAMissingFigure) {
    for (const char* path : {"character/ann", "character/ann_tied"}) Publish(path);
    Open("", Says(51, "ann") + ',' + Says(52, "nobody"));
    ZelJDNode& line = *ZelDataManager::GetJNodeByKey("51");
    EXPECT_TRUE(Down::CheckUseRes(*ZelDataManager::GetJNodeByKey("52")));
    // Ann's own file is not on the device, yet the node reports nothing and queues nothing. Once
    // her hair is tied, the same node gives true for the missing ann_tied, and AddMissingBaseRes
    // queues the hair before the figure.
    EXPECT_FALSE(Down::CheckUseRes(line));
    EXPECT_THAT(Down::needDownloadList, IsEmpty());

    ZelGameCharacterLogic::GetZelCharacter("ann")->hair = "tied";
    EXPECT_TRUE(Down::CheckUseRes(line));
    Down::AddMissingBaseRes(line);
    EXPECT_THAT(Down::needDownloadList,
                ElementsAre(Pointee(Field(&DownloadData::ext, "ann_tied")), Pointee(Field(&DownloadData::ext, "ann"))));
}

TEST_F(BookDownloads, TheLookAheadGoesThroughTheUnitsAndPastAMissingFile) {
    for (const char* path : {"background/a", "background/b", "background/c", "background/e"}) Publish(path);
    Open(Unit(0, 40, "a") + ',' + Unit(40, 60, "b") + ',' + Unit(60, 65, "never_painted") + ',' + Unit(65, 70, "c") +
         ',' + Unit(70, 80, "d") + ',' + Unit(80, 90, "e"));
    ZelResourceManager::hash128Dict["background_d"] = kNew;
    LookAhead();
    ASSERT_TRUE(Wait([] { return OnDevice("background/e").has_value(); }));
    EXPECT_THAT(Fetched(), ElementsAre("b", "never_painted", "info.xml", "c", "d", "info.xml", "e"));
}

// As in a chapter whose writer has listed nothing: it has no unit for any stretch of lines.
TEST_F(BookDownloads, TheLookAheadBringsWhatTheOpeningLacked) {
    Open(R"({"n": "init", "l": [0, 0], "down": [{"t": "audio", "n": "audio"}]})");
    Publish("audio");
    LookAhead();
    EXPECT_TRUE(Wait([] { return OnDevice("audio").has_value(); }));
}

TEST_F(BookDownloads, TheLookAheadGoesOnWhereATransferBroke) {
    Open(Unit(0, 60, "a"));
    const std::string bytes = Publish("background/a");
    publisher.Tell("cut 15000");
    LookAhead();
    ASSERT_TRUE(Wait([] { return OnDevice("background/a").has_value(); }));
    EXPECT_EQ(OnDevice("background/a"), bytes);
    // The first transfer ends after 15000 bytes, and the second asks for the rest only. The part
    // that has arrived must be kept and continued, not fetched twice.
    EXPECT_THAT(Fetched(), ElementsAre("a", StartsWith("abytes=15000-")));
}

TEST_F(BookDownloads, ARefusalTakesNothingOfWhatTheLookAheadHas) {
    Open(Unit(0, 60, "a"));
    Publish("background/a");
    publisher.Tell("cut 15000");
    LookAhead();
    // The unfinished part lies outside the book's folder, under _parts, which is two levels above
    // cachePath. The wait ends when exactly the 15000 bytes before the cut are stored.
    ASSERT_TRUE(
        Wait([] { return OnDevice("../../_parts/bookdata/tides/background/a_temp").value_or("").size() == 15'000; }));
    Down::StopDownload();
    publisher.Tell("heal\nhttp 503 background/a");
    LookAhead();
    // No current download means that the refused attempt is over. Its answer must neither be added
    // to the part nor remove it, as the resumed request at the end proves.
    ASSERT_TRUE(Wait([] { return !Down::m_CurDownload; }));
    Fetched();

    publisher.Tell("heal");
    Down::LoadInit();
    ZelDataManager::Reset();
    Open(Unit(0, 60, "a"));
    LookAhead();
    ASSERT_TRUE(Wait([] { return OnDevice("background/a").has_value(); }));
    EXPECT_THAT(Fetched(), ElementsAre("abytes=15000-"));
}

TEST_F(BookDownloads, WhatHasNoRoomIsNotFetchedBeforeThereIsSome) {
    Open(Unit(0, 60, "a"));
    Publish("background/a");
    {
        const FullDisk full;
        LookAhead();
        const double later = device.engine.time.app + 60;
        ASSERT_TRUE(Wait([&] { return device.engine.time.app > later; }));
        EXPECT_THAT(Fetched(), IsEmpty());
        // Leaving the book ends the wait for room, or the reader would be told about a book that
        // is closed. The look-ahead started next has to wait anew and succeed once the disk has
        // room.
        Down::Exit();
        EXPECT_FALSE(BookTransfer::AwaitsRoom()) << "for a book that is no longer open";
        LookAhead();
    }
    EXPECT_TRUE(Wait([] { return OnDevice("background/a").has_value(); }));
}

TEST_F(BookDownloads, TheLookAheadNeverJoinsPartsThatDoNotBelongTogether) {
    Open(Unit(0, 60, "a"));
    Publish("background/a");
    publisher.Tell("cut 15000\nranges off");
    LookAhead();
    WaitForRequests(3);
    // The server ignores ranges and sends the file from its start each time. Added to the part, a
    // second answer would make 30000 bytes, so the part has to begin anew.
    EXPECT_LE(OnDevice("../../_parts/bookdata/tides/background/a_temp").value_or("").size(), 15000u);
    Down::CancelSyncDownload();

    publisher.Tell("heal");
    // The part on the device comes from the first version, and its bytes must not be joined with
    // the end of the second. The hash is noted now because the dictionary is emptied before the
    // comparison.
    const std::string second = Publish("background/a", 2), hash = ZelResourceManager::GetHash128("background_a");
    LookAhead();
    Down::Exit();  // it still arrives, and not under the next book's hash
    ZelResourceManager::hash128Dict.clear();
    ASSERT_TRUE(Wait([] { return OnDevice("background/a").has_value(); }));
    EXPECT_EQ(OnDevice("background/a"), second);
    EXPECT_EQ(InstalledHash::Of("background_a"), hash);
    EXPECT_THAT(Files::List(Down::backgroundPath), SizeIs(1));
}

TEST_F(BookDownloads, ScriptsBringABundleIntoAFileOfTheirOwn) {
    const std::string bytes = Publish("background/a");
    Quelba::ScriptManager& scripts = *Quelba::ScriptManager::instance;
    scripts.Init();
    for (const char* fetch : {"SyncCheckTransfer", "StartSyncDown"}) {
        SCOPED_TRACE(fetch);
        // Doubled braces are single ones in the script, as fmt fills in {0}. Each round sets heard
        // back to empty and saves under the name of the function it tries.
        scripts.Execute(fmt::format(R"(
            heard = ""
            var Down = importType("ZelGameDownLogic")
            var Fetch = (file, path) => {{
                Down.{0}(Down.cachePath + file, path, () => {{ heard += "came " }}, (code) => {{ heard += code + " " }})
            }}
            Fetch("/{0}", "background/a")
            Fetch("/none", "background/none"))",
                                    fetch));
        const auto heard = [] { return Quelba::ScriptManager::script->GetGlobal("heard").ToUtf8(); };
        // "came " has 5 characters and "404 " has 4, so 9 means that both have answered. Which one
        // comes first is open.
        EXPECT_TRUE(Wait([&] { return heard().size() == 9; }));
        EXPECT_THAT(heard(), AnyOf("came 404 ", "404 came "));
        EXPECT_EQ(OnDevice(fetch), bytes);
        EXPECT_FALSE(OnDevice("none"));
    }
}

}  // namespace
