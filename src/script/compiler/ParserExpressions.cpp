#include <fmt/format.h>

#include <array>

#include "script/compiler/ScriptParser.h"

namespace Quelba {
namespace {

// How tight a binary operator binds; 0 for every other token. `&&` and `||` share a level, and shifts lie below the
// comparisons.
constexpr int highestLevel = 5;
constexpr auto operatorLevels = [] {
    std::array<int, std::size(tokenNames)> levels{};
    const auto set = [&levels](int level, std::initializer_list<TokenType> types) {
        for (const TokenType type : types) levels[static_cast<size_t>(type)] = level;
    };
    set(5, {TokenType::Multiply, TokenType::Divide, TokenType::Modulo});
    set(4, {TokenType::Plus, TokenType::Minus});
    set(3, {TokenType::Equal, TokenType::NotEqual, TokenType::Greater, TokenType::GreaterOrEqual, TokenType::Less,
            TokenType::LessOrEqual});
    set(2, {TokenType::InclusiveOr, TokenType::Combine, TokenType::XOR, TokenType::Shi, TokenType::Shr});
    set(1, {TokenType::And, TokenType::Or});
    return levels;
}();

int LevelOf(TokenType type) { return operatorLevels[static_cast<size_t>(type)]; }

bool IsAssignment(TokenType type) {
    switch (type) {
        case TokenType::Assign:
        case TokenType::PlusAssign:
        case TokenType::MinusAssign:
        case TokenType::MultiplyAssign:
        case TokenType::DivideAssign:
        case TokenType::ModuloAssign:
        case TokenType::InclusiveOrAssign:
        case TokenType::CombineAssign:
        case TokenType::XORAssign:
        case TokenType::ShiAssign:
        case TokenType::ShrAssign:
            return true;
        default:
            return false;
    }
}

}  // namespace

// Operators wait until one that binds no tighter follows. Those that wait bind ever tighter, so there is at most one
// per level.
CodeObject* ScriptParser::GetObject() {
    const Nesting guard(*this);
    const int32_t line = GetSourceLine();
    TokenType waiting[highestLevel];
    CodeObject* operands[highestLevel + 1];
    int count = 0;
    const auto join = [&](int32_t operatorLine) {
        --count;
        operands[count] = arena.New<CodeOperator>(operands[count], operands[count + 1], waiting[count], operatorLine);
    };
    operands[0] = GetOneObject();
    while (const int level = LevelOf(PeekToken().type)) {
        const TokenType type = ReadToken().type;
        while (count > 0 && LevelOf(waiting[count - 1]) >= level) join(GetSourceLine());
        waiting[count++] = type;
        operands[count] = GetOneObject();
    }
    while (count > 0) join(line);

    CodeObject* node = operands[0];
    if (IsMember(*node) && IsAssignment(PeekToken().type)) {
        const Token sign = ReadToken();
        node = arena.New<CodeAssign>(node, GetObject(), sign.type, sign.sourceLine);
    }
    if (TryRead(TokenType::QuestionMark)) {
        auto* choice = arena.New<CodeTernary>(node, GetSourceLine());
        choice->whenTrue = GetObject();
        Read(TokenType::Colon, "Colon ':' expected.");
        choice->whenFalse = GetObject();
        node = choice;
    }
    return node;
}

CodeObject* ScriptParser::GetOneObject() {
    TokenType prefix = PeekToken().type;
    if (prefix == TokenType::Not || prefix == TokenType::Minus || prefix == TokenType::Negative) {
        ++next;
    } else {
        prefix = TokenType::None;
    }
    const Token first = ReadToken();
    CodeObject* operand = GetOperand(first);
    operand->line = first.sourceLine;
    CodeObject* node = GetVariable(operand);
    if (prefix == TokenType::None) return node;

    const auto* region = TryAs<CodeRegion>(node);
    if (auto* constant = TryAs<CodeNativeObject>(region ? region->context : node)) {
        return Fold(prefix, *constant, first);
    }
    node->prefix = prefix;
    return node;
}

CodeObject* ScriptParser::Fold(TokenType prefix, CodeNativeObject& constant, Token first) {
    Token& value = constant.constant;
    if (value.type == TokenType::Boolean) {
        if (prefix != TokenType::Not) Fail("bool 不支持 [-][~] 符号", first);
        value.boolean = !value.boolean;
    } else if (value.type != TokenType::Number) {
        Fail("数据类型不支持 [!][-][~] 符号", first);
    } else if (!value.isLong) {
        if (prefix != TokenType::Minus) Fail("double 不支持 [!][~] 符号", first);
        value.number = -value.number;
    } else {
        if (prefix == TokenType::Not) Fail("long 不支持 [!] 符号", first);
        const auto bits = static_cast<uint64_t>(value.integer);
        value.integer = static_cast<int64_t>(prefix == TokenType::Minus ? 0 - bits : ~bits);
    }
    return &constant;
}

CodeObject* ScriptParser::GetOperand(Token token) {
    const int32_t line = token.sourceLine;
    FunctionName name;
    switch (token.type) {
        case TokenType::Identifier:
            return FindVariable(token.symbol, line);
        case TokenType::Boolean:
        case TokenType::Number:
        case TokenType::String:
        case TokenType::Null:
            return arena.New<CodeNativeObject>(token, line);
        case TokenType::LeftPar:
            return GetRegionOrFunction();
        case TokenType::LeftBrace:
            UndoToken();
            return GetMap();
        case TokenType::LeftBracket:
            UndoToken();
            return GetArray();
        case TokenType::Function:
        case TokenType::Sharp:
            UndoToken();
            return arena.New<CodeFunction>(ParseFunctionContent(true, name), false, line);
        case TokenType::Class:
            return arena.New<CodeClass>(ParseClassContent(name), line);
        default:
            Fail("Object起始关键字错误 ", token);
    }
}

// What follows an operand: .name, [key] and (arguments), any number of them.
CodeObject* ScriptParser::GetVariable(CodeObject* parent) {
    for (;;) {
        const Token token = PeekToken();
        const int32_t line = token.sourceLine;
        if (token.type == TokenType::Period) {
            ++next;
            parent = arena.New<CodeMemberString>(parent, ReadIdentifier(), line);
        } else if (token.type == TokenType::LeftBracket) {
            ++next;
            CodeObject* key = GetObject();
            ReadRightBracket();
            const auto* constant = TryAs<CodeNativeObject>(key);
            if (constant && constant->constant.type == TokenType::String) {
                parent = arena.New<CodeMemberString>(parent, constant->constant.symbol, line);
            } else {
                parent = arena.New<CodeMemberObject>(parent, key, line);
            }
        } else if (token.type == TokenType::LeftPar) {
            CodeCallFunction* call = GetCallFunction(parent);
            if (PeekToken().type == TokenType::LeftBrace) call->initializer = GetMap();
            parent = call;
        } else {
            return parent;
        }
    }
}

CodeCallFunction* ScriptParser::GetCallFunction(CodeObject* callee) {
    auto* call = arena.New<CodeCallFunction>(callee, ReadLeftParenthesis().sourceLine);
    if (TryRead(TokenType::RightPar)) return call;
    do {
        CodeObject* value = GetObject();
        const Token dots = PeekToken();
        const bool unfold = TryRead(TokenType::Params);
        if (unfold && call->parameters.count >= CallDescriptor::MostSpreadable) {
            Fail("Only the first eight arguments of a call can be spread.", dots);
        }
        arena.Append(call->parameters, {value, unfold});
    } while (TryRead(TokenType::Comma));
    if (PeekToken().type != TokenType::RightPar) {
        Fail("Comma ',' or right parenthesis ')' expected in function declararion.", PeekToken());
    }
    ReadRightParenthesis();
    return call;
}

// A "=>" behind the first closing parenthesis makes the opening one that of a lambda.
CodeObject* ScriptParser::GetRegionOrFunction() {
    const int32_t open = tokens[next - 1].sourceLine;
    size_t close = 0;
    for (; TokenAhead(close).type != TokenType::RightPar; ++close)
        if (TokenAhead(close).type == TokenType::Finished)
            Fail(fmt::format("Unexpected end of token stream. (line {}: the ( there is never closed)", open));
    const int32_t line = TokenAhead(close).sourceLine;
    if (TokenAhead(close + 1).type == TokenType::Lambda) {
        UndoToken();
        FunctionName name;
        return arena.New<CodeFunction>(ParseFunctionContent(false, name), true, line);
    }
    CodeObject* context = GetObject();
    ReadRightParenthesis();
    return arena.New<CodeRegion>(context, line);
}

CodeArray* ScriptParser::GetArray() {
    auto* array = arena.New<CodeArray>(ReadLeftBracket().sourceLine);
    while (!TryRead(TokenType::RightBracket)) {
        arena.Append(array->elements, GetObject());
        if (TryRead(TokenType::Comma) || TryRead(TokenType::SemiColon)) continue;
        if (PeekToken().type != TokenType::RightBracket) {
            Fail("Comma ',' or SemiColon ';' or right parenthesis ']' expected in array object.", PeekToken());
        }
    }
    return array;
}

CodeMap* ScriptParser::GetMap() {
    auto* map = arena.New<CodeMap>(ReadLeftBrace().sourceLine);
    const auto addFunction = [&](bool needKeyword) {
        FunctionName name;
        const int32_t function = ParseFunctionContent(needKeyword, name);
        Token key;
        key.type = TokenType::String;
        key.symbol = SymbolOf(name);
        arena.Append(map->variables, {key, arena.New<CodeFunction>(function, false, GetSourceLine())});
    };
    while (!TryRead(TokenType::RightBrace)) {
        const Token token = ReadToken();
        switch (token.type) {
            case TokenType::Comma:
            case TokenType::SemiColon:
                continue;
            case TokenType::Function:
            case TokenType::Sharp:
                UndoToken();
                addFunction(true);
                continue;
            case TokenType::Identifier:
            case TokenType::String:
            case TokenType::Number:
            case TokenType::Boolean:
                break;
            default:
                Fail("Map开始关键字必须为[变量名称]或者[function]关键字", token);
        }
        Token key = token;
        if (key.type == TokenType::Identifier) key.type = TokenType::String;
        const TokenType following = PeekToken().type;
        if (following == TokenType::Comma || following == TokenType::SemiColon) {
            arena.Append(map->variables, {key, nullptr});
        } else if (following == TokenType::Colon || following == TokenType::Assign) {
            ++next;
            arena.Append(map->variables, {key, GetObject()});
        } else if (following == TokenType::LeftPar && key.type == TokenType::String) {
            UndoToken();
            addFunction(false);
        } else {
            Fail("Map变量赋值符号为[=]或者[:]", token);
        }
    }
    return map;
}

}  // namespace Quelba
