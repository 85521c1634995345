/*
 * Checks how text, layouts, pictures, sounds and fonts are found, cached, shared and given back,
 * whether they come from a signed bundle on the device, from the app's own files or from the
 * publisher's server. The usual path is to write a bundle where a download would put it, load
 * through ResourceManager or CacheSpriteManager, and then run frames with device.Wait until the
 * workers' answers have arrived. A load without a callback returns its result in place, while one
 * with a callback answers later. LoadTest has a running device from the start and shares one
 * publisher across its tests. DownloadedLayoutTest has its own keys and starts the device inside
 * the test, after the files of app and device are in place.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Image.h"
#include "resource/UpdateFixture.h"
#include "resource/downloads/CacheSpriteManager.h"

using namespace Resource;
using testing::ElementsAre;

namespace {

// The publisher is static and outlives the single test, while folder and device are made anew for
// each one. A test should therefore write the files it relies on and not count on those of another
// test.
class LoadTest : public testing::Test {
protected:
    // Runs before the first test is constructed, so the member initializer of device and the
    // constructor body can dereference the publisher.
    static void SetUpTestSuite() { publisher = std::make_unique<Publisher>(); }
    static void TearDownTestSuite() { publisher.reset(); }
    // Members are initialized before this body runs, so the publisher is told "heal" when the
    // device already exists and before the test's own code starts.
    LoadTest() { publisher->Tell("heal"); }

    // Puts a signed bundle straight where the device looks for it, with no update involved. The
    // default key is evaluated at each call, not at the declaration, so it reads the publisher
    // that exists by then. The bundle's name serves both as its signed name and as its path.
    void Install(const BundleWriter& bundle, std::string_view key = publisher->keys.privateKey) {
        core::Files::Write(ResourceManager::PersistentPath(bundle.name), bundle.Write(key));
    }

    static inline std::unique_ptr<Publisher> publisher;
    Folder folder;
    // Must stay below folder: members are built in order of declaration and destroyed in reverse,
    // so the device finds its folder's path ready and is gone before the folder is.
    Device device{*publisher, folder.path};
};

TEST_F(LoadTest, TextsComeFromTheDownloadedBundleOrTheApp) {
    core::Files::Write(publisher->App() + "/texts/language.json", "shipped");
    core::Files::Write(publisher->App() + "/texts/useragreement.txt", "shipped too");
    // No bundle is installed yet, so the text comes from the app's own folder, whichever extension
    // it has there: language is a .json file and useragreement a .txt file.
    EXPECT_EQ(ResourceManager::LoadTextRes("const", "language")->text, "shipped");
    EXPECT_EQ(ResourceManager::LoadTextRes("const", "nothing"), nullptr);
    // Loaded as "const", given back as "Const" and loaded again as "CONST": the key is matched
    // regardless of case. Giving it back makes the next load look at the files anew.
    ResourceManager::RemoveABAllRes("Const");

    Install({.name = "text/const",
             .assets = {{"language", AssetType::Text, "downloaded"}, {"nothing", AssetType::Text, "now"}}});
    EXPECT_EQ(ResourceManager::LoadTextRes("CONST", "language")->text, "downloaded");
    EXPECT_EQ(ResourceManager::LoadTextRes("const", "nothing")->text, "now");  // looked for again
    // The fallback is decided for each asset and not for the whole bundle: text/const is open, but
    // it has no useragreement, so the app's file answers.
    EXPECT_EQ(ResourceManager::LoadTextRes("const", "useragreement")->text, "shipped too");

    // The app may also ship whole bundles, below bundles/ and under the same name. They are signed
    // with the same key as downloaded ones.
    const BundleWriter shipped{.name = "text/story", .assets = {{"one", AssetType::Text, "in a shipped bundle"}}};
    core::Files::Write(publisher->App() + "/bundles/text/story", shipped.Write(publisher->keys.privateKey));
    EXPECT_EQ(ResourceManager::LoadTextRes("story", "one")->text, "in a shipped bundle");
}

TEST_F(LoadTest, ADownloadedBlockThatCannotBeUsedGivesWayToTheShippedOne) {
    // Every shipped block names its object 'shipped' and every downloaded one 'downloaded', so the
    // name of the object that is built tells which of the two was used.
    for (const char* block : {"first", "second", "third"})
        core::Files::Write(publisher->App() + "/layouts/blocks/" + block + ".xml",
                           "<Block><Object name='shipped'/></Block>");
    // The first block is usable. The second is not well-formed, as it opens a new Block where it
    // should close one. The third is well-formed but has a tag that is no known element.
    Install({.name = "ui/blocks",
             .assets = {{"first", AssetType::Layout, "<Block><Object name='downloaded'/></Block>"},
                        {"second", AssetType::Layout, "<Block><Object name='downloaded'/><Block>"},
                        {"third", AssetType::Layout, "<Block><Obejct name='downloaded'/></Block>"}}});
    const auto layout = engine::LayoutFile::Parse(
        "<Object><Use template='first'/><Use template='second'/><Use template='third'/></Object>", "");
    std::vector<std::string> names;
    // Each Use becomes one child in the order of the layout, so the three names line up with
    // first, second and third.
    for (const auto& each : layout->Make(nullptr).Children()) names.push_back(each->name);
    EXPECT_THAT(names, ElementsAre("downloaded", "shipped", "shipped"));
}

TEST_F(LoadTest, WhoeverIsAnsweredDuringALoadMayGiveItsLoaderBack) {
    Install({.name = "text/book", .assets = {{"one", AssetType::Text, "1"}}});
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "other"), nullptr);  // it is open now
    // A weak pointer shows when the loader is destroyed without keeping it alive, which a strong
    // one would do and so hide the result.
    const std::weak_ptr loader = ResourceManager::GetResByKey("book");
    // Starts empty, so that the comparison with false at the end also fails if the callback never
    // ran.
    std::optional<bool> isGone;
    ResourceManager::LoadTextRes("book", "one", true, [&](const TextRef&) {
        ResourceManager::RemoveABAllRes("book");
        isGone = loader.expired();
    });
    // No frame runs after the request above, so it is this load in place that answers the waiting
    // callback. The callback drops the loader in the middle of this very call, which must still
    // finish and return the text.
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "one")->text, "1");
    EXPECT_EQ(isGone, false) << "it is at work";
}

// Whoever asks is answered once, also while others wait for the same, and when there is nothing.
TEST_F(LoadTest, EveryoneIsAnswered) {
    Install({.name = "text/book", .assets = {{"one", AssetType::Text, "1"}}});
    core::Files::Write(ResourceManager::PersistentPath("text/broken"), "no bundle at all");
    std::vector<std::string> answers;
    // Notes each answer as "name=text", or as the bare name when there is none: "one=1" for a text
    // that was found, "two" for one that was not. The name is captured by value because the
    // callback outlives the call of ask.
    const auto ask = [&](const char* bundle, const char* name) {
        ResourceManager::LoadTextRes(bundle, name, true, [&, name](const TextRef& text) {
            answers.push_back(name + (text ? "=" + text->text : ""));
        });
    };
    // Covers two who wait for the same asset, an asset that its bundle lacks, two who wait for a
    // bundle that cannot be opened, and a bundle that has no file.
    ask("book", "one");
    ask("book", "one");
    ask("book", "two");
    ask("broken", "three");
    ask("broken", "four");
    ask("missing", "five");
    ASSERT_TRUE(device.Wait([&] { return answers.size() == 6; }));
    // Compared without order, since the answers come from different bundles and their sequence is
    // not part of the promise.
    EXPECT_THAT(answers, testing::UnorderedElementsAre("one=1", "one=1", "two", "three", "four", "five"));
    EXPECT_FALSE(core::Files::Exists(ResourceManager::PersistentPath("text/broken")));  // the next start fetches it
}

TEST_F(LoadTest, WhatIsReplacedWhileItLoadsIsNotKept) {
    const auto install = [&](const char* text) {
        Install({.name = "text/book", .assets = {{"one", AssetType::Text, text}}});
    };
    install("old");
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "other"), nullptr);  // it is open now
    bool answered = false;
    // Starts reading the old text on a worker. Everything down to the wait happens before a frame
    // runs, so the result arrives after the bundle has been replaced.
    ResourceManager::LoadTextRes("book", "one", true, [&](const TextRef&) { answered = true; });
    install("new");
    ResourceManager::RemoveABAllRes("book");
    // The open bundle is kept by its path, apart from the loader kept by its key, so it is
    // released separately. Otherwise the next load could still read from the old file.
    ResourceManager::GetABEByPath(ResourceManager::PersistentPath("text/book"))->Release();
    // Waits for the workers to run empty and not for an answer, because the expected outcome is
    // that none comes.
    ASSERT_TRUE(device.Wait([&] { return device.engine.workers->Pending() == 0; }));
    EXPECT_FALSE(answered);
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "one")->text, "new");
}

TEST_F(LoadTest, ABundleThatIsGivenBackWhileItOpensStaysClosedAndSilent) {
    Install({.name = "text/book", .assets = {{"one", AssetType::Text, "1"}}});
    // Uses the bundle object directly, without ResourceManager, so no loader or cache takes part
    // in what is counted.
    AssetBundleExt bundle("book", ResourceManager::PersistentPath("text/book"));
    int answers = 0;
    const auto count = [&](AssetBundleExt&) { ++answers; };
    // The released round comes first, which also shows that the same object can be opened again
    // after a Release. The counter is not reset, so the 1 in the second round means one answer
    // over both rounds.
    for (const bool released : {true, false}) {
        // The same counter is passed for both callbacks, so an answer of either kind would be
        // noticed.
        bundle.SyncLoadABFile(count, count);
        if (released) bundle.Release();
        ASSERT_TRUE(device.Wait([&] { return device.engine.workers->Pending() == 0; }));
        EXPECT_EQ(answers, released ? 0 : 1);
        EXPECT_EQ(bundle.ab == nullptr, released);
    }
}

TEST_F(LoadTest, WhoeverIsAnsweredFirstMayLetGoOfTheBundle) {
    Install({.name = "text/book", .assets = {{"one", AssetType::Text, "1"}}});
    auto bundle = std::make_shared<AssetBundleExt>("book", ResourceManager::PersistentPath("text/book"));
    // Refers to the bundle without owning it and turns false once the object is destroyed, as the
    // last line of the test relies on.
    const core::Ref<AssetBundleExt> seen = bundle.get();
    std::vector<bool> wasThere;
    // Two copies of one action that share the captured variables. Whichever runs first drops the
    // last outside owner and then looks whether the bundle is still there; the second finds the
    // pointer already null and looks again.
    std::vector<AssetBundleExt::Action> waiting(2, [&] {
        bundle = nullptr;
        wasThere.push_back(bool(seen));
    });
    ResourceText loader("book");
    // Both requests are made through the pointer before any frame runs. If the first were answered
    // in place, the pointer would be null by the second round.
    for (const auto& each : waiting) bundle->SyncLoadABFileByResBase(loader, each, each);
    ASSERT_TRUE(device.Wait([&] { return wasThere.size() == 2; }));
    // The bundle has to keep itself alive until everyone waiting has been answered, and to go
    // right after that, as nobody else owns it.
    EXPECT_THAT(wasThere, ElementsAre(true, true));
    EXPECT_FALSE(seen);
}

TEST_F(LoadTest, OnlyABundleIsDeletedAsDamaged) {
    const std::string story = ResourceManager::PersistentPath("bookdata/tide/state");
    const std::string notes = ResourceManager::PersistentPath("notes"), cut = ResourceManager::PersistentPath("cut");
    // Three things that cannot be opened as a bundle: bookdata is a folder with a reader's state
    // in it, notes is a plain file, and cut holds the first 30 bytes of a real bundle.
    core::Files::Write(story, "read so far");
    core::Files::Write(notes, "no bundle");
    core::Files::Write(cut, BundleWriter{.name = "cut"}.Write(publisher->keys.privateKey).substr(0, 30));
    Install(
        {.name = "text/book", .dependencies = {"bookdata", "notes", "cut"}, .assets = {{"one", AssetType::Text, "1"}}});
    // Dependencies that cannot be opened do not stop the bundle that names them from giving its
    // own assets.
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "one")->text, "1");
    EXPECT_FALSE(AssetBundleExt("folder", ResourceManager::PersistentPath("bookdata")).OpenNow());
    // Neither the load through the dependencies nor the direct attempt to open the folder may
    // remove these; of the three, just the cut bundle goes.
    EXPECT_TRUE(core::Files::Exists(story) && core::Files::Exists(notes));
    EXPECT_FALSE(core::Files::Exists(cut));
}

TEST_F(LoadTest, APictureThatTheServerLacksIsAnsweredWithNone) {
    std::vector<engine::SpriteRef> answers;
    Extensions::LoadSpriteByUrl(engine::SceneObject::Create("Cover").Add<engine::Image>(), "covers/none.jpg", "",
                                [&](const engine::SpriteRef& sprite) { answers.push_back(sprite); });
    ASSERT_TRUE(device.Wait([&] { return !answers.empty(); }, 20));
    // Exactly one answer, and it is null: whoever asked learns of the failure instead of waiting
    // for good.
    EXPECT_THAT(answers, ElementsAre(nullptr));
}

TEST_F(LoadTest, TheServersHashesAreAskedForUntilTheyCome) {
    ResourceManager::DownServerConfig();
    // Runs frames while the server has no root bundle yet, so the request has to outlive this time
    // and be made again to succeed below.
    for (int frame = 0; frame < 100; ++frame) device.Frame();
    // The root bundle carries a table from bundle name to hash as JSON. It is signed like the
    // others and put on the server, not on the device.
    const BundleWriter root{.name = "android", .assets = {{kHashesAsset, AssetType::Data, R"({"text/book": "ab"})"}}};
    core::Files::Write(publisher->Path("android"), root.Write(publisher->keys.privateKey));
    ASSERT_TRUE(device.Wait([] { return ResourceManager::downloadBundleRootCompleted; }, 20));
    EXPECT_EQ(ResourceManager::GetHash128ByBundleName("text/book"), "ab");
    // A bundle that the table does not list yields 32 zeros and not an empty string.
    EXPECT_EQ(ResourceManager::GetHash128ByBundleName("text/none"), std::string(32, '0'));
}

TEST_F(LoadTest, ALoadAtOnceAnswersThoseWhoWaitForTheSame) {
    Install({.name = "text/book", .assets = {{"one", AssetType::Text, "1"}}});
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "other"), nullptr);  // it is open now
    std::vector<TextRef> answers;
    ResourceManager::LoadTextRes("book", "one", true, [&](const TextRef& text) { answers.push_back(text); });
    const TextRef text = ResourceManager::LoadTextRes("book", "one");
    // No frame has run since the request, so the answer came from within the load in place. Both
    // sides hold the same object, not two copies of the text.
    EXPECT_THAT(answers, ElementsAre(text));
    // The worker may still be busy with the first request. Its late result must neither answer a
    // second time nor bring the given back asset into objectExtDict again.
    ResourceManager::RemoveABAllRes("book");
    ASSERT_TRUE(device.Wait([&] { return device.engine.workers->Pending() == 0; }));
    EXPECT_EQ(answers.size(), 1u);
    EXPECT_THAT(ResourceManager::objectExtDict, testing::IsEmpty()) << "the worker's copy is not wanted";
}

TEST_F(LoadTest, TheAppsOwnMusicIsDecodedOnAWorker) {
    core::Files::Write(publisher->App() + "/sounds/music/Water.ogg",
                       *core::Files::Read(SOURCE_DIR "/tests/drive/quiet_water.ogg"));
    core::Files::Write(publisher->App() + "/sounds/music/Noise.ogg", "no sound");
    // A key shows that the answer came, its value whether there was a sound. This tells an answer
    // with nothing apart from no answer at all.
    std::map<std::string, bool> found;
    for (const char* name : {"Water", "Noise"})
        ResourceManager::LoadMusic(name, true, [&, name](const engine::SoundRef& clip) { found[name] = bool(clip); });
    // Still empty right after both requests, so neither was decoded in place.
    EXPECT_THAT(found, testing::IsEmpty());
    ASSERT_TRUE(device.Wait([&] { return found.size() == 2; }));
    EXPECT_TRUE(found["Water"] && !found["Noise"]);
}

TEST_F(LoadTest, TheAppsOwnFontsAreFoundByTheirFamily) {
    const DataRef font = ResourceManager::LoadFont("inter", "Inter");
    ASSERT_TRUE(font);
    EXPECT_EQ(ResourceFont::GetFont("Inter"), font);
    ResourceFont::RemoveFont("Inter");
    // The first font is still held here, so a new one cannot have its address. The difference
    // therefore shows that RemoveFont let go of the kept one.
    EXPECT_NE(ResourceFont::GetFont("Inter"), font);
    EXPECT_FALSE(ResourceFont::GetFont("Nothing"));
}

TEST_F(LoadTest, APictureIsMadeReadyOnAWorkerAndGoesWithItsGroup) {
    // The file is written where a finished download would lie, so nothing has to be fetched and
    // the work left is the decoding.
    const std::string name = "picture/ready.jpg", file = ResourceManager::PersistentPath(ImageDownload::SavePath(name));
    // The round that gives the picture back comes first, because it leaves nothing in the cache
    // and the second round starts from none again.
    for (const bool givenBack : {true, false}) {
        core::Files::Write(file, *core::Files::Read(BINARY_DIR "/assets/pictures/me.jpg"));
        CacheSpriteManager::SyncLoadSprite(name, "home");
        CacheSpriteManager::SyncLoadSprite(name, "home");
        // Two requests for the same picture share one job on the workers.
        EXPECT_EQ(device.engine.workers->Pending(), 1);
        if (givenBack) CacheSpriteManager::RemoveAllTextureCacheByKey("home");
        ASSERT_TRUE(device.Wait([&] { return device.engine.workers->Pending() == 0; }));
        // With the file gone, a sprite can come from nowhere but the cache, so the next line
        // checks memory alone.
        core::Files::Remove(file);
        EXPECT_NE(bool(CacheSpriteManager::GetCacheSpriteByUrl(name, "")), givenBack);
    }
    CacheSpriteManager::RemoveAllTextureCacheByKey("home");
    EXPECT_FALSE(CacheSpriteManager::GetCacheSpriteByUrl(name, ""));
}

TEST_F(LoadTest, APictureIsGivenBackWithEachGroupThatAskedForIt) {
    core::Files::Write(publisher->folder.path + "/picture/ours.jpg",
                       *core::Files::Read(BINARY_DIR "/assets/pictures/me.jpg"));
    // Both groups ask for the same picture in every case. While it loads, it is dropped only when
    // both have given it back: without home it stays for advert, without both it goes. Once it is
    // loaded, either group giving it back is enough to free it, as the first two cases show.
    const struct {
        std::vector<const char*> whileItLoads, then;
        bool stays;
    } cases[] = {{{}, {"home"}, false}, {{}, {"advert"}, false}, {{"home"}, {}, true}, {{"home", "advert"}, {}, false}};
    // The first round deletes the saved file before each case, so the picture is fetched. The
    // second round uses the file that the first one left.
    for (const bool isFetched : {true, false}) {
        for (const auto& each : cases) {
            if (isFetched)
                core::Files::Remove(ResourceManager::PersistentPath(ImageDownload::SavePath("picture/ours.jpg")));
            // Watches the texture without holding it. A strong pointer would keep it alive and
            // every case would look as if the picture stayed.
            std::weak_ptr<const engine::Texture> texture;
            int answers = 0;
            for (const char* group : {"home", "advert"}) {
                CacheSpriteManager::AsyncLoadSprite("picture/ours.jpg", group, [&](const engine::SpriteRef& sprite) {
                    texture = sprite->texture;
                    ++answers;
                });
            }
            for (const char* group : each.whileItLoads) CacheSpriteManager::RemoveAllTextureCacheByKey(group);
            // Both callbacks are answered with a sprite even where a group, or both of them, gave
            // the picture back during the load.
            ASSERT_TRUE(device.Wait([&] { return answers == 2; }));
            for (const char* group : each.then) CacheSpriteManager::RemoveAllTextureCacheByKey(group);
            // Two booleans that must differ: a picture that stays has not expired. The message
            // prints the index of the case, taken from the distance between the pointers.
            EXPECT_NE(texture.expired(), each.stays) << &each - cases << (isFetched ? ", fetched" : "");
            // Gives back whatever a case left over, so the next one starts without the texture in
            // memory.
            for (const char* group : {"home", "advert"}) CacheSpriteManager::RemoveAllTextureCacheByKey(group);
            EXPECT_TRUE(texture.expired());
        }
    }
}

TEST_F(LoadTest, WhatIsGivenBackIsFreed) {
    Install({.name = "text/book", .assets = {{"one", AssetType::Text, "1"}, {"two", AssetType::Text, "2"}}});
    // The returned pointer is gone after this line, so what keeps the text alive is the manager's
    // own copy.
    const std::weak_ptr one = ResourceManager::LoadTextRes("book", "one");
    EXPECT_EQ(ResourceManager::LoadTextRes("book", "one"), one.lock());
    // The key joins bundle and asset with an underscore. The count is 2 as the text was loaded
    // twice, and it does not stop RemoveABAllRes from freeing it below.
    EXPECT_EQ(ResourceManager::GetObjectExtByKey("book_one")->refCount, 2);
    const TextRef inUse = ResourceManager::LoadTextRes("book", "two");
    ResourceManager::RemoveABAllRes("book");
    EXPECT_TRUE(one.expired());
    // Giving back drops the manager's share. A text that someone still holds lives on and can be
    // read.
    EXPECT_EQ(inUse->text, "2");
}

TEST_F(LoadTest, TheListNamesTheFileAndWhatItDependsOn) {
    // In the list, k is the key that is asked for, n the name of the file, and dep the
    // dependencies, split at commas. "text/x,,../y" becomes "text/x", "" and "../y": an empty part
    // is kept, and the parts come back as written.
    const std::string list = R"(<Root version="1"><_0 k="text/book" n="text/b2" s="1" dep="text/x,,../y"/></Root>)";
    core::Files::Write(ResourceManager::PersistentPath("local.xml"), list);
    EXPECT_THAT(ResourceManager::GetDependence("text/b2"), ElementsAre("text/x", "", "../y"));
    // The list says that text/b2 depends on text/x, the bundle itself names text/z. Loading "book"
    // goes from the key text/book to the file text/b2, and both kinds of dependencies are opened
    // with it.
    Install({.name = "text/b2", .dependencies = {"text/z"}, .assets = {{"one", AssetType::Text, "1"}}});
    Install({.name = "text/x"});
    Install({.name = "text/z"});
    EXPECT_TRUE(ResourceManager::LoadTextRes("book", "one"));
    for (const char* name : {"text/x", "text/z"})
        EXPECT_TRUE(ResourceManager::IsABEByPath(ResourceManager::PersistentPath(name))) << name;
}

TEST_F(LoadTest, AnAtlasBringsItsPages) {
    // The index names its pages as textures of the same bundle and refers to them by position: m1
    // lies on page 0, from x = 4, 8 wide and 8 high.
    const std::string index = R"({"pages": ["page"], "sprites": {"m1": {"page": 0, "x": 4, "w": 8, "h": 8}}})";
    Install({.name = "atlas/heads",
             .assets = {{"heads", AssetType::Atlas, index},
                        {"page", AssetType::Texture, *core::Files::Read(BINARY_DIR "/assets/ui_0.png")}}});
    AtlasRef atlas;
    ResourceManager::LoadSpriteAtlasRes("heads", "heads", true, [&](const AtlasRef& loaded) { atlas = loaded; });
    ASSERT_TRUE(device.Wait([&] { return atlas != nullptr; }));
    ASSERT_TRUE(atlas->GetSprite("m1"));
    EXPECT_EQ(atlas->GetSprite("m1")->pixels.x, 4);
    EXPECT_FALSE(atlas->GetSprite("m2"));
}

TEST_F(LoadTest, AssetsOfOneNameAreToldApartByTheirType) {
    Install({.name = "character/mira",
             .assets = {{"mira", AssetType::Data, R"({"scale": 2})"},
                        {"mira", AssetType::Texture, *core::Files::Read(BINARY_DIR "/assets/ui_0.png")}}});
    AssetBundleExt bundle("mira", ResourceManager::PersistentPath("character/mira"));
    bundle.LoadABFile();
    DataRef art;
    // The data is requested first and still under way when the picture of the same name is loaded
    // in place. Each must get its own type, so the name alone cannot identify a request.
    bundle.SyncLoadABResT<DataRef>("mira", [&](const DataRef& loaded) { art = loaded; }, {});
    EXPECT_TRUE(bundle.LoadAsset<engine::SpriteRef>("mira"));
    ASSERT_TRUE(device.Wait([&] { return art != nullptr; }));
    EXPECT_EQ(art->values.GetInt("scale"), 2);
    EXPECT_FALSE(bundle.LoadAsset<TextRef>("mira"));

    // Moves the pointer out into a temporary that ends with this statement, leaving a weak one.
    // From here the bundle alone can keep the asset alive, until RemoveRes drops it.
    const std::weak_ptr<DataAsset> held = std::exchange(art, nullptr);
    bundle.RemoveRes("mira");
    EXPECT_TRUE(held.expired());
}

TEST_F(LoadTest, ATemplateUsesThePicturesAndClipsOfItsBundle) {
    // The template below names this clip as "moves/Fall": the asset that holds the clips, then the
    // clip in it.
    const char* const clip = R"(<Clips><Clip name="Fall"><Track value="Alpha" keys="0:0 1:1"/></Clip></Clips>)";
    Install({.name = "effect/weather",
             .assets = {{"ash", AssetType::Effect, R"(<Image sprite="flake" clips="moves/Fall"/>)"},
                        {"flake", AssetType::Texture, *core::Files::Read(BINARY_DIR "/assets/ui_0.png")},
                        {"moves", AssetType::Clip, clip}}});
    engine::Assets& assets = engine::Assets::Get();
    // The list of missing assets may already have entries, so the test compares its length before
    // and after and does not expect it to be empty.
    const std::size_t missingBefore = assets.Missing().size();
    // Building the template looks up its sprite and clip by name. The object itself is not needed
    // and is destroyed at once.
    ResourceManager::LoadEffectRes("weather", "ash")->Make(nullptr).Destroy();
    EXPECT_EQ(assets.Missing().size(), missingBefore);
    // The bundle's pictures can be found by their bare name through Assets as long as the bundle
    // is held, and vanish from there when it is given back.
    EXPECT_TRUE(assets.HasSprite("flake"));
    ResourceManager::RemoveABAllRes("weather");
    EXPECT_FALSE(assets.HasSprite("flake"));
}

TEST_F(LoadTest, TemplatesAndMaterialsShipWithTheApp) {
    core::Files::Write(publisher->App() + "/layouts/sleet.xml", "<Object/>");
    core::Files::Write(publisher->App() + "/materials/soft.json", R"({"_Blur": 2})");
    // There is no bundle "stage"; the shipped template is found in layouts/ by the asset's name.
    EXPECT_TRUE(ResourceManager::LoadPrefabRes("stage", "sleet"));
    EXPECT_EQ(ResourceManager::LoadMatRes("materials", "soft")->values.GetInt("_Blur"), 2);
    EXPECT_FALSE(ResourceManager::LoadSpriteAtlasRes("nothing", "nothing"));
}

TEST_F(LoadTest, ADownloadedLayoutStandsInFrontOfTheApps) {
    core::Files::Write(publisher->App() + "/layouts/UIMail.xml", "<Object/>");
    // The count includes the root, so the shipped layout gives 1 and the downloaded one, with a
    // child, gives 2.
    EXPECT_EQ(engine::Assets::Get().GetLayout("UIMail")->ObjectCount(), 1);
    BundleWriter bundle{.name = "ui/uimail", .assets = {{"UIMail", AssetType::Layout, "<Object><Object/></Object>"}}};
    Install(bundle);
    // The shipped layout has been read and kept by now. Without forgetting it, the next request
    // could be answered with that copy.
    engine::Assets::Get().Forget();
    EXPECT_EQ(engine::Assets::Get().GetLayout("UIMail")->ObjectCount(), 2);
    EXPECT_EQ(ResourceManager::LoadUIRes("UIMail", "UIMail")->ObjectCount(), 2);
}

TEST_F(LoadTest, AnUpdateOfItsBlocksRenewsALayout) {
    core::Files::Write(publisher->App() + "/layouts/UIBag.xml", "<Object><Use template='part'/></Object>");
    core::Files::Write(publisher->App() + "/layouts/blocks/part.xml", "<Block><Object/></Block>");
    // The root and the one object of the block make 2. The new block has an object within an
    // object, which makes 3 at the end.
    EXPECT_EQ(ResourceManager::LoadUIRes("UIBag", "UIBag")->ObjectCount(), 2);
    core::Files::Write(publisher->App() + "/layouts/blocks/part.xml", "<Block><Object><Object/></Object></Block>");
    // The update touches ui/blocks alone. UIBag is not published, and yet it has to be built
    // again, because it uses a block from there.
    publisher->Put("ui/blocks", "new");
    publisher->Publish();
    ASSERT_TRUE(device.Update());
    EXPECT_EQ(ResourceManager::LoadUIRes("UIBag", "UIBag")->ObjectCount(), 3);
}

// However it came onto the device, and whichever way it is opened.
TEST_F(LoadTest, WhatThePublisherHasNotSignedForItsPlaceIsNotOpened) {
    const auto text = [](const char* bundle) {
        return [bundle] { return ResourceManager::ReadSignedText(bundle, "main").has_value(); };
    };
    // Each entry opens the bundle by another route: signed text, text load, direct read of a
    // layout, layout load with a callback, and the bundle file itself. Checking signatures on one
    // of these routes would not cover the rest.
    const struct {
        std::string name;
        AssetType type;
        std::function<bool()> opens;
    } ways[] = {
        {"text/hotfix", AssetType::Text, text("hotfix")},
        {"text/const", AssetType::Text, [] { return ResourceManager::LoadTextRes("const", "main") != nullptr; }},
        {"ui/main", AssetType::Layout, [] { return engine::Assets::Get().Read("layouts/main.xml").has_value(); }},
        {"ui/main", AssetType::Layout,
         [this] {
             // Stays empty until the callback has run, so a load that never answers counts as not
             // opened, just as one that answers null does.
             std::optional<bool> found;
             ResourceManager::LoadUIRes("main", "main", true,
                                        [&](const LayoutRef& layout) { found = layout != nullptr; });
             return device.Wait([&] { return found.has_value(); }) && *found;
         }},
        {"bookdata/tides/book", AssetType::Text,
         [] { return AssetBundleExt("", ResourceManager::PersistentPath("bookdata/tides/book")).OpenNow(); }},
    };
    const std::string &own = publisher->keys.privateKey, foreign = core::Ed25519::MakeKeys().privateKey;
    for (const auto& way : ways) {
        const std::string path = ResourceManager::PersistentPath(way.name);
        // Writes a bundle to the path of this way but signs it under the given name, so that name
        // and place can differ. Then it tries to open it.
        const auto opens = [&](const std::string& name, const std::string& key) {
            core::Files::Write(path,
                               BundleWriter{.name = name, .assets = {{"main", way.type, "<Object/>"}}}.Write(key));
            // Clears the open bundles, the loaders and the loaded assets, so that nothing left
            // from an earlier attempt can answer in place of the file just written.
            ResourceManager::abDict.clear();
            ResourceManager::s_ResourceDict.clear();
            ResourceManager::objectExtDict.clear();
            return way.opens();
        };
        EXPECT_FALSE(opens(way.name, foreign)) << way.name;
        EXPECT_FALSE(core::Files::Exists(path)) << "the next start fetches the true one";
        // The publisher's own signature is not enough: it covers the name as well, so a genuine
        // bundle put in another one's place is refused.
        EXPECT_FALSE(opens("ui/another", own)) << way.name;
        // The same content opens with the right key and name, which shows that the two refusals
        // above were due to the signature and not to the bundle.
        EXPECT_TRUE(opens(way.name, own)) << way.name;
    }
}

TEST_F(LoadTest, PicturesComeAlsoAfterTheirQueueWasEnded) {
    core::Files::Write(publisher->folder.path + "/picture/a.png", *core::Files::Read(BINARY_DIR "/assets/ui_0.png"));
    core::Ref<DownloadManager> queue;
    // Reads the static member through the type's reflection, and passes null as the object because
    // a static variable belongs to none.
    ImageDownload::StaticType().Variable("m_DownloadManager")->Get(nullptr, &queue);
    queue->Remove();  // by a script
    device.Frame();
    EXPECT_FALSE(queue);
    bool shown = false;
    // With the old queue gone, this request has to set up a new one, or the picture would never
    // come.
    CacheSpriteManager::AsyncLoadSprite("picture/a.png", "", [&](const engine::SpriteRef&) { shown = true; });
    EXPECT_TRUE(device.Wait([&] { return shown; }));
}

TEST_F(LoadTest, PicturesAreFetchedOnceAndKept) {
    const std::string picture = *core::Files::Read(BINARY_DIR "/assets/ui_0.png");
    core::Files::Write(publisher->folder.path + "/picture/a.png", picture);
    core::Files::Write(publisher->folder.path + "/picture/bad.png", "\x89PNG, but no picture");
    std::vector<std::string> shown;
    int downloads = 0;
    // Counts one event for each finished download, also for a failed one. The seven requests below
    // have six different names, as a.png is asked for twice, hence the 6 that is waited for.
    EventManager::AddStaticHandler({[&](int, const EventArgs&) { ++downloads; }}, {EEvent::Res_DownloadImageComplate});
    // The callback insists on a usable sprite, so a failed download must not call it; whoever
    // asked simply goes on waiting.
    const auto ask = [&](const std::string& name, const char* who) {
        CacheSpriteManager::AsyncLoadSprite(name, "home", [&shown, who](const engine::SpriteRef& sprite) {
            EXPECT_TRUE(sprite && sprite->texture);
            shown.push_back(who);
        });
    };
    ask("picture/a.png", "first");
    ask("picture/a.png", "second");
    ask("picture/bad.png", "bad");
    ask("picture/none.png", "none");
    ask("../a.png", "outside");
    const std::string elsewhere = publisher->folder.path + "/picture/a.png";
    ask(elsewhere, "by its whole path");
    const std::string list = ResourceManager::PersistentPath("local.xml");
    core::Files::Write(list, "<Root version='1'/>");
    ask("local.xml", "a file of the app's");
    ASSERT_TRUE(device.Wait([&] { return downloads == 6 && device.engine.workers->Pending() == 0; }));
    // By this route a full path on the device does not lead to a picture, although the file
    // exists. The next line reads the same path directly.
    EXPECT_FALSE(CacheSpriteManager::GetCacheSpriteByUrl(elsewhere, ""));
    EXPECT_TRUE(CacheSpriteManager::LoadTextureFromLocal(elsewhere));  // the app itself may
    // The name of a file that is not a picture leads to a failed download, which must not delete
    // or replace what lies there.
    EXPECT_TRUE(core::Files::Exists(list));
    EXPECT_THAT(shown, ElementsAre("first", "second"));
    ask("picture/a.png", "third");  // at once
    EXPECT_EQ(shown.size(), 3u);

    CacheSpriteManager::RemoveAllTextureCacheByKey("home");
    ask("picture/a.png", "fourth");
    // The picture has left memory and has to be decoded again, so it does not come at once. The
    // download count stays at 6 because the saved file is used.
    EXPECT_EQ(shown.size(), 3u);
    ASSERT_TRUE(device.Wait([&] { return shown.size() == 4; }));
    EXPECT_EQ(downloads, 6);

    // What failed is tried again, and then all who waited have it.
    core::Files::Write(publisher->folder.path + "/picture/none.png", picture);
    ask("picture/none.png", "late");
    // Four were shown before. The new request succeeds and also answers "none", who has waited
    // since the first failure, which makes 6. The same happens with bad.png below and makes 8.
    ASSERT_TRUE(device.Wait([&] { return shown.size() == 6; }));

    core::Files::Write(publisher->folder.path + "/picture/bad.png", picture);
    ask("picture/bad.png", "good");
    ASSERT_TRUE(device.Wait([&] { return shown.size() == 8; }));

    // A page that stands in the picture's place is not kept.
    core::Files::Write(publisher->folder.path + "/picture/b.png", picture);
    publisher->Tell("http page picture 2");
    ask("picture/b.png", "patient");
    ASSERT_TRUE(device.Wait([&] { return shown.size() == 9; }, 30));

    // One of the web may be anybody's, so it takes little memory, and nothing at all once nobody waits for it.
    engine::SpriteRef web;
    const std::string address = publisher->addresses.GetText("content") + "picture/a.png";
    const auto take = [&](const engine::SpriteRef& sprite) { web = sprite; };
    // The callback is tied to this owner. Destroying the owner before the answer comes withdraws
    // the callback, as with a list row that has scrolled away.
    auto row = std::make_unique<core::Handled>();
    CacheSpriteManager::AsyncSetImage(address, "picture/url/", true, {row.get(), take});
    row.reset();
    // Waits until the request itself has ended, so that the next one can build on the finished
    // download and not on one still under way.
    ASSERT_TRUE(device.Wait([] { return engine::Outstanding::Count() == 0; }));
    CacheSpriteManager::AsyncSetImage(address, "picture/url/", true, take);
    EXPECT_FALSE(web) << "it was decoded for nobody";
    ASSERT_TRUE(device.Wait([&] { return web != nullptr; }));
    // The texture is held to a width of 400, but the sprite still reports nearly the size of the
    // original, so a layout that uses its size does not change.
    EXPECT_LE(web->texture->width, 400);
    EXPECT_NEAR(web->Size().x, CacheSpriteManager::LoadTextureFromLocal("picture/a.png")->width, 2.5);
}

// An app that has files of its own, and a device that has downloads, before its first start.
class DownloadedLayoutTest : public testing::Test {
protected:
    // The app gets the public half of the key that Install signs with; bundles signed otherwise
    // would not open.
    DownloadedLayoutTest() {
        Ship("publisher.key", core::ToBase64(keys.publicKey));
        Ship("config.json", "{}");
    }
    void Ship(const std::string& name, const std::string& content) { core::Files::Write(app + "/" + name, content); }
    // Builds the path by hand from the device's folder, because no device is running yet when the
    // tests call this.
    void Install(const BundleWriter& bundle) {
        core::Files::Write(folder.path + "/files/" + bundle.name, bundle.Write(keys.privateKey));
    }

    const core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();
    Folder folder;
    // Made from folder's path, so folder has to be declared above it.
    const std::string app = folder.path + "/app";
};

// Well-formed, and yet nothing that the app could show. What it can show is taken, also where parts are missing or new.
TEST_F(DownloadedLayoutTest, GivesWayToTheShippedOneWhereTheAppCannotUseIt) {
    // A downloaded layout is refused when something the view needs is missing or wrong: UITips
    // needs a Label called tips, so "tisp" and an Image called tips both fail. Unknown tags and
    // attributes alone are no reason, as Newer shows, but NoButton is refused because its onClick
    // sits on an unknown tag. A layout may leave a field out if it lists it under unbound, as Less
    // does.
    const struct {
        const char *name, *downloaded;
        bool isTaken;
    } cases[] = {
        {"Typo", "<PhoneDynamciUI><Object name='post' template='true'/></PhoneDynamciUI>", false},
        {"Empty", "<PhoneDynamicUI/>", false},
        {"Another", "<LetterUI><Object name='post' template='true'/></LetterUI>", false},
        {"NoRow", "<PhoneDynamicUI><Object name='post'/></PhoneDynamicUI>", false},
        {"NoBlockOfRow", "<PhoneDynamicUI><Use template='x' name='post' isTemplate='true'/></PhoneDynamicUI>", false},
        {"NoBlock", "<UITips><Use template='x' name='tips'/></UITips>", false},
        {"NoBlockOfNoField", "<UITips><Use template='x'/><Label name='tips'/></UITips>", false},
        {"AnothersBlock", "<UITips><Use template='tip' name='tips'/></UITips>", false},
        {"Misspelt", "<UITips><Label name='tisp'/></UITips>", false},
        {"Picture", "<UITips><Image name='tips'/></UITips>", false},
        {"NoMethod", "<UITips><Label name='tips'/><Use template='ok'/></UITips>", false},
        {"NoEvent", "<UITips><Label name='tips'/><Object name='ok' with='Button' onClik='Hide'/></UITips>", false},
        {"NoButton", "<UITips><Label name='tips'/><Newer name='ok' onClick='Hide'/></UITips>", false},
        {"NoStar",
         "<UITips><Label name='tips'/><ItemStar name='stars' unbound='txt_score' item_stars='. | tisp'/></UITips>",
         false},

        {"NewerButton", "<UITips><Label name='tips'/><Object name='new' with='Button' onClick='New'/></UITips>", true},
        {"NewerBlock", "<UITips><Label name='tips'/><Use template='newer'/></UITips>", true},
        {"NewerView", "<UITips unbound='tips' newer='1'><Object/></UITips>", true},
        {"TakenAway", "<UITips>\n<Newer/>\n<Label name='tips'/><Object name='ok' active='false'/></UITips>", true},
        {"Less", "<UITips unbound='tips'><Object/></UITips>", true},
        {"Newer", "<UITips><Newer/><Label name='tips' newer='1'/></UITips>", true},
        {"Unbound", "<PhoneDynamicUI unbound='post content scroll'><Object/></PhoneDynamicUI>", true},
        {"OfAScript", "<UIBase><Object/></UIBase>", true},
        {"Copied", "<UITips name='LetterUI'><Label name='tips'/></UITips>", true},
        {"Plain", "<Object name='rain'><Label/></Object>", true},
    };
    Ship("layouts/story/Letter.xml", "<LetterUI><Object/></LetterUI>");
    Ship("layouts/CameraNode.xml", "<Object name='CameraNode'/>");
    for (const auto& [name, downloaded, isTaken] : cases) {
        // The same shipped layout stands behind every case. Its attribute "of" is the mark by
        // which the check below recognizes it, since the downloaded ones do not have it.
        Ship(fmt::format("layouts/{}.xml", name),
             "<UITips panel.of='app'><Label name='tips'/><Use template='ok'/>"
             "<ItemStar name='stars' unbound='txt_score' item_stars='. | tips'/></UITips>");
        Install(BundleWriter{.name = "ui/" + core::ToLower(name), .assets = {{name, AssetType::Layout, downloaded}}});
    }
    Ship("layouts/blocks/tip.xml", "<Block><Label/></Block>");
    Ship("layouts/blocks/newer.xml",
         "<Block><Object><Object name='ok' with='Button' onClick='Hide'/></Object></Block>");
    Ship("layouts/blocks/ok.xml", "<Block><Object name='ok' with='Button' onClick='Hide'/></Block>");
    const char* const newer = "<Block><Object>\n<Object newer='1'/>\n<Object name='ok'/></Object></Block>";
    // This replaces the shipped block ok, whose button calls Hide, by one that names a method the
    // view lacks. It makes NoMethod fail, while NewerButton may name an unknown method on an
    // object that is itself new.
    const char* const typo = "<Block><Object name='ok' with='Button' onClick='Hied'/></Block>";
    // The downloaded tip holds an Image where the shipped one has a Label. AnothersBlock uses it
    // for the field tips and is therefore refused.
    Install({.name = "ui/blocks",
             .assets = {{"tip", AssetType::Layout, "<Block><Image/></Block>"},
                        {"ok", AssetType::Layout, typo},
                        {"newer", AssetType::Layout, newer}}});
    Install({.name = "ui/uinew", .assets = {{"UINew", AssetType::Layout, "<Newer><Object/></Newer>"}}});

    // The device starts only now, with everything above already in place, as it would after an
    // earlier download.
    Device device(folder.path, app);
    for (const auto& [name, downloaded, isTaken] : cases)
        for (const auto& layout : {device.engine.assets->GetLayout(name), ResourceManager::LoadUIRes(name, name)})
            EXPECT_TRUE(layout && (layout->Attribute("of") != "app") == isTaken) << downloaded;
    EXPECT_TRUE(ResourceManager::LoadUIRes("UINew", "UINew")) << "the app has none that could stand in";
}

// The offer of a new app may be the only way out of a bad edition.
TEST_F(DownloadedLayoutTest, HasItsBlocksAndColoursWithItAndTheOfferOfANewAppWhatShipped) {
    // Each colour has a value of its own, so the result tells where it came from: 1 and 2 are
    // shipped, 0A and 0B downloaded. The downloaded table lacks rose and has one entry that is no
    // valid colour.
    Ship("colors.json", R"({"ink": "#000001", "rose": "#000002"})");
    Ship("layouts/blocks/dot.xml", "<Block><Image name='dot' color='ink'/></Block>");
    for (const char* name : {"UITips", "UICheckVersion"})
        Ship(fmt::format("layouts/{}.xml", name),
             "<Object><Use template='dot'/><Image name='rose' color='rose'/></Object>");
    const char* const block = "<Block><Image name='dot' color='new'/></Block>";
    const char* const colors = R"({"ink": "#00000A", "typo": "000", "new": "#00000B"})";
    Install(
        {.name = "ui/blocks", .assets = {{"dot", AssetType::Layout, block}, {"colors.json", AssetType::Data, colors}}});

    Device device(folder.path, app);
    // Builds the layout and reads the colour of the named child. A Use is replaced by the object
    // of its block, so 'dot' is found directly below the root.
    const auto colorOf = [](const char* layout, const char* image) {
        return ResourceManager::LoadUIRes(layout, layout)->Make(nullptr).Child(image)->Get<engine::Image>()->GetColor();
    };
    using engine::Color;
    // UICheckVersion keeps to the shipped block and the shipped table: its dot is ink with the
    // value 1, neither the block's new colour nor the downloaded ink 0A.
    EXPECT_EQ(colorOf("UICheckVersion", "dot"), Color::Hex(0x000001));
    EXPECT_EQ(colorOf("UITips", "dot"), Color::Hex(0x00000B));
    // A colour that the downloaded table lacks is taken from the shipped one, and the invalid
    // entry next to it does not spoil the rest.
    EXPECT_EQ(colorOf("UITips", "rose"), Color::Hex(0x000002));
}

TEST_F(DownloadedLayoutTest, HasThePicturesThatShippedWhereAPublishedIndexLacksThem) {
    // A page of another height than the shipped one, but published under the same file name,
    // ui_0.png.
    const std::string dot = *core::FromBase64(
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==");
    Ship("ui_0.png", *core::Files::Read(BINARY_DIR "/assets/ui_0.png"));
    // The shipped index knows old and both, the published one just both. The x values 1 and 2 tell
    // from which index a sprite was taken.
    Ship("sprites.json", R"({"pages": ["ui_0.png"], "sprites": {"old": {"page": 0, "x": 1}, "both": {"page": 0}}})");
    const char* const index = R"({"pages": ["ui_0.png"], "sprites": {"both": {"page": 0, "x": 2}}})";
    Install({.name = "atlas/ui",
             .assets = {{"sprites.json", AssetType::Atlas, index}, {"ui_0.png", AssetType::Texture, dot}}});

    Device device(folder.path, app);
    const engine::SpriteRef old = device.engine.assets->GetSprite("old"),
                            both = device.engine.assets->GetSprite("both");
    EXPECT_EQ(old->pixels.x, 1);
    EXPECT_EQ(both->pixels.x, 2);
    // Pages must be kept apart by index and not by file name alone; otherwise old would be cut out
    // of the published page, where its place means something else.
    EXPECT_NE(old->texture->height, both->texture->height) << "each lies on the page of its own index";
}

}  // namespace
