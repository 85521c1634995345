#pragma once

// The texts that the chapters of a book have had, for a reader goes on in the one in which they have begun. A chapter
// is its id, also when it gets another number, and the content server has its texts under the number that it has today:
//
//     .texts/BOOK/ID/VERSION_TIME    the same file as    chapters/BOOK_NUMBER_0_VERSION_TIME
//
// The newest time is today's text. A new version is another story; the same one at another time only brings other
// files.

#include <cstdint>
#include <map>
#include <set>

#include "Publishing.h"
#include "core/Json.h"

namespace pack {

using ChapterId = std::int64_t;

class ChapterTexts {
public:
    using Numbers = std::map<int, ChapterId>;

    // Where nothing is kept yet, it goes on with what is published under these numbers.
    ChapterTexts(fs::path content, std::string book, const Numbers& numbers);

    void Add(ChapterId chapter, const std::string& text, std::int64_t changedAt);
    void Rename(ChapterId from, ChapterId to) const;
    // Under each number the texts of its chapter and no others. Returns their paths below the content server's folder.
    std::set<std::string> Publish(const Numbers& numbers) const;
    bool Has(ChapterId chapter) const { return !TextsOf(chapter).empty(); }
    // Of those that are not today's, the last ten of each chapter, with the script that each loads beside common.
    std::map<std::string, std::string> OlderVersions() const;
    // All of them, unpacked.
    std::vector<core::Json> Read() const;

    // The book and the number of a file in chapters/; the number is 0 when it is none of these.
    static std::pair<std::string, int> OwnerOf(const std::string& file);

    struct Text {
        std::string version;
        std::int64_t time;
        std::string Name() const { return version + "_" + std::to_string(time); }
    };
    std::vector<Text> TextsOf(ChapterId chapter) const;  // the newest last

private:
    fs::path FolderOf(ChapterId chapter) const { return kept / std::to_string(chapter); }
    std::multimap<int, std::string> Published() const;  // the names behind "BOOK_", by number

    fs::path content, kept;
    std::string book;
};

}  // namespace pack
