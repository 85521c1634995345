#pragma once

// Finds what the player would not tell a writer, or only when a reader has come there: a way that leads nowhere, an
// option that is none, a name that the book does not have.

#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "script/compiler/Token.h"

namespace pack {

class Proofreader {
public:
    using Mistakes = std::vector<std::string>;  // those with a place begin with it: "line 12: …"

    // Learns what chapters may name. `definition` is the book's info.json, and `gameCommon` the text that the publisher
    // offers to all books.
    Proofreader(const std::filesystem::path& book, const core::Json& definition, const std::string& gameCommon);

    static Mistakes InRecord(const core::Json& record);  // book.json
    Mistakes InDefinition(const core::Json& definition) const;
    using Sizes = std::map<std::string, std::pair<int, int>>;  // of the pictures that can be drawn
    Mistakes InArt(const std::string& figure, const core::Json& art, const Sizes& sizes) const;
    // The text is sound JSON; `record` is book.json.
    Mistakes InChapter(const std::string& text, const core::Json& record, int number) const;
    Mistakes InScript(std::string_view name, std::string_view text) const;

private:
    friend class ChapterReading;
    using Names = std::set<std::string>;
    static std::optional<std::string> ErrorIn(std::string_view name, std::string_view script);  // of the compiler
    void Learn(const std::string& script, const std::string& text);
    // Whether a chapter with that script beside common has the variable, also when the book is opened there.
    bool Begins(const std::string& variable, const std::string& ownScript) const;
    // Empty when that part of the character can look so, or nobody would see it.
    std::string LackOf(const std::string& character, const std::string& part, const std::string& look) const;

    Names backgrounds, sounds, scripts;
    Names words;                                         // of the scripts: variables and functions among others
    std::map<std::string, Names> functions;              // that chapters can call, by script; "": those of all books
    std::map<std::string, int> commonFunctions;          // with their lines
    Names ownFunctions;                                  // that a script keeps to itself, by "var"
    bool areFunctionsKnown = true;                       // not while a script cannot be compiled
    bool hasCommonVariables = false;                     // the script that all chapters load makes their table
    std::map<std::string, Quelba::TokenType> variables;  // with the kind of their first value
    std::map<std::string, Names> begun;                  // the same, by the script that gives it
    Names kept;                                          // that a chapter which has them assigns
    std::map<std::string, std::map<std::string, Names>> characters;  // with the looks of each part of their figures
    std::map<std::string, Names> figures;                            // with their pictures
    std::map<std::string, Names> atlases;                            // likewise
};

}  // namespace pack
