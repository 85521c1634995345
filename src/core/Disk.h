#pragma once

// The disk's room. What can be fetched again (downloads, pictures, chapters) leaves the last megabytes free, so that
// there is always some for what only this device has: places, settings, letters.

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

namespace core {

struct Disk {
    // It is full, or as full as it may be.
    struct Full : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    static inline std::uint64_t readersRoom = 16 << 20;  // bytes: a log, and some hundred stories, settings and letters

    // Writes a file that can be fetched again, as Files::Write does, and flushes it later.
    static void WriteFetched(const std::string& path, std::string_view data);
    // For one that arrives piece by piece: throws Full when there is no room for so many bytes more.
    static void CheckRoom(const std::string& path, std::uint64_t bytes);
    // What writes below this folder have left that were killed half-way. Nobody may be writing there.
    static void RemoveUnfinished(const std::string& folder);
    // Throws Full or another error, as errno tells.
    [[noreturn]] static void Fail(const std::string& path, const std::string& what, int reason);
};

}  // namespace core
