#include "script/compiler/ScriptParser.h"
#include "script/machine/ScriptContext.h"

namespace Quelba {
namespace {

// The instruction of a binary operator; a compound assignment uses that of its operator.
Opcode OpcodeOf(TokenType type) {
    switch (type) {
        case TokenType::Plus:
        case TokenType::PlusAssign:
            return Opcode::Plus;
        case TokenType::Minus:
        case TokenType::MinusAssign:
            return Opcode::Minus;
        case TokenType::Multiply:
        case TokenType::MultiplyAssign:
            return Opcode::Multiply;
        case TokenType::Divide:
        case TokenType::DivideAssign:
            return Opcode::Divide;
        case TokenType::Modulo:
        case TokenType::ModuloAssign:
            return Opcode::Modulo;
        case TokenType::InclusiveOr:
        case TokenType::InclusiveOrAssign:
            return Opcode::InclusiveOr;
        case TokenType::Combine:
        case TokenType::CombineAssign:
            return Opcode::Combine;
        case TokenType::XOR:
        case TokenType::XORAssign:
            return Opcode::XOR;
        case TokenType::Shi:
        case TokenType::ShiAssign:
            return Opcode::Shi;
        case TokenType::Shr:
        case TokenType::ShrAssign:
            return Opcode::Shr;
        case TokenType::Equal:
            return Opcode::Equal;
        case TokenType::NotEqual:
            return Opcode::NotEqual;
        case TokenType::Greater:
            return Opcode::Greater;
        case TokenType::GreaterOrEqual:
            return Opcode::GreaterOrEqual;
        case TokenType::Less:
            return Opcode::Less;
        case TokenType::LessOrEqual:
            return Opcode::LessOrEqual;
        default:
            return Opcode::None;
    }
}

Opcode OpcodeOfPrefix(TokenType prefix) {
    switch (prefix) {
        case TokenType::Not:
            return Opcode::FlagNot;
        case TokenType::Minus:
            return Opcode::FlagMinus;
        default:
            return Opcode::FlagNegative;
    }
}

// Most values of a list or a map that lie on the stack together: a quarter of it, for they may lie in each other. A
// longer one is begun empty, and takes its elements one by one.
constexpr int32_t mostAtOnce = ScriptContext::StackValueLength / 4;

}  // namespace

size_t ScriptParser::Emit(Opcode opcode, int32_t opvalue, int32_t line) {
    code.emplace_back(opcode, opvalue, line);
    return code.size() - 1;
}

// Jumps count from the start of their function.
void ScriptParser::SetTarget(size_t jump, size_t target) {
    code[jump].opvalue = static_cast<int32_t>(target - executables.back().codeStart);
}

void ScriptParser::SetTargets(const std::vector<size_t>& jumps, size_t target) {
    for (const size_t jump : jumps) SetTarget(jump, target);
}

void ScriptParser::PushObject(CodeObject* node) {
    if (!node) Fail("不支持的语法 : ");
    const int32_t line = node->line;
    switch (node->kind) {
        case CodeKind::Native:
            PushNative(As<CodeNativeObject>(*node).constant, line);
            break;
        case CodeKind::MemberIndex:
            Emit(Opcode::LoadLocal, As<CodeMemberIndex>(*node).slot, line);
            break;
        case CodeKind::MemberInternal:
            Emit(Opcode::LoadInternal, As<CodeMemberInternal>(*node).cell, line);
            break;
        case CodeKind::MemberString:
        case CodeKind::MemberObject:
        case CodeKind::CallFunction:
            PushChain(node);
            break;
        case CodeKind::Operator:
            PushOperators(node);
            break;
        case CodeKind::Region:
            PushObject(As<CodeRegion>(*node).context);
            break;
        case CodeKind::Function: {
            const auto& function = As<CodeFunction>(*node);
            Emit(function.isLambda ? Opcode::NewLambadaFunction : Opcode::NewFunction, function.function, line);
            break;
        }
        case CodeKind::Class:
            Emit(Opcode::NewType, As<CodeClass>(*node).index, line);
            break;
        case CodeKind::Array:
            PushArray(As<CodeArray>(*node));
            break;
        case CodeKind::Map:
            PushMap(As<CodeMap>(*node));
            break;
        case CodeKind::Ternary:
            PushTernary(As<CodeTernary>(*node));
            break;
        case CodeKind::Assign:
            PushAssign(As<CodeAssign>(*node));
            break;
    }
    if (node->prefix != TokenType::None) Emit(OpcodeOfPrefix(node->prefix), 0, line);
}

void ScriptParser::PushNative(Token constant, int32_t line) {
    switch (constant.type) {
        case TokenType::Boolean:
            Emit(constant.boolean ? Opcode::LoadConstTrue : Opcode::LoadConstFalse, 0, line);
            break;
        case TokenType::String:
            Emit(Opcode::LoadConstString, GetConstString(constant.symbol), line);
            break;
        case TokenType::Number:
            if (constant.isLong) {
                Emit(Opcode::LoadConstLong, GetConstLong(constant.integer), line);
            } else {
                Emit(Opcode::LoadConstDouble, GetConstDouble(constant.number), line);
            }
            break;
        default:
            Emit(Opcode::LoadConstNull, 0, line);
    }
}

// a + b + c and so on lean to the left as deep as they are long, hence no recursion on the left side.
void ScriptParser::PushOperators(CodeObject* node) {
    const size_t first = pending.size();
    for (; node->kind == CodeKind::Operator; node = As<CodeOperator>(*node).left) pending.push_back(node);
    PushObject(node);
    while (pending.size() > first) {
        const auto& operation = As<CodeOperator>(*pending.back());
        pending.pop_back();
        if (operation.type == TokenType::And || operation.type == TokenType::Or) {
            const Opcode test = operation.type == TokenType::And ? Opcode::FalseLoadFalse : Opcode::TrueLoadTrue;
            const size_t decided = Emit(test, 0, operation.line);
            PushObject(operation.right);
            SetTarget(decided, Here());
        } else {
            PushObject(operation.right);
            Emit(OpcodeOf(operation.type), 0, operation.line);
        }
    }
}

// a.b[c](d).e and so on: likewise as deep as they are long. Going in, each call leaves its arguments on the stack;
// coming out, each part takes the value of the one before it.
void ScriptParser::PushChain(CodeObject* node) {
    const size_t first = pending.size();
    for (CodeObject* inner = node; inner; node = inner) {
        if (const auto* call = TryAs<CodeCallFunction>(node)) {
            for (const CodeFunctionParameter& parameter : call->parameters) PushObject(parameter.value);
            inner = call->callee;
        } else if (const auto* member = TryAs<CodeMemberString>(node)) {
            inner = member->parent;
        } else if (const auto* element = TryAs<CodeMemberObject>(node)) {
            inner = element->parent;
        } else {
            break;
        }
        if (!inner) break;
        pending.push_back(node);
    }
    if (const auto* global = TryAs<CodeMemberString>(node)) {
        Emit(Opcode::LoadGlobalString, GetConstString(global->key), global->line);
    } else {
        PushObject(node);
    }

    bool isMember = false;  // the value was read from an object, which a call passes on as `this`
    while (pending.size() > first) {
        CodeObject* outer = pending.back();
        pending.pop_back();
        if (const auto* call = TryAs<CodeCallFunction>(outer)) {
            PushCall(*call, isMember);
            continue;
        }
        isMember = true;
        if (const auto* member = TryAs<CodeMemberString>(outer)) {
            Emit(Opcode::LoadValueString, GetConstString(member->key), member->line);
        } else {
            PushObject(As<CodeMemberObject>(*outer).key);
            Emit(Opcode::LoadValueObject, 0, outer->line);
        }
    }
}

// Arguments and function are on the stack.
void ScriptParser::PushCall(const CodeCallFunction& call, bool isMember) {
    int64_t spread = 0;
    int position = 0;
    for (const CodeFunctionParameter& parameter : call.parameters) {
        if (parameter.unfold) spread |= int64_t{1} << position;
        ++position;
    }
    if (spread == 0) {
        Emit(isMember ? Opcode::CallVi : Opcode::Call, call.parameters.count, call.line);
    } else {
        const int64_t descriptor = int64_t{call.parameters.count} << 8 | spread;
        Emit(isMember ? Opcode::CallViUnfold : Opcode::CallUnfold, GetConstLong(descriptor), call.line);
    }
    if (!call.initializer) return;
    for (const CodeMap::MapVariable& variable : call.initializer->variables) {
        if (variable.key.type != TokenType::String) continue;
        Emit(Opcode::CopyStackTop, 0, call.line);
        PushObject(variable.value);
        Emit(Opcode::StoreValueString, GetConstString(variable.key.symbol), call.line);
    }
}

void ScriptParser::PushArray(const CodeArray& array) {
    const bool isLong = array.elements.count > mostAtOnce;
    if (isLong) Emit(Opcode::NewArray, 0, array.line);
    double place = 0;
    for (CodeObject* element : array.elements) {
        if (isLong) {
            Emit(Opcode::CopyStackTop, 0, array.line);
            Emit(Opcode::LoadConstDouble, GetConstDouble(place++), array.line);
        }
        PushObject(element);
        if (isLong) {
            Emit(Opcode::StoreValueObjectAssign, 0, array.line);
            Emit(Opcode::Pop, 0, array.line);
        }
    }
    if (!isLong) Emit(Opcode::NewArray, array.elements.count, array.line);
}

void ScriptParser::PushMap(const CodeMap& map) {
    const auto value = [&](const CodeMap::MapVariable& variable) {
        if (variable.value) {
            PushObject(variable.value);
        } else {
            Emit(Opcode::LoadConstNull, 0, map.line);
        }
    };
    bool isLong = map.variables.count * 2 > mostAtOnce;
    for (const CodeMap::MapVariable& variable : map.variables)
        isLong &= variable.key.type != TokenType::Boolean;  // which no later store takes
    if (isLong) {
        Emit(Opcode::NewMap, 0, map.line);
        for (const CodeMap::MapVariable& variable : map.variables) {
            Emit(Opcode::CopyStackTop, 0, map.line);
            PushNative(variable.key, map.line);
            value(variable);
            Emit(Opcode::StoreValueObjectAssign, 0, map.line);
            Emit(Opcode::Pop, 0, map.line);
        }
        return;
    }
    for (const CodeMap::MapVariable& variable : map.variables) value(variable);
    bool hasOnlyNames = true;
    for (const CodeMap::MapVariable& variable : map.variables) {
        PushNative(variable.key, map.line);
        if (variable.key.type != TokenType::String) hasOnlyNames = false;
    }
    Emit(hasOnlyNames ? Opcode::NewMap : Opcode::NewMapObject, map.variables.count, map.line);
}

void ScriptParser::PushTernary(const CodeTernary& node) {
    PushObject(node.allow);
    const size_t otherwise = Emit(Opcode::FalseTo, 0, node.line);
    PushObject(node.whenTrue);
    const size_t end = Emit(Opcode::Jump, 0, node.line);
    SetTarget(otherwise, Here());
    PushObject(node.whenFalse);
    SetTarget(end, Here());
}

// The value stays on the stack as that of the assignment.
void ScriptParser::PushAssign(const CodeAssign& assign) {
    CodeObject& member = *assign.member;
    const int32_t line = member.line;
    const bool isCompound = assign.type != TokenType::Assign;
    const auto value = [&] {
        PushObject(assign.value);
        if (isCompound) Emit(OpcodeOf(assign.type), 0, line);
    };
    const auto variable = [&](Opcode load, Opcode store, int32_t operand) {
        if (isCompound) Emit(load, operand, line);
        value();
        Emit(store, operand, line);
    };
    if (const auto* local = TryAs<CodeMemberIndex>(&member)) {
        variable(Opcode::LoadLocal, Opcode::StoreLocalAssign, local->slot);
    } else if (const auto* captured = TryAs<CodeMemberInternal>(&member)) {
        variable(Opcode::LoadInternal, Opcode::StoreInternalAssign, captured->cell);
    } else if (const auto* named = TryAs<CodeMemberString>(&member)) {
        if (!named->parent) {
            // The value's own constants come first in the table.
            if (isCompound) Emit(Opcode::LoadGlobalString, GetConstString(named->key), line);
            value();
            Emit(Opcode::StoreGlobalStringAssign, GetConstString(named->key), line);
            return;
        }
        PushObject(named->parent);
        if (isCompound) {
            Emit(Opcode::CopyStackTop, 0, line);
            Emit(Opcode::LoadValueString, GetConstString(named->key), line);
        }
        value();
        Emit(Opcode::StoreValueStringAssign, GetConstString(named->key), line);
    } else {
        const auto& element = As<CodeMemberObject>(member);
        PushObject(element.parent);
        PushObject(element.key);
        if (isCompound) Emit(Opcode::LoadValueObjectDup, 0, line);
        value();
        Emit(Opcode::StoreValueObjectAssign, 0, line);
    }
}

int32_t ScriptParser::GetConstDouble(double value) {
    const auto [entry, isNew] = doubleIndex.try_emplace(value, static_cast<int32_t>(result.constDouble.size()));
    if (isNew) result.constDouble.push_back(value);
    return entry->second;
}

int32_t ScriptParser::GetConstLong(int64_t value) {
    const auto [entry, isNew] = longIndex.try_emplace(value, static_cast<int32_t>(result.constLong.size()));
    if (isNew) result.constLong.push_back(value);
    return entry->second;
}

int32_t ScriptParser::GetConstString(int32_t symbol) {
    if (stringIndex.size() < symbols.Size()) stringIndex.resize(symbols.Size(), -1);
    int32_t& index = stringIndex[static_cast<size_t>(symbol)];
    if (index < 0) {
        index = static_cast<int32_t>(result.constString.size());
        result.constString.emplace_back(symbols.Text(symbol));
    }
    return index;
}

}  // namespace Quelba
