/*
 * Turns the text of a color into one number with red in the top byte and alpha in the lowest.
 * Names are looked up in a table regardless of case; after "#" the digits are brought to eight and
 * read as one hexadecimal number.
 */
#include "core/Colors.h"

#include <charconv>
#include <string>

#include "core/Utf.h"

namespace core {

namespace {

struct NamedColor {
    std::string_view name;
    std::uint32_t rgb;
};
constexpr NamedColor kColors[] = {
    {"black", 0x000000},     {"white", 0xffffff},    {"red", 0xff0000},    {"green", 0x008000}, {"blue", 0x0000ff},
    {"yellow", 0xffff00},    {"orange", 0xffa500},   {"purple", 0x800080}, {"brown", 0xa52a2a}, {"grey", 0x808080},
    {"gray", 0x808080},      {"silver", 0xc0c0c0},   {"cyan", 0x00ffff},   {"aqua", 0x00ffff},  {"magenta", 0xff00ff},
    {"fuchsia", 0xff00ff},   {"lime", 0x00ff00},     {"maroon", 0x800000}, {"navy", 0x000080},  {"olive", 0x808000},
    {"lightblue", 0xadd8e6}, {"darkblue", 0x0000a0},
};

}  // namespace

std::optional<std::uint32_t> TryParseColor(std::string_view text) {
    if (!text.starts_with('#')) {
        const std::string name = ToLower(text);
        // Names are opaque: red, 0xff0000, becomes 0xff0000ff. An empty text matches no name.
        for (const NamedColor& each : kColors)
            if (each.name == name) return each.rgb << 8 | 255;
        return {};
    }
    std::string digits(text.substr(1));
    if (digits.size() == 3 || digits.size() == 4) {  // "f80" is short for "ff8800"
        std::string doubled;
        for (const char digit : digits) doubled.append(2, digit);
        digits = std::move(doubled);
    }
    // Six digits have no alpha and become opaque, so "#f80" ends as "ff8800ff".
    if (digits.size() == 6) digits += "ff";
    std::uint32_t value = 0;
    const char* const end = digits.data() + digits.size();
    // Reading stops at the first character that is no hex digit, which `read != end` then catches.
    // Eight digits fit the 32 bits.
    const auto [read, error] = std::from_chars(digits.data(), end, value, 16);
    if (digits.size() != 8 || error != std::errc() || read != end) return {};
    return value;
}

}  // namespace core
