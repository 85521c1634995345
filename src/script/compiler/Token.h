/*
 * Describes the tokens that pass from lexer to parser. One macro list yields the enumeration, the
 * names and the spellings, so that the three cannot drift apart in order. A Token pairs a type
 * with its place in the source and one value, whose meaning depends on that type.
 */
#pragma once

#include <cstdint>
#include <string_view>

namespace Quelba {

// name, number, spelling of the tokens that have only one
#define QUELBA_TOKENS(X)           \
    X(None, 0, "")                 \
    X(Var, 1, "")                  \
    X(LeftBrace, 2, "{")           \
    X(RightBrace, 3, "}")          \
    X(LeftPar, 4, "(")             \
    X(RightPar, 5, ")")            \
    X(LeftBracket, 6, "[")         \
    X(RightBracket, 7, "]")        \
    X(Period, 8, ".")              \
    X(Comma, 9, ",")               \
    X(Colon, 10, ":")              \
    X(SemiColon, 11, ";")          \
    X(QuestionMark, 12, "?")       \
    X(Sharp, 13, "#")              \
    X(Plus, 14, "+")               \
    X(PlusAssign, 15, "+=")        \
    X(Minus, 16, "-")              \
    X(MinusAssign, 17, "-=")       \
    X(Multiply, 18, "*")           \
    X(MultiplyAssign, 19, "*=")    \
    X(Divide, 20, "/")             \
    X(DivideAssign, 21, "/=")      \
    X(Modulo, 22, "%")             \
    X(ModuloAssign, 23, "%=")      \
    X(InclusiveOr, 24, "|")        \
    X(InclusiveOrAssign, 25, "|=") \
    X(Or, 26, "||")                \
    X(Combine, 27, "&")            \
    X(CombineAssign, 28, "&=")     \
    X(And, 29, "&&")               \
    X(XOR, 30, "^")                \
    X(XORAssign, 31, "^=")         \
    X(Negative, 32, "~")           \
    X(Shi, 33, "<<")               \
    X(ShiAssign, 34, "<<=")        \
    X(Shr, 35, ">>")               \
    X(ShrAssign, 36, ">>=")        \
    X(Not, 37, "!")                \
    X(Assign, 38, "=")             \
    X(Equal, 39, "==")             \
    X(NotEqual, 40, "!=")          \
    X(Greater, 41, ">")            \
    X(GreaterOrEqual, 42, ">=")    \
    X(Less, 43, "<")               \
    X(LessOrEqual, 44, "<=")       \
    X(Params, 45, "...")           \
    X(Lambda, 46, "=>")            \
    X(If, 47, "")                  \
    X(Else, 48, "")                \
    X(ElseIf, 49, "")              \
    X(Ifndef, 50, "")              \
    X(Endif, 51, "")               \
    X(For, 52, "")                 \
    X(Foreach, 53, "")             \
    X(In, 54, "")                  \
    X(Switch, 55, "")              \
    X(Case, 56, "")                \
    X(Default, 57, "")             \
    X(Break, 58, "")               \
    X(Continue, 59, "")            \
    X(Return, 60, "")              \
    X(While, 61, "")               \
    X(Function, 62, "")            \
    X(Try, 63, "")                 \
    X(Catch, 64, "")               \
    X(Throw, 65, "")               \
    X(Finally, 66, "")             \
    X(Define, 67, "")              \
    X(Boolean, 68, "")             \
    X(Number, 69, "")              \
    X(String, 70, "")              \
    X(Null, 71, "")                \
    X(Eval, 72, "")                \
    X(Class, 73, "")               \
    X(Const, 74, "")               \
    X(Identifier, 75, "")          \
    X(Finished, 76, "\xEF\xBF\xBF")

// The enumeration takes the written numbers, the two arrays below go by position. Both agree only
// while the numbers run from 0 without a gap, so a new entry in the middle means renumbering all
// that follow.
enum class TokenType : uint8_t {
#define X(name, number, spelling) name = number,
    QUELBA_TOKENS(X)
#undef X
};

// Indexed by the number of a type: tokenNames[14] is "Plus", and tokenSpellings[14] is "+".
inline constexpr std::string_view tokenNames[] = {
#define X(name, number, spelling) #name,
    QUELBA_TOKENS(X)
#undef X
};

inline constexpr std::string_view tokenSpellings[] = {
#define X(name, number, spelling) spelling,
    QUELBA_TOKENS(X)
#undef X
};

// Small enough to be handed around by value.
struct Token {
    int32_t sourceLine = 0;        // from 1
    // The three bit fields add up to 32 bits, so widening one has to be paid for by another.
    uint32_t sourceChar : 23 = 0;  // column, in 16-bit units
    uint32_t isLong : 1 = 0;       // of a Number: `integer` holds it, not `number`
    TokenType type : 8 = TokenType::None;
    // Only one member is valid at a time: `integer` or `number` for a Number, as isLong says,
    // `boolean` for a Boolean, `symbol` for words and strings. Check the type before reading.
    union {
        double number = 0;
        int64_t integer;
        bool boolean;
        int32_t symbol;  // words and strings: their text in the lexer's SymbolTable
    };

    // 8388607, the most that sourceChar can hold; one more would be stored as 0.
    static constexpr uint32_t highestColumn = (1u << 23) - 1;
};
// Four bytes of line, four of bit fields and eight of value. A further field would break this and
// make each token in the list larger.
static_assert(sizeof(Token) == 16);

}  // namespace Quelba
