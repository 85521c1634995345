/*
 * Feeds short texts to ScriptLexer and compares its tokens, their places and its errors with
 * expected lines. The helpers write a whole token list or an exception as one text, so most tests
 * are tables of a source and its result.
 */
#include "script/compiler/ScriptLexer.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "script/CompileError.h"

using namespace Quelba;

namespace {

// "Identifier(a) PlusAssign(+=) …", without the last token, which ends every text.
std::string Tokens(std::string_view source) {
    ScriptLexer lexer(source, "test");
    std::string list;
    for (const Token& token : lexer.GetTokens()) {
        if (token.type != TokenType::Finished) list += (list.empty() ? "" : " ") + lexer.Describe(token);
    }
    return list;
}

std::string Places(std::string_view source) {
    ScriptLexer lexer(source, "test");
    std::string list;
    // The closing Finished token is kept here, so each list has one place more than the text has
    // tokens.
    for (const Token& token : lexer.GetTokens()) {
        list += fmt::format("{}{}:{}", list.empty() ? "" : " ", token.sourceLine, uint32_t{token.sourceChar});
    }
    return list;
}

std::string ErrorOf(std::string_view source) {
    try {
        ScriptLexer(source, "test").GetTokens();
    } catch (const ScriptError& error) {
        // The full text begins with the name of the error type, so the cases also tell lexer,
        // format and overflow errors apart.
        return error.FullText();
    }
    return "no error";
}

}  // namespace

TEST(Lexer, Tokens) {
    // Some sources come out as other tokens than they show: a++ becomes a += 1 while a-- stays two
    // minus signs, and new and gvar vanish. Hexadecimal numbers need a small x and fill all 64
    // bits, so sixteen F give -1. A ${} in a text becomes a sum with its content in parentheses,
    // which keeps "v=${a+1}!" from joining a and 1 one after the other.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"a++", "Identifier(a) PlusAssign(+=) Number(1)"},
        {"a--", "Identifier(a) Minus(-) Minus(-)"},
        {"new Foo(1)", "Identifier(Foo) LeftPar(() Number(1) RightPar())"},
        {"gvar x = 1", "Identifier(x) Assign(=) Number(1)"},
        {"TRUE false tRUE nil", "Boolean(True) Boolean(False) Identifier(tRUE) Null()"},
        {"0x10 0X10 10L 10l", "Number(16) Number(0) Identifier(X10) Number(10) Number(10) Identifier(l)"},
        {"0xFFFFFFFFFFFFFFFF 0xFFL", "Number(-1) Number(255) Identifier(L)"},
        {"1e5 2.toString 3.", "Number(1) Identifier(e5) Number(2) Period(.) Identifier(toString) Number(3) Period(.)"},
        {"a >>= b >> c >= d > e",
         "Identifier(a) ShrAssign(>>=) Identifier(b) Shr(>>) Identifier(c) "
         "GreaterOrEqual(>=) Identifier(d) Greater(>) Identifier(e)"},
        {"|= || | &= && & ^ ... . =>",
         "InclusiveOrAssign(|=) Or(||) InclusiveOr(|) CombineAssign(&=) And(&&) "
         "Combine(&) XOR(^) Params(...) Period(.) Lambda(=>)"},
        {R"('it\'s' @"say ""hi""" "a$b")", R"(String(it's) String(say "hi") String(a$b))"},
        {R"("v=${a+1}!")",
         "String(v=) Plus(+) LeftPar(() Identifier(a) Plus(+) Number(1) RightPar()) Plus(+) "
         "String(!)"},
        {R"(@'a${x}''b')", "String(a) Plus(+) LeftPar(() Identifier(x) RightPar()) Plus(+) String('b)"},
        {"/* a **/ x // y", "Identifier(x)"},
        {"größe_1 好", "Identifier(größe_1) Identifier(好)"},
    };
    for (const auto& [source, expected] : cases) EXPECT_EQ(Tokens(source), expected) << source;
}

TEST(Lexer, PlacesCountSixteenBitUnits) {
    // A place lies at the end of a token rather than its start: the two letters of cd give column
    // 2. Columns count from 0 in the first line and from 1 in later ones, so ab is at 1.
    EXPECT_EQ(Places("ab = 1;\ncd += 'x'"), "1:1 1:4 1:6 1:6 2:2 2:5 2:9 2:10");
    // The emoji takes two units, which puts the closing quote at 5.
    EXPECT_EQ(Places("'é好😀' a"), "1:5 1:7 1:8");
    EXPECT_EQ(Places("@'a\nb' /*\n\n*/ c"), "1:2 4:4 4:5");
}

TEST(Lexer, Errors) {
    // The number before L is 2 to the power of 63, one more than a signed 64-bit number can hold,
    // and the hexadecimal one needs 65 bits. A plain text may not contain a line break, unlike one
    // that begins with @.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"a\n  \\", "Quelba.LexerException: test Line:2 Column:3 : Unexpected character [\\]  Line:2 Column:3"},
        {"'a\nb'", "Quelba.LexerException: test Line:1 Column:2 : Unexpected character [\n]  Line:1 Column:2"},
        {"'\\q'", "Quelba.LexerException: test Line:1 Column:2 : Unexpected character [q]  Line:1 Column:2"},
        {"a..b", "Quelba.LexerException: test Line:1 Column:3 : Unexpected character [.]  Line:1 Column:3"},
        {"0xg", "Quelba.LexerException: test Line:1 Column:2 : Unexpected character [g]  Line:1 Column:2"},
        {"'abc", "Quelba.LexerException: test Line:1 Column:5 : End of source reached."},
        {"/* a", "Quelba.LexerException: test Line:1 Column:5 : End of source reached."},
        {"1.2.3", "Quelba.FormatException: test Line:1 Column:5 : 1.2.3 is not a number."},
        {"1.5L", "Quelba.FormatException: test Line:1 Column:3 : 1.5 is not a number."},
        {"9223372036854775808L",
         "Quelba.OverflowException: test Line:1 Column:19 : 9223372036854775808 is too large a number."},
        {"0x10000000000000000",
         "Quelba.OverflowException: test Line:1 Column:19 : 0x10000000000000000 does not fit 64 bits."},
    };
    for (const auto& [source, expected] : cases) EXPECT_EQ(ErrorOf(source), expected) << source;
}

TEST(Lexer, NameDefaultsToTheBeginningOfTheText) {
    // An empty name is replaced by the first ten characters of the source, or by all of it if it
    // is shorter.
    EXPECT_EQ(ScriptLexer("return 1 + 2", "").Breviary(), "return 1 +");
    EXPECT_EQ(ScriptLexer("好", "").Breviary(), "好");
}
