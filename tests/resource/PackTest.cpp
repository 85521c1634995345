// The packer as ./run calls it, and the road from an edited file to what the app shows.

#include <fmt/core.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "resource/UpdateFixture.h"
#include "resource/bundles/PublisherKey.h"

using core::Files;
using Resource::ResourceManager;
namespace fs = std::filesystem;

namespace {

// Each test works in a temporary folder of its own, with the edited files, the published content
// and the keys side by side. The packer runs as a separate process, so a test learns of its work
// through the exit code, what it printed and the files it left.
class PackTest : public testing::Test {
protected:
    // A layout that takes in a block, the block itself and an empty text table. Tests change or
    // spoil these one at a time.
    PackTest() {
        Edit("layouts/UIMail.xml", R"(<Object><Use template="row"/></Object>)");
        Edit("layouts/blocks/row.xml", "<Block><Object/></Block>");
        Edit("texts/language.json", "[]");
    }
    void Edit(const std::string& name, const std::string& content) { Files::Write(assets + "/" + name, content); }
    bool Pack(const std::string& to) {
        const std::string log = folder.path + "/said";
        // Both output streams go into one file, which the shell creates even when nothing is
        // printed, so the read below finds one. The paths stand unquoted, which works as the
        // folder's name has no spaces.
        const auto line =
            fmt::format("'" BINARY_DIR "/pack' publish {0} {1} {2}/keys >{3} 2>&1", assets, to, folder.path, log);
        const bool isDone = std::system(line.c_str()) == 0;
        // Taken over before the result is returned, so that a test can look for the reason after a
        // failure.
        said = *Files::Read(log);
        return isDone;
    }
    // Packs anew on each call and reads the version from the list that came out. If packing fails,
    // the list is not read and the test is marked as failed.
    int Version() {
        Resource::ResourceXmlData list;
        EXPECT_TRUE(Pack(content) && list.Read(content + "/wwwResourceS.xml"));
        return list.version;
    }
    // Maps paths relative to the folder to their bytes, so two editions in different places
    // compare equal when names and contents do. The ".stamp" files are left out of the comparison.
    static std::map<std::string, std::string> FilesOf(const std::string& top) {
        std::map<std::string, std::string> files;
        for (const auto& each : fs::recursive_directory_iterator(top))
            if (each.is_regular_file() && each.path().filename() != ".stamp")
                files[each.path().lexically_relative(top)] = *Files::Read(each.path());
        return files;
    }

    // Stays the first member: the paths below are built from it, and members are initialised in
    // the order of their declaration.
    Folder folder;
    const std::string assets = folder.path + "/assets";
    std::string content = folder.path + "/content";
    std::string said;  // by the packer, the last time
};

TEST_F(PackTest, TheSameFolderGivesTheSameBytesAtAnyTime) {
    ASSERT_TRUE(Pack(folder.path + "/first"));  // makes the keys
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    // Sets back everything in the folder, the assets and the keys alike. A version taken from the
    // clock would now be a day off.
    for (const auto& each : fs::recursive_directory_iterator(folder.path)) fs::last_write_time(each, yesterday);
    // The version is about the files' time in seconds, here now less 86400, with ten minutes of
    // slack for the test's own run.
    EXPECT_NEAR(Version(), static_cast<double>(std::time(nullptr) - 24 * 3600), 600);
    ASSERT_TRUE(Pack(folder.path + "/second"));
    EXPECT_EQ(FilesOf(content).size(), 7u);
    EXPECT_TRUE(FilesOf(content) == FilesOf(folder.path + "/second"));
}

TEST_F(PackTest, TheVersionRisesWithEveryChangeAndOnlyThen) {
    // The steps build on one another, and each is compared with the one before. Writing "[]" again
    // raises nothing although the file's time is new, while going from "[1]" back to "[]" does.
    const struct {
        const char *file, *content;  // null: it is removed
        bool rises;
    } steps[] = {
        {"texts/language.json", "[]", false}, {"texts/language.json", "[1]", true},
        {"texts/language.json", "[]", true},  {"config.json", "{}", false},
        {"layouts/UINew.xml", "<A/>", true},  {"layouts/UINew.xml", nullptr, true},
        {"layouts/notes.md", "later", false},
    };
    int version = Version();
    for (const auto& each : steps) {
        // Both arms must be void, since Edit gives nothing back and Remove may.
        each.content ? Edit(each.file, each.content) : void(Files::Remove(assets + "/" + each.file));
        // Version() runs before the exchange: if 100 was known and the packer now gives 101,
        // `before` is 100 and `version` 101.
        const int before = std::exchange(version, Version());
        EXPECT_TRUE(each.rises ? version > before : version == before) << each.file;
    }
    // A removed layout takes its bundle out of the published folder too.
    EXPECT_FALSE(Files::Exists(content + "/ui/uinew"));

    // A wrong folder takes nothing from anybody.
    Files::Remove(assets);
    // The folder exists but is empty. The packer refuses it and leaves the seven files of the last
    // edition where they are.
    Files::MakeFolders(assets);
    EXPECT_FALSE(Pack(content));
    EXPECT_EQ(FilesOf(content).size(), 7u);
}

TEST_F(PackTest, WhatTheAppCouldNotUseIsNotPublished) {
    const struct {
        const char *file, *content, *told;
    } slips[] = {
        {"layouts/blocks/row.xml", "<Block>\n    <Object/>\n<Block>", "row.xml: line 3: "},
        {"layouts/blocks/row.xml", "<Block>\n<Object name='caf\xE9'/></Block>",
         "row.xml: line 2: a letter is not saved"},
        {"texts/language.json", "[\n{]", "language.json: line 2, column 2: "},
        {"colors.json", R"({"ink": "C42A5B"})", "colors.json: \"ink\" needs a colour like"},
        {"sprites.json", R"({"pages": ["ui_0.png"]})", "sprites.json: its page \"ui_0.png\" is missing"},
        {"ui_0.png", "\x89PNG\r\n\x1a\n", "ui_0.png: it is damaged: "},
        {"logo/logo.jpg", "<html>", "logo.jpg: it is no PNG, JPEG or WebP picture"},
        {"sounds/tap.ogg", "OggS", "tap.ogg: the sound is cut short"},
        {"scripts/hotfix/main.script", "var a = 1\nfunction f() {", "main.script: main Line:2 "},
        {"layouts/UIMail #2.xml", "<Object/>", "UIMail #2.xml: no app can fetch"},
        {"layouts/UIMail_temp.xml", "<Object/>", "UIMail_temp.xml: no app can fetch"},
        {"layouts/today/UIMail.xml", "<Object/>", "UIMail.xml: the app knows it as \"UIMail\", like /"},
    };
    const int version = Version();
    for (const auto& [file, content, told] : slips) {
        // Empty when the slip adds a file that was not there. After the check the old content is
        // put back or the new file removed, so that each slip is the only one in the folder.
        const auto sound = Files::Read(assets + "/" + file);
        Edit(file, content);
        // `this->` is needed, as the `content` of the slip hides the member.
        EXPECT_FALSE(Pack(this->content));
        EXPECT_THAT(said, testing::HasSubstr(told));
        sound ? Edit(file, *sound) : void(Files::Remove(assets + "/" + file));
    }
    // Hidden files, hidden folders and names ending in "~" are passed over: "<" alone is no XML
    // and would stop the packer. The version also shows that the refused attempts left no trace.
    for (const char* left : {"layouts/._UIMail.xml", "layouts/.old/UIMail.xml", "layouts/UIMail.xml~"}) Edit(left, "<");
    EXPECT_EQ(Version(), version);
}

TEST_F(PackTest, AHotFixMayBeginWithAnEditorsMarkOrBeEmptyAndIsTakenBackAloud) {
    // The mark at the beginning is dropped, so the first two texts give the same script, and an
    // empty file gives an empty script and no error.
    for (const char* text : {"\uFEFFprint(1)", "print(1)", ""}) {
        Edit("scripts/hotfix/main.script", text);
        Version();
        // The packer made keys of its own in this test's folder, so this process has to be told of
        // the public one before it opens the bundle.
        Resource::PublisherKey::Trust(*core::FromBase64(core::Trim(*Files::Read(folder.path + "/keys/publisher.key"))));
        const auto bundle = Resource::BundleFile::FromBytes(*Files::Read(content + "/text/hotfix"));
        EXPECT_EQ(bundle->Read(*bundle->Find("main")), *text ? "print(1)" : "");
    }
    Files::Remove(assets + "/scripts/hotfix/main.script");
    Version();
    EXPECT_EQ(said, "\"text/hotfix\" is taken back: no file is left for it\n");
}

TEST_F(PackTest, OnlyTheKeysOfWhatIsOutSignTheNextEdition) {
    const std::string keys = folder.path + "/keys", own = keys + "/publisher.private", open = keys + "/publisher.key";
    const int version = Version();
    const std::string known = *Files::Read(own), knownOpen = *Files::Read(open);
    Files::Remove(own);
    // With content already out, a missing private key is an error and no reason to make a new
    // pair. The public key is left as it was.
    EXPECT_FALSE(Pack(content));
    EXPECT_THAT(said, testing::HasSubstr(own + " is missing"));
    EXPECT_EQ(*Files::Read(open), knownOpen);
    Files::Write(own, core::ToBase64(core::Ed25519::MakeKeys().privateKey));
    EXPECT_FALSE(Pack(content));
    EXPECT_THAT(said, testing::HasSubstr(own + " is another key"));

    Files::Write(own, known);
    Files::Remove(open);
    // The public key follows from the private one, so it is written again with the same text and
    // the version stays.
    EXPECT_EQ(Version(), version);
    EXPECT_EQ(Files::Read(open), knownOpen);

    // Whoever has lost them for good begins anew, as they are told.
    Files::Remove(own);
    // Other files among the keys do not hinder a new pair. The old public key still lies there too
    // and is replaced.
    Files::Write(keys + "/android/upload.jks", "a store's key");
    Files::Remove(content);
    EXPECT_TRUE(Pack(content));
    EXPECT_NE(Files::Read(open), knownOpen);

    // Where content lies, everybody could read them.
    Files::Remove(keys);
    // The keys' folder is now one that holds published content. The packer refuses it before it
    // writes a private key there.
    fs::rename(content, keys);
    EXPECT_FALSE(Pack(content));
    EXPECT_FALSE(Files::Exists(own));
}

// The app itself ships none of this.
TEST_F(PackTest, WhatIsEditedIsShownAtTheNextStart) {
    const Publisher publisher;
    // The packer writes straight into the folder that the server gives out, in place of the
    // publisher's own Put and Publish.
    content = publisher.Path("");
    const auto draw = [&](const char* page, const char* large, int width) {
        // The names stay the same from one call to the next and only the bytes behind them differ,
        // so nothing but the content tells the app of a change.
        Edit("ui_0.png", *Files::Read(BINARY_DIR "/assets/" + std::string(page)));
        Edit("logo/logo.png", *Files::Read(BINARY_DIR "/assets/" + std::string(large)));
        Edit("sprites.json", fmt::format(R"({{"pages": ["ui_0.png"], "sprites": {{"logo": {{"file": "logo/logo.png"}},
            "avatars/m1": {{"page": 0, "w": {}, "h": 8}}}}}})",
                                         width));
    };
    // Each start has all of it in use while its update runs.
    const auto shown = [](engine::Assets& from) {
        const auto heads = ResourceManager::LoadSpriteAtlasRes("headicon", "headicon");
        return std::tuple(from.GetLayout("UIMail"), heads ? heads->GetSprite("m1") : nullptr, from.GetSprite("logo"));
    };
    // One run of the app from packing to the finished update. The data folder outlives the Device,
    // so the second call starts from what the first installed.
    const auto start = [&] {
        EXPECT_TRUE(Pack(content));
        // The content is signed with the packer's keys and not with those of the Publisher, so the
        // app needs this public key before it starts.
        Files::Write(publisher.App() + "/publisher.key", *Files::Read(folder.path + "/keys/publisher.key"));
        Device device(publisher, folder.path + "/data");
        const auto inUse = shown(*device.engine.assets);
        EXPECT_TRUE(device.Update());
        EXPECT_EQ(ResourceManager::localXml->giver, Resource::ResourceXmlData::Giver::Publisher);
        return shown(*device.engine.assets);
    };

    draw("ui_0.png", "logo/logo.png", 8);
    const auto [layout, head, logo] = start();
    ASSERT_TRUE(layout && head);
    // One object from the layout and one from the block it uses. Below only the block is edited,
    // and the same layout then counts three.
    EXPECT_EQ(layout->ObjectCount(), 2);
    EXPECT_EQ(head->pixels.width, 8);

    Edit("layouts/blocks/row.xml", "<Block><Object><Object/></Object></Block>");
    draw("ui_1.png", "logo/logo-mark.png", 16);
    const auto [newLayout, newHead, newLogo] = start();
    EXPECT_EQ(newLayout->ObjectCount(), 3);
    EXPECT_EQ(newHead->pixels.width, 16);
    // The first run's pictures are still held here after their Device is gone, which lets old and
    // new be compared.
    EXPECT_FALSE(newHead->texture->Pixels() == head->texture->Pixels());
    EXPECT_NE(newLogo->texture->width, logo->texture->width);
}

}  // namespace
