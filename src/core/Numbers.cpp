/*
 * Turns numbers into text and back on top of the standard to_chars and from_chars, so the device's
 * language plays no part. Writing fills a caller's buffer, which NumberText wraps in a string.
 * Decimals are read by ReadDouble, which reports an outcome; ParseDouble makes an exception of a
 * bad one, TryParseDouble an empty optional. ReadInteger serves the integer templates of the
 * header, which hold its magnitude against the bounds of their type.
 */
#include "core/Numbers.h"

#include <charconv>
#include <cmath>
#include <cstring>

#include "core/Utf.h"

namespace core {

namespace {

constexpr int significantDigits = 15;
constexpr double integerPathEnd = 1e15;

std::size_t WriteWord(std::string_view word, char* buffer) {
    std::memcpy(buffer, word.data(), word.size());
    return word.size();
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// How many digits stand before the decimal point once the exponent is applied: tells a number that is too large from
// one that is too small. `text` is digits, point and exponent, without a sign.
long DecimalMagnitude(std::string_view text) {
    // Zeros ahead of the first other digit count only after the point, and downwards: "123.4"
    // gives 3, "0.001" gives -2.
    long magnitude = 0;
    bool seenPoint = false;
    bool seenDigit = false;
    std::size_t i = 0;
    for (; i < text.size() && text[i] != 'e' && text[i] != 'E'; ++i) {
        if (text[i] == '.') {
            seenPoint = true;
        } else if (text[i] != '0' || seenDigit) {
            seenDigit = true;
            if (!seenPoint) ++magnitude;
        } else if (seenPoint) {
            --magnitude;
        }
    }
    if (i == text.size()) return magnitude;
    // from_chars has accepted the text by now, so a digit does follow the e. "1e-400" ends as 1 -
    // 400 = -399.
    bool negative = text[++i] == '-';
    if (!IsDigit(text[i])) ++i;
    long exponent = 0;
    for (; i < text.size() && exponent < 1'000'000'000; ++i) exponent = exponent * 10 + (text[i] - '0');
    return negative ? magnitude - exponent : magnitude + exponent;
}

numbers::Outcome ReadDouble(std::string_view text, double& result) {
    using numbers::Outcome;
    text = Trim(text);
    bool negative = !text.empty() && text.front() == '-';
    if (negative || (!text.empty() && text.front() == '+')) text.remove_prefix(1);
    if (text == "NaN" || text == "Infinity") {
        result = text == "NaN" ? std::numeric_limits<double>::quiet_NaN() : std::numeric_limits<double>::infinity();
        if (negative) result = -result;
        return Outcome::Good;
    }

    std::string withoutCommas;
    // Commas are dropped as long as nothing but digits came before them; a later one stays in and
    // stops from_chars. "1,234.5" reads as 1234.5, while "1.5,0" is malformed. The groups need not
    // have three digits.
    if (std::size_t comma = text.find(','); comma != std::string_view::npos) {
        if (comma == 0) return Outcome::Malformed;
        bool whole = true;
        for (char c : text) {
            if (c == ',' && whole) continue;
            if (!IsDigit(c)) whole = false;
            withoutCommas += c;
        }
        text = withoutCommas;
    }
    // from_chars also knows names and a second sign, which are refused here.
    if (text.empty() || !(IsDigit(text.front()) || text.front() == '.')) return Outcome::Malformed;
    const char* end = text.data() + text.size();
    auto [stop, error] = std::from_chars(text.data(), end, result);
    if (stop != end && !(stop == end - 1 && *stop == '.')) return Outcome::Malformed;
    // from_chars reports too large and too small alike and leaves the result as it was. "1e400"
    // has magnitude 401 and is refused, "1e-400" has -399 and becomes 0.
    if (error == std::errc::result_out_of_range) {
        if (DecimalMagnitude(text) > 0) return Outcome::OutOfRange;
        result = 0;
    } else if (error != std::errc()) {
        return Outcome::Malformed;
    }
    if (negative) result = -result;
    return Outcome::Good;
}

}  // namespace

std::size_t WriteNumber(std::int64_t number, char* buffer) {
    return static_cast<std::size_t>(std::to_chars(buffer, buffer + numberTextMax, number).ptr - buffer);
}

std::size_t WriteNumber(double number, char* buffer) {
    // Not-a-number and the infinities fail this test, so the cast below only sees values that fit.
    // Minus zero compares equal to 0 and is therefore written without its sign.
    if (number > -integerPathEnd && number < integerPathEnd) {
        auto whole = static_cast<std::int64_t>(number);
        if (static_cast<double>(whole) == number) return WriteNumber(whole, buffer);
    }
    if (std::isnan(number)) return WriteWord("NaN", buffer);
    if (std::isinf(number)) return WriteWord(number > 0 ? "Infinity" : "-Infinity", buffer);

    // d.dddddddddddddde±xx, then the digits are laid out again in the form that the exponent asks for.
    char digits[numberTextMax];
    char* out = buffer;
    const char* in = digits;
    char* end =
        std::to_chars(digits, digits + sizeof digits, number, std::chars_format::scientific, significantDigits - 1).ptr;
    if (*in == '-') *out++ = *in++;
    char significand[significantDigits];
    significand[0] = in[0];
    std::memcpy(significand + 1, in + 2, significantDigits - 1);
    int count = significantDigits;
    while (count > 1 && significand[count - 1] == '0') --count;
    // Behind the number's own sign lie one digit, the point, 14 digits and the e, so the
    // exponent's sign stands at index 17. from_chars accepts no plus, which is why it starts one
    // further on and the sign is applied by hand.
    const char* exponentText = in + significantDigits + 2;
    int exponent = 0;
    std::from_chars(exponentText + 1, end, exponent);
    if (*exponentText == '-') exponent = -exponent;

    auto copy = [&](int from, int to) {
        std::memcpy(out, significand + from, static_cast<std::size_t>(to - from));
        out += to - from;
    };
    if (exponent >= significantDigits || exponent <= -5) {
        copy(0, 1);
        if (count > 1) *out++ = '.';
        copy(1, count);
        *out++ = 'E';
        std::memcpy(out, exponentText, static_cast<std::size_t>(end - exponentText));
        out += end - exponentText;
    } else if (exponent < 0) {
        *out++ = '0';
        *out++ = '.';
        // For 0.00123 the exponent is -3, so two zeros go between the point and 123.
        for (int zeros = -1; zeros > exponent; --zeros) *out++ = '0';
        copy(0, count);
    } else {
        // 1234.5 has exponent 3 and five digits: four go before the point and one after it. Zeros
        // are added when rounding leaves fewer digits than places, as with 123456789012340.04,
        // which keeps 14 digits for 15 places.
        int whole = exponent + 1;
        copy(0, std::min(whole, count));
        for (int zeros = count; zeros < whole; ++zeros) *out++ = '0';
        if (count > whole) {
            *out++ = '.';
            copy(whole, count);
        }
    }
    return static_cast<std::size_t>(out - buffer);
}

std::string NumberText(double number) {
    char buffer[numberTextMax];
    return std::string(buffer, WriteNumber(number, buffer));
}

std::string NumberText(std::int64_t number) {
    char buffer[numberTextMax];
    return std::string(buffer, WriteNumber(number, buffer));
}

double ParseDouble(std::string_view text) {
    double result = 0;
    numbers::Outcome outcome = ReadDouble(text, result);
    if (outcome == numbers::Outcome::Malformed) numbers::ThrowMalformed(text);
    if (outcome == numbers::Outcome::OutOfRange) numbers::ThrowOutOfRange();
    return result;
}

std::optional<double> TryParseDouble(std::string_view text) {
    double result = 0;
    if (ReadDouble(text, result) != numbers::Outcome::Good) return std::nullopt;
    return result;
}

namespace numbers {

Outcome ReadInteger(std::string_view text, std::uint64_t& magnitude, bool& negative) {
    text = Trim(text);
    negative = !text.empty() && text.front() == '-';
    if (negative || (!text.empty() && text.front() == '+')) text.remove_prefix(1);
    const char* end = text.data() + text.size();
    // The unsigned target makes from_chars refuse a second sign. On overflow it still runs to the
    // last digit, so too many digits with something else behind them are malformed, not out of
    // range.
    auto [stop, error] = std::from_chars(text.data(), end, magnitude);
    if (error == std::errc::invalid_argument || stop != end) return Outcome::Malformed;
    return error == std::errc() ? Outcome::Good : Outcome::OutOfRange;
}

void ThrowMalformed(std::string_view text) {
    constexpr std::size_t shown = 64;
    std::string quoted(text.substr(0, shown));
    throw NumberFormatError("\"" + quoted + (text.size() > shown ? "…" : "") + "\" is not a number of this kind");
}

void ThrowOutOfRange() { throw NumberRangeError("The number is too large or too small for its kind"); }

// nearbyint follows the current rounding mode; halves go to even under the default one.
double Round(double number) { return std::nearbyint(number); }

}  // namespace numbers

}  // namespace core
