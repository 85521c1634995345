#pragma once

// The chapters of an edition. Each is its file: by that file's name the server knows its readers' places and rights,
// wherever the chapter stands, whatever its title is and whatever it tells. Nothing else is remembered, so every
// computer comes to the same.

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "ChapterTexts.h"
#include "Publishing.h"
#include "core/Json.h"

namespace pack {

// Of a chapter's file, in small letters and without ".json". It is the same on every system: letters, digits, - and _.
bool IsChapterName(std::string_view name);
// One that is a number is itself, and any other has a number above all of these.
bool IsNumber(const std::string& file);
std::int64_t NumberOf(const std::string& file);

struct Chapter {
    std::string file;    // its name, as above
    std::int64_t id;     // by which its readers are known: NumberOf(file), or what book.json says
    core::Json record;   // what the edition says of it (Edition.h)
    ChapterTexts texts;  // those that it has had; none while it is only announced

    core::Json Record() const { return core::Json(record).Set("texts", texts.Record()); }
};

// The files in a book's folder "chapters", by their names as in Chapter::file.
struct Draft {
    fs::path path;
    std::string text;
    std::int64_t changedAt = 0;  // 0 when it cannot be read
};
using Drafts = std::map<std::string, Draft>;

struct Chapters {
    std::vector<Chapter> listed;  // in reading order
    std::vector<Chapter> gone;    // taken out; their texts stay for those who are in them, or in case they come back

    Chapters() = default;
    // Of an edition's record, with the texts that `content` has.
    Chapters(const core::Json& record, const fs::path& content);

    const Chapter* Find(std::int64_t id) const;  // among the listed ones; null when it is not there
    // Today's chapters go on with the texts of the last edition. Throws when a slip of the writer would give readers
    // another chapter, and names the file that is to have its name or its text back. `areNamed`: book.json says which
    // file each chapter is.
    void GoOnFrom(Chapters before, const Drafts& drafts, bool areNamed);
};

// What the names of its texts begin with on the content server: by its place in the book, or minus its id when it is
// gone.
std::string StemOf(const std::string& book, std::int64_t place);

}  // namespace pack
