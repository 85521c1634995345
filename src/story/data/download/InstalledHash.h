#pragma once

// Which version of a bundle lies on this device: the hash that info.xml named when the file took its place. It stands
// in the settings under the bundle's key, which books share: one that finds another's hash there fetches its file anew.

#include <string>
#include <string_view>

struct InstalledHash {
    static constexpr std::string_view kNone = "00000000000000000000000000000000";
    static std::string Parse(std::string_view text);  // 32 digits in lower case; kNone for any other text

    static std::string Of(const std::string& key);
    static void Record(const std::string& key, const std::string& hash);
    static void Forget(const std::string& key);
};
