// Pictures, texts and sounds that are fetched by their keys from a real content server, kept, and renewed.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "UpdateFixture.h"
#include "engine/io/Workers.h"
#include "net/NetManager.h"
#include "resource/renewable/RenewableAsset.h"
#include "resource/renewable/RenewablePool.h"
#include "resource/renewable/RenewableResource.h"
#include "resource/renewable/RenewableUtils.h"

using testing::ElementsAre;

// Every test has a server and a device of its own. A file is served once it lies in the
// publisher's folder, and what the device keeps can be read under its data folder.
class RenewableTest : public testing::Test {
protected:
    // The flag is static and would otherwise leave the next test without a network.
    ~RenewableTest() override { NetManager::isReachable = true; }

    void Serve(const std::string& key, const std::string& bytes) { core::Files::Write(Served(key), bytes); }
    std::string Served(const std::string& key) const { return publisher.folder.path + "/" + key; }
    std::string Kept(const std::string& key) const { return data.path + "/device/files/" + key; }

    // A bundle whose only picture is known by its width.
    std::string Bundle(const std::string& name, int width) const {
        return Resource::BundleWriter{.name = name, .assets = {{name, Resource::AssetType::Texture, PictureOf(width)}}}
            .Write(publisher.keys.privateKey);
    }
    // Takes widths from 1 to 3, as the width less one is the index into the table.
    static std::string PictureOf(int width) {
        static const char* const kPictures[] = {
            "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGNgYGAAAAAEAAH2FzhVAAAAAElFTkSuQmCC",
            "iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAAC0lEQVR4nGNgAAMAAAcAAbKGrPQAAAAASUVORK5CYII=",
            "iVBORw0KGgoAAAANSUhEUgAAAAMAAAABCAIAAACUgoPjAAAAC0lEQVR4nGNggAEAAAoAAX+AdF4AAAAASUVORK5CYII=",
        };
        return *core::FromBase64(kPictures[width - 1]);
    }
    // The object gets an Image beside the RenewableAsset, since Picture reads from there what is
    // shown.
    static RenewableAsset& View() {
        engine::SceneObject& object = engine::SceneObject::Create("view");
        object.Add<engine::Image>();
        return object.Add<RenewableAsset>();
    }
    static engine::SpriteRef Picture(const RenewableAsset& view) {
        return view.Owner().Get<engine::Image>()->GetSprite();
    }
    // Gives 0 while there is no picture, so that a wait can ask for the width from the start.
    static int Width(const RenewableAsset& view) { return Picture(view) ? Picture(view)->texture->width : 0; }

    // Each answer adds one entry to `heard`: the bytes, marked "(old)" when they are not the
    // recent ones, or "failed". One request may be answered twice.
    void Ask(const std::string& key) {
        RenewableResource::Get(
            {.key = key, .store = StorageClass::Write},
            [this](const RenewableDownloadHandler& got) {
                heard.push_back(got.buffer() + (got.recent ? "" : " (old)"));
            },
            [this] { heard.push_back("failed"); });
    }
    // What has come when there are so many answers.
    std::vector<std::string> Heard(std::size_t answers, double speed = 1) {
        EXPECT_TRUE(device.Wait([&] { return heard.size() >= answers; }, speed));
        // Empties the list, so the next call counts from zero. All that has come is returned, and
        // an answer too many fails the comparison.
        return std::exchange(heard, {});
    }
    // Hands the records over as if they had been downloaded, without asking the server.
    static void List(const std::string& records) {
        RenewableResourceUpdate::Load({.bytes = std::make_shared<const std::string>(records)});
    }

    Publisher publisher;
    Folder data;
    Device device{publisher, data.path + "/device"};
    std::vector<std::string> heard;
};

TEST_F(RenewableTest, AFileIsFetchedOnceAndTrustedUntilTheServerListsAnother) {
    publisher.Tell("cache");  // also on the way
    Serve("texts/a", "first");
    Ask("texts/a");
    // The second request is made before the first has an answer, and both are answered.
    Ask("texts/a");
    EXPECT_THAT(Heard(2), ElementsAre("first", "first"));
    Serve("texts/a", "second");
    Ask("texts/a");
    // The server has new bytes by now, but no list says so, and the kept file is taken as good.
    EXPECT_THAT(Heard(1), ElementsAre("first"));

    Serve(RenewableResourceUpdate::Md5Path, "texts/a|" + RenewableResourceUpdate::ComputeMD5("second") + "\r\n");
    RenewableResource::Init();
    Ask("texts/a");  // waits for the list
    // The list gives another MD5 than the kept file has. That file is handed out first, marked as
    // old, and the fetched one follows as a second answer to the same request.
    EXPECT_THAT(Heard(2), ElementsAre("first (old)", "second"));
    EXPECT_EQ(core::Files::Read(Kept("texts/a")), "second");
    // The list itself is not kept among the files.
    EXPECT_FALSE(core::Files::Exists(Kept(RenewableResourceUpdate::Md5Path)));
    EXPECT_EQ(RenewableResource::Count(), 3);
}

TEST_F(RenewableTest, TheListIsReadAsTheServerWritesIt) {
    // 0cc175b9c0f1b6a831c399e269772661, without the zero that leads a byte
    List("a|1\r\na|cc175b9c0f1b6a831c399e269772661\r\nb|1|2\r\n|3\r\nc|1\nd|1\r\ne|1");
    // Records end with "\r\n" and have two parts. "b|1|2" has three, "|3" has no key, and
    // "c|1\nd|1" counts as one record of three parts, as a single "\n" ends nothing.
    for (const char* unlisted : {"b", "c", "d", ""})
        EXPECT_FALSE(RenewableResourceUpdate::Listed(unlisted)) << unlisted;
    EXPECT_FALSE(RenewableResourceUpdate::Validation("e", "a"));
    EXPECT_FALSE(RenewableResourceUpdate::Validation("a", "b"));
    // The later of the two records for "a" counts. Its MD5 has 31 digits where the full one has
    // 32, and it still matches.
    EXPECT_TRUE(RenewableResourceUpdate::Validation("a", "a"));
    // The match has taken the key off the list.
    EXPECT_FALSE(RenewableResourceUpdate::Listed("a"));
}

TEST_F(RenewableTest, AFailureIsFinalUnlessThereIsNoNetwork) {
    RenewableResource::Init();  // there is no list either
    Ask("a");
    // The server was reached and has no such file, so this failure stands.
    EXPECT_THAT(Heard(1), ElementsAre("failed"));
    EXPECT_EQ(RenewableResource::Count(), 3);

    NetManager::isReachable = false;
    Ask("a");
    EXPECT_THAT(Heard(1), ElementsAre("failed"));
    Serve("a", "there");
    NetManager::isReachable = true;
    // One long frame carries app time past the next poll. Only the request that failed without a
    // network is still open, and it is now answered without being asked again.
    device.Frame(RenewableResource::PollingTime + 1);
    EXPECT_THAT(Heard(1, 10), ElementsAre("there"));
}

TEST_F(RenewableTest, AKeyNeverLeadsOutOfTheDataFolder) {
    Serve("secret", "served");
    core::Files::Write(data.path + "/device/secret", "own");
    // All three lead to the same file: from "device/files", one step up, the detour through "a"
    // with two steps up, and the full path each end at "device/secret".
    for (const std::string& key :
         {std::string("../secret"), std::string("a/../../secret"), data.path + "/device/secret"}) {
        Ask(key);
        EXPECT_THAT(Heard(1), ElementsAre("failed")) << key;
    }
    EXPECT_EQ(core::Files::Read(data.path + "/device/secret"), "own");
}

TEST_F(RenewableTest, ASoundNeedsNoEnding) {
    Serve("audio/cover/waltz", *core::Files::Read(SOURCE_DIR "/assets/sounds/U_001.ogg"));
    // The key has no ending that could tell what it is, so the type in the request decides that
    // the bytes are read as a sound.
    RenewableResource::Get(
        {.key = "audio/cover/waltz", .type = DownloadFileType::Audio},
        [this](const RenewableDownloadHandler& got) { heard.push_back(got.source ? "sound" : "none"); });
    EXPECT_THAT(Heard(1), ElementsAre("sound"));
}

TEST_F(RenewableTest, AViewShowsWhatItWasAskedForLastAndViewsShareAPicture) {
    Serve("icon_a", Bundle("a", 1));
    Serve("icon_b", Bundle("b", 2));
    RenewableAsset &reused = View(), &one = View(), &other = View();
    one.CreateAsset("icon_b", "b");
    other.CreateAsset("icon_b", "b");
    ASSERT_TRUE(device.Wait([&] { return Width(one) == 2 && Width(other) == 2; }));
    // The same sprite and not just an equal one: both views hold what the pool has.
    EXPECT_EQ(Picture(one), Picture(other));

    int shown = 0;
    reused.CreateAsset("icon_a", "a");
    one.CreateAsset("icon_a", "a");
    // The bundle is in the pool since the views above asked for it, so the callback runs before
    // CreateAsset returns.
    reused.CreateAsset("icon_b", "b", 0, [&shown] { ++shown; });
    EXPECT_EQ(shown, 1);  // out of the pool
    // `one` waits for the same bundle that `reused` asked for before it changed its mind. Once it
    // has come, the late answer must not have replaced the newer picture or called back again.
    ASSERT_TRUE(device.Wait([&] { return Width(one) == 1; }));
    EXPECT_EQ(Width(reused), 2);
    EXPECT_EQ(shown, 1);
}

TEST_F(RenewableTest, APictureOnTheDeviceIsShownUntilTheNewOneHasCome) {
    core::Files::Write(Kept("icon_a"), Bundle("a", 1));
    // The list names the MD5 of the wider picture, so the kept one is out of date from the start.
    List("icon_a|" + RenewableResourceUpdate::ComputeMD5(Bundle("a", 2)));
    RenewableAsset& view = View();
    view.CreateAssetImmediate("icon_a", "a");  // the server has none yet
    // Waits for the failed request to end as well, or the file served next could still answer it.
    ASSERT_TRUE(device.Wait([&] { return Width(view) == 1 && engine::Outstanding::Count() == 0; }));

    Serve("icon_a", Bundle("a", 2));
    view.CreateAsset("icon_a", "a");
    // The old picture stays in place while the new one is on its way.
    EXPECT_EQ(Width(view), 1);
    ASSERT_TRUE(device.Wait([&] { return Width(view) == 2; }));
    // The pool's key is the file's key followed by the asset's name: "icon_a" and "a" give
    // "icon_aa".
    EXPECT_TRUE(RenewablePool::Recent(RPKey::None, "icon_aa"));
}

TEST_F(RenewableTest, ADamagedFileIsFetchedAnew) {
    // No list speaks against this file, so it is used until it turns out to be no bundle.
    core::Files::Write(Kept("icon_a"), "half a bun");
    Serve("icon_a", Bundle("a", 3));
    RenewableAsset& view = View();
    view.CreateAssetImmediate("icon_a", "a");
    EXPECT_TRUE(device.Wait([&] { return Width(view) == 3; }));
}

TEST_F(RenewableTest, AViewAsksAgainForWhatFailedWhileItIsOnTheScreen) {
    // Counts the requests for a key in the server's own record, which also shows those that
    // failed.
    const auto asked = [this](const std::string& key) {
        const core::Json files = core::Json::Parse(publisher.Tell("fetched"));
        return std::ranges::count_if(files.Items(), [&](auto& each) { return each.GetText("path") == "/" + key; });
    };
    // Passes the polling time in one frame and lets every request end, so that the counts read
    // afterwards are final.
    const auto poll = [this] {
        device.Frame(RenewableResource::PollingTime + 1);
        ASSERT_TRUE(device.Wait([] { return engine::Outstanding::Count() == 0; }));
    };
    for (const std::string fault : {"500", "page", "404"}) {
        SCOPED_TRACE(fault);
        Serve(fault, Bundle("a", 1));
        // The key is named after its fault, and the fault holds for one request. The file is there
        // for the second.
        publisher.Tell("http " + fault + " " + fault + " 1");
        RenewableAsset& view = View();
        view.CreateAsset(fault, "a");
        ASSERT_TRUE(device.Wait([&] { return asked(fault) == 1 && engine::Outstanding::Count() == 0; }));

        view.Owner().SetActive(false);
        poll();
        EXPECT_EQ(asked(fault), 1);
        view.Owner().SetActive(true);
        poll();
        // A hidden view asks for nothing. Once it is shown, 500 and the wrong page are tried
        // again, while 404 is final although the file could be had by now.
        EXPECT_EQ(asked(fault), fault == "404" ? 1 : 2);
        EXPECT_EQ(Width(view), fault == "404" ? 0 : 1);
    }

    // Who asks later does not wait for the poll, and brings it to all.
    Serve("shared", Bundle("a", 1));
    publisher.Tell("http 500 shared 1");
    RenewableAsset &first = View(), &later = View();
    first.CreateAsset("shared", "a");
    ASSERT_TRUE(device.Wait([&] { return asked("shared") == 1 && engine::Outstanding::Count() == 0; }));
    // The second view's request goes out at once, and its answer also serves the first view, whose
    // own request had failed.
    later.CreateAsset("shared", "a");
    EXPECT_TRUE(device.Wait([&] { return Width(first) == 1 && Width(later) == 1; }));
}

TEST_F(RenewableTest, WhatBreaksOffGoesOnUnlessItIsAnotherFileByThen) {
    const engine::SceneObject& view = engine::SceneObject::Create("view");
    const std::string sent(3'000'000, 'a'), other(2'000'000, 'b');
    const auto get = [&](const std::string& key) {
        Serve(key, sent);
        RenewableResource::Get(
            {.key = key, .view = &view},
            [this](const RenewableDownloadHandler& got) {
                // The last letter and the length tell the two files apart without millions of
                // letters in the message.
                heard.push_back(fmt::format("{} {}", got.buffer().back(), got.buffer().size()));
            },
            [this] { heard.push_back("broken"); });
    };
    publisher.Tell("cut 900000");
    get("song");
    // The broken connection is taken up again by itself, so the caller hears one answer, and that
    // is the whole file.
    EXPECT_THAT(Heard(1), ElementsAre("a 3000000"));

    // Without ranges the rest cannot be fetched and the request fails. At the next poll the key
    // gives the file that is served by then, whole, whether it is another or the same.
    for (const bool isReplaced : {true, false}) {
        const std::string key = isReplaced ? "replaced" : "without parts";
        publisher.Tell("ranges off\ncut 900000");
        get(key);
        EXPECT_THAT(Heard(1), ElementsAre("broken"));
        if (isReplaced) Serve(key, other);
        publisher.Tell(isReplaced ? "ranges on\ncut off" : "cut off");
        device.Frame(RenewableResource::PollingTime + 1);
        EXPECT_THAT(Heard(1), ElementsAre(isReplaced ? "b 2000000" : "a 3000000"));
    }

    publisher.Tell("ranges on\ncut 20000\nforget");  // a server in trouble is not asked again and again
    get("other song");
    EXPECT_THAT(Heard(1), ElementsAre("broken"));
    // "forget" empties the server's record, so the one entry left is the single request for this
    // song.
    EXPECT_EQ(core::Json::Parse(publisher.Tell("fetched")).Count(), 1u);
}

TEST_F(RenewableTest, ThePoolHoldsFourCoversAndLetsGoOfAllButTheOneInUse) {
    const auto held = [](RPKey part) {
        std::string keys;
        for (const char* key : {"a", "b", "c", "d", "e"}) keys += RenewablePool::Exist(part, key) ? key : "";
        return keys;
    };
    // Both parts get the same five keys. The covers hold four, so the oldest, "a", has gone, while
    // the posters keep all five.
    for (const RPKey part : {RPKey::ImageCover, RPKey::ImagePoster})
        for (const char* key : {"a", "b", "c", "d", "e"}) RenewablePool::Push(part, key, "stamp", true, 1);
    EXPECT_EQ(held(RPKey::ImageCover), "bcde");
    // The same key under another stamp counts as not there.
    EXPECT_FALSE(RenewablePool::Exist(RPKey::ImageCover, "b", "another stamp"));
    RenewablePool::Release(RPKey::ImageCover, {"c", "d"}, true);
    EXPECT_EQ(held(RPKey::ImagePoster), "abcde");
    // With `true` above the posters were left alone. With `false` they are let go too, and of both
    // parts only the cover "c" remains.
    RenewablePool::Release(RPKey::ImageCover, {"c"}, false);
    EXPECT_EQ(held(RPKey::ImageCover) + held(RPKey::ImagePoster), "c");
    // The folder and all up to the first underscore are cut off, while the second underscore
    // belongs to the key.
    EXPECT_EQ(RenewableUtils::AssetKey("today/today_a_b"), "a_b");
}
