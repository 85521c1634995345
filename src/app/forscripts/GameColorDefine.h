/*
 * Gives lists of opening colour tags, each built anew on a call, so a caller may change its copy.
 * The index chooses the tag, and callers must keep it within the list.
 */
#pragma once

// Colour tags by rank, for scripts.

#include <string>
#include <vector>

#include "core/Type.h"

class GameColorDefine : public core::Object {
    CLASS_TYPE(GameColorDefine)

public:
    using Tags = std::vector<std::string>;
    static Tags Job_Color() { return {"[color=C69B6D]", "[color=68CCEF]", "[color=AAD372]"}; }
    static Tags JJ_Color() {
        return {"[color=FFFFFF]", "[color=1A8B01]", "[color=11ABF2]", "[color=9965CA]",
                "[color=F89A49]", "[color=FFF337]", "[color=FF1515]"};
    }
    static Tags Quality_Color() {
        // Index 0 has no tag, so text there keeps its own colour and needs no closing tag.
        return {"",
                "[color=FFFFFF]",
                "[color=00FF00]",
                "[color=00D8FF]",
                "[color=F337F3]",
                "[color=FF5400]",
                "[color=FFF337]"};
    }
    static Tags NickName_Color() { return Quality_Color(); }
    static Tags Difficulty_Color() { return {"[color=A1C6ED]", "[color=F337F3]", "[color=FF1515]"}; }
};
