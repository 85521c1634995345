#pragma once

// What stays of a book's last edition although its folder does not give it. What is there and cannot be packed stays,
// and what is missing does for as long as a reader may ask for it:
//
//     pictures of the library                  for good: many sides ask for them
//     the music of the cover                   while book.json names some
//     backgrounds, figures, atlases, scripts   while a text names them in which a reader may be, an older one, too
//     sounds, and single pictures of an atlas  while today's files name them, or the last text of a chapter that waits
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

    bool Includes(const fs::path& path) const;  // a file; false for texts and the list, which are made anew
    bool IsNamedToday(const std::string& name) const;
    bool IsNamedEver(const std::string& name) const;  // today, or by an older text

private:
    const BookFiles& files;
    const bool hasMusic;
    std::set<std::string> today, ever;  // names, in small letters
};

}  // namespace pack
