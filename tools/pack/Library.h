#pragma once

// All books of some folders on the content server, with the lists that cover them all. A run, from beginning to end:
//
//  1. What no edition's record names is deleted. So a book's file goes in two steps: the new edition leaves it out
//     (Wanted.h has the rule), and the next run deletes it, since an app may have been told of it just now.
//  2. Each book whose folder has changed is packed (Book.h). What is new waits aside.
//  3. The editions come out, book by book: first the files, and last the record, by which readers are told of them.
//  4. A book whose folder is gone loses its record, and by that, in the next run, its files. One whose id
//     nobody knows, since its book.json cannot be read, may be that book, so none goes meanwhile.
//  5. The map and the lists are made anew, and all is told that was left out.

#include "Publishing.h"

namespace pack {

struct Library {
    fs::path content;
    fs::path base;  // published content that `content` stands in front of; or nothing
    fs::path keys, drawings;
    std::string gameCommon;  // the script that the publisher offers to all books

    // Each shelf is a folder of books, or one book. False when something had to be left out; it is told on every run.
    bool Publish(const std::vector<fs::path>& shelves) const;
};

}  // namespace pack
