#pragma once

// What stays of a book's last edition although its folder does not give it. What is there and cannot be packed always
// stays, and what is missing does for as long as a reader may ask for it:
//
//     pictures of the library                  for good: many sides ask for them
//     the music of the cover                   while book.json names some
//     backgrounds, figures, atlases, scripts   while a text names them in which a reader may be, an older one, too
//     sounds, and single pictures of an atlas  while today's files name them, or a text that stays meanwhile
//     layers of a figure                       while its art.json names them (BookArt)
//     people                                   until there is an info.json (BookScripts)

#include <set>
#include <string>

#include "BookFiles.h"
#include "BookTexts.h"

namespace pack {

class Wanted {
public:
    // `book` is book.json, and `info` is info.json; null when there is none.
    Wanted(const BookFiles& files, const BookTexts& texts, const core::Json& book, const core::Json& info);

    bool Includes(const fs::path& path) const;  // false for texts and the list, which are made anew
    bool IncludesScript(const std::string& name) const;
    // A sound, or a picture of an atlas, whose file would lie in `folder`.
    bool IncludesSingle(const fs::path& folder, const std::string& name) const;
    // What to tell when this person or outfit is gone. Nothing when no text names it, so that nobody has bought it.
    BookFolder::Mistakes LossOf(const std::string& name) const;

private:
    const BookFiles& files;
    const bool hasMusic;
    std::set<std::string> namedToday, namedEver;  // in small letters: by today's files, and also by any earlier text
};

}  // namespace pack
