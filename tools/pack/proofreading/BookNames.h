#pragma once

// What the files of a book are called, which its chapters and records name.

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <tuple>

#include "StoryNames.h"
#include "core/Json.h"

namespace pack {

struct BookNames {
    // `definition` is the book's info.json, null while that cannot be read, and `gameCommon` the text that the
    // publisher offers to all books.
    BookNames(const std::filesystem::path& book, const core::Json& definition, const std::string& gameCommon);

    // Empty when that part of the character can look so, or nobody would see it.
    std::string LackOf(const std::string& character, const std::string& part, const std::string& look) const;

    Names backgrounds, sounds;
    std::set<std::pair<std::string, std::string>> scripts;           // each with a chapter, or a draft, that loads it
    std::map<std::string, Names> figures;                            // with their pictures
    std::map<std::string, Names> atlases;                            // likewise, in small letters
    std::map<std::string, std::map<std::string, Names>> characters;  // with the looks of each part of their figures
    std::set<std::tuple<std::string, std::string, std::string>> outfits;  // character, part and style: readers choose
    bool areCharactersKnown;
    StoryNames story;
};

}  // namespace pack
