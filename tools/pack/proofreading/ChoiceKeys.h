#pragma once

// A reader has bought an option by the key of its node, and an outfit by that and its own name. With another key it
// costs them again, and what has the old one now costs them nothing.

#include <map>
#include <string>

#include "core/Json.h"

namespace pack {

// By the keys of today's paid choices, those that they have in the text that most readers know; empty: there is none.
std::map<std::string, std::string> EarlierKeys(const core::Json& today, const std::string& known);

}  // namespace pack
