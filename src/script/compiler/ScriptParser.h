#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "script/compiler/CodeObject.h"
#include "script/compiler/ScriptLexer.h"
#include "script/machine/Compiled.h"

namespace Quelba {

// Kinds of an open block.
enum class ExecutableBlock : uint8_t { Context, Function, Block, If, ForBegin, ForEnd, For, Foreach, While, Switch };

// Compiles in one pass: a statement becomes instructions as soon as it is read; only expressions are first read into a
// tree, because the arguments of a call are evaluated before the function. Which instructions come out, and their
// lines, is behaviour: error texts of a running script count them.
//
// Source files by topic: ScriptParser.cpp (tokens, errors, scopes and variables), ParserStatements.cpp,
// ParserExpressions.cpp (text to tree), ParserEmission.cpp (tree to instructions).
class ScriptParser {
public:
    explicit ScriptParser(ScriptLexer& lexer);

    SerializeData Parse();

private:
    // --- Tokens. By value, because the list of them moves.
    Token ReadToken();
    Token PeekToken() { return TokenAhead(0); }
    Token TokenAhead(size_t distance) {
        while (next + distance >= tokens.size()) ReadMore();
        return tokens[next + distance];
    }
    void ReadMore();
    void UndoToken() { --next; }
    void ForgetTokens();
    bool TryRead(TokenType type);
    Token Read(TokenType type, std::string_view message);
    Token ReadLeftBrace() { return Read(TokenType::LeftBrace, "Left brace '{' expected."); }
    Token ReadRightBrace() { return Read(TokenType::RightBrace, "Right brace '}' expected."); }
    Token ReadLeftParenthesis() { return Read(TokenType::LeftPar, "Left parenthesis '(' expected."); }
    Token ReadRightParenthesis() { return Read(TokenType::RightPar, "Right parenthesis ')' expected."); }
    Token ReadLeftBracket();
    Token ReadRightBracket();
    int32_t ReadIdentifier() { return Read(TokenType::Identifier, "Identifier expected.").symbol; }
    int32_t GetSourceLine() { return PeekToken().sourceLine; }

    [[noreturn]] void Fail(const std::string& message) const;
    [[noreturn]] void Fail(std::string_view message, const Token& token) const;

    // Source nested too deeply must end in an error, not in a full C++ stack.
    struct Nesting {
        explicit Nesting(ScriptParser& parser);
        ~Nesting() { --parser.nesting; }
        ScriptParser& parser;
    };

    // --- Scopes and variables ---
    struct Scope {
        ExecutableBlock block;
        size_t firstDeclaration;
    };

    // A local that is visible now. Inner functions reach it through cells: cells[0] is the cell in its own function,
    // cells[n] that of the n-th function inside.
    struct Declaration {
        int32_t symbol;
        int32_t hidden;  // the declaration of the same name that this one hides, or -1
        int32_t function;
        int32_t scope;
        int32_t slot;
        std::vector<int32_t> cells;
    };

    // A function that is being compiled. Its instructions lie in `code` from codeStart on.
    struct ScriptExecutable {
        size_t codeStart = 0;
        size_t firstJumpBlock = 0;
        int32_t slots = 0;
        int32_t cells = 0;
        std::vector<int32_t> cellOfSlot;    // -1 or absent: the local is not captured
        std::vector<int32_t> internals;     // as in ScriptFunctionData
        std::vector<int32_t> declarations;  // outer variables it captures
    };

    void BeginFunction(ExecutableBlock block);
    ScriptFunctionData EndFunction();
    void BeginScope(ExecutableBlock block);
    void EndScope();
    int32_t AddIndex(int32_t symbol);
    CodeObject* FindVariable(int32_t symbol, int32_t line);
    int32_t Capture(Declaration& declaration, int32_t index);

    // --- Statements ---
    // Jumps of an open loop or switch whose target is not known yet.
    struct JumpBlock {
        bool isSwitch;
        std::vector<size_t> breaks;
        std::vector<size_t> continues;
        std::vector<size_t> cases;
    };
    struct FunctionName {
        int32_t symbol = -1;  // -1: it has none and gets one from its line
        int32_t line = 0;
    };

    void ParseStatements(TokenType finished);
    void ParseBlock(ExecutableBlock block);
    JumpBlock ParseJumpBlock(ExecutableBlock block);
    void ParseStatement();
    void ParseVar();
    void ParseIf();
    void ParseFor();
    bool IsNumericFor();
    void ParseNumericFor();
    void ParseFullFor();
    void ParseForeach();
    void ParseWhile();
    void ParseSwitch();
    void ParseCase(Token keyword);
    void ParseDefault(Token keyword);
    void ParseBreak(Token keyword);
    void ParseContinue(Token keyword);
    void ParseReturn();
    void ParseFunction();
    void ParseClass();
    void ParseExpression();
    void StoreDeclared(const FunctionName& name);
    JumpBlock& CurrentSwitch(Token keyword);

    int32_t ParseFunctionContent(bool needKeyword, FunctionName& name);
    int32_t ParseClassContent(FunctionName& name);
    FunctionName ReadName();
    int32_t SymbolOf(const FunctionName& name);

    // --- Expressions: text to tree ---
    CodeObject* GetObject();
    CodeObject* GetOneObject();
    CodeObject* GetOperand(Token token);
    CodeObject* GetVariable(CodeObject* parent);
    CodeCallFunction* GetCallFunction(CodeObject* callee);
    CodeObject* GetRegionOrFunction();
    CodeArray* GetArray();
    CodeMap* GetMap();
    CodeObject* Fold(TokenType prefix, CodeNativeObject& constant, Token first);

    // --- Emission: tree to instructions ---
    size_t Emit(Opcode opcode, int32_t opvalue, int32_t line);
    size_t Emit(Opcode opcode, int32_t opvalue = 0) { return Emit(opcode, opvalue, GetSourceLine()); }
    size_t Here() const { return code.size(); }
    void SetTarget(size_t jump, size_t target);
    void SetTargets(const std::vector<size_t>& jumps, size_t target);
    void PushObject(CodeObject* node);
    void PushNative(Token constant, int32_t line);
    void PushOperators(CodeObject* node);
    void PushChain(CodeObject* node);
    void PushCall(const CodeCallFunction& call, bool isMember);
    void PushArray(const CodeArray& array);
    void PushMap(const CodeMap& map);
    void PushTernary(const CodeTernary& node);
    void PushAssign(const CodeAssign& assign);
    int32_t GetConstDouble(double value);
    int32_t GetConstLong(int64_t value);
    int32_t GetConstString(int32_t symbol);

    ScriptLexer& lexer;
    SymbolTable& symbols;
    std::vector<Token>& tokens;  // from somewhat before the current statement on
    size_t next = 0;             // in `tokens`
    int nesting = 0;
    const int32_t self;          // symbol of `this`
    const int32_t iteratorNext;  // symbol of the member that foreach calls

    std::vector<ScriptExecutable> executables;  // outermost first
    std::vector<ScriptInstruction> code;        // of all open functions, one behind the other
    std::vector<Scope> scopes;
    std::vector<Declaration> declarations;
    std::vector<int32_t> visible;  // by symbol: its innermost declaration, or -1
    std::vector<JumpBlock> jumpBlocks;
    CodeArena arena;
    std::vector<CodeObject*> pending;  // nodes between an expression's first operand and its root, while it is emitted

    SerializeData result;
    std::unordered_map<double, int32_t> doubleIndex;
    std::unordered_map<int64_t, int32_t> longIndex;
    std::vector<int32_t> stringIndex;  // by symbol, -1 when not used yet
};

}  // namespace Quelba
