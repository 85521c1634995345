#pragma once

// Texts with numbered places: "{0}" is the first argument, "{1,8}" the second in a field of at least 8 characters
// (-8 sets it to the left), "{0:D2}" or "{0:0.00}" a number in a form of its own. "{{" and "}}" are single braces.

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>

#include "core/Clock.h"

namespace core {

// Nothing stands for null and gives an empty text.
using FormatArgument = std::variant<std::monostate, bool, std::int64_t, double, Time, std::string_view>;

// A brace without its partner, a place beyond the arguments, an unknown form, or a result of more than 1 MB.
struct CompositeFormatError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::string CompositeFormat(std::string_view format, std::span<const FormatArgument> arguments);

// One number in the form that may stand behind the colon:
//     D4 whole number with at least 4 digits   F2 two decimals   N2 two decimals and groups of three
//     P1 per cent   C2 an amount of money   E3 exponent   G general   X4 hexadecimal
//     or a picture such as "0.00", "###.##", "#,##0", "0%", "0.0E+00", "0.0;-0.0;none" (positive; negative; zero).
//     "0,k" leaves thousands out; what stands between quotes or behind a backslash is text.
std::string FormatNumber(double number, std::string_view form);
std::string FormatNumber(std::int64_t number, std::string_view form);

// A date in such a form: one letter (d 12/26/2026   t 09:30   G both, as without a form   s 2026-12-26T09:30:00) or a
// picture such as "yyyy-MM-dd HH:mm:ss", "ddd, d MMM", "h:mm tt".
std::string FormatTime(Time time, std::string_view form);

}  // namespace core
