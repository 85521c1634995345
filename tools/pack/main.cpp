// Makes the bundles that the content server gives out; kUsage tells how it is called.
#include <fmt/core.h>

#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "App.h"
#include "Library.h"

using namespace pack;

namespace {

// Run prints this both as a format and as a value, so it must hold no braces: as a format they
// would be read as fields, and doubled ones would show twice as a value.
constexpr const char* kUsage = R"(Makes the bundles that the content server gives out.

pack books CONTENT KEYS DRAWINGS BOOKS...
    All that the app fetches of the book folders in BOOKS (docs/books.md), below CONTENT, the content server's folder.
    Only books that have changed are packed, and only pictures that DRAWINGS does not have are drawn. What cannot be
    packed is named and left out, and so is a chapter's new text that needs it; the status is then 3. A book that is not
    in BOOKS leaves the library, so name all of their folders each time.
pack publish ASSETS CONTENT KEYS
    Every bundle of the app from the folder assets/ of a build, which has the drawn art too, with their list, in
    CONTENT, here the folder android/UI_10013 of the content server, all of it signed. What has not changed is left as
    it is. The list's version is the time of the last change, so it rises with every change and only then. While one
    file is broken, nothing is published.
pack add BASE CONTENT KEYS DRAWINGS BOOKS...
    Like "books", into a folder that the server puts in front of BASE: its lists name the files of both.
    --common FILE before CONTENT or BASE is the script gameCommon, whose functions every book may use.

KEYS is a folder with the publisher's keys. Where it has none, a pair is made for the first edition; all later ones need
the same. Keep publisher.private to yourself, and a copy; the other one is the app's setting publisherKey.
)";

// `words` begins at CONTENT, followed by KEYS, DRAWINGS and the books up to `end`; Run has counted
// them before. Without --common the name is empty, no such file exists, and the script is empty,
// too. An empty file is caught here because ReadText would throw.
int Books(char** words, char** end, const fs::path& base, const std::string& gameCommon) {
    const Library library{
        .content = words[0],
        .base = base,
        .keys = words[1],
        .drawings = words[2],
        .gameCommon = !fs::exists(gameCommon) || fs::is_empty(gameCommon) ? "" : ReadText(gameCommon)};
    return library.Publish({words + 3, end}) ? 0 : 3;
}

// The status is 0 when all went out, 1 after an exception, 2 for a wrong call, and 3 when Library
// left something out.
int Run(int count, char** words) {
    const std::string_view what = count > 1 ? words[1] : "";
    std::string gameCommon;
    // Each option takes two words, and the window moves past both, so words[2] is the first
    // argument again. "pack books --common F C K D B" counts 8 words and then 6. The command is
    // read before, since words[1] is another word afterwards. Of several options the last one
    // counts.
    for (; count > 2 && std::string_view(words[2]).starts_with("--"); words += 2, count -= 2) {
        if (count == 3 || words[2] != std::string_view("--common")) {
            fmt::print(stderr, "There is no option \"{}\" with a value behind it.\n\n{}", words[2], kUsage);
            return 2;
        }
        gameCommon = words[3];
    }
    try {
        // Six are the program, the command, three folders and at least one book; "add" has BASE as
        // a seventh, in front of them.
        if (what == "books" && count >= 6) return Books(words + 2, words + count, {}, gameCommon);
        if (what == "add" && count >= 7) return Books(words + 3, words + count, words[2], gameCommon);
        if (what == "publish" && count == 5) {
            PublishApp(words[2], words[3], words[4]);
            return 0;
        }
        fmt::print(stderr, kUsage);
        return 2;
    } catch (const std::exception& error) {
        fmt::print(stderr, "The bundles could not be packed: {}\n", error.what());
        return 1;
    }
}

}  // namespace

int main(int count, char** words) {
    const int status = Run(count, words);
    // _Exit flushes no streams, so messages still in a buffer would be lost without this.
    std::fflush(nullptr);
    std::_Exit(status);  // a drawing that takes too long may still be busy
}
