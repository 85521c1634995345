#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "script/compiler/SymbolTable.h"
#include "script/compiler/Token.h"

namespace Quelba {

// Splits source text into tokens. Interpolated strings come out as the concatenation they stand for: "a${x}b" as
// "a" + (x) + "b".
//
// Columns are part of error texts and follow old habits: the first line starts at 0, later lines at 1; operators that
// could have gone on and plain numbers carry the column after them, words that of their last character.
class ScriptLexer {
public:
    // `text` must outlive the lexer.
    ScriptLexer(std::string_view text, std::string_view breviary);

    // All of them, from the start.
    const std::vector<Token>& GetTokens();

    // Or bit by bit: adds some tokens to Tokens(), from which the reader may take away what it is done with. False when
    // the last one, Finished, has been there. A large source then needs little memory, and what it needs stays warm.
    bool ReadMore();
    std::vector<Token>& Tokens() { return tokens; }

    const std::string& Breviary() const { return breviary; }
    SymbolTable& Symbols() { return symbols; }

    // "Identifier(count)", as error texts show a token.
    std::string Describe(const Token& token) const;

private:
    enum class StringKind { Plain, Raw };

    void ReadNext();
    void ReadEither(char second, TokenType longer, TokenType shorter);
    void ReadAngle(char angle, TokenType compare, TokenType compareOrEqual, TokenType shift, TokenType shiftAssign);
    void ReadPlus();
    void ReadDot();
    void ReadDivideOrComment();
    void ReadNumber();
    void ReadHexNumber();
    void ReadIdentifier();
    void ReadRightBrace();
    void ReadString(StringKind kind, char quote);
    char ReadEscape();

    Token& Add(TokenType type, size_t position);
    void AddText(std::string_view content, bool isInSource, int32_t sourceLine);
    bool IsIdentifier(size_t position, size_t& next) const;
    void BeginLine(size_t newline);
    // Keeps columns in 16-bit units while the position counts bytes.
    void CountWide(char byte) {
        if ((byte & 0xC0) == 0x80) ++lineStart;
        if (static_cast<unsigned char>(byte) >= 0xF0) --lineStart;
    }

    int32_t Column(size_t position) const { return static_cast<int32_t>(static_cast<ptrdiff_t>(position) - lineStart); }
    char At(size_t position) const { return position < text.size() ? text[position] : '\0'; }

    std::string Place(int32_t column) const;
    [[noreturn]] void FailAtCharacter(size_t character, size_t position) const;
    [[noreturn]] void FailAtCharacter(size_t character) const { FailAtCharacter(character, character); }
    [[noreturn]] void FailAtEnd() const;

    std::string_view text;
    std::string breviary;
    SymbolTable symbols;
    std::vector<Token> tokens;

    size_t at = 0;  // next byte to read
    bool isFinished = false;
    int32_t line = 0;         // from 0
    ptrdiff_t lineStart = 0;  // a position minus this is its column

    // Set between "${" and the next "}", whatever that brace belongs to: the string that goes on there.
    char openQuote = '\0';
    StringKind openKind = StringKind::Plain;
};

}  // namespace Quelba
