#pragma once

#include <string_view>
#include <vector>

#include "core/Type.h"

namespace engine {

// No place, size or other measure in a layout is further from 0.
inline constexpr float kLargestMeasure = 1e5f;

// Reads the text of an attribute as a value of that type; false when it is none, or an impossible one.
//
//     a list        "rose | teal | #F2B84B"
//     a record      "min=1; max=2.5"
//     a material    "blur; _Blur=0.36"
bool ReadLayoutValue(const core::Type& type, void* value, std::string_view text);

// The kind of object or component that a reference points to; null for other types.
const core::Type* SceneTarget(const core::Type& type);

// The parts between the separators, without the spaces around them and without empty ones.
std::vector<std::string_view> SplitAt(char separator, std::string_view text);

}  // namespace engine
