#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Where the characters of a text begin, in bytes, as a reader counts them: an accent or a family of emoji is one with
// what it belongs to. The last entry is the end of the text.
std::vector<std::uint32_t> CharacterStarts(std::string_view utf8);

// A letter as a keyboard without it writes it: é as "e", œ as "oe". One that has no such form stays.
std::string PlainLetter(char32_t letter);

}  // namespace engine
