/*
 * Runs a compilation from source text to serialized instructions and keeps track of which variable
 * a name means. Tokens come from the lexer on demand, through a vector that both share, with
 * `next` as the parser's cursor. Functions, scopes and declarations are stacks, so whatever is
 * begun must be ended in reverse order. A local starts out with a slot; once an inner function
 * uses it, Capture gives it a cell, and EndFunction rewrites the instructions already emitted for
 * it. Errors end the compilation by exception.
 */
#include "script/compiler/ScriptParser.h"

#include <fmt/format.h>

#include <algorithm>

#include "script/CompileError.h"
#include "script/Script.h"
#include "script/Serializer.h"
#include "script/machine/ScriptContext.h"

namespace Quelba {
namespace {

constexpr int deepestNesting = 500;

// A link between cells holds the outer one in the upper and the inner one in the lower half.
constexpr int32_t mostInnerCells = 65536;
// Half as many as the inner ones, so that the sign bit stays clear: the highest outer cell, 32767,
// gives 0x7FFF0000 in the upper half.
constexpr int32_t mostOuterCells = 32768;

}  // namespace

SerializeData Serializer::Serialize(std::string_view breviary, std::string_view text) {
    ScriptLexer lexer(text, breviary);
    try {
        return ScriptParser(lexer).Parse();
    } catch (const ParserException&) {
        // What cannot even be split into tokens is reported first, wherever it stands.
        while (lexer.ReadMore()) lexer.Tokens().clear();
        // Reached only if the rest of the text could be split; otherwise the exception out of
        // ReadMore has taken the place of this one.
        throw;
    }
}

ScriptParser::ScriptParser(ScriptLexer& lexer)
    : lexer(lexer),
      symbols(lexer.Symbols()),
      tokens(lexer.Tokens()),
      self(symbols.Intern("this")),
      iteratorNext(symbols.Intern(ScriptConst::IteratorNext)) {}

SerializeData ScriptParser::Parse() {
    BeginFunction(ExecutableBlock::Context);
    ParseStatements(TokenType::Finished);
    result.context = EndFunction();
    // A member is not moved by a plain return, hence std::move. It leaves `result` emptied, so a
    // parser serves for one call.
    return std::move(result);
}

Token ScriptParser::ReadToken() {
    const Token token = PeekToken();
    ++next;
    return token;
}

// The lexer returns false only after Finished has been handed out, so this fails when somebody
// reads beyond that token.
void ScriptParser::ReadMore() {
    if (!lexer.ReadMore()) Fail("Unexpected end of token stream.");
}

// Called between two statements, behind which nobody steps back.
void ScriptParser::ForgetTokens() {
    // Erasing moves the tokens that remain, so it waits until at least as many are dropped as
    // moved: with 1500 read of 2000, 500 move; with 1500 read of 4000, nothing happens yet.
    constexpr size_t worthIt = 1024;
    if (next < worthIt || next < tokens.size() / 2) return;
    tokens.erase(tokens.begin(), tokens.begin() + static_cast<ptrdiff_t>(next));
    next = 0;
}

bool ScriptParser::TryRead(TokenType type) {
    if (PeekToken().type != type) return false;
    ++next;
    return true;
}

Token ScriptParser::Read(TokenType type, std::string_view message) {
    const Token token = ReadToken();
    if (token.type != type) Fail(message, token);
    return token;
}

Token ScriptParser::ReadLeftBracket() {
    return Read(TokenType::LeftBracket, "Left bracket '[' expected for array indexing expression.");
}

Token ScriptParser::ReadRightBracket() {
    return Read(TokenType::RightBracket, "Right bracket ']' expected for array indexing expression.");
}

void ScriptParser::Fail(const std::string& message) const {
    throw ParserException(fmt::format("{}  解析错误 : {}", lexer.Breviary(), message));
}

void ScriptParser::Fail(std::string_view message, const Token& token) const {
    throw ParserException(fmt::format("{} Line:{} Column:{} Token:{} : {}", lexer.Breviary(), token.sourceLine,
                                      token.sourceChar, lexer.Describe(token), message));
}

ScriptParser::Nesting::Nesting(ScriptParser& parser) : parser(parser) {
    if (parser.nesting >= deepestNesting) {
        parser.Fail(fmt::format("The source is nested deeper than {} levels.", deepestNesting), parser.PeekToken());
    }
    // Raised only after the check: when a constructor throws, its destructor does not run, and
    // nobody would lower the count again.
    ++parser.nesting;
    Script::KeepTime();
}

// The order matters: AddIndex takes the slot from the newest function and files it under the
// newest scope. As the first name there, `this` gets slot 0 in each function and hides that of the
// outer one, so it is never captured.
void ScriptParser::BeginFunction(ExecutableBlock block) {
    ScriptExecutable& function = executables.emplace_back();
    function.codeStart = code.size();
    function.firstJumpBlock = jumpBlocks.size();
    BeginScope(block);
    AddIndex(self);
}

// Moves captured locals to their cells, closes the gaps they leave among the slots, and takes the code out of the
// common list. Locals for which an activation has no slot get cells, too.
ScriptFunctionData ScriptParser::EndFunction() {
    EndScope();
    ScriptExecutable& function = executables.back();
    // The last cell of each captured variable belongs to the function ending here. Without it, the
    // length of `cells` again tells how many functions the chain reaches, and the next inner
    // function gets a link of its own.
    for (const int32_t captured : function.declarations) declarations[static_cast<size_t>(captured)].cells.pop_back();

    constexpr int32_t mostSlots = ScriptContext::VariableValueLength;
    std::vector<int32_t>& cellOfSlot = function.cellOfSlot;
    int32_t moved = 0;
    if (!cellOfSlot.empty() || function.slots > mostSlots) {
        cellOfSlot.resize(static_cast<size_t>(function.slots), -1);
        // Slot numbers after the captured ones are gone. With four slots and slot 1 captured, the
        // others go from 0, 2, 3 to 0, 1, 2.
        std::vector<int32_t> slotNow(cellOfSlot.size());
        for (size_t slot = 0; slot < cellOfSlot.size(); ++slot) {
            slotNow[slot] = static_cast<int32_t>(slot) - moved;
            if (cellOfSlot[slot] >= 0) ++moved;
        }
        // Inner functions have already taken their code out of the list, so the locals met here
        // all belong to this function.
        for (size_t i = function.codeStart; i < code.size(); ++i) {
            ScriptInstruction& instruction = code[i];
            Opcode captured;
            switch (instruction.opcode) {
                case Opcode::LoadLocal:
                    captured = Opcode::LoadInternal;
                    break;
                case Opcode::StoreLocal:
                    captured = Opcode::StoreInternal;
                    break;
                case Opcode::StoreLocalAssign:
                    captured = Opcode::StoreInternalAssign;
                    break;
                default:
                    continue;
            }
            const auto slot = static_cast<size_t>(instruction.opvalue);
            // A slot beyond the limit gets its cell at the first instruction that names it. Such
            // slots lie at the end, so no other number changes, and variableCount is simply cut to
            // the limit.
            if (cellOfSlot[slot] < 0 && slotNow[slot] >= mostSlots) cellOfSlot[slot] = function.cells++;
            if (cellOfSlot[slot] >= 0) {
                instruction.SetOpcode(captured, cellOfSlot[slot]);
            } else {
                instruction.opvalue = slotNow[slot];
            }
        }
    }

    ScriptFunctionData data;
    const auto first = code.begin() + static_cast<ptrdiff_t>(function.codeStart);
    data.scriptInstructions.assign(first, code.end());
    data.variableCount = std::min(function.slots - moved, mostSlots);
    data.internalCount = function.cells;
    data.internals = std::move(function.internals);
    code.erase(first, code.end());
    executables.pop_back();
    return data;
}

void ScriptParser::BeginScope(ExecutableBlock block) { scopes.push_back({block, declarations.size()}); }

// Undoes the declarations newest first, so that each name means again what it meant before the
// scope. Slots are not given back: two variables of a function never share one, and EndFunction
// can move one without touching another.
void ScriptParser::EndScope() {
    while (declarations.size() > scopes.back().firstDeclaration) {
        visible[static_cast<size_t>(declarations.back().symbol)] = declarations.back().hidden;
        declarations.pop_back();
    }
    scopes.pop_back();
}

// The slot of a name in the innermost scope; a second declaration there means the same variable.
int32_t ScriptParser::AddIndex(int32_t symbol) {
    const auto function = static_cast<int32_t>(executables.size() - 1);
    const auto scope = static_cast<int32_t>(scopes.size() - 1);
    // The lexer keeps adding symbols while the parser runs. This must come before the reference
    // below is taken, because resizing may move the vector.
    if (visible.size() < symbols.Size()) visible.resize(symbols.Size(), -1);
    int32_t& innermost = visible[static_cast<size_t>(symbol)];
    if (innermost >= 0 && declarations[static_cast<size_t>(innermost)].scope == scope) {
        return declarations[static_cast<size_t>(innermost)].slot;
    }
    const int32_t slot = executables.back().slots++;
    declarations.push_back({symbol, innermost, function, scope, slot, {}});
    innermost = static_cast<int32_t>(declarations.size() - 1);
    return slot;
}

// An undeclared name becomes a member looked up by its text, a local of the current function a
// slot, and one of an outer function a cell.
CodeObject* ScriptParser::FindVariable(int32_t symbol, int32_t line) {
    const int32_t index = static_cast<size_t>(symbol) < visible.size() ? visible[static_cast<size_t>(symbol)] : -1;
    if (index < 0) return arena.New<CodeMemberString>(nullptr, symbol, line);
    Declaration& declaration = declarations[static_cast<size_t>(index)];
    if (declaration.function == static_cast<int32_t>(executables.size() - 1)) {
        return arena.New<CodeMemberIndex>(declaration.slot, line);
    }
    return arena.New<CodeMemberInternal>(Capture(declaration, index), line);
}

// The cell through which the current function reaches a variable of an outer one. Every function between them hands
// the cell on, so each gets one too.
int32_t ScriptParser::Capture(Declaration& declaration, int32_t index) {
    std::vector<int32_t>& cells = declaration.cells;
    const auto owner = static_cast<size_t>(declaration.function);
    if (cells.empty()) {
        ScriptExecutable& function = executables[owner];
        function.cellOfSlot.resize(static_cast<size_t>(function.slots), -1);
        function.cellOfSlot[static_cast<size_t>(declaration.slot)] = function.cells;
        cells.push_back(function.cells++);
    }
    // cells[n] belongs to function owner + n, so the loop runs until the innermost open function
    // has one; a second use there finds the chain complete. A link from outer cell 3 to inner cell
    // 2 is 3 * 65536 + 2 = 196610.
    while (owner + cells.size() < executables.size()) {
        ScriptExecutable& function = executables[owner + cells.size()];
        const int32_t outer = cells.back();
        const int32_t inner = function.cells;
        if (outer >= mostOuterCells || inner >= mostInnerCells) Fail("Too many captured variables in one function.");
        ++function.cells;
        function.internals.push_back(static_cast<int32_t>(static_cast<uint32_t>(outer) << 16) | inner);
        function.declarations.push_back(index);
        cells.push_back(inner);
    }
    return cells.back();
}

}  // namespace Quelba
