/*
 * Writes numbers and times by a form, and fills places such as {0,8:N2} in a format text.
 * CompositeFormat reads the braces and hands each argument to Format, which picks FormatNumber or
 * FormatTime by its type. Most number forms go through Decimal, a row of decimal digits that is
 * rounded and then written either by a standard form, a letter with a precision, or by a picture.
 * For times a standard letter is replaced by its picture, which is then written run by run. Bad
 * forms and braces throw CompositeFormatError.
 */
#include "core/CompositeFormat.h"

#include <fmt/chrono.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "core/Numbers.h"
#include "core/Utf.h"

namespace core {

namespace {

constexpr int widthMax = 100'000;
constexpr int precisionMax = 99;
constexpr std::size_t resultMax = 1 << 20;  // bytes: texts from outside may ask for gigabytes

// The digits that are written: 0.d₁d₂d₃… × 10^point. Rounding works on them, so that 2.345 with two decimals gives 2.35
// as people expect, not what its binary form is nearer to.
struct Decimal {
    // Kept without zeros at the end: 1200 is "12" with point 4, 0.05 is "5" with point -1, and
    // zero is empty with point 0.
    std::string digits;
    int point = 0;
    bool negative = false;

    explicit Decimal(std::int64_t number) : negative(number < 0) {
        // Taking the sign off the text and not off the number also works for the smallest int64,
        // whose absolute value does not fit.
        digits = NumberText(number).substr(negative ? 1 : 0);
        point = static_cast<int>(digits.size());
        DropZeros();
    }

    explicit Decimal(double number) : negative(number < 0) {
        // Fifteen significant digits: 1234.5 is written as 1.23450000000000e+03. Infinity and NaN
        // must be kept out before, as they have no exponent to find.
        char buffer[numberTextMax];
        char* end =
            std::to_chars(buffer, buffer + sizeof buffer, std::fabs(number), std::chars_format::scientific, 14).ptr;
        char* exponent = std::find(buffer, end, 'e');
        digits.assign(1, buffer[0]).append(buffer + 2, exponent);
        // from_chars refuses a plus, so that is skipped. One is added afterwards, because the
        // point stands before the first digit here and behind it in the text: 3 becomes 4.
        std::from_chars(exponent + (exponent[1] == '+' ? 2 : 1), end, point);
        ++point;
        DropZeros();
    }

    bool IsZero() const { return digits.empty(); }

    // Keeps `count` digits; the last one is rounded, halves away from zero.
    void Keep(int count) {
        if (count >= static_cast<int>(digits.size())) return;
        // A negative count means that the number is too small to reach the last place even by
        // rounding, as 0.004 is with one decimal.
        bool up = count >= 0 && digits[static_cast<std::size_t>(count)] >= '5';
        digits.resize(static_cast<std::size_t>(std::max(count, 0)));
        while (up && !digits.empty() && digits.back() == '9') digits.pop_back();
        // All kept digits were nines, or none was kept: 9.96 with one decimal becomes "1" with
        // point 2, which is 10.
        if (up && digits.empty()) {
            digits = "1";
            ++point;
        } else if (up) {
            ++digits.back();
        }
        DropZeros();
    }
    void RoundToDecimals(int decimals) { Keep(point + decimals); }

    std::string Whole(std::size_t least) const {
        std::string text = digits.substr(0, static_cast<std::size_t>(std::max(point, 0)));
        text.resize(static_cast<std::size_t>(std::max(point, 0)), '0');
        return text.size() < least ? std::string(least - text.size(), '0') + text : text;
    }
    std::string Fraction(std::size_t least) const {
        // Zeros between the point and the first digit: 0.05 gives "0" before "5". Surplus digits
        // are not cut here, so the number must be rounded first.
        std::string text(static_cast<std::size_t>(std::max(-point, 0)), '0');
        if (point < static_cast<int>(digits.size()))
            text += digits.substr(static_cast<std::size_t>(std::max(point, 0)));
        if (IsZero()) text.clear();
        if (text.size() < least) text.resize(least, '0');
        return text;
    }

private:
    void DropZeros() {
        while (!digits.empty() && digits.back() == '0') digits.pop_back();
        if (digits.empty()) {
            point = 0;
            // What rounds to nothing loses its minus: -0.004 with F2 gives 0.00.
            negative = false;
        }
    }
};

std::string Grouped(std::string whole) {
    // Counts from the end: 1234567 becomes 1234,567, then 1,234,567. The text must have no sign.
    for (std::size_t i = whole.size(); i > 3;) whole.insert(i -= 3, ",");
    return whole;
}

std::string Fixed(Decimal number, int decimals, bool grouped) {
    number.RoundToDecimals(decimals);
    std::string whole = number.Whole(1);
    std::string text = (number.negative ? "-" : "") + (grouped ? Grouped(whole) : whole);
    return decimals ? text + "." + number.Fraction(static_cast<std::size_t>(decimals)) : text;
}

std::string Exponential(Decimal number, int decimals, char letter, std::size_t exponentDigits) {
    number.Keep(decimals + 1);
    // Read after rounding, which can move the point: 9.99 with one decimal is 1.0 with exponent 1.
    int exponent = number.IsZero() ? 0 : number.point - 1;
    number.point = 1;
    std::string text = (number.negative ? "-" : "") + number.Whole(1);
    if (decimals) text += "." + number.Fraction(static_cast<std::size_t>(decimals));
    std::string digits = NumberText(std::int64_t{std::abs(exponent)});
    return text + letter + (exponent < 0 ? '-' : '+') +
           std::string(digits.size() < exponentDigits ? exponentDigits - digits.size() : 0, '0') + digits;
}

// --- Pictures ---

// One section of a picture: places for digits, and what stands around them.
struct Section {
    enum Kind { Text, Place, Point, Exponent };
    struct Piece {
        Kind kind;
        std::string text;  // of an exponent: its letter, and a plus if that is always written
    };
    std::vector<Piece> pieces;
    int whole = 0, decimals = 0;            // places before and behind the point
    int wholeLeast = 0, decimalsLeast = 0;  // digits that are written even if they are zeros
    int shift = 0;                          // the number is shown times ten to the power of this
    std::size_t exponentLeast = 0;          // digits; 0: there is no exponent
    bool grouped = false;

    // Reads up to the next semicolon, and takes it with it.
    explicit Section(std::string_view& rest) {
        constexpr std::string_view perMille = "‰";
        bool behindPoint = false;
        int commas = 0;
        std::size_t i = 0;
        const auto at = [&](std::size_t place) { return place < rest.size() ? rest[place] : '\0'; };
        while (i < rest.size() && rest[i] != ';') {
            const char c = rest[i++];
            if (c == '0' || c == '#') {
                if (behindPoint) {
                    ++decimals;
                    if (c == '0') decimalsLeast = decimals;
                } else {
                    ++whole;
                    // From the first 0 on, later places count too: "#0##" writes at least three
                    // digits.
                    if (c == '0' || wholeLeast) ++wholeLeast;
                    // A comma between two places before the point groups thousands. Those left
                    // over at the end scale the number: "0,," shows 12000000 as 12.
                    grouped = grouped || commas;
                    commas = 0;
                }
                pieces.push_back({Place, {}});
            } else if (c == '.') {
                if (!std::exchange(behindPoint, true)) pieces.push_back({Point, {}});
            } else if (c == ',') {
                if (whole && !behindPoint) ++commas;
            } else if (const bool sign = at(i) == '+' || at(i) == '-';
                       (c == 'E' || c == 'e') && !exponentLeast && at(i + sign) == '0') {
                // The first E counts as an exponent when a 0 follows, directly or after a sign;
                // otherwise it is text.
                pieces.push_back({Exponent, at(i) == '+' ? std::string{c, '+'} : std::string{c}});
                for (i += sign; at(i) == '0'; ++i) ++exponentLeast;
            } else if (c == '\'' || c == '"') {
                // Without a closing quote the text runs to the end. A semicolon in quotes does not
                // end the section.
                const std::size_t end = std::min(rest.find(c, i), rest.size());
                pieces.push_back({Text, std::string(rest.substr(i, end - i))});
                i = end + 1;
            } else if (c == '\\' && i < rest.size()) {
                pieces.push_back({Text, std::string{rest[i++]}});
            } else {
                if (c == '%') shift += 2;
                // The sign has three bytes and is matched at its first, so it counts once; its
                // bytes are then added one by one.
                if (rest.substr(i - 1).starts_with(perMille)) shift += 3;
                pieces.push_back({Text, std::string{c}});
            }
        }
        shift -= 3 * commas;  // those before the point leave thousands out
        rest.remove_prefix(std::min(i + 1, rest.size()));
    }
};

std::string FromPicture(Decimal number, std::string_view picture) {
    std::vector<Section> sections;  // for positive numbers, negative ones and zero
    for (std::string_view rest = picture; sections.empty() || (!rest.empty() && sections.size() < 3);)
        sections.emplace_back(rest);
    const auto has = [&](std::size_t section) {
        return section < sections.size() && !sections[section].pieces.empty();
    };
    // A second section writes the sign itself, so -5 with "0;(0)" gives (5). An empty one falls
    // back to the first, which gets a minus.
    const bool ownSign = number.negative && has(1);
    const Section& section = sections[number.IsZero() && has(2) ? 2 : ownSign ? 1 : 0];

    const bool wasZero = number.IsZero();
    // The shift comes before rounding: 0.256 with "0%" becomes 25.6 and then 26. Zero has to keep
    // its point at 0.
    if (!wasZero) number.point += section.shift;
    section.exponentLeast ? number.Keep(section.whole + section.decimals) : number.RoundToDecimals(section.decimals);
    // Once the number is zero another section may apply: -0.3 with "0;(0);none" gives none. The
    // second call starts from a zero, so it goes no deeper.
    if (number.IsZero() && !wasZero) return FromPicture(number, picture);  // it is shown as a zero
    // As many digits as there are places stay before the point: 1234 with "00.0E+0" becomes
    // 12.3E+2.
    const int exponent = section.exponentLeast && !wasZero ? number.point - section.whole : 0;
    number.point -= exponent;

    const std::string whole = number.Whole(static_cast<std::size_t>(section.wholeLeast));
    const std::string fraction = number.Fraction(static_cast<std::size_t>(section.decimalsLeast));
    std::string text = number.negative && !ownSign ? "-" : "";
    // Each place before the point takes one digit; the first one also takes all that have no place of their own.
    std::size_t placesLeft = static_cast<std::size_t>(section.whole), digit = 0, decimal = 0;
    const auto addWhole = [&] {
        // Stops when as many digits are left as places: 12345 in "#-##" writes 123 at the first
        // place and ends as 123-45.
        for (const std::size_t end = whole.size() - std::min(whole.size(), placesLeft); digit < end; ++digit) {
            text += whole[digit];
            const std::size_t left = whole.size() - digit - 1;
            if (section.grouped && left && left % 3 == 0) text += ',';
        }
    };
    bool behindPoint = false;
    for (const auto& [kind, own] : section.pieces) {
        if (kind == Section::Text) {
            text += own;
        } else if (kind == Section::Exponent) {
            text += own[0];
            if (exponent < 0 || own.size() > 1) text += exponent < 0 ? '-' : '+';
            text += Decimal(std::int64_t{std::abs(exponent)}).Whole(section.exponentLeast);
        } else if (kind == Section::Point) {
            behindPoint = true;
            // Needed when no place stood before the point, as for 12.5 in ".0". The point itself
            // is left out if no decimals follow, as for 3 in "0.##".
            addWhole();
            if (!fraction.empty()) text += '.';
        } else if (!behindPoint) {
            --placesLeft;
            addWhole();
        } else if (decimal < fraction.size()) {
            text += fraction[decimal++];
        }
    }
    return text;
}

// --- Forms ---

struct StandardForm {
    char letter;  // capital
    bool small;
    int precision;  // -1 when none is given
};

std::optional<StandardForm> ReadStandardForm(std::string_view form) {
    if (form.empty() || !IsLetter(static_cast<unsigned char>(form[0]))) return std::nullopt;
    StandardForm standard{static_cast<char>(form[0] & ~0x20), (form[0] & 0x20) != 0, -1};
    if (form.size() > 1) {
        auto [end, error] = std::from_chars(form.data() + 1, form.data() + form.size(), standard.precision);
        // What is not just a letter and a number up to 99, such as "N2x" or "N100", is read as a
        // picture.
        if (error != std::errc() || end != form.data() + form.size()) return std::nullopt;
        if (standard.precision < 0 || standard.precision > precisionMax) return std::nullopt;
    }
    return standard;
}

[[noreturn]] void ThrowUnknownForm(std::string_view form, const char* what = "number") {
    throw CompositeFormatError(std::string("Unknown ") + what + " form: " + std::string(form.substr(0, 64)));
}

template <class Number>
std::string Format(Number number, std::string_view form) {
    if (form.empty()) return NumberText(number);
    // Infinity and NaN have no digits for a Decimal.
    if (!std::isfinite(static_cast<double>(number))) return NumberText(number);
    std::optional<StandardForm> standard = ReadStandardForm(form);
    if (!standard) return FromPicture(Decimal(number), form);

    int decimals = standard->precision < 0 ? 2 : standard->precision;
    auto whole = [&] {
        std::int64_t value = ToInteger<std::int64_t>(number);
        // D and X take whole numbers, so 3.5 throws while 3.0 passes.
        if (static_cast<Number>(value) != number) ThrowUnknownForm(form);
        return value;
    };
    auto leastDigits = [&](std::string digits) {
        auto least = static_cast<std::size_t>(std::max(standard->precision, 0));
        return digits.size() < least ? std::string(least - digits.size(), '0') + digits : digits;
    };
    switch (standard->letter) {
        case 'D': {
            Decimal value(whole());
            return (value.negative ? "-" : "") + leastDigits(value.Whole(1));
        }
        case 'X': {
            char digits[16];
            // Negative numbers come out as 64-bit two's complement: -1 gives sixteen f.
            char* end = std::to_chars(digits, digits + sizeof digits, static_cast<std::uint64_t>(whole()), 16).ptr;
            std::string text(digits, end);
            return leastDigits(standard->small ? text : ToUpper(text));
        }
        case 'F':
            return Fixed(Decimal(number), decimals, false);
        case 'N':
            return Fixed(Decimal(number), decimals, true);
        case 'C': {
            Decimal amount(number);
            // Parentheses stand for the minus: -5 gives (¤5.00).
            const bool owed = std::exchange(amount.negative, false);
            const std::string text = "¤" + Fixed(amount, decimals, true);
            return owed ? "(" + text + ")" : text;
        }
        case 'P': {
            Decimal hundredfold(number);
            // Moving the point multiplies by 100 without a binary rounding error: 0.125 gives
            // 12.50 %.
            if (!hundredfold.IsZero()) hundredfold.point += 2;
            return Fixed(hundredfold, decimals, true) + " %";
        }
        case 'E':
            return Exponential(Decimal(number), standard->precision < 0 ? 6 : standard->precision,
                               standard->small ? 'e' : 'E', 3);
        case 'R':
            return NumberText(number);
        case 'G': {
            if (standard->precision <= 0) return NumberText(number);
            Decimal rounded(number);
            rounded.Keep(standard->precision);
            if (rounded.IsZero()) return "0";
            // Too large or too small for the plain form: 12345 with G3 gives 1.23E+04 and 0.00001
            // gives 1E-05, but 0.0001 stays as it is.
            if (rounded.point > standard->precision || rounded.point < -3) {
                return Exponential(rounded, static_cast<int>(rounded.digits.size()) - 1, standard->small ? 'e' : 'E',
                                   2);
            }
            return Fixed(rounded, std::max(static_cast<int>(rounded.digits.size()) - rounded.point, 0), false);
        }
        default:
            ThrowUnknownForm(form);
    }
}

// --- Dates ---

constexpr std::pair<char, std::string_view> standardPictures[] = {
    {'d', "MM/dd/yyyy"},
    {'D', "dddd, dd MMMM yyyy"},
    {'f', "dddd, dd MMMM yyyy HH:mm"},
    {'F', "dddd, dd MMMM yyyy HH:mm:ss"},
    {'g', "MM/dd/yyyy HH:mm"},
    {'G', "MM/dd/yyyy HH:mm:ss"},
    {'m', "MMMM dd"},
    {'M', "MMMM dd"},
    {'r', "ddd, dd MMM yyyy HH':'mm':'ss 'GMT'"},
    {'R', "ddd, dd MMM yyyy HH':'mm':'ss 'GMT'"},
    {'s', "yyyy'-'MM'-'dd'T'HH':'mm':'ss"},
    {'t', "HH:mm"},
    {'T', "HH:mm:ss"},
    {'u', "yyyy'-'MM'-'dd HH':'mm':'ss'Z'"},
    {'y', "yyyy MMMM"},
    {'Y', "yyyy MMMM"},
};

// So many of one letter, the longest first. A single one leaves out the zero before a digit.
struct DatePiece {
    char letter;
    std::size_t count;
    const char* form;
};
constexpr DatePiece datePieces[] = {
    {'y', 3, "{:%Y}"}, {'y', 1, "{:%y}"}, {'M', 4, "{:%B}"}, {'M', 3, "{:%b}"}, {'M', 1, "{:%m}"},
    {'d', 4, "{:%A}"}, {'d', 3, "{:%a}"}, {'d', 1, "{:%d}"}, {'H', 1, "{:%H}"}, {'h', 1, "{:%I}"},
    {'m', 1, "{:%M}"}, {'s', 1, "{:%S}"}, {'t', 1, "{:%p}"},
};

std::string PieceOfDate(Time time, char letter, std::size_t count) {
    // Rounds down before 1970 too, so that the fraction is not negative.
    const auto seconds = std::chrono::floor<std::chrono::seconds>(time);
    if (letter == 'f' || letter == 'F')
        return fmt::format("{:06}0", (time - seconds).count()).substr(0, std::min<std::size_t>(count, 7));
    const auto* const piece = std::ranges::find_if(
        datePieces, [&](const DatePiece& each) { return each.letter == letter && count >= each.count; });
    if (piece == std::end(datePieces)) return std::string(count, letter);
    // The system's own clock counts nanoseconds, and so reaches only from 1678 to 2262.
    const std::string text = fmt::format(fmt::runtime(piece->form), fmt::gmtime(seconds.time_since_epoch().count()));
    if (count > 1) return text;
    // One zero goes, so 09 gives 9 and 00 gives 0. For a single t, AM gives A.
    return letter == 't' ? text.substr(0, 1) : text.substr(text.starts_with('0'));
}

// Forms apply to numbers and times; texts and truth values ignore theirs, and an argument without
// a value gives an empty text.
std::string Format(const FormatArgument& argument, std::string_view form) {
    struct Visitor {
        std::string_view form;
        std::string operator()(std::monostate) const { return {}; }
        std::string operator()(bool value) const { return value ? "True" : "False"; }
        std::string operator()(std::int64_t number) const { return FormatNumber(number, form); }
        std::string operator()(double number) const { return FormatNumber(number, form); }
        std::string operator()(Time time) const { return FormatTime(time, form); }
        std::string operator()(std::string_view text) const { return std::string(text); }
    };
    return std::visit(Visitor{form}, argument);
}

}  // namespace

std::string FormatNumber(double number, std::string_view form) { return Format(number, form); }
std::string FormatNumber(std::int64_t number, std::string_view form) { return Format(number, form); }

std::string FormatTime(Time time, std::string_view form) {
    if (form.empty()) form = "G";
    // A single letter names a standard picture; "%d" gets the day alone, because the loop below
    // drops the percent sign.
    if (form.size() == 1) {
        const auto* const standard =
            std::ranges::find_if(standardPictures, [&](const auto& each) { return each.first == form[0]; });
        if (standard == std::end(standardPictures)) ThrowUnknownForm(form, "date");
        form = standard->second;
    }
    std::string text;
    for (std::size_t i = 0; i < form.size();) {
        const char c = form[i];
        if (c == '\'' || c == '"') {
            const std::size_t end = std::min(form.find(c, i + 1), form.size());
            text += form.substr(i + 1, end - i - 1);
            i = end + 1;
        } else if (c == '\\' || c == '%') {  // the latter only makes a picture of a single letter
            if (c == '\\' && i + 1 < form.size()) text += form[++i];
            ++i;
        } else {
            // A run of one character is one piece: "yyyy" is the full year, "yy" its last two
            // digits.
            const std::size_t count = std::min(form.find_first_not_of(c, i), form.size()) - i;
            text += PieceOfDate(time, c, count);
            i += count;
        }
    }
    return text;
}

std::string CompositeFormat(std::string_view format, std::span<const FormatArgument> arguments) {
    std::string result;
    std::size_t i = 0;
    // `i` is taken by reference, so the message names the position that reading had reached.
    auto fail = [&](const char* reason) {
        throw CompositeFormatError(std::string(reason) + " at position " + std::to_string(i) + " of the format text");
    };
    auto readNumber = [&](int highest) {
        while (i < format.size() && format[i] == ' ') ++i;
        int number = -1;
        const char* end = format.data() + format.size();
        auto [stop, error] = std::from_chars(format.data() + i, end, number);
        if (error != std::errc() || number < -highest || number > highest) fail("No valid number");
        i = static_cast<std::size_t>(stop - format.data());
        while (i < format.size() && format[i] == ' ') ++i;
        return number;
    };
    while (i < format.size()) {
        char c = format[i++];
        // Doubled braces stand for one and must be checked first, or "{{" would open a place.
        if ((c == '{' || c == '}') && i < format.size() && format[i] == c) {
            result += c;
            ++i;
            continue;
        }
        if (c == '}') fail("A brace without its partner");
        if (c != '{') {
            result += c;
            continue;
        }
        int index = readNumber(1'000'000);
        // readNumber lets negative numbers through for the width, so the index needs its own
        // check.
        if (index < 0 || static_cast<std::size_t>(index) >= arguments.size()) fail("A place without an argument");
        int width = 0;
        if (i < format.size() && format[i] == ',') {
            ++i;
            width = readNumber(widthMax);
        }
        std::string_view form;
        if (i < format.size() && format[i] == ':') {
            // The form ends at the next closing brace, so it cannot contain one, even in quotes.
            std::size_t end = std::min(format.find('}', ++i), format.size());
            form = format.substr(i, end - i);
            i = end;
        }
        if (i == format.size() || format[i] != '}') fail("A brace without its partner");
        ++i;

        std::string text = Format(arguments[static_cast<std::size_t>(index)], form);
        auto field = static_cast<std::size_t>(std::abs(width));
        // The width counts UTF-16 units and not bytes. With a width of 5, 42 gets three spaces in
        // front; with -5 they stand behind it.
        std::size_t length = width ? Utf16Length(text) : 0;
        std::string space(length < field ? field - length : 0, ' ');
        // Checked before the text is added, as many wide places could add up.
        if (result.size() + text.size() + space.size() > resultMax) fail("More text than 1 MB");
        result += width < 0 ? text + space : space + text;
    }
    return result;
}

}  // namespace core
