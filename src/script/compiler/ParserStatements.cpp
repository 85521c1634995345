/*
 * Compiles statements to opcodes in one pass: the first token selects a parse method, which reads
 * its parts in source order and emits code as it goes. Expressions take a detour, with GetObject
 * building a small tree that PushObject turns into opcodes. Jumps whose goal lies ahead are
 * emitted open and patched by SetTarget or SetTargets once it is known. Loops and switches share
 * the jumpBlocks stack, where `break`, `continue` and `case` leave open jumps for the enclosing
 * statement to patch. Some of them also keep values on the runtime stack during the body, so their
 * exits must pop exactly that many.
 */
#include <fmt/format.h>

#include "script/compiler/ScriptParser.h"

namespace Quelba {
namespace {

// ParseExpression indexes this with the numeric value of a CodeKind, so the entries must keep the
// order of that enum, and a new kind needs its name at the matching position.
constexpr std::string_view nodeNames[] = {
    "Quelba.CodeNativeObject", "Quelba.CodeMemberIndex", "Quelba.CodeMemberInternal", "Quelba.CodeMemberString",
    "Quelba.CodeMemberObject", "Quelba.CodeOperator",    "Quelba.CodeRegion",         "Quelba.CodeFunction",
    "Quelba.CodeCallFunction", "Quelba.CodeClass",       "Quelba.CodeArray",          "Quelba.CodeMap",
    "Quelba.CodeTernary",      "Quelba.CodeAssign",
};

}  // namespace

// Consumes the closing token as well. If the script ends before it, ParseStatement gets the
// Finished token, which falls to its default case and fails, so the loop cannot run on.
void ScriptParser::ParseStatements(TokenType finished) {
    while (!TryRead(finished)) ParseStatement();
}

void ScriptParser::ParseBlock(ExecutableBlock block) {
    BeginScope(block);
    ReadLeftBrace();
    ParseStatements(TokenType::RightBrace);
    EndScope();
}

// Compiles a loop or switch body and hands back the jumps left open in it. The entry has to be on
// jumpBlocks before the body is parsed, because the statements inside look for it there. The
// caller patches the returned jumps after emitting its closing code, when their goals exist.
ScriptParser::JumpBlock ScriptParser::ParseJumpBlock(ExecutableBlock block) {
    jumpBlocks.push_back({.isSwitch = block == ExecutableBlock::Switch, .breaks = {}, .continues = {}, .cases = {}});
    ParseBlock(block);
    JumpBlock jumps = std::move(jumpBlocks.back());
    jumpBlocks.pop_back();
    return jumps;
}

void ScriptParser::ParseStatement() {
    const Nesting guard(*this);
    // Trees built from here on are released at the end of the statement, so a CodeObject pointer
    // must not be kept beyond the statement that made it.
    const CodeArena::Mark trees = arena.Here();
    ForgetTokens();
    const Token token = ReadToken();
    switch (token.type) {
        case TokenType::SemiColon:
            break;
        case TokenType::Var:
            ParseVar();
            break;
        case TokenType::LeftBrace:
            // ParseBlock reads the left brace itself, so the token goes back. The function and
            // expression cases below undo theirs for the same reason: the callee expects to see
            // the first token.
            UndoToken();
            ParseBlock(ExecutableBlock::Block);
            break;
        case TokenType::Function:
        case TokenType::Sharp:
            UndoToken();
            ParseFunction();
            break;
        case TokenType::If:
            ParseIf();
            break;
        case TokenType::For:
            ParseFor();
            break;
        case TokenType::Foreach:
            ParseForeach();
            break;
        case TokenType::While:
            ParseWhile();
            break;
        case TokenType::Switch:
            ParseSwitch();
            break;
        case TokenType::Case:
            ParseCase(token);
            break;
        case TokenType::Default:
            ParseDefault(token);
            break;
        case TokenType::Break:
            ParseBreak(token);
            break;
        case TokenType::Continue:
            ParseContinue(token);
            break;
        case TokenType::Return:
            ParseReturn();
            break;
        case TokenType::Class:
            ParseClass();
            break;
        case TokenType::Boolean:
        case TokenType::Number:
        case TokenType::String:
        case TokenType::Identifier:
            UndoToken();
            ParseExpression();
            break;
        default:
            // Tokens that cannot open a statement end here, among them a left parenthesis, an
            // operator, `else` without its `if`, and the end of the script inside an open block.
            Fail("不支持的语法 ", token);
    }
    arena.ReleaseFrom(trees);
}

// Only declares. A value after the last name makes an assignment of its own, which the next statement reads.
void ScriptParser::ParseVar() {
    do {
        AddIndex(ReadIdentifier());
    } while (TryRead(TokenType::Comma));
    // Steps back onto the last name, so that the next statement starts with it. `var a, b = 1`
    // declares a and b here and then compiles `b = 1` as an ordinary assignment.
    if (PeekToken().type == TokenType::Assign) UndoToken();
}

// One round of the loop compiles one condition with its block. A false condition jumps behind the
// block's closing Jump, which is where the next condition or the `else` block starts. The closing
// Jumps are collected in `ends` and all lead behind the whole chain; for `if (a) {} elseif (b) {}
// else {}` there are three.
void ScriptParser::ParseIf() {
    std::vector<size_t> ends;
    for (;;) {
        ReadLeftParenthesis();
        PushObject(GetObject());
        ReadRightParenthesis();
        const size_t skip = Emit(Opcode::FalseTo);
        ParseBlock(ExecutableBlock::If);
        ends.push_back(Emit(Opcode::Jump));
        SetTarget(skip, Here());
        // `elseif` is one token and `else if` is two, but both go back to the top for another
        // condition.
        if (TryRead(TokenType::ElseIf)) continue;
        if (!TryRead(TokenType::Else)) break;
        if (TryRead(TokenType::If)) continue;
        ParseBlock(ExecutableBlock::If);
        ends.push_back(Emit(Opcode::Jump));
        break;
    }
    SetTargets(ends, Here());
}

void ScriptParser::ParseFor() { IsNumericFor() ? ParseNumericFor() : ParseFullFor(); }

// Looks ahead whether a comma ends the start value: for (i = start, end). A statement list has one outside of brackets
// only after `var`.
bool ScriptParser::IsNumericFor() {
    if (PeekToken().type != TokenType::LeftPar) return false;
    // TokenAhead(0) would be the left parenthesis, so 1 is the first token inside it, and an
    // optional `var` shifts the name to 2.
    size_t at = TokenAhead(1).type == TokenType::Var ? 2 : 1;
    if (TokenAhead(at).type != TokenType::Identifier || TokenAhead(at + 1).type != TokenType::Assign) return false;
    int depth = 0;
    // Starts at the first token of the start value. In `for (i = f(a, b), 10)` the comma between a
    // and b is passed at depth 1, and the one after the call is met at depth 0 and decides for the
    // numeric form. In `for (i = 0; i < 9; i++)` the semicolon comes first and decides against it.
    for (at += 2;; ++at) {
        switch (TokenAhead(at).type) {
            case TokenType::LeftPar:
            case TokenType::LeftBracket:
            case TokenType::LeftBrace:
                ++depth;
                break;
            case TokenType::RightPar:
            case TokenType::RightBracket:
            case TokenType::RightBrace:
                // A closing bracket at depth 0 is the end of the loop's own parentheses, reached
                // without a comma.
                if (depth-- == 0) return false;
                break;
            case TokenType::Comma:
                if (depth == 0) return true;
                break;
            case TokenType::SemiColon:
            case TokenType::Var:
                if (depth == 0) return false;
                break;
            case TokenType::Finished:
                return false;
            default:
                break;
        }
    }
}

// for (i = start, end, step): `end` and `step` stay on the stack while the loop runs.
void ScriptParser::ParseNumericFor() {
    ReadLeftParenthesis();
    TryRead(TokenType::Var);
    const int32_t name = ReadIdentifier();
    // Skips the assignment sign, which IsNumericFor has already checked.
    ReadToken();
    CodeObject* start = GetObject();
    Read(TokenType::Comma, "Comma ',' expected.");
    // The loop's own instructions carry this line, including those emitted after the body, when
    // the parser has moved far below the header.
    const int32_t line = GetSourceLine();

    BeginScope(ExecutableBlock::Block);
    const int32_t slot = AddIndex(name);
    PushObject(start);
    Emit(Opcode::StoreLocal, slot, line);
    PushObject(GetObject());
    if (TryRead(TokenType::Comma)) {
        PushObject(GetObject());
    } else {
        // Without a written step the constant 1 takes its place, so the stack has the same two
        // values in both forms.
        Emit(Opcode::LoadConstDouble, GetConstDouble(1), line);
    }
    const size_t test = Here();
    // The step is on top of the stack and `end` one below it, hence index 1. The test is `end >=
    // i`, so the end value is included: `for (i = 1, 3)` runs with 1, 2 and 3 and leaves when i is
    // 4.
    Emit(Opcode::CopyStackTopIndex, 1, line);
    Emit(Opcode::LoadLocal, slot, line);
    Emit(Opcode::GreaterOrEqual, 0, line);
    const size_t leave = Emit(Opcode::FalseTo, 0, line);
    ReadRightParenthesis();
    const JumpBlock jumps = ParseJumpBlock(ExecutableBlock::For);
    // `continue` lands here and not on the test, since otherwise the variable would keep its value
    // and the loop would not advance.
    const size_t step = Here();
    Emit(Opcode::CopyStackTop, 0, line);
    Emit(Opcode::LoadLocal, slot, line);
    Emit(Opcode::Plus, 0, line);
    Emit(Opcode::StoreLocal, slot, line);
    SetTarget(Emit(Opcode::Jump, 0, line), test);
    EndScope();
    // Removes `end` and `step`. The failed test and `break` both have to arrive at this
    // instruction, or the two values would stay on the stack.
    const size_t exit = Emit(Opcode::PopNumber, 2, line);

    SetTarget(leave, exit);
    SetTargets(jumps.breaks, exit);
    SetTargets(jumps.continues, step);
}

// for (init; condition; step)
void ScriptParser::ParseFullFor() {
    ReadLeftParenthesis();
    // Counts the scopes opened for init and step. They stay open through the body, and an omitted
    // part opens none, so `for (;;)` has nothing to close here.
    int openScopes = 0;
    if (!TryRead(TokenType::SemiColon)) {
        BeginScope(ExecutableBlock::ForBegin);
        ++openScopes;
        ParseStatements(TokenType::SemiColon);
    }
    const size_t condition = Here();
    // Stays empty when the condition is omitted; the loop then ends through `break` or `return`.
    std::vector<size_t> exits;
    if (!TryRead(TokenType::SemiColon)) {
        PushObject(GetObject());
        Read(TokenType::SemiColon, "SemiColon ';' expected.");
        exits.push_back(Emit(Opcode::FalseTo));
    }
    const size_t enter = Emit(Opcode::Jump);
    const size_t step = Here();
    if (!TryRead(TokenType::RightPar)) {
        BeginScope(ExecutableBlock::ForEnd);
        ++openScopes;
        ParseStatements(TokenType::RightPar);
    }
    SetTarget(Emit(Opcode::Jump), condition);
    SetTarget(enter, Here());
    const JumpBlock jumps = ParseJumpBlock(ExecutableBlock::For);
    SetTarget(Emit(Opcode::Jump), step);

    SetTargets(exits, Here());
    SetTargets(jumps.breaks, Here());
    SetTargets(jumps.continues, step);
    for (; openScopes > 0; --openScopes) EndScope();
}

// The loop variable holds the iterator itself; its member "next" is called before each round and tells whether there is
// one.
void ScriptParser::ParseForeach() {
    ReadLeftParenthesis();
    const int32_t line = GetSourceLine();
    TryRead(TokenType::Var);
    BeginScope(ExecutableBlock::Block);
    const int32_t slot = AddIndex(ReadIdentifier());
    Read(TokenType::In, "In 'in' expected.");
    PushObject(GetObject());
    ReadRightParenthesis();
    Emit(Opcode::CopyStackTop, 0, line);
    Emit(Opcode::CopyStackTop, 0, line);
    Emit(Opcode::StoreLocal, slot, line);
    Emit(Opcode::LoadValueString, GetConstString(iteratorNext), line);
    // The loop jumps back to this call, behind the lookup of "next", so the member is fetched once
    // and called for each round. The iterator and that member remain on the stack during the body,
    // and the two Pops at the exit remove them.
    const size_t call = Emit(Opcode::CallEach, 0, line);
    const size_t leave = Emit(Opcode::FalseTo, 0, line);
    const JumpBlock jumps = ParseJumpBlock(ExecutableBlock::Foreach);
    SetTarget(Emit(Opcode::Jump, 0, line), call);
    const size_t exit = Emit(Opcode::Pop, 0, line);
    Emit(Opcode::Pop, 0, line);
    EndScope();

    SetTarget(leave, exit);
    SetTargets(jumps.breaks, exit);
    SetTargets(jumps.continues, call);
}

void ScriptParser::ParseWhile() {
    // Taken before the condition, so that both the jump at the end of the body and `continue`
    // evaluate it again.
    const size_t top = Here();
    ReadLeftParenthesis();
    PushObject(GetObject());
    ReadRightParenthesis();
    const size_t leave = Emit(Opcode::FalseTo);
    const JumpBlock jumps = ParseJumpBlock(ExecutableBlock::While);
    SetTarget(Emit(Opcode::Jump), top);

    SetTarget(leave, Here());
    SetTargets(jumps.breaks, Here());
    SetTargets(jumps.continues, top);
}

// While the body runs, the stack holds the value and above it whether a case has matched.
void ScriptParser::ParseSwitch() {
    ReadLeftParenthesis();
    PushObject(GetObject());
    Emit(Opcode::LoadConstFalse);
    ReadRightParenthesis();
    const JumpBlock jumps = ParseJumpBlock(ExecutableBlock::Switch);
    // Reached by `break`, by the last case whose test failed, and by running off the end of the
    // body. On each of these ways the value and the flag are still on the stack.
    const size_t end = Emit(Opcode::PopNumber, 2);
    SetTargets(jumps.breaks, end);
    SetTargets(jumps.cases, end);
}

// Searches from the innermost entry outwards and passes over loops. It stops at the first entry of
// the current function, so a `case` in a function body cannot attach itself to a switch around
// that function.
ScriptParser::JumpBlock& ScriptParser::CurrentSwitch(Token keyword) {
    for (size_t i = jumpBlocks.size(); i > executables.back().firstJumpBlock; --i) {
        if (jumpBlocks[i - 1].isSwitch) return jumpBlocks[i - 1];
    }
    Fail(fmt::format("当前代码块不支持 {} 操作", symbols.Text(keyword.symbol)), keyword);
}

// Emits a test that is skipped once a case has matched, which gives fall-through. For the value 2
// and `case 1: a() case 2: b() case 3: c()`, the first test fails and jumps to the second with a
// false flag. The second matches and runs b(), and the third finds the flag true, skips its
// comparison and runs c().
void ScriptParser::ParseCase(Token keyword) {
    JumpBlock& before = CurrentSwitch(keyword);
    // The failed test of the case before continues here. The list is cleared so that these jumps
    // are not patched a second time.
    SetTargets(before.cases, Here());
    before.cases.clear();
    const size_t isMatched = Emit(Opcode::TrueLoadTrue);
    Emit(Opcode::CopyStackTop);
    PushObject(GetObject());
    Read(TokenType::Colon, "Colon ':' expected.");
    Emit(Opcode::Equal);
    // An earlier match arrives here with true on the stack, just where a fresh comparison leaves
    // its result, so one check serves both.
    SetTarget(isMatched, Here());
    const size_t otherwise = Emit(Opcode::FalseLoadFalse);
    // Looked up again instead of using `before`, because the case value may contain a function
    // whose body pushes entries onto jumpBlocks.
    CurrentSwitch(keyword).cases.push_back(otherwise);
    // The check above has taken the flag, so it is put back as true for the body and for the cases
    // that follow.
    Emit(Opcode::LoadConstTrue);
}

void ScriptParser::ParseDefault(Token keyword) {
    JumpBlock& current = CurrentSwitch(keyword);
    // A value that failed the preceding case lands here without another test. With the list
    // cleared, a `default` at the end leaves no open jump for ParseSwitch.
    SetTargets(current.cases, Here());
    current.cases.clear();
    Read(TokenType::Colon, "Colon ':' expected.");
}

void ScriptParser::ParseBreak(Token keyword) {
    // Entries below firstJumpBlock belong to functions further out, so equality means that this
    // function has no open loop or switch.
    if (jumpBlocks.size() == executables.back().firstJumpBlock) Fail("当前代码块不支持 break 操作", keyword);
    // No values are popped here, because the goal set by the enclosing statement does that itself.
    jumpBlocks.back().breaks.push_back(Emit(Opcode::Jump, 0, keyword.sourceLine));
}

void ScriptParser::ParseContinue(Token keyword) {
    // Ends as one more than the index of the nearest loop. With a switch inside a `for`,
    // jumpBlocks has two entries and `loop` becomes 1: one switch is popped and the jump is stored
    // in entry 0.
    size_t loop = jumpBlocks.size();
    const size_t first = executables.back().firstJumpBlock;
    while (loop > first && jumpBlocks[loop - 1].isSwitch) --loop;
    if (loop == first) Fail("当前代码块不支持 continue 操作", keyword);
    // The switches on the way out leave their value and flag on the stack.
    for (size_t i = loop; i < jumpBlocks.size(); ++i) Emit(Opcode::PopNumber, 2, keyword.sourceLine);
    jumpBlocks[loop - 1].continues.push_back(Emit(Opcode::Jump, 0, keyword.sourceLine));
}

void ScriptParser::ParseReturn() {
    const Token following = PeekToken();
    const int32_t line = following.sourceLine;
    // Line ends are not tokens, so whatever follows `return` is taken as its value, even on a
    // later line, unless it is one of these three.
    switch (following.type) {
        case TokenType::RightBrace:
        case TokenType::SemiColon:
        case TokenType::Finished:
            Emit(Opcode::RetNone, 0, line);
            return;
        default:
            break;
    }
    PushObject(GetObject());
    Emit(Opcode::Ret, 0, line);
}

void ScriptParser::ParseFunction() {
    FunctionName name;
    const int32_t function = ParseFunctionContent(true, name);
    Emit(Opcode::NewFunction, function);
    StoreDeclared(name);
}

void ScriptParser::ParseClass() {
    FunctionName name;
    const int32_t index = ParseClassContent(name);
    Emit(Opcode::NewType, index);
    StoreDeclared(name);
}

// Only what is declared directly at the top level of a script becomes a global.
void ScriptParser::StoreDeclared(const FunctionName& name) {
    // A nameless function or class is stored under the name that SymbolOf makes up for it.
    const int32_t symbol = SymbolOf(name);
    if (scopes.back().block == ExecutableBlock::Context) {
        Emit(Opcode::StoreGlobalString, GetConstString(symbol));
    } else {
        Emit(Opcode::StoreLocal, AddIndex(symbol));
    }
}

void ScriptParser::ParseExpression() {
    const Token first = PeekToken();
    CodeObject* node = GetObject();
    // An assignment and a call both leave a value on the stack, which a statement has no use for,
    // hence the Pop. Other kinds of expression would have no effect and are refused.
    if (const auto* assign = TryAs<CodeAssign>(node)) {
        PushAssign(*assign);
        Emit(Opcode::Pop);
    } else if (node->kind == CodeKind::CallFunction) {
        PushObject(node);
        Emit(Opcode::Pop, 0, node->line);
    } else {
        // The token is the one behind it, which may stand far below.
        Fail(fmt::format("语法错误 {} (line {}: {} does nothing. A statement calls a function or sets a variable)",
                         nodeNames[static_cast<size_t>(node->kind)], first.sourceLine, lexer.Describe(first)),
             PeekToken());
    }
}

// --- Functions and classes ---

ScriptParser::FunctionName ScriptParser::ReadName() {
    const Token token = PeekToken();
    // The token is left unread when it is no name. The symbol -1 marks the missing name, and the
    // line is kept so that SymbolOf can build one from it.
    if (token.type != TokenType::Identifier && token.type != TokenType::String) return {-1, token.sourceLine};
    ++next;
    return {token.symbol, token.sourceLine};
}

int32_t ScriptParser::SymbolOf(const FunctionName& name) {
    return name.symbol >= 0 ? name.symbol : symbols.InternCopy(fmt::format("{}:{}", lexer.Breviary(), name.line));
}

// Compiles a function from its keyword to the closing brace and returns its index in
// result.functions. Without needKeyword the keyword may be missing, as in a class method written
// `name(...)`. The parameter list may be missing too.
int32_t ScriptParser::ParseFunctionContent(bool needKeyword, FunctionName& name) {
    const Token keyword = ReadToken();
    if (keyword.type != TokenType::Function && keyword.type != TokenType::Sharp) {
        if (needKeyword) Fail("Function declaration must start with the 'function' or '#' keyword.", keyword);
        UndoToken();
    }
    name = ReadName();

    std::vector<int32_t> parameters;
    bool collects = false;
    int32_t line = 0;
    if (TryRead(TokenType::LeftPar)) {
        if (PeekToken().type != TokenType::RightPar) {
            do {
                collects = TryRead(TokenType::Params);
                parameters.push_back(Read(TokenType::Identifier, "Unexpected token in function declaration.").symbol);
            } while (!collects && TryRead(TokenType::Comma));
            if (PeekToken().type != TokenType::RightPar) {
                Fail("Comma ',' or right parenthesis ')' expected in function declararion.", PeekToken());
            }
        }
        line = ReadRightParenthesis().sourceLine;
    }
    // The "=>" of a lambda; any other single token here is skipped as well.
    if (PeekToken().type != TokenType::LeftBrace) ++next;

    // Has to come before the parameters get their slots, so that these are created in the new
    // function and not in the one around it.
    BeginFunction(ExecutableBlock::Function);
    // Runs in declaration order, so the first parameter takes the value on top of the stack.
    for (const int32_t parameter : parameters) Emit(Opcode::StoreLocal, AddIndex(parameter), line);
    ReadLeftBrace();
    ParseStatements(TokenType::RightBrace);
    ScriptFunctionData data = EndFunction();
    data.parameterCount = static_cast<int32_t>(parameters.size());
    data.param = collects;
    result.functions.push_back(std::move(data));
    // Functions nested in the body were appended while it was parsed, so the index is known only
    // after this one has been added.
    return static_cast<int32_t>(result.functions.size() - 1);
}

int32_t ScriptParser::ParseClassContent(FunctionName& name) {
    name = ReadName();
    int32_t parent = -1;
    if (TryRead(TokenType::Colon)) parent = ReadIdentifier();
    ReadLeftBrace();

    ScriptClassData data;
    const auto addMethod = [&data](int32_t methodName, int32_t function) {
        // Packs the name's constant index into the upper 32 bits and the function index into the
        // lower: name 3 and function 5 give 12884901893. The function index must not be negative,
        // or its sign bits would overwrite the name.
        data.functions.push_back(static_cast<int64_t>(methodName) << 32 | function);
    };
    while (!TryRead(TokenType::RightBrace)) {
        const Token token = ReadToken();
        if (token.type == TokenType::SemiColon) continue;
        const bool isNamed = token.type == TokenType::Identifier || token.type == TokenType::String;
        const TokenType following = isNamed ? PeekToken().type : TokenType::None;
        FunctionName method;
        if (token.type == TokenType::Function || token.type == TokenType::Sharp) {
            UndoToken();
            // A statement of its own, because it fills `method`, which SymbolOf reads in the next
            // line.
            const int32_t function = ParseFunctionContent(true, method);
            addMethod(GetConstString(SymbolOf(method)), function);
        } else if (isNamed && (following == TokenType::LeftPar || following == TokenType::LeftBrace)) {
            // Puts the name back, since ParseFunctionContent reads it again as the function's
            // name.
            UndoToken();
            const int32_t methodName = GetConstString(token.symbol);
            addMethod(methodName, ParseFunctionContent(false, method));
        } else {
            Fail("Class 开始关键字必须为[变量名称]或者[function]关键字", token);
        }
    }
    data.name = GetConstString(SymbolOf(name));
    if (parent >= 0) data.parent = GetConstString(parent);
    result.classes.push_back(std::move(data));
    return static_cast<int32_t>(result.classes.size() - 1);
}

}  // namespace Quelba
