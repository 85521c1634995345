#pragma once

// Earlier packers kept one list of all books, .books.json, and every text of each chapter a second time, below .texts/.
// Readers have both, so what they hold goes on.

#include <map>

#include "Publishing.h"
#include "core/Json.h"

namespace pack {

// Adds what the books have without which they could not be followed (Book::Publish): all but what book.json says.
void ReadEarlierPacks(const fs::path& content, std::map<std::string, core::Json>& editions);
// Once each of the books has a record of its own.
void RemoveEarlierPacks(const fs::path& content, const std::map<std::string, core::Json>& editions);

}  // namespace pack
