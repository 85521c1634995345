#pragma once

// One book's way from its folder to the content server. Its jobs may run side by side, and with those of other books.
// Whatever is wrong with the folder, and whatever happens meanwhile, becomes a fault of this book, and no exception.
//
//     Book book(folder, setup);
//     for (const Book::Job& job : book.Jobs()) job();
//     const core::Json record = book.Publish(others, room);
//
// This is the table of contents. Each part has one job:
//     BookFolder    what the writer gives, and all that is wrong with it
//     BookFiles     what is published: by the last edition, and by the next one
//     BookTexts     which text of each chapter is out, and for what one waits
//     BookScripts   the people and the scripts that the chapters run on
//     Wanted        what stays of the last edition, though the folder does not give it
//     BookArt       what the story shows and plays
//     BookPictures  those by which the library shows the book

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "BookArt.h"
#include "BookFiles.h"
#include "BookFolder.h"
#include "BookScripts.h"
#include "BookTexts.h"
#include "Drawings.h"
#include "Wanted.h"
#include "core/Json.h"

namespace pack {

class Book {
public:
    struct Setup {
        fs::path content;
        std::string key;
        Drawings drawings;
        std::string gameCommon;
        std::map<std::string, core::Json> editions;  // the record of each last one, by id
        std::set<std::string> ids;                   // of all books; known before the first one is packed
    };
    using Job = BookFolder::Work;
    using Places = BookArt::Places;

    Book(fs::path folder, const Setup& setup);
    std::string Name() const { return Shown(folder.path); }   // its folder, as messages have it
    bool IsBook() const { return isBook || !last.IsNull(); }  // any other folder on a shelf is nobody's mistake
    const std::string& Id() const { return id; }              // empty when nobody knows it
    // Of two books with one id the greater claim has it: how many names at the end of its path are as in the last
    // edition, and whether its folder is called as the id.
    std::pair<std::size_t, bool> Claim() const;

    // --- Its last edition
    const core::Json& Last() const { return last; }  // the record, which Publish renews; null: it has none
    bool HasChanged() const;                         // since then

    // --- The next one
    void Refuse(const std::string& reason);       // another book has its id
    bool IsRefused() const { return isRefused; }  // as a whole: readers keep the last edition, if there was one
    std::vector<Job> Jobs();                      // the long ones first
    void AddPlaces(Places& places) const;
    // What book.json says may take `room` bytes in the library. Returns the record that counts now; null when the book
    // is not in the library.
    core::Json Publish(const Places& others, std::size_t room);
    const std::set<std::string>& Faults() const { return folder.Faults(); }  // what was left out, and why

private:
    void ReadBookJson();
    void LookForBookJson();  // when it is missing
    void Prepare();
    // What book.json says (Edition.h), each chapter with its "texts", and for the next run "packed":
    //     "folder"   of the book
    //     "stamp"    of then; empty when something was left out
    //     "files"    all that is published, by path; for what the app keeps until it is told otherwise, its digest
    //     "gone"     the chapters that are withdrawn
    //     "mistakes" what was packed, and does not do what its writer wants
    core::Json Record() const;
    std::string Stamp() const;             // another one whenever something has changed
    std::set<std::string> Rivals() const;  // other books that could take names away from this one's pictures

    BookFolder folder;
    const std::string folderStamp;  // taken first: what changes meanwhile is packed by the next run
    const Setup& setup;
    std::string id;
    core::Json bookJson, edition, last;  // what it says, the same with all defaults, and the record of the last edition
    bool isBook = true, isRefused = false;

    // Of a book that can be published; the last two of one that has a story.
    std::optional<BookFiles> files;
    std::optional<BookTexts> texts;
    std::optional<Wanted> wanted;
    std::optional<BookScripts> scripts;
    std::optional<BookArt> art;
};

}  // namespace pack
