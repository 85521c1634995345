/*
 * Runs small scripts that use the io functions on a folder of their own, and checks the returned
 * text, the files on disk or the ScriptError. The fixture installs a bridge that turns a list of
 * paths into one text, so that a script can return what it found.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "script/Error.h"
#include "script/HostBridge.h"
#include "script/Script.h"

using namespace Quelba;

namespace {

// Gives scripts lists of texts that they can read.
struct JoiningBridge : HostBridge {
    // Each text ends with a line break, so an empty list gives an empty text.
    ScriptValue MakeTexts(std::vector<std::string> texts) override {
        std::string all;
        for (const std::string& text : texts) all += text + "\n";
        return all;
    }
};

class IoLibrary : public testing::Test {
protected:
    IoLibrary() {
        HostBridge::Install(&bridge);
        std::filesystem::create_directories(folder);
        script.SetGlobal("dir", folder);
    }
    ~IoLibrary() override {
        // The installed bridge is a member of this fixture, so it has to be uninstalled before it
        // is destroyed.
        HostBridge::Install(nullptr);
        std::filesystem::remove_all(folder);
    }
    std::string Run(std::string_view source) { return script.LoadString("io", source).ToUtf8(); }

    const std::string folder = testing::TempDir() + "quelba_io_" + std::to_string(getpid());
    JoiningBridge bridge;
    Script script;
};

}  // namespace

TEST_F(IoLibrary, FilesComeBackAsTheyWereWritten) {
    EXPECT_EQ(Run(R"(
        io.writeAllString(dir + "/text", "\r\né好\0")
        io.writeAll(dir + "/copy", io.readAll(dir + "/text"))
        return io.readAllString(dir + "/copy") == "\r\né好\0")"),
              "true");
    // Two bytes for the line break, two for é, three for 好 and one for the zero: neither line ends
    // nor a zero byte are changed or cut off.
    EXPECT_EQ(std::filesystem::file_size(folder + "/copy"), 8u);
    EXPECT_EQ(Run(R"(
        io.writeAllString(dir + "/text", "é", "utf-16")
        return io.readAllString(dir + "/text", "utf-16"))"),
              "é");
    // One UTF-16 unit and no byte order mark.
    EXPECT_EQ(std::filesystem::file_size(folder + "/text"), 2u);
    EXPECT_THROW(Run("io.writeAllString(dir, 'a folder')"), ScriptError);
    EXPECT_THROW(Run("io.writeAllString(dir + '/none/file', '')"), ScriptError);
}

TEST_F(IoLibrary, Folders) {
    // Creating an existing folder again is no error. The pattern has to fit the whole name, with ?
    // for one character, so three.text is not found.
    EXPECT_EQ(Run(R"(
        io.createPath(dir + "/a/b")
        io.createPath(dir + "/a/b")
        io.writeAllString(dir + "/one.txt", "")
        io.writeAllString(dir + "/a/two.txt", "")
        io.writeAllString(dir + "/a/b/three.text", "")
        return io.getFiles(dir) + "-" + io.getFiles(dir, "*.t?t", true) + "-" + io.getPaths(dir, "*", true))"),
              folder + "/one.txt\n-" + folder + "/a/two.txt\n" + folder + "/one.txt\n-" + folder + "/a\n" + folder +
                  "/a/b\n");
    // Each function leaves alone what is not of its kind: neither call raises an error, and both
    // the folder and the file are still there.
    EXPECT_EQ(Run(R"(
        io.deleteFile(dir + "/a")
        io.deletePath(dir + "/one.txt")
        return io.pathExist(dir + "/a") && io.fileExist(dir + "/one.txt"))"),
              "true");
    EXPECT_THROW(Run("io.deletePath(dir + '/a')"), ScriptError);  // not empty
    EXPECT_EQ(Run("io.deleteFile(dir + '/one.txt') return io.fileExist(dir + '/one.txt')"), "false");
    EXPECT_THROW(Run("io.getFiles(dir + '/none')"), ScriptError);
}
