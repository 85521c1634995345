/*
 * Converts text between UTF-8 and UTF-16, classifies characters and changes their case.
 * NextCharacter does all the UTF-8 decoding and AppendUtf8 all the encoding; the other functions
 * loop over them, so malformed input turns into U+FFFD everywhere instead of raising an error.
 * Questions about ASCII are answered by direct comparison, and the tables, searched by Find, serve
 * only characters from 0x80 up. No state is kept between calls.
 */
#include "core/Utf.h"

#include <fmt/core.h>

#include <algorithm>
#include <iterator>

namespace core {

namespace {

struct Range {
    char32_t first;
    char32_t last;
};

// Characters first, first + step … last, whose partner lies `distance` away.
struct CaseRun {
    char32_t first;
    char32_t last;
    // Used as a divisor in Convert, so it must not be zero.
    int step;
    int distance;
};

#include "core/UnicodeTables.inc"

constexpr char32_t replacement = 0xFFFD;

// The only entry of a sorted table that may hold the character.
template <class Entry, std::size_t N>
const Entry* Find(const Entry (&table)[N], char32_t character) {
    // The binary search compares only `last`, so entries must be in ascending order and must not
    // overlap.
    const Entry* entry = std::lower_bound(std::begin(table), std::end(table), character,
                                          [](const Entry& e, char32_t c) { return e.last < c; });
    // A character in the gap before the found entry belongs to no entry, hence the check of
    // `first`.
    return entry != std::end(table) && entry->first <= character ? entry : nullptr;
}

template <std::size_t N>
char32_t Convert(const CaseRun (&table)[N], char32_t character) {
    const CaseRun* run = Find(table, character);
    // In a run from 0x100 with step 2, 0x102 is converted, while 0x103 has remainder 1 and comes
    // back unchanged.
    if (!run || (character - run->first) % static_cast<char32_t>(run->step)) return character;
    // A negative distance wraps to a large unsigned value, and the sum wraps back, which
    // subtracts.
    return character + static_cast<char32_t>(run->distance);
}

bool IsHighHalf(char32_t unit) { return (unit & 0xFFFFFC00) == 0xD800; }
bool IsLowHalf(char32_t unit) { return (unit & 0xFFFFFC00) == 0xDC00; }

// The cast makes bytes from 0x80 up negative whether or not plain char is signed.
std::size_t AsciiPrefix(std::string_view text) {
    return static_cast<std::size_t>(
        std::find_if(text.begin(), text.end(), [](char c) { return static_cast<signed char>(c) < 0; }) - text.begin());
}

template <class Change>
std::string Map(std::string_view utf8, Change change) {
    std::string result;
    result.reserve(utf8.size());
    // No increment here: NextCharacter moves `i`.
    for (std::size_t i = 0; i < utf8.size();) AppendUtf8(result, change(NextCharacter(utf8, i)));
    return result;
}

}  // namespace

// The caller must ensure position < utf8.size(). At least one byte is consumed each time, so loops
// over it end. A byte that breaks a sequence is left for the next call: E2 82 41 gives U+FFFD,
// then 'A'.
char32_t NextCharacter(std::string_view utf8, std::size_t& position) {
    auto byte = [&](std::size_t i) { return static_cast<unsigned char>(utf8[i]); };
    char32_t first = byte(position++);
    if (first < 0x80) return first;
    // 0xC0, 0xC1 and everything from 0xF5 on begin no character.
    if (first < 0xC2 || first > 0xF4) return replacement;
    int more = first < 0xE0 ? 1 : first < 0xF0 ? 2 : 3;
    // The mask keeps the payload of the leading byte: 0x1F, 0x0F or 0x07 for one, two or three
    // following bytes.
    char32_t character = first & (0x3F >> more);
    // The first of the following bytes is narrower after four of the leading bytes: no second form of a short
    // character, no half of a pair, nothing beyond U+10FFFF.
    unsigned char low = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
    unsigned char high = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
    for (; more > 0; --more) {
        if (position == utf8.size() || byte(position) < low || byte(position) > high) return replacement;
        character = character << 6 | (byte(position++) & 0x3F);
        // The narrower limits apply to the first following byte only.
        low = 0x80;
        high = 0xBF;
    }
    return character;
}

void AppendUtf8(std::string& text, char32_t character) {
    // Halves of a pair and values beyond U+10FFFF have no UTF-8 form.
    if (character > 0x10FFFF || (character & 0xFFFFF800) == 0xD800) character = replacement;
    auto add = [&](char32_t bits) { text += static_cast<char>(bits); };
    if (character < 0x80) {
        add(character);
        return;
    }
    if (character < 0x800) {
        add(0xC0 | character >> 6);
    } else {
        if (character < 0x10000) {
            add(0xE0 | character >> 12);
        } else {
            add(0xF0 | character >> 18);
            add(0x80 | (character >> 12 & 0x3F));
        }
        add(0x80 | (character >> 6 & 0x3F));
    }
    add(0x80 | (character & 0x3F));
}

std::u16string ToUtf16(std::string_view utf8) {
    std::size_t i = AsciiPrefix(utf8);
    std::u16string units(utf8.begin(), utf8.begin() + static_cast<std::ptrdiff_t>(i));
    while (i < utf8.size()) {
        char32_t character = NextCharacter(utf8, i);
        if (character < 0x10000) {
            units += static_cast<char16_t>(character);
        } else {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10, which saves a subtraction: U+1F600 gives 0xD7C0
            // + 0x7D = 0xD83D, then 0xDE00.
            units += static_cast<char16_t>(0xD7C0 + (character >> 10));
            units += static_cast<char16_t>(0xDC00 | (character & 0x3FF));
        }
    }
    return units;
}

std::string ToUtf8(std::u16string_view units) {
    std::string utf8;
    utf8.reserve(units.size());
    for (std::size_t i = 0; i < units.size(); ++i) {
        char32_t character = units[i];
        // An unpaired half goes on as it is, and AppendUtf8 replaces it.
        if (IsHighHalf(character) && i + 1 < units.size() && IsLowHalf(units[i + 1])) {
            character = 0x10000 + ((character & 0x3FF) << 10 | (units[++i] & 0x3FF));
        }
        AppendUtf8(utf8, character);
    }
    return utf8;
}

// Equals ToUtf16(utf8).size() without building the string.
std::size_t Utf16Length(std::string_view utf8) {
    std::size_t i = AsciiPrefix(utf8);
    std::size_t length = i;
    while (i < utf8.size()) length += NextCharacter(utf8, i) < 0x10000 ? 1 : 2;
    return length;
}

bool IsWhiteSpace(char32_t c) {
    if (c < 0x80) return c == ' ' || (c >= 9 && c <= 13);
    return c == 0x85 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 ||
           c == 0x202F || c == 0x205F || c == 0x3000;
}

bool IsLetter(char32_t c) {
    // Setting bit 0x20 folds capitals onto small letters; '@' becomes 0x60 and '[' becomes 0x7B,
    // both just outside the range.
    if (c < 0x80) return (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
    return Find(letters, c);
}

std::string NameOddSign(std::string_view utf8) {
    std::size_t next = 0;
    // Empty text counts as a space and so yields no message.
    const char32_t sign = utf8.empty() ? ' ' : NextCharacter(utf8, next);
    if ((sign >= ' ' && sign <= '~') || IsLetter(sign)) return "";
    return fmt::format("the sign U+{:04X} (perhaps unseen) means nothing here: delete it, or type a plain one",
                       static_cast<unsigned>(sign));
}

bool IsDecimalDigit(char32_t c) {
    if (c < 0x80) return c >= '0' && c <= '9';
    return Find(decimalDigits, c);
}

char32_t ToLower(char32_t c) {
    if (c < 0x80) return c >= 'A' && c <= 'Z' ? c + 32 : c;
    return Convert(toLower, c);
}

char32_t ToUpper(char32_t c) {
    if (c < 0x80) return c >= 'a' && c <= 'z' ? c - 32 : c;
    return Convert(toUpper, c);
}

std::string ToLower(std::string_view utf8) {
    // The lambda picks the single-character overload, which a bare function name could not do
    // here.
    return Map(utf8, [](char32_t c) { return ToLower(c); });
}

std::string ToUpper(std::string_view utf8) {
    return Map(utf8, [](char32_t c) { return ToUpper(c); });
}

std::string_view WithoutMark(std::string_view utf8) {
    constexpr std::string_view kMark = "\xEF\xBB\xBF";
    return utf8.substr(utf8.starts_with(kMark) ? kMark.size() : 0);
}

std::string_view Trim(std::string_view utf8) {
    std::size_t begin = 0;
    // `begin` moves only after a whole white-space character, so it stays at the start of the
    // first other one.
    for (std::size_t i = 0; i < utf8.size() && IsWhiteSpace(NextCharacter(utf8, i));) begin = i;
    std::size_t end = utf8.size();
    while (end > begin) {
        std::size_t start = end - 1;
        while (start > begin && (utf8[start] & 0xC0) == 0x80) --start;
        std::size_t i = start;
        // The character must end exactly at `end`. In C2 A0 80 the no-break space ends one byte
        // early, so the stray 80 stops the trimming and is kept.
        if (!IsWhiteSpace(NextCharacter(utf8, i)) || i != end) break;
        end = start;
    }
    // The result points into the caller's bytes and must not outlive them.
    return utf8.substr(begin, end - begin);
}

}  // namespace core
