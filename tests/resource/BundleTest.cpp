/*
 * Checks that bundles and the list of assets survive being written and read, and that neither
 * counts as the publisher's once it is altered or signed with another key. The bundle tests pack
 * the assets of a BundleWriter, sign them with the shared key pair and read the bytes back through
 * BundleFile. The trusted key is static state, so it has to be set before anything signed is read.
 * Two further tables cover which bundle a path belongs to and how sizes are read and written.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/TemporaryFolder.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/bundles/AssetPlace.h"
#include "resource/bundles/BundleFile.h"
#include "resource/bundles/PublisherKey.h"
#include "resource/bundles/ResourceXmlData.h"

using namespace Resource;
using testing::ElementsAre;

namespace {

const core::Ed25519::KeyPair keys = core::Ed25519::MakeKeys();

struct BundleTest : testing::Test {
    BundleTest() { PublisherKey::Trust(keys.publicKey); }
};

// Holds the awkward cases: one name under two types, an empty name with no bytes, a name outside
// ASCII, and bytes that begin with a zero, which need the explicit length 3 or the string would
// end there. Each call builds a new writer, so a test may change its own.
BundleWriter Example() {
    return {.name = "ui/mail",
            .dependencies = {"ui/blocks", "atlas/mail"},
            .assets = {{"UIMail", AssetType::Layout, std::string(5000, 'x')},
                       {"UIMail", AssetType::Data, "{}"},
                       {"", AssetType::Text, ""},
                       {"Öl", AssetType::Audio, std::string("\0\1\2", 3)}}};
}

TEST_F(BundleTest, GivesBackWhatWasPacked) {
    const auto bundle = BundleFile::FromBytes(Example().Write(keys.privateKey));
    EXPECT_EQ(bundle->Name(), "ui/mail");
    EXPECT_THAT(bundle->Dependencies(), ElementsAre("ui/blocks", "atlas/mail"));
    for (const auto& asset : Example().assets) {
        const auto* entry = bundle->Find(asset.name, asset.type);
        ASSERT_TRUE(entry) << asset.name;
        EXPECT_EQ(bundle->Read(*entry), asset.bytes);
    }
    // Without a type the name alone decides, and its case counts. With a type both must match:
    // UIMail is there as Layout and Data, but not as Audio.
    EXPECT_FALSE(bundle->Find("uimail"));
    EXPECT_FALSE(bundle->Find("UIMail", AssetType::Audio));
    EXPECT_FALSE(bundle->Find("Öl", AssetType::Text));
}

TEST_F(BundleTest, WhatSeveralAssetsHaveStandsThereOnce) {
    BundleWriter many{.name = "book"};
    const std::string song(5000, 'x');
    for (const char* name : {"a", "b", "c"}) many.assets.push_back({name, AssetType::Audio, song});
    many.assets.push_back({"d", AssetType::Audio, "y"});
    const std::string bytes = many.Write(keys.privateKey);
    // Three songs of 5000 bytes must fit in less than 10000, so there is no room for even a second
    // plain copy.
    EXPECT_LT(bytes.size(), 2 * song.size());
    const auto bundle = BundleFile::FromBytes(bytes);
    for (const auto& each : many.assets) EXPECT_EQ(bundle->Read(*bundle->Find(each.name)), each.bytes) << each.name;
}

TEST_F(BundleTest, TheSameAssetsGiveTheSameFile) {
    BundleWriter other = Example();
    std::reverse(other.assets.begin(), other.assets.end());
    // Whole files can be compared because an Ed25519 signature is deterministic: the same content
    // and key give the same bytes. Only the order of the assets differs here, so the writer must
    // not let it show.
    EXPECT_EQ(Example().Write(keys.privateKey), other.Write(keys.privateKey));
    other.assets[0].bytes += "y";
    const std::string bytes = Example().Write(keys.privateKey);
    EXPECT_EQ(BundleFile::FromBytes(bytes)->Hash(), BundleWriter::HashOf(bytes));
    EXPECT_NE(BundleWriter::HashOf(bytes), BundleWriter::HashOf(other.Write(keys.privateKey)));
}

// A change of any byte, a cut at any place, and another's signature are found before the bundle is trusted.
TEST_F(BundleTest, DamageIsFound) {
    const std::string good = Example().Write(keys.privateKey);
    const TemporaryFolder folder;
    // Only a BundleError counts as a refusal. Any other exception, such as one from a damaged
    // length, escapes and fails the test.
    const auto fits = [](const std::function<void()>& check) {
        try {
            check();
            return true;
        } catch (const BundleError&) {
            return false;
        }
    };
    // The same bytes are checked as a file on disk and in memory, and both ways must come to the
    // same verdict.
    const auto isTrusted = [&](const std::string& bytes) {
        core::Files::Write(folder.path + "/ui/mail", bytes, core::Files::Access::Normal, core::Files::Flush::Later);
        const bool arrived = fits([&] { ArrivingBundle::Check(folder.path + "/ui/mail"); });
        EXPECT_EQ(fits([&] { BundleFile::FromBytes(bytes)->CheckAll(); }), arrived);
        return arrived;
    };
    ASSERT_TRUE(isTrusted(good));
    EXPECT_FALSE(isTrusted(Example().Write(core::Ed25519::MakeKeys().privateKey)));
    for (std::size_t i = 0; i < good.size(); ++i) {
        std::string bad = good;
        // XOR with a value other than zero changes every byte, whatever it was: 'x', 0x78, becomes
        // 0x39. The cut below runs from an empty file to one that lacks its last byte.
        bad[i] = static_cast<char>(bad[i] ^ 0x41);
        EXPECT_FALSE(isTrusted(bad)) << "byte " << i;
        EXPECT_FALSE(isTrusted(good.substr(0, i))) << "cut at " << i;
    }
}

TEST_F(BundleTest, StandsOnlyForWhatItWasSignedAs) {
    const auto bundle = BundleFile::FromBytes(Example().Write(keys.privateKey));
    // Case, a _temp ending and a _next folder make no difference to the place. The folder and the
    // full file name do: ui/email also ends in mail, yet it is refused.
    for (const char* place : {"/data/files/ui/mail", "/data/files/ui/mail_temp", "/data/files/_next/UI/Mail"})
        EXPECT_TRUE(bundle->BelongsAt(place)) << place;
    for (const char* place : {"/data/files/ui/mails", "/data/files/ui/email", "/data/files/atlas/mail", "mail", ""})
        EXPECT_FALSE(bundle->BelongsAt(place)) << place;
}

TEST(AssetPlaceTest, EachFileHasItsBundle) {
    // A null bundle means that the path belongs to none. A layout directly in its folder gets a
    // bundle named after it in lower case, while those in blocks share one; the asset keeps its
    // case.
    const struct {
        const char *path, *bundle, *asset;
    } cases[] = {
        {"layouts/UIMail.xml", "ui/uimail", "UIMail"},     {"layouts/blocks/row.xml", "ui/blocks", "row"},
        {"texts/language.json", "text/const", "language"}, {"scripts/hotfix/main.script", "text/hotfix", "main"},
        {"sounds/U_001.ogg", "audio/sound", "U_001"},      {"sounds/music/Rain.ogg", "audio/music", "Rain"},
        {"layouts/UIInitDownLoad.xml", nullptr, nullptr},  {"config.json", nullptr, nullptr},
        {"layouts/../config.json", nullptr, nullptr},      {"texts/notes.md", nullptr, nullptr},
    };
    for (const auto& each : cases) {
        const auto place = PlaceOf(each.path);
        ASSERT_EQ(place.has_value(), each.bundle != nullptr) << each.path;
        if (!place) continue;
        EXPECT_EQ(place->bundle, each.bundle);
        EXPECT_EQ(place->asset, each.asset);
        // The way back may give several paths, so it is enough that the one we came from is among
        // them.
        EXPECT_THAT(PathsOf(place->bundle, place->asset), testing::Contains(each.path));
    }
}

TEST(ManifestTest, ReadsAndWritesSizes) {
    const struct {
        const char* read;
        const char* written;  // null: the entry is left out
    } cases[] = {
        {"20480", "20480"}, {"1234.567", "1234.57"}, {"1234,5", "1234.5"}, {"0.5", ".5"},    {"100", "100"},
        {"0", ""},          {"", nullptr},           {"big", nullptr},     {"NaN", nullptr}, {"1e300", nullptr}};
    for (const auto& each : cases) {
        ResourceXmlData list;
        ASSERT_TRUE(list.ReadByText(std::string("<Any version='4'><_7 n='a' k='b' s='") + each.read + "'/></Any>"));
        // A size that can't be used drops its entry without failing the whole list. A decimal
        // comma is read like a point, and 1234.567 comes back rounded to 1234.57.
        ASSERT_EQ(list.assetDataList().size(), each.written ? 1u : 0u) << each.read;
        if (!each.written) continue;
        EXPECT_THAT(list.ToText(), testing::HasSubstr(std::string("<_0 n=\"a\" k=\"b\" s=\"") + each.written + "\""));
    }
}

// Nobody else can say that a list is the publisher's, nor add to one that is.
TEST(ManifestTest, TheServersListIsThePublishersOnlyWithHisSignature) {
    using Giver = ResourceXmlData::Giver;
    PublisherKey::Trust(keys.publicKey);
    ResourceXmlData list;
    list.version = 4;
    list.AddAssetData(std::make_shared<AssetData>("ui/a", 0, "ui/a", "", 10));
    const std::string text = list.ToSignedText(keys.privateKey);
    // Each text is read into a new list, so no giver is left over from the one before. The altered
    // texts must still be readable; they only lose their giver.
    const auto giverOf = [](const std::string& served) {
        ResourceXmlData read;
        EXPECT_TRUE(read.ReadByText(served));
        return read.giver;
    };
    EXPECT_EQ(giverOf(text), Giver::Publisher);
    std::string newer = text;
    // Only the digit changes and the length stays the same, so the signature remains in its place
    // but no longer fits the text.
    newer.replace(newer.find("\"4\""), 3, "\"5\"");
    for (const std::string& served : {list.ToText(), newer, text + "<Root version='5'/>", text + ' ',
                                      list.ToSignedText(core::Ed25519::MakeKeys().privateKey),
                                      std::string("<Root version='4' givenBy='publisher'/>")})
        EXPECT_EQ(giverOf(served), Giver::Nobody) << served;
}

TEST(ManifestTest, AnotherDocumentChangesNothing) {
    ResourceXmlData list;
    // Entries count whatever their element is called, and a comment between them does no harm. The
    // well-formed page below is accepted and the broken one refused, but neither may touch this
    // list.
    ASSERT_TRUE(list.ReadByText("<Root version='4'><_0 n='a' s='1'/><!-- --><x n='b' s='2' st='2'/></Root>"));
    EXPECT_TRUE(list.ReadByText("<html><body/></html>"));
    EXPECT_FALSE(list.ReadByText("<html><body></html>"));
    EXPECT_EQ(list.version, 4);
    ASSERT_TRUE(list.GetAssetDataByName("b"));
    EXPECT_EQ(list.GetAssetDataByName("b")->state, AssetData::EState::Force);
}

}  // namespace
