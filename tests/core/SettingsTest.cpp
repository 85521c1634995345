/*
 * Checks that settings survive on disk, when they are written, and what happens if the file is
 * damaged or out of reach. The fixture saves three values into a folder of its own, and the tests
 * open further Settings on the same path to see what really reached the disk. Much depends on
 * scope: a Settings writes what is still pending when it is destroyed, so inner blocks mark the
 * moment of that last write.
 */
#include "core/Settings.h"

#include <gtest/gtest.h>

#include "core/Files.h"
#include "core/JsonFile.h"
#include "core/TemporaryFolder.h"

using core::Files;
using core::Settings;

namespace {

struct SettingsTest : testing::Test {
    TemporaryFolder folder;
    const std::string file = folder.path + "/settings.json";

    // No Save is called here; the local object writes the file as it goes out of scope, before the
    // test body starts.
    SettingsTest() {
        Settings settings(file);
        settings.SetInt("Key_Effect", 1);
        settings.SetFloat("volume", 0.1f);
        settings.SetText("search", "the \"Lantern\"\nQuarter, é");
    }
};

TEST_F(SettingsTest, AreThereAfterARestart) {
    Settings settings(file);
    EXPECT_EQ(settings.GetInt("Key_Effect"), 1);
    EXPECT_EQ(settings.GetFloat("volume"), 0.1f);
    EXPECT_EQ(settings.GetText("search"), "the \"Lantern\"\nQuarter, é");
    EXPECT_EQ(settings.GetText("missing", "fallback"), "fallback");
    settings.Delete("search");
    EXPECT_FALSE(settings.Has("search"));
    settings.Save();
    EXPECT_FALSE(Settings(file).Has("search"));
}

TEST_F(SettingsTest, AreWrittenOnlyWhenTheyChanged) {
    Settings settings(file);
    // With the file gone, its return shows that a write took place. Setting 1 again changes
    // nothing, so Save leaves the path empty; 2 differs and is written.
    Files::Remove(file);
    settings.SetInt("Key_Effect", 1);
    settings.Save();
    EXPECT_FALSE(Files::Exists(file));
    settings.SetInt("Key_Effect", 2);
    settings.Save();
    EXPECT_TRUE(Files::Exists(file));
}

TEST_F(SettingsTest, WhatMayBeLostIsWrittenWithTheRestOrInTheEnd) {
    {
        Settings settings(file);
        // A value set this way can be read at once but does not make Save write by itself. It goes
        // out with the next ordinary change, by SaveAll or at destruction.
        settings.SetTextLater("place", "34");
        settings.Save();
        EXPECT_EQ(settings.GetText("place"), "34");
        EXPECT_FALSE(Settings(file).Has("place"));
        settings.SetInt("Key_Effect", 2);
        settings.Save();
        EXPECT_EQ(Settings(file).GetText("place"), "34");
        settings.SetTextLater("place", "35");
        settings.SaveAll();
        EXPECT_EQ(Settings(file).GetText("place"), "35");
        settings.SetTextLater("place", "36");
    }
    EXPECT_EQ(Settings(file).GetText("place"), "36");
}

TEST_F(SettingsTest, AreSavedLaterWhenTheyCannotBeNow) {
    const std::string inTheWay = folder.path + "/data", later = inTheWay + "/settings.json";
    // A plain file where the folder should be makes the write fail. Save must not throw and must
    // keep the change pending, so that the destructor can write it once the way is free.
    Files::Write(inTheWay, "");
    {
        Settings settings(later);
        settings.SetInt("Key_Effect", 3);
        settings.Save();
        Files::Remove(inTheWay);
    }
    EXPECT_EQ(Settings(later).GetInt("Key_Effect"), 3);
}

TEST_F(SettingsTest, OfADamagedFileTheWholeLinesCount) {
    const std::string whole = *Files::Read(file);
    // The quoted key takes 8 of the 15 characters, so the cut falls inside its value and leaves
    // that line incomplete.
    const std::string cut = whole.substr(0, whole.find("\"search\"") + 15);
    Files::Write(file, cut);
    {
        const Settings settings(file);
        EXPECT_EQ(settings.GetInt("Key_Effect"), 1);
        EXPECT_EQ(settings.GetFloat("volume"), 0.1f);
        EXPECT_FALSE(settings.Has("search"));
    }
    // The damaged text is kept unaltered beside the file, while the path itself again holds the
    // entries that could be rescued.
    EXPECT_EQ(Files::Read(file + ".broken"), cut);
    EXPECT_EQ(Settings(file).GetInt("Key_Effect"), 1);
}

TEST_F(SettingsTest, WhatCannotBeReadIsNotReplacedUntilItIsPutAside) {
    // Unlike a file's rights, this stops the administrator too.
    std::filesystem::remove(file);
    // A link to itself can never be resolved, so opening it fails although something lies at the
    // path.
    std::filesystem::create_symlink(file, file);
    {
        Settings settings(file);
        settings.SetInt("Key_Effect", 3);
        settings.SaveAll();
        EXPECT_TRUE(std::filesystem::is_symlink(file));
        // Moving the link away frees the path, and the pending 3 is then written at the end of the
        // block.
        core::JsonFile::PutAside(file);
    }
    EXPECT_EQ(Settings(file).GetInt("Key_Effect"), 3);
    EXPECT_TRUE(std::filesystem::is_symlink(file + ".broken"));
}

}  // namespace
