#pragma once

// Finds what the player would not tell a writer, or only when a reader has come there: a way that leads nowhere, an
// option that is none, a name that the book does not have. proofreading/ has a file for each kind of what is read.

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/Json.h"
#include "proofreading/BookNames.h"

namespace pack {

class Proofreader {
public:
    using Mistakes = std::vector<std::string>;  // those with a place begin with it: "line 12: …"

    // Learns what chapters may name. `definition` is the book's info.json, and `gameCommon` the text that the publisher
    // offers to all books.
    Proofreader(const std::filesystem::path& book, const core::Json& definition, const std::string& gameCommon)
        : names(book, definition, gameCommon) {}

    static Mistakes InText(std::string_view json);  // of any file whose texts readers see; it is sound JSON
    Mistakes InDefinition(const core::Json& definition) const;
    using Sizes = std::map<std::string, std::pair<int, int>>;  // of the pictures that can be drawn
    Mistakes InArt(const std::string& figure, const core::Json& art, const Sizes& sizes) const;
    // The text is sound JSON, `record` is that of the edition (Edition.h), `prices` are those of this chapter, and
    // `known` is the text that most of its readers know; empty: there is none.
    Mistakes InChapter(const std::string& text, const core::Json& record, const core::Json& prices,
                       const std::string& known) const;
    Mistakes InScript(std::string_view name, std::string_view text) const;  // throws when it cannot be compiled
    const std::set<std::pair<std::string, std::string>>& Scripts() const { return names.scripts; }

private:
    const BookNames names;
};

}  // namespace pack
