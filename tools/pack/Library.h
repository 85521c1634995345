#pragma once

// All books of some folders on the content server, with the lists that cover them all.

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
