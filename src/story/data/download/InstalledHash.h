#pragma once

// Which version of a bundle lies on this device: the hash that info.xml named when the file took its place. It stands
// in the settings under the bundle's key, which books share.

#include <string>
#include <string_view>

struct InstalledHash {
    static constexpr std::string_view kNone = "00000000000000000000000000000000";
    static std::string Parse(std::string_view text);  // 32 digits in lower case; kNone for any other text

    static std::string Of(const std::string& key);
    // Whether the file is of that version. Where another book has left its hash, the file itself is asked.
    static bool IsOf(const std::string& hash, const std::string& key, const std::string& file);
    static void Record(const std::string& key, const std::string& hash);
    static void Forget(const std::string& key);
};
