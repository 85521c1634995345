#pragma once

// A reader has bought an option by the key of its node, and an outfit by that and its own name. With another key it
// costs them again, and what has the old one now costs them nothing.

#include <map>
#include <string>

#include "ChapterTexts.h"
#include "core/Json.h"

namespace pack {

// By the keys of today's paid choices, those that they had before, in the text that was out the longest. One that has
// just been replaced was read by few, and perhaps is the slip that its writer mends now.
std::map<std::string, std::string> EarlierKeys(const core::Json& today, const std::filesystem::path& content,
                                               const ChapterTexts& texts);

}  // namespace pack
