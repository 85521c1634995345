#pragma once

// "game.jumpChapter" counts a book's chapters from the first one. So a jump means the chapter that stood there when its
// writer gave it that number, and who puts another in front of that has to count anew.

#include <map>
#include <string>

#include "core/Json.h"

namespace pack {

struct ChapterJumps {
    core::Json meant = core::Json::Object();  // the "chapterId" of each, for the next edition
    std::map<std::string, int> misled;        // by the keys of their nodes: where the chapter stands that is meant

    // `chapters` are those of this edition, `before` of the last one, and `known` is what was meant there.
    ChapterJumps(const core::Json& text, const core::Json& chapters, const core::Json& before, const core::Json& known);
};

}  // namespace pack
