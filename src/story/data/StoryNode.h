#pragma once

// The kinds of nodes in a chapter file, and the signs by which a statement changes a variable. The player and the
// packer read these tables.

#include <string_view>

#include "core/Type.h"

ENUM_TYPE(ZelType, Null = 0, Narrative = 1, CharactorDialog = 2, Branch = 3, BrachOption = 4, Command = 5, Logic = 6,
          Comment = 7, Count = 8)

// Members are written as StoryCommand.h writes parameters. A name in the brackets tells what they hold; :v is a time in
// seconds, or a variable that has one; and what has a * is checked elsewhere.
struct StoryNode {
    std::string_view code;  // in "t", and the name of the member with the node's content
    ZelType type;
    std::string_view members;  // of its content
};

inline constexpr StoryNode kStoryNodes[] = {
    {"n", ZelType::Narrative, "m"},
    {"cd", ZelType::CharactorDialog, "m ml c{speaker}"},
    {"b", ZelType::Branch, "m bo[] c{speaker} ml dt:v di type"},
    {"bo", ZelType::BrachOption, "m p inagepath"},
    {"cmd", ZelType::Command, "m a p*"},
    {"l", ZelType::Logic, ""},
    {"cmt", ZelType::Comment, "m"},
};

// In a text the first of these that occurs anywhere counts.
inline constexpr std::string_view kAssignments[] = {"+=", "-=", "*=", "/=", "="};
