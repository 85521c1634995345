#pragma once

// The pieces of a line of story text that both of its parsers read alike.
//
//     {trust}?mira@calm: “Who is there?”
//     └ code ┘└ speaker ┘ └ spoken; in quotation marks it is a thought

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"

struct StoryLine {
    // Takes the leading tabs and groups of four blanks off the text, and counts them.
    static int TakeIndentation(std::string_view& text);
    // The code of "{code}?" and what follows it; without one, no code and the whole text.
    static std::string FirstCode(std::string_view text, std::string& rest);

    static bool IsNarrative(std::string_view text);      // every colon in it has a backslash before it
    static int FirstDialogIndex(std::string_view text);  // of any colon, in characters; -1: there is none
    static std::string Unescaped(std::string_view text);
    static int ActualLength(std::string_view text);  // in characters, without what stands in braces

    struct Dialog {
        std::string speaker;
        std::optional<std::string> face;
        std::string spoken;
        bool monologue = false;
    };
    // A line without a name has the remembered one. A line that names a face changes what is remembered.
    static Dialog ReadDialog(std::string_view text, std::string& rememberedName, std::string& rememberedFace);

    static std::vector<std::string> Pieces(std::string_view text, char divider);  // none of them empty
    static std::optional<core::Json> AsJson(std::string_view text);
};
