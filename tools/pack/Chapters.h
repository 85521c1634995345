#pragma once

// The chapters of an edition. Each is its file: by that file's name the server knows its readers' places and rights,
// wherever the chapter stands, whatever its title is and whatever it tells. What has been out keeps its entry in
// book.json, so that says all, and every computer comes to the same.

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "ChapterTexts.h"
#include "Publishing.h"
#include "core/Json.h"

namespace pack {

// Of a chapter's file, in small letters and without ".json". It is the same on every system: letters, digits, - and _.
bool IsChapterName(std::string_view name);
bool IsChapter(const fs::path& file);
std::string ChapterName(const fs::path& file);
// One that is a number is itself, and any other has a number above all of these.
std::int64_t NumberOf(const std::string& file);

// The files in a book's folder "chapters", by their names as in Chapter::file.
struct Source {
    fs::path path;
    std::string text;
    std::int64_t changedAt = 0;  // 0 when it cannot be read
};
using Sources = std::map<std::string, Source>;

struct Chapter {
    std::string file;                // its name, as above
    std::int64_t id;                 // by which its readers are known: NumberOf(file), or what book.json says
    std::int64_t place;              // in the book; minus its id when it is withdrawn
    core::Json record;               // what the edition says of it (Edition.h)
    ChapterTexts texts;              // those that it has had; none while it is only announced
    core::Json before{};             // the last edition's record of it; null when readers have had no text
    const Source* source = nullptr;  // its file; null when that is missing
    core::Json written{};            // what its file says; null when that cannot be read
    std::string waits{};             // for what; empty: what its file says comes out

    bool IsNew() const { return before.IsNull(); }

    // Its texts stay for those who are in them, or in case it comes back.
    bool IsWithdrawn() const { return place < 0; }
};
using Chapters = std::vector<Chapter>;  // in the order of book.json

// All texts that a value holds, in small letters.
void AddTexts(const core::Json& value, std::set<std::string>& texts);

// What the names of a chapter's texts begin with on the content server.
std::string StemOf(const std::string& book, std::int64_t place);

// Of an edition's record, with the texts that `content` has.
Chapters ReadChapters(const core::Json& record, const fs::path& content);

// The chapters of `now` go on with the texts of the last edition. Throws when book.json does not say what has become of
// one that readers know, and shows what it is to say. `areNamed`: it says which file each chapter is.
void GoOn(Chapters& now, Chapters known, const Sources& sources, bool areNamed);

}  // namespace pack
