#pragma once

// Which chapter has which number in this edition of a book.
//
// A chapter is its "chapterId", and readers' places are kept by it. Where book.json gives none, a chapter keeps the id
// that it had by its name. Without either, only its text can tell that another one has got its place.

#include <map>
#include <set>
#include <string>
#include <vector>

#include "ChapterTexts.h"
#include "Edition.h"
#include "core/Json.h"

namespace pack {

class ChapterOrder {
public:
    // `listed` are the "chapters" of book.json, `texts` has a checksum of each file by its number, and `lastRecord` is
    // the Record of the last edition. Throws with the reason when the list cannot be used.
    ChapterOrder(const core::Json& listed, const std::map<int, std::string>& texts, const core::Json& lastRecord);

    ChapterId IdOf(int number) const { return chapters.at(number).id; }
    ChapterTexts::Numbers Numbers() const;
    // Chapters that have got another id: their names are the same, and the old ids are gone. The server has that rule.
    std::map<ChapterId, ChapterId> NewIds() const;
    // Where an id must be written into book.json, or readers lose their places.
    const std::vector<std::string>& Mistakes() const { return mistakes; }
    // The last clear order: "id", "name" and "text" of each. Behind them those that are "gone", for no other chapter
    // may get their ids, and with them their texts.
    core::Json Record() const;

private:
    struct Chapter {
        ChapterId id;
        bool hasOwnId;
        std::string name, text;
        bool Was(const core::Json& before) const;
    };
    void Identify(std::set<ChapterId> taken);
    void FindMoved();
    bool IsGone(const core::Json& before) const;

    const core::Json last;
    const int lastCount;  // without those that were gone
    std::map<int, Chapter> chapters;
    std::vector<std::string> mistakes;
};

}  // namespace pack
