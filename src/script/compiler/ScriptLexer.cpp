/*
 * Cuts script text into tokens, which ReadMore appends in batches until the Finished token is
 * added. ReadNext chooses a reader by the character at `at`, and that reader moves `at` forward
 * and adds no token, one or several. Some syntax is rewritten on the way: `++` becomes `+= 1`, and
 * a string with `${...}` becomes a sum of strings and bracketed expressions, for which openQuote
 * and openKind remember how to resume the string. Names and texts are interned as symbols, with
 * the keywords first. Malformed input ends in an exception that gives the place.
 */
#include "script/compiler/ScriptLexer.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>

#include "core/Numbers.h"
#include "core/Utf.h"
#include "script/CompileError.h"
#include "script/Script.h"

namespace Quelba {
namespace {

// An entry's position in the table below is also its symbol number, so the words have to be
// distinct.
struct Keyword {
    std::string_view word;
    TokenType type;
};

// `new` and `gvar` may be written anywhere and mean nothing.
constexpr Keyword keywords[] = {
    {"new", TokenType::None},          {"gvar", TokenType::None},       {"var", TokenType::Var},
    {"let", TokenType::Var},           {"if", TokenType::If},           {"else", TokenType::Else},
    {"elseif", TokenType::ElseIf},     {"elif", TokenType::ElseIf},     {"for", TokenType::For},
    {"foreach", TokenType::Foreach},   {"in", TokenType::In},           {"switch", TokenType::Switch},
    {"case", TokenType::Case},         {"default", TokenType::Default}, {"break", TokenType::Break},
    {"continue", TokenType::Continue}, {"return", TokenType::Return},   {"while", TokenType::While},
    {"function", TokenType::Function}, {"class", TokenType::Class},     {"null", TokenType::Null},
    {"nil", TokenType::Null},          {"true", TokenType::Boolean},    {"True", TokenType::Boolean},
    {"TRUE", TokenType::Boolean},      {"false", TokenType::Boolean},   {"False", TokenType::Boolean},
    {"FALSE", TokenType::Boolean},
};

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsHexDigit(char c) { return IsDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }
// The high bit marks bytes outside ASCII, which have to be decoded before they can be classified.
constexpr bool IsWide(char c) { return (c & 0x80) != 0; }

// Covers ASCII alone; other bytes stay false and go through IsIdentifier. Digits are included
// because they may continue a name, so ReadNext has to rule them out before it starts one.
constexpr auto identifierBytes = [] {
    std::array<bool, 256> table{};
    for (int c = 0; c < 128; ++c) {
        table[static_cast<size_t>(c)] =
            (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '$';
    }
    return table;
}();

constexpr int32_t defaultNameLength = 10;

// Counts characters and not bytes, so a wide character is not cut in half. "var total = 1" gives
// "var total ", and a shorter text is returned whole.
std::string_view FirstCharacters(std::string_view text) {
    size_t end = 0;
    for (int i = 0; i < defaultNameLength && end < text.size(); ++i) core::NextCharacter(text, end);
    return text.substr(0, end);
}

}  // namespace

ScriptLexer::ScriptLexer(std::string_view text, std::string_view breviary)
    : text(text), breviary(breviary.empty() ? FirstCharacters(text) : breviary) {
    // Has to happen before other text is interned: ReadIdentifier recognises a keyword by a symbol
    // below the size of the table and uses it as index.
    for (const Keyword& keyword : keywords) symbols.Intern(keyword.word);
}

// Resets the reading state, so a second call starts again at the beginning. The returned reference
// is to the lexer's own list, which the next call clears.
const std::vector<Token>& ScriptLexer::GetTokens() {
    tokens.clear();
    at = 0;
    isFinished = false;
    line = 0;
    lineStart = 0;
    openQuote = '\0';
    while (ReadMore()) {
    }
    return tokens;
}

// Reads about 256 more tokens; a single ReadNext may add several, so the batch can run slightly
// over. The call that adds Finished still returns true, and the one after it returns false. For an
// empty text the first call adds Finished alone.
bool ScriptLexer::ReadMore() {
    if (isFinished) return false;
    Script::KeepTime();
    const size_t enough = tokens.size() + 256;
    while (at < text.size() && tokens.size() < enough) ReadNext();
    if (at == text.size()) {
        Add(TokenType::Finished, at);
        isFinished = true;
    }
    return true;
}

std::string ScriptLexer::Describe(const Token& token) const {
    std::string lexeme;
    switch (token.type) {
        case TokenType::Null:
            break;
        case TokenType::Boolean:
            lexeme = token.boolean ? "True" : "False";
            break;
        case TokenType::Number:
            lexeme = token.isLong ? core::NumberText(token.integer) : core::NumberText(token.number);
            break;
        default: {
            // Token types with a fixed spelling show that; the others, such as names and strings,
            // show the text of their symbol.
            const std::string_view spelling = tokenSpellings[static_cast<size_t>(token.type)];
            lexeme = spelling.empty() ? symbols.Text(token.symbol) : spelling;
        }
    }
    return fmt::format("{}({})", tokenNames[static_cast<size_t>(token.type)], lexeme);
}

void ScriptLexer::ReadNext() {
    const char c = text[at];
    if (identifierBytes[static_cast<unsigned char>(c)]) {
        if (!IsDigit(c)) return ReadIdentifier();
        // The prefix takes a small x. `0X1F` is read as the number 0 followed by the name X1F.
        return c == '0' && At(at + 1) == 'x' ? ReadHexNumber() : ReadNumber();
    }
    const auto single = [this](TokenType type) {
        Add(type, at);
        ++at;
    };
    switch (c) {
        case '\n':
            // Called while `at` is still on the newline, and then treated like other white space.
            BeginLine(at);
            [[fallthrough]];
        case ' ':
        case '\t':
        case '\r':
            ++at;
            return;
        case '#':
            return single(TokenType::Sharp);
        case '(':
            return single(TokenType::LeftPar);
        case ')':
            return single(TokenType::RightPar);
        case ',':
            return single(TokenType::Comma);
        case ':':
            return single(TokenType::Colon);
        case ';':
            return single(TokenType::SemiColon);
        case '?':
            return single(TokenType::QuestionMark);
        case '[':
            return single(TokenType::LeftBracket);
        case ']':
            return single(TokenType::RightBracket);
        case '{':
            return single(TokenType::LeftBrace);
        case '~':
            return single(TokenType::Negative);
        case '}':
            return ReadRightBrace();
        case '+':
            return ReadPlus();
        case '-':
            return ReadEither('=', TokenType::MinusAssign, TokenType::Minus);
        case '*':
            return ReadEither('=', TokenType::MultiplyAssign, TokenType::Multiply);
        case '%':
            return ReadEither('=', TokenType::ModuloAssign, TokenType::Modulo);
        case '^':
            return ReadEither('=', TokenType::XORAssign, TokenType::XOR);
        case '!':
            return ReadEither('=', TokenType::NotEqual, TokenType::Not);
        case '=':
            // `=>` has to be tested before the fallback, which knows just `==` and `=`.
            if (At(at + 1) == '>') return ReadEither('>', TokenType::Lambda, TokenType::Assign);
            return ReadEither('=', TokenType::Equal, TokenType::Assign);
        case '&':
            if (At(at + 1) == '&') return ReadEither('&', TokenType::And, TokenType::Combine);
            return ReadEither('=', TokenType::CombineAssign, TokenType::Combine);
        case '|':
            if (At(at + 1) == '|') return ReadEither('|', TokenType::Or, TokenType::InclusiveOr);
            return ReadEither('=', TokenType::InclusiveOrAssign, TokenType::InclusiveOr);
        case '>':
            return ReadAngle('>', TokenType::Greater, TokenType::GreaterOrEqual, TokenType::Shr, TokenType::ShrAssign);
        case '<':
            return ReadAngle('<', TokenType::Less, TokenType::LessOrEqual, TokenType::Shi, TokenType::ShiAssign);
        case '.':
            return ReadDot();
        case '/':
            return ReadDivideOrComment();
        case '"':
        case '\'':
        case '`':
            ++at;
            return ReadString(StringKind::Plain, c);
        case '@': {
            const char quote = At(at + 1);
            // `@` has no meaning of its own, so a quote must follow directly; the error shows the
            // character found instead.
            if (quote != '"' && quote != '\'' && quote != '`') FailAtCharacter(at + 1);
            at += 2;
            return ReadString(StringKind::Raw, quote);
        }
        default:
            break;
    }
    size_t next = 0;
    // What is left is either an unknown ASCII character, which fails, or a wide one, which has to
    // be a letter or digit.
    if (!IsWide(c) || !IsIdentifier(at, next)) FailAtCharacter(at);
    size_t position = at;
    // A wide digit is sent to ReadNumber, which rejects it with a message about the number.
    core::IsDecimalDigit(core::NextCharacter(text, position)) ? ReadNumber() : ReadIdentifier();
}

// Takes the longer operator if `second` follows and the shorter one otherwise. The reported
// position is one past the first character in both cases.
void ScriptLexer::ReadEither(char second, TokenType longer, TokenType shorter) {
    const bool isLonger = At(at + 1) == second;
    Add(isLonger ? longer : shorter, at + 1);
    at += isLonger ? 2 : 1;
}

void ScriptLexer::ReadAngle(char angle, TokenType compare, TokenType compareOrEqual, TokenType shift,
                            TokenType shiftAssign) {
    if (At(at + 1) != angle) return ReadEither('=', compareOrEqual, compare);
    // Moves onto the second angle, after which the choice is again between two operators. For
    // `>>=`, one step here and two in ReadEither make up the three characters.
    ++at;
    ReadEither('=', shiftAssign, shift);
}

// There is no token for `++`: `i++` comes out as `i += 1`, so the parser sees an ordinary
// assignment.
void ScriptLexer::ReadPlus() {
    if (At(at + 1) != '+') return ReadEither('=', TokenType::PlusAssign, TokenType::Plus);
    Add(TokenType::PlusAssign, at + 1);
    Add(TokenType::Number, at + 1).number = 1;
    at += 2;
}

void ScriptLexer::ReadDot() {
    // The next character is known not to be a point, so ReadEither yields Period here.
    if (At(at + 1) != '.') return ReadEither('.', TokenType::Params, TokenType::Period);
    // Two points alone are no token; the error shows the point but reports the place where the
    // third was expected.
    if (At(at + 2) != '.') FailAtCharacter(at, at + 2);
    Add(TokenType::Params, at + 2);
    at += 3;
}

void ScriptLexer::ReadDivideOrComment() {
    if (At(at + 1) == '/') {
        // Stops on the newline without consuming it, so that ReadNext counts the line.
        for (; at < text.size() && text[at] != '\n'; ++at) CountWide(text[at]);
        return;
    }
    if (At(at + 1) != '*') return ReadEither('=', TokenType::DivideAssign, TokenType::Divide);
    for (at += 2; at < text.size(); ++at) {
        if (text[at] == '*' && At(at + 1) == '/') {
            at += 2;
            return;
        }
        if (text[at] == '\n') BeginLine(at);
        CountWide(text[at]);
    }
    FailAtEnd();
}

// Scans first and judges afterwards: points and wide digits are taken along, so that `1.2.3` is
// reported as one malformed number instead of being split. A suffix `L` makes a 64-bit integer,
// which allows no point, while other numbers allow one.
void ScriptLexer::ReadNumber() {
    const size_t start = at;
    size_t end = at;
    int points = 0;
    bool isWide = false;
    for (size_t next; end < text.size(); end = next) {
        const char c = text[end];
        next = end + 1;
        if (IsDigit(c)) continue;
        if (c == '.') {
            ++points;
        } else if (IsWide(c)) {
            next = end;
            if (!core::IsDecimalDigit(core::NextCharacter(text, next))) break;
            isWide = true;
        } else {
            break;
        }
    }
    const std::string_view digits = text.substr(start, end - start);
    const bool isLong = At(end) == 'L';
    Token& token = Add(TokenType::Number, end);
    token.isLong = isLong;
    const auto malformed = [&] {
        return FormatException(fmt::format("{} : {} is not a number.", Place(token.sourceChar), digits));
    };
    const auto tooLarge = [&] {
        return OverflowException(fmt::format("{} : {} is too large a number.", Place(token.sourceChar), digits));
    };
    if (isWide || points > (isLong ? 0 : 1)) throw malformed();

    at = end;
    if (isLong) {
        ++at;
        const auto [stop, error] = std::from_chars(digits.data(), digits.data() + digits.size(), token.integer);
        // The text begins with a digit and has no point, so the remaining cause is a value above
        // 9223372036854775807.
        if (error != std::errc()) throw tooLarge();
        return;
    }
    // Up to 15 digits stay below 2^53, so the integer converts to a double without rounding and
    // the general conversion can be skipped.
    if (digits.size() <= 15 && points == 0) {
        int64_t value = 0;
        for (const char digit : digits) value = value * 10 + (digit - '0');
        token.number = static_cast<double>(value);
        return;
    }
    const auto [stop, error] = std::from_chars(digits.data(), digits.data() + digits.size(), token.number);
    if (error == std::errc::result_out_of_range) {
        // The error covers both too large and too small values. If the first character other than
        // 0 is the point, the whole part is zero and the number is too close to zero, so it
        // becomes 0. Otherwise the whole part is too large.
        const size_t first = digits.find_first_of("123456789.");
        if (digits[first] != '.') throw tooLarge();
        token.number = 0;
    }
    // "2.toString()": the point belongs to what follows.
    if (digits.back() == '.') --at;
}

void ScriptLexer::ReadHexNumber() {
    size_t end = at + 2;
    while (IsHexDigit(At(end))) ++end;
    if (end == at + 2) FailAtCharacter(end);
    Token& token = Add(TokenType::Number, end);
    token.isLong = true;
    // Read as unsigned so that all 64 bits can be written. The cast below keeps the pattern, and
    // 0xFFFFFFFFFFFFFFFF becomes -1.
    uint64_t bits = 0;
    const auto [stop, error] = std::from_chars(text.data() + at + 2, text.data() + end, bits, 16);
    if (error != std::errc()) {
        throw OverflowException(
            fmt::format("{} : {} does not fit 64 bits.", Place(token.sourceChar), text.substr(at, end - at)));
    }
    token.integer = static_cast<int64_t>(bits);
    at = end;
}

// Alternates between runs of ASCII name characters and single wide letters or digits, until
// something fits neither. Wide bytes are counted for the column as they are passed.
void ScriptLexer::ReadIdentifier() {
    const size_t start = at;
    for (;;) {
        while (at < text.size() && identifierBytes[static_cast<unsigned char>(text[at])]) ++at;
        size_t next = 0;
        if (at >= text.size() || !IsWide(text[at]) || !IsIdentifier(at, next)) break;
        for (; at < next; ++at) CountWide(text[at]);
    }
    const int32_t symbol = symbols.Intern(text.substr(start, at - start));
    // Symbols below the table size are keywords by the order of interning in the constructor.
    if (static_cast<size_t>(symbol) >= std::size(keywords)) {
        Add(TokenType::Identifier, at - 1).symbol = symbol;
        return;
    }
    const TokenType type = keywords[symbol].type;
    // Words without a meaning are dropped and leave no token.
    if (type == TokenType::None) return;
    Token& token = Add(type, at - 1);
    if (type == TokenType::Boolean) {
        token.boolean = text[start] == 't' || text[start] == 'T';
    } else {
        // Kept for messages, such as the parser's complaint about a misplaced `case`, which prints
        // the text of this symbol.
        token.symbol = symbol;
    }
}

void ScriptLexer::ReadRightBrace() {
    // Outside of a `${` the brace is an ordinary token. Inside one it closes the expression and
    // resumes the string.
    if (openQuote == '\0') {
        Add(TokenType::RightBrace, at);
        ++at;
        return;
    }
    Add(TokenType::RightPar, at);
    Add(TokenType::Plus, at);
    ++at;
    const char quote = openQuote;
    // Cleared before the string goes on, because ReadString sets it again if another `${` follows.
    openQuote = '\0';
    ReadString(openKind, quote);
}

// Reads up to the closing quote or the next `${`; `at` must already be behind the opening quote.
// "a${b}c" becomes the tokens "a" + ( b ) + "c", and an empty piece still gives an empty string
// token. As long as nothing is replaced, the text is a view into the source, and `built` stays
// unused.
void ScriptLexer::ReadString(StringKind kind, char quote) {
    const int32_t firstLine = line;
    std::string built;  // what was read before `start`, once the text differs from the source
    bool isBuilt = false;
    size_t start = at;
    const auto finish = [&](int32_t sourceLine, size_t end) {
        const std::string_view rest = text.substr(start, end - start);
        if (isBuilt) {
            built += rest;
            AddText(built, false, sourceLine);
        } else {
            AddText(rest, true, sourceLine);
        }
    };
    // Takes over the source before `end`, adds the replacement and restarts behind `at`, which
    // must be on the last replaced character. For a\nb with the backslash at 1, `end` is 1 and
    // `at` is 2, so `built` holds "a" and a line feed, and `start` is 3.
    const auto replace = [&](char character, size_t end) {
        built += text.substr(start, end - start);
        built += character;
        isBuilt = true;
        start = at + 1;
    };

    for (; at < text.size(); ++at) {
        const char c = text[at];
        if (c == quote) {
            // In a raw string a doubled quote stands for one quote and does not end it.
            if (kind == StringKind::Raw && At(at + 1) == quote) {
                const size_t end = at++;
                replace(quote, end);
                continue;
            }
            // A raw string can run over several lines and is then given the line on which this
            // piece began.
            finish(kind == StringKind::Raw ? firstLine : line, at);
            ++at;
            return;
        }
        if (c == '$' && At(at + 1) == '{') {
            const size_t end = at++;
            finish(line, end);
            Add(TokenType::Plus, at);
            Add(TokenType::LeftPar, at);
            // Together with openKind this tells ReadRightBrace which string to resume at the
            // closing brace.
            openQuote = quote;
            openKind = kind;
            ++at;
            return;
        }
        if (c == '\n') {
            // A plain string must end on its own line; a raw one continues and counts the line.
            if (kind == StringKind::Plain) FailAtCharacter(at);
            BeginLine(at);
        } else if (c == '\\' && kind == StringKind::Plain) {
            const size_t end = at++;
            replace(ReadEscape(), end);
        } else {
            CountWide(c);
        }
    }
    FailAtEnd();
}

// Looks at the character behind the backslash without moving; the loop in ReadString steps over
// it. Letters not listed fail instead of standing for themselves.
char ScriptLexer::ReadEscape() {
    switch (At(at)) {
        case '"':
        case '\'':
        case '\\':
        case '/':
            return text[at];
        case '0':
            return '\0';
        case 'a':
            return '\a';
        case 'b':
            return '\b';
        case 'f':
            return '\f';
        case 'n':
            return '\n';
        case 'r':
            return '\r';
        case 't':
            return '\t';
        case 'v':
            return '\v';
        default:
            FailAtCharacter(at);
    }
}

// The reference returned is good until the next token is added, because the list may then move.
// Lines are counted from 0 inside the lexer and from 1 in tokens, and columns are capped at
// highestColumn.
Token& ScriptLexer::Add(TokenType type, size_t position) {
    Token& token = tokens.emplace_back();
    token.type = type;
    token.sourceLine = line + 1;
    token.sourceChar = std::min(static_cast<uint32_t>(Column(position)), Token::highestColumn);
    return token;
}

void ScriptLexer::AddText(std::string_view content, bool isInSource, int32_t sourceLine) {
    Token& token = Add(TokenType::String, at);
    token.sourceLine = sourceLine + 1;
    // Text from the source can be interned as a view, but `built` dies with ReadString and has to
    // be copied.
    token.symbol = isInSource ? symbols.Intern(content) : symbols.InternCopy(content);
}

bool ScriptLexer::IsIdentifier(size_t position, size_t& next) const {
    // `next` is set behind the character even when the answer is no, so callers must check the
    // result before using it.
    next = position;
    const char32_t character = core::NextCharacter(text, next);
    // Letters beyond 16 bits come as two halves, and a half is no letter.
    return character < 0x10000 && (core::IsLetter(character) || core::IsDecimalDigit(character));
}

void ScriptLexer::BeginLine(size_t newline) {
    ++line;
    lineStart = static_cast<ptrdiff_t>(newline);
}

std::string ScriptLexer::Place(int32_t column) const {
    return fmt::format("{} Line:{} Column:{}", breviary, line + 1, column);
}

void ScriptLexer::FailAtCharacter(size_t character, size_t position) const {
    size_t next = character;
    // The comma expression first lets NextCharacter move `next` behind the whole character, so
    // that a wide one is shown complete. Past the end of the text, the spelling of Finished is
    // shown instead.
    const std::string_view shown = character < text.size()
                                       ? (core::NextCharacter(text, next), text.substr(character, next - character))
                                       : tokenSpellings[static_cast<size_t>(TokenType::Finished)];
    const int32_t column = Column(position);
    throw LexerException(
        fmt::format("{} : Unexpected character [{}]  Line:{} Column:{}", Place(column), shown, line + 1, column));
}

void ScriptLexer::FailAtEnd() const {
    throw LexerException(fmt::format("{} : End of source reached.", Place(Column(text.size()) + 1)));
}

}  // namespace Quelba
