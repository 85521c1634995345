#pragma once

// Which version of a bundle lies on this device: the file's own hash. It stands in the settings under the bundle's key,
// which books share. A cache on the way may give an older file than info.xml announces; that one serves until the next
// info.xml comes, and is asked for again then.

#include <map>
#include <set>
#include <string>
#include <string_view>

struct InstalledHash {
    static constexpr std::string_view kNone = "00000000000000000000000000000000";
    static std::string Parse(std::string_view text);  // 32 digits in lower case; kNone for any other text

    static std::string HashOf(const std::string& file);  // empty when it cannot be opened
    // Whether there is a file that the app opens. A power cut may have left less of it than was recorded, and an app
    // that trusts another publisher may have fetched it.
    static bool HasUsableFile(const std::string& file);
    static std::string Of(const std::string& key);
    // Whether the file is of that version. Where another book has left its hash, the file itself is asked.
    static bool IsOf(const std::string& hash, const std::string& key, const std::string& file);
    static void Record(const std::string& key, const std::string& hash);
    // The file has come in answer to this hash. Where info.xml lists none, none is recorded.
    static void RecordFile(const std::string& key, const std::string& file, const std::string& hash);
    static void OnNewList() {
        served.clear();
        opened.clear();
    }
    static void Forget(const std::string& key);

private:
    static inline std::map<std::string, std::string> served;  // what was asked for, by its file
    static inline std::set<std::string> opened;               // files that need not be tried again
};
