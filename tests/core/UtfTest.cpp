/*
 * Checks conversion between UTF-8 and UTF-16, then letter case, character classes and trimming
 * beyond ASCII. Lengths are compared in UTF-16 units, and input that is not valid must yield
 * replacement characters, never an error.
 */
#include "core/Utf.h"

#include <gtest/gtest.h>

using namespace core;

TEST(Utf, ConvertsBothWays) {
    // U+1F600 takes four bytes in UTF-8 but two units in UTF-16, so it counts as 2.
    for (std::u16string_view text : {u"", u"abc", u"é你好", u"a\U0001F600b\uFFFF"}) {
        EXPECT_EQ(ToUtf16(ToUtf8(text)), text);
        EXPECT_EQ(Utf16Length(ToUtf8(text)), text.size());
    }
    EXPECT_EQ(ToUtf8(u"\U0001F600"), "\xF0\x9F\x98\x80");
}

TEST(Utf, ReplacesWhatIsNotValid) {
    // A sequence cut short becomes one mark, but bytes that cannot begin or continue a valid
    // sequence are replaced one by one.
    const std::pair<std::string_view, std::u16string_view> cases[] = {
        {"a\x80z", u"a\uFFFDz"},
        {"\xC3", u"\uFFFD"},
        {"\xC0\xAF", u"\uFFFD\uFFFD"},            // a second form of '/'
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},  // half of a pair
        {"\xE4\xBDz", u"\uFFFDz"},                // cut short
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},
    };
    for (auto [utf8, units] : cases) {
        EXPECT_EQ(ToUtf16(utf8), units);
        EXPECT_EQ(Utf16Length(utf8), units.size());
    }
    const char16_t loneHalves[] = {0xDC00, u'a', 0xD83D};
    EXPECT_EQ(ToUtf8({loneHalves, 3}), "\uFFFDa\uFFFD");
}

TEST(Utf, KnowsLettersOfEveryScript) {
    EXPECT_EQ(ToUpper("straße éÿ ǆ яж ᾀ"), "STRAßE ÉŸ Ǆ ЯЖ ᾈ");
    EXPECT_EQ(ToLower("ĀĂĄ ÀÞ ΑΩ ЯЖ 你 Z[@"), "āăą àþ αω яж 你 z[@");
    // The loop also visits the zero that ends the literal, hence the test for !c.
    for (char32_t c : U"aZéЯ你ªあ𐐀") EXPECT_TRUE(!c || IsLetter(c)) << std::hex << static_cast<unsigned>(c);
    for (char32_t c : {U'0', U'_', U'×', U'。', U'@', U'['}) EXPECT_FALSE(IsLetter(c));
    EXPECT_TRUE(IsDecimalDigit(U'٣'));
    EXPECT_FALSE(IsDecimalDigit(U'²'));
}

TEST(Utf, TrimsWhiteSpaceOfEveryKind) {
    EXPECT_EQ(Trim("\u3000 \t a b \n\u00A0\u2003"), "a b");
    EXPECT_EQ(Trim(" \u2028 "), "");
    // A zero width space does not count as white space.
    EXPECT_EQ(Trim("\u200Bx"), "\u200Bx");
}
