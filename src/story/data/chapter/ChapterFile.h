#pragma once

// A chapter as the content server has it and the device keeps it: its JSON, compressed with gzip, with the first and
// the last byte exchanged.

#include <string>
#include <string_view>
#include <utility>

#include "core/Gzip.h"
#include "core/Json.h"

struct ChapterFile {
    // Far more than a story needs. With more than that, a device would stand still over the chapter.
    static constexpr std::size_t kMostBytes = 4 << 20;   // of the JSON
    static constexpr std::size_t kMostNodes = 50'000;    // in "content"
    static constexpr std::size_t kMostItems = 1'000;     // of any list in a node
    static constexpr std::size_t kLongestText = 20'000;  // bytes, of any in a node
    static constexpr std::size_t kMostFiles = 10'000;    // in "download"
    static void CheckSize(const core::Json& chapter);    // throws with what is too much

    static std::string Pack(std::string_view text);  // throws when it is too long
    // Throws with the reason when these bytes are no whole chapter file.
    static std::string Unpack(std::string bytes) { return core::Gunzip(Exchanged(std::move(bytes)), kMostBytes); }

private:
    static std::string Exchanged(std::string bytes) {
        if (!bytes.empty()) std::swap(bytes.front(), bytes.back());
        return bytes;
    }
};
