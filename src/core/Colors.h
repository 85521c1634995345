#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace core {

// As HTML writes it: "#F80", "#FF8800", either with its alpha behind it, or a name like "red". Gives 0xRRGGBBAA.
std::optional<std::uint32_t> TryParseColor(std::string_view text);

}  // namespace core
