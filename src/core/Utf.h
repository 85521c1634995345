#pragma once

// Text is UTF-8 everywhere in the program; the script language and a few formats count in 16-bit units. What is not
// valid becomes U+FFFD on the way through.

#include <cstddef>
#include <string>
#include <string_view>

namespace core {

// --- Between the forms ---

std::u16string ToUtf16(std::string_view utf8);
std::string ToUtf8(std::u16string_view units);

// The number of 16-bit units that ToUtf16 would give.
std::size_t Utf16Length(std::string_view utf8);

// The character at `position`, which moves past it:
//     for (std::size_t i = 0; i < text.size();) Use(NextCharacter(text, i));
char32_t NextCharacter(std::string_view utf8, std::size_t& position);
void AppendUtf8(std::string& text, char32_t character);

// --- Characters ---

bool IsWhiteSpace(char32_t character);
bool IsLetter(char32_t character);

// What to tell a writer whose file cannot go on with the first character here, when that is neither a plain one nor a
// letter; else empty.
std::string NameOddSign(std::string_view utf8);
// A decimal digit of any script, not only 0 to 9.
bool IsDecimalDigit(char32_t character);

// One character to one character, the same in every language of the device.
char32_t ToLower(char32_t character);
char32_t ToUpper(char32_t character);

// --- Texts ---

std::string ToLower(std::string_view utf8);
std::string ToUpper(std::string_view utf8);

// Without the white space at both ends.
std::string_view Trim(std::string_view utf8);
// Without what some editors put in front of a text, to tell that it is UTF-8.
std::string_view WithoutMark(std::string_view utf8);

}  // namespace core
