#pragma once

// What book.json says of its book, as the library shows it.

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "core/Json.h"

namespace pack {

constexpr int kMostChapters = 10'000;

// The record of the edition, before its chapters have their texts: each member is there and within its bounds, with a
// plain default where book.json leaves it out. `folder` is the name of the book's folder, and `numbers` are those of
// the files that its chapters have or had. Throws with what cannot be used; what is only left out is among the
// `mistakes`. The chapters that are withdrawn are in "packed", as "gone". Of each it says, beside what the library
// shows:
//     "file"        its name
//     "fileNumber"  the number of that, by which stories of earlier packers jump to it
//     "entry"       its place in "chapters" of book.json, where also those stand that are withdrawn
//     "chapterId"   the number by which its readers are known, which is the same unless book.json says another one
core::Json ReadEdition(const core::Json& written, const std::string& folder, std::set<std::int64_t> numbers,
                       std::vector<std::string>& mistakes);

// Whether "chapters" says which file each is. Else they are counted.
bool NamesFiles(const core::Json& book);

// Of all books together; the app takes messages of 16 MB, and a shelf shows a book up to three times.
constexpr std::size_t kLargestLibrary = 4 << 20;
std::size_t TextSize(const core::Json& record);  // in a list of books, in bytes

}  // namespace pack
