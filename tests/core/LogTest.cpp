/*
 * Checks what the log writes to its file and tells its listeners, how it treats control signs and
 * how it limits its size. The log is static, so the fixture opens it in a new folder for each test
 * and puts its state back afterwards.
 */
#include "core/Log.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/Files.h"
#include "core/TemporaryFolder.h"

using core::Files;
using core::Log;
using core::LogKind;

namespace {

struct LogTest : testing::Test {
    TemporaryFolder folder;
    std::string heard;
    LogTest() {
        Log::Open(folder.path);
        Log::onLine.Add([this](LogKind kind, const std::string& line) {
            heard += std::to_string(static_cast<int>(kind)) + line + "|";
            // A listener may log too: this line reaches the file but not the listener again, or it
            // would call itself without end.
            if (kind == LogKind::Error) Log::Warning("said by a listener");
        });
    }
    ~LogTest() override {
        // The listener holds a pointer to this fixture and must go before the fixture does.
        Log::onLine.Clear();
        Log::printLines = false;
        Log::Close();
    }
    std::string Text() const { return *Files::Read(folder.path + "/log.txt"); }
};

TEST_F(LogTest, KeepsLinesAsTheyAre) {
    const std::string text = "{} {0:x} 100%";
    Log::Info("unseen {}", 1);
    Log::printLines = true;
    Log::Info("seen {}", 2);
    // A text on its own is no format, so its braces stay as they are; arguments are not formatted
    // again either.
    Log::Warning(text);
    Log::Error("{} failed: {}", "UIMail", text);
    // The line from another thread goes to the file, but heard does not get it.
    std::thread([] { Log::Error("from elsewhere"); }).join();
    EXPECT_EQ(heard, "0seen 2|1{} {0:x} 100%|2UIMail failed: {} {0:x} 100%|");
    const std::string kept = Text();
    EXPECT_EQ(kept.find("unseen"), std::string::npos);
    for (const char* line :
         {"Z seen 2\n", "Z warning: {} {0:x} 100%\n", "Z warning: said by a listener\n", "Z error: from elsewhere\n"}) {
        EXPECT_NE(kept.find(line), std::string::npos) << line;
    }
}

TEST_F(LogTest, SteersNoTerminal) {
    Log::Warning("\x1b[2J\u009b1mAda\u00a0\té\r\x7f");
    // Each byte of a control sign becomes a question mark, so U+009B gives two. The tab, the hard
    // space and the é stay.
    EXPECT_NE(Text().find("warning: ?[2J??1mAda\u00a0\té??\n"), std::string::npos) << Text();
}

TEST_F(LogTest, StaysSmall) {
    const std::string line(100000, 'x');
    // These 2.5 million bytes exceed the limit of 2,097,152, so the older lines move to the second
    // file.
    for (int i = 0; i < 25; ++i) Log::Warning(line);
    EXPECT_LE(Files::Size(folder.path + "/log.txt"), 2u << 20);
    EXPECT_GT(Files::Size(folder.path + "/log.old.txt"), 1u << 20);
    EXPECT_EQ(Files::List(folder.path).size(), 2u);
}

}  // namespace
