#pragma once

// Which text of each chapter is out.
//
// A new text comes out with all that it needs. One that lacks something waits, and readers keep the last one, with the
// scripts and the prices of then. Nobody is led past a new chapter that waits: those behind it do so, too, up to one
// that readers have.

#include "BookFiles.h"
#include "BookFolder.h"
#include "Chapters.h"

namespace pack {

class BookArt;
class BookScripts;

class BookTexts {
public:
    // Finds the chapters of `edition`, which go on with the texts of `last`. Throws when `book`, its book.json, does
    // not say what has become of one that readers know.
    BookTexts(BookFolder& folder, BookFiles& files, const core::Json& book, const core::Json& edition,
              const core::Json& last);
    const Chapters& All() const { return chapters; }
    bool HasFiles() const { return !sources.empty(); }
    void AddNames(std::set<std::string>& names) const;  // that its files mention, and texts that stay meanwhile

    void Choose(const BookScripts& scripts);                    // which come out, and which wait
    void Plan(const BookScripts& scripts, const BookArt& art);  // to pack them
    void Put();
    // Older texts in which readers may be: the version, and the script that it loads beside common.
    std::map<std::string, std::string> OlderVersions() const;

private:
    bool ComesOutAnyway(const Chapter& chapter) const;
    std::set<std::string> NamesIn(const core::Json& text) const;
    core::Json Read(const Chapter& chapter) const;  // what its file says; throws when readers are to keep the last text
    std::string CopiedFrom(const Chapter& chapter, const core::Json& text) const;
    std::vector<core::Json> WaysToWrite(const core::Json& text) const;

    BookFolder& folder;
    BookFiles& files;
    const core::Json& edition;
    const bool areNamed;  // book.json says which file each chapter is
    Sources sources;      // each file is read once
    Chapters chapters;    // with the last edition's texts until they are packed, and with the next one's from then on
};

}  // namespace pack
