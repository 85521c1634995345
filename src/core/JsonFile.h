#pragma once

// A record or a list in a file of its own, which only its owner can read. Each element has a line, so that a damaged
// file still tells the lines that are whole. Such a file stays until a copy of it lies beside, with ".broken" at its
// name: also on a full disk nothing is lost. Only for the main thread.

#include <optional>
#include <string>

#include "core/Files.h"
#include "core/Json.h"

namespace core {

struct JsonFile {
    // Nothing when there is no such file. Throws when it cannot be read. Then it stays as it is, and nothing takes its
    // place, until it is put aside, with ".broken" at its name.
    static std::optional<std::string> Text(const std::string& path);
    static bool IsUnread(const std::string& path);
    static void PutAside(const std::string& path);

    // What its text holds: as much as can be read, into `empty`, an object or an array.
    static Json Read(const std::string& path, const std::string& text, Json empty);
    static bool IsDamaged(const std::string& path);  // it was read, and has not been replaced
    // Both may throw.
    static void Write(const std::string& path, const Json& values, Files::Flush flush = Files::Flush::Later);
    static void Remove(const std::string& path);
};

}  // namespace core
