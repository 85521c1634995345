#pragma once

// A chapter as the content server has it and the device keeps it: its JSON, compressed with gzip, with the first and
// the last byte exchanged.

#include <string>
#include <string_view>
#include <utility>

#include "core/Gzip.h"

struct ChapterFile {
    static std::string Pack(std::string_view text) { return Exchanged(core::Gzip(text)); }
    // Throws with the reason when these bytes are no whole chapter file.
    static std::string Unpack(std::string bytes) { return core::Gunzip(Exchanged(std::move(bytes))); }

private:
    static std::string Exchanged(std::string bytes) {
        if (!bytes.empty()) std::swap(bytes.front(), bytes.back());
        return bytes;
    }
};
