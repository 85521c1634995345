/*
 * Checks reading and writing of files in a temporary folder: whole replacement, appending,
 * failures, a full disk, leftovers and names from outside. Files is for what must be kept, and
 * Disk::WriteFetched for what can be loaded again and so gives way first when room is short.
 */
#include "core/Files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <stdexcept>
#include <thread>

#include "core/TemporaryFolder.h"

using core::Disk;
using core::Files;

namespace {

struct FilesTest : testing::Test {
    TemporaryFolder temporary;
    // It refers into temporary, so it has to be declared after it.
    const std::string& folder = temporary.path;
};

TEST_F(FilesTest, AreWrittenWholeAndReadBack) {
    const std::string path = folder + "/a/b.txt";
    EXPECT_EQ(Files::Read(path), std::nullopt);
    const std::string data("line\0\n", 6);
    Files::Write(path, data);
    EXPECT_EQ(Files::Read(path), data);
    // Replacing a file also applies the new access: only the owner may read and write it.
    Files::Write(path, "", Files::Access::Private);
    EXPECT_EQ(Files::Read(path), "");
    struct stat facts;
    ASSERT_EQ(::stat(path.c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0600u);
    EXPECT_EQ(Files::List(folder + "/a").size(), 1u);  // nothing temporary stays

    Files::Append(path, "12345");
    // Everything from the position on is replaced: "12345" is cut to "123" before "67" is added. A
    // position behind the end is refused, as it would leave a gap.
    Files::AppendAt(path, 3, "67");
    EXPECT_EQ(Files::Read(path), "12367");
    EXPECT_THROW(Files::AppendAt(path, 9, "8"), std::runtime_error);
}

TEST_F(FilesTest, AFailureNamesTheFileAndLeavesTheOldOne) {
    Files::MakeFolders(folder + "/taken/inside");
    try {
        // The target is a folder with something in it, which a file cannot replace.
        Files::Write(folder + "/taken", "text");
        FAIL();
    } catch (const std::runtime_error& error) {
        EXPECT_NE(std::string(error.what()).find(folder + "/taken cannot be written: "), std::string::npos)
            << error.what();
    }
    // The failed write has left no temporary file beside the folder.
    ASSERT_EQ(Files::List(folder).size(), 1u);
    EXPECT_TRUE(Files::Exists(folder + "/taken/inside"));
    EXPECT_THROW(Files::Read(folder), std::runtime_error);
}

TEST_F(FilesTest, WhatCanBeFetchedAgainLeavesRoomForTheReadersOwn) {
    Disk::WriteFetched(folder + "/picture", "old");
    // The disk counts as full as long as this object lives.
    const FullDisk full;
    EXPECT_THROW(Disk::WriteFetched(folder + "/picture", "new"), Disk::Full);
    EXPECT_THROW(Disk::WriteFetched(folder + "/more/picture", "new"), Disk::Full);
    EXPECT_EQ(Files::Read(folder + "/picture"), "old");
    EXPECT_NO_THROW(Disk::CheckRoom("/proc/picture", 1)) << "it tells no size";
    Files::Write(folder + "/place", "mine");
    // Only the picture and the place are there: the refused write did not even make the folder
    // "more".
    EXPECT_EQ(Files::List(folder).size(), 2u);
}

TEST_F(FilesTest, WritesThatWereKilledLeaveNothing) {
    // A leftover is a name followed by a dot, two numbers joined by a hyphen, and ".new". The last
    // two lack a part of that and must stay.
    for (const char* each : {"settings.json.77-3.new", "mail/letters.8-12.new", "what is.new", "3-1.new"})
        Files::Write(folder + "/" + each, "{");
    Disk::RemoveUnfinished(folder);
    EXPECT_TRUE(Files::Exists(folder + "/what is.new"));
    EXPECT_TRUE(Files::Exists(folder + "/3-1.new"));
    // Two files and the emptied folder "mail" remain.
    EXPECT_EQ(Files::List(folder).size(), 3u);
    EXPECT_TRUE(Files::List(folder + "/mail").empty());
}

TEST_F(FilesTest, TwoWritersNeverMix) {
    // Different letters and lengths make any mixture of the two writers show.
    const std::string path = folder + "/cache", a(300000, 'a'), b(200000, 'b');
    std::thread other([&] {
        for (int i = 0; i < 20; ++i) Files::Write(path, a);
    });
    for (int i = 0; i < 20; ++i) {
        Files::Write(path, b);
        const auto read = Files::Read(path);
        EXPECT_TRUE(read == a || read == b);
    }
    other.join();
}

TEST(Files, JoinKeepsNamesFromOutsideInTheirFolder) {
    EXPECT_EQ(Files::Join("/data", "book 1.json"), "/data/book 1.json");
    // Two dots are refused only as the whole name, not at the start of one.
    EXPECT_EQ(Files::Join("/data/", "..a"), "/data/..a");
    EXPECT_EQ(Files::JoinPath("/data", "art/hero.png"), "/data/art/hero.png");
    for (const std::string& name : {std::string(), std::string("."), std::string(".."), std::string("/etc/passwd"),
                                    std::string("a/b"), std::string("a\\b"), std::string("a\0b", 3)}) {
        EXPECT_THROW(Files::Join("/data", name), std::invalid_argument) << name;
    }
    // Each part between slashes is checked, so "a/.." is refused although it would not leave the
    // folder.
    for (const char* path : {"", "/a", "a//b", "a/../../b", "a/..", "a/", "..\\b"}) {
        EXPECT_THROW(Files::JoinPath("/data", path), std::invalid_argument) << path;
    }
}

}  // namespace
