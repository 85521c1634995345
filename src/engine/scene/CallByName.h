#pragma once

#include <string_view>

#include "core/Type.h"

namespace engine {

// Calls a registered method that takes nothing, or one value that the text can be read as: what layout files and clips
// may name. False when there is none.
bool CallByName(core::Object& object, std::string_view method, std::string_view text = {});

}  // namespace engine
