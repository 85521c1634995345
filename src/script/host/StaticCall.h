#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "core/Any.h"

namespace Quelba {

// Calls the static method whose parameters have the types of these arguments; an empty argument fits any. Nothing when
// there is no such method.
std::optional<core::Any> CallStatic(const core::Type& type, std::string_view name, std::span<core::Any> args);

}  // namespace Quelba
