#pragma once

// What the files of a book may hold. The player passes over all else without a word, and shows a list as it is written
// where a text belongs.
//
//     "m ml c{speaker}"    the members "m" and "ml", each a text or a number, and "c", an object of the form "speaker"
//     "script[] l[unit]"   a list of texts or numbers, and one of units
//     "content[*]"         one of objects that are checked elsewhere

#include <functional>
#include <string>
#include <string_view>

#include "core/Json.h"

namespace pack {

using OnMistake = std::function<void(const std::string& mistake)>;
using IsVariable = std::function<bool(const std::string& name)>;

// False when some member is a list, an object or a text in place of another, so that the rest would make no sense.
// `name` is what mistakes call the part. With `isVariable`, a time that may be a variable's is held against the
// scripts.
bool Fits(const core::Json& part, std::string_view form, const std::string& name, const OnMistake& tell,
          const IsVariable& isVariable = {});

std::string_view FormOf(std::string_view part);  // by its name in the table; empty: it has none

}  // namespace pack
