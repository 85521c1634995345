#pragma once

// Numbers as text and as other numbers. One form everywhere, whatever the device's language: a point separates the
// decimals.

#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace core {

// A text that is no number of the kind asked for.
struct NumberFormatError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A number that does not fit the kind asked for.
struct NumberRangeError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// --- To text ---

// At most 15 significant digits and no trailing zeros: 3, 0.5, 1E+15, 1E-05, NaN, -Infinity. Minus zero is 0.
std::string NumberText(double number);
std::string NumberText(std::int64_t number);

// The same into a buffer; returns the length.
constexpr std::size_t numberTextMax = 32;
std::size_t WriteNumber(double number, char* buffer);
std::size_t WriteNumber(std::int64_t number, char* buffer);

// --- From text ---
// White space around the number and a sign are allowed. The Parse functions throw, the TryParse ones give nothing.

// Decimals, an exponent and commas between the digits before the point are allowed, and the names that NumberText
// writes.
double ParseDouble(std::string_view text);
std::optional<double> TryParseDouble(std::string_view text);

// Decimal digits only.
template <std::integral T>
T ParseInteger(std::string_view text);
template <std::integral T>
std::optional<T> TryParseInteger(std::string_view text);

// --- From one kind to another ---

// To the nearest integer, halves to even (2.5 gives 2, 3.5 gives 4); throws NumberRangeError when it does not fit.
template <std::integral T>
T ToInteger(double number);
template <std::integral T, std::integral From>
T ToInteger(From number);

// ---

namespace numbers {
enum class Outcome { Good, Malformed, OutOfRange };
// The magnitude and the sign of a decimal integer.
Outcome ReadInteger(std::string_view text, std::uint64_t& magnitude, bool& negative);
[[noreturn]] void ThrowMalformed(std::string_view text);
[[noreturn]] void ThrowOutOfRange();
// The nearest integer, halves to even.
double Round(double number);

template <std::integral T>
Outcome ReadAs(std::string_view text, T& result) {
    std::uint64_t magnitude = 0;
    bool negative = false;
    Outcome outcome = ReadInteger(text, magnitude, negative);
    if (outcome != Outcome::Good) return outcome;
    constexpr std::uint64_t highest = static_cast<std::uint64_t>(std::numeric_limits<T>::max());
    constexpr std::uint64_t lowest = std::is_signed_v<T> ? highest + 1 : 0;
    if (magnitude > (negative ? lowest : highest)) return Outcome::OutOfRange;
    result = static_cast<T>(negative ? 0 - magnitude : magnitude);
    return Outcome::Good;
}
}  // namespace numbers

template <std::integral T>
T ParseInteger(std::string_view text) {
    T result = 0;
    numbers::Outcome outcome = numbers::ReadAs(text, result);
    if (outcome == numbers::Outcome::Malformed) numbers::ThrowMalformed(text);
    if (outcome == numbers::Outcome::OutOfRange) numbers::ThrowOutOfRange();
    return result;
}

template <std::integral T>
std::optional<T> TryParseInteger(std::string_view text) {
    T result = 0;
    if (numbers::ReadAs(text, result) != numbers::Outcome::Good) return std::nullopt;
    return result;
}

template <std::integral T>
T ToInteger(double number) {
    double whole = numbers::Round(number);
    // Both bounds are powers of two (or zero) and therefore exact; written so that not-a-number fails as well.
    constexpr double end = static_cast<double>(std::numeric_limits<T>::max() / 2 + 1) * 2;
    constexpr double begin = std::is_signed_v<T> ? -end : 0;
    if (!(whole >= begin && whole < end)) numbers::ThrowOutOfRange();
    return static_cast<T>(whole);
}

template <std::integral T, std::integral From>
T ToInteger(From number) {
    T result = static_cast<T>(number);
    if (static_cast<From>(result) != number || (result < T{}) != (number < From{})) numbers::ThrowOutOfRange();
    return result;
}

}  // namespace core
