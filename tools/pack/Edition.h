#pragma once

// What book.json says of its book, as the library shows it.

#include <string>
#include <vector>

#include "core/Json.h"

namespace pack {

constexpr int kMostChapters = 10'000;

// The record of the edition, before its chapters have their texts: each member is there and within its bounds, with a
// plain default where book.json leaves it out. `folder` is the name of the book's folder, and `files` the highest
// number of a chapter's file. Throws with what cannot be used; what is only left out is among the `mistakes`.
core::Json ReadEdition(const core::Json& written, const std::string& folder, int files,
                       std::vector<std::string>& mistakes);

// Of all books together; the app takes messages of 16 MB, and a shelf shows a book up to three times.
constexpr std::size_t kLargestLibrary = 4 << 20;
std::size_t TextSize(const core::Json& record);  // in a list of books, in bytes

}  // namespace pack
