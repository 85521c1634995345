#pragma once

// The texts that a chapter has had, for a reader goes on in the one in which they have begun. Its newest time is
// today's text. A new version is another story; the same one at another time only brings other files, or is back.

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "core/Json.h"

namespace pack {

class ChapterTexts {
public:
    ChapterTexts() = default;  // none yet
    // `published` are the "texts" of a record, and `stem` is what the names of their files begin with.
    ChapterTexts(std::filesystem::path content, const std::string& stem, const core::Json& published);

    std::string Newest() const { return texts.empty() ? "" : Unpacked(texts.front()); }
    std::string LongestOut() const;  // until now: one that was soon replaced has few readers
    // `ways` are all in which packers have written this text. What readers would not notice is no new version.
    void Add(const std::string& text, std::int64_t changedAt, const std::vector<core::Json>& ways);

    struct Text {
        std::string version;
        std::int64_t time;
        std::string file, packed;  // where it is published, or its bytes
        std::string Name() const { return version + "_" + std::to_string(time); }
    };
    const std::vector<Text>& All() const { return texts; }  // the newest first
    core::Json Record() const;
    // The last ten, with the script that each loads beside common. The newest is one of them if it `isKept`, since
    // today's has to wait.
    std::map<std::string, std::string> OlderVersions(bool isKept) const;

private:
    std::string Unpacked(const Text& text) const;  // empty when it is damaged, as after a power cut

    std::filesystem::path content;
    std::vector<Text> texts;
};

}  // namespace pack
