/*
 * Turns the text of a script into a list of what it does: which names it reads, sets and calls,
 * and what it tests and computes. The text is compiled first; then CodeReading walks the
 * instructions of the main code and of each function with a stack of operands that mirrors the
 * machine's, and notes acts as it goes. Top-level names come from a second pass over the tokens.
 * If the compiler rejects the text, the outline carries its message instead, with a hint in
 * English.
 */
#include "Outline.h"

#include <fmt/core.h>

#include <algorithm>
#include <iterator>

#include "Language.h"
#include "core/Utf.h"
#include "script/Serializer.h"
#include "script/compiler/ScriptLexer.h"

namespace pack {

using Quelba::Opcode;
using Quelba::TokenType;
using Kind = ScriptOperand::Kind;

namespace {

// What a message of the compiler leaves open, or says in Chinese only. The first that fits counts.
constexpr std::pair<std::string_view, std::string_view> kInEnglish[] = {
    {"Identifier(and)", "and is written &&"},
    {"Identifier(or)", "or is written ||"},
    {"does nothing", ""},
    {"Unexpected character [\n]", "a quotation mark is missing at the end of this line"},
    {"End of source reached", "a quotation mark or the end of a comment is missing"},
    {"Token:Finished", "the script ends too early"},
    {"不支持的语法", "no statement can begin so"},
    {"不支持 [", "-, ~ or ! cannot stand before this value"},
    {"Object起始关键字错误", "a value is missing before this"},
    {"Map开始关键字", "a name must stand here, as in { brave = 0 }"},
    {"Map变量赋值符号", "= is missing behind this name"},
    {"当前代码块不支持", "this may only stand in a loop or a switch"},
    {"Class 开始关键字", "a name or a function must stand here"},
};

// The compiler stops at what comes long after the slip, or only at the end. Empty when each brace has its other half.
std::string LoneBrace(std::string_view text) {
    std::vector<int> open;  // their lines
    Quelba::ScriptLexer lexer(text, "");
    try {
        for (const Quelba::Token& each : lexer.GetTokens()) {
            if (each.type == TokenType::LeftBrace) open.push_back(each.sourceLine);
            if (each.type != TokenType::RightBrace) continue;
            if (open.empty()) return fmt::format("the }} of line {} has no {{", each.sourceLine);
            open.pop_back();
        }
    } catch (const Quelba::ScriptError&) {  // which the compiler has told
        return "";
    }
    return open.empty() ? "" : fmt::format("the {{ of line {} has no }}", open.front());
}

// Takes what stands behind the bracket in the compiler's message and has it named. U+FFFF there
// gets no name, and so no hint.
std::string OddSign(std::string_view message) {
    constexpr std::string_view kBefore = "Unexpected character [", kEnd = "\uFFFF";
    const std::size_t at = message.find(kBefore);
    const std::string_view rest = at == message.npos ? "" : message.substr(at + kBefore.size());
    return rest.starts_with(kEnd) ? "" : core::NameOddSign(rest);
}

// A lone brace outranks the table, since the compiler's own message may be about something far
// behind it. The table outranks the name of a sign, and an entry with an empty text keeps a
// message without any hint.
std::string InEnglish(std::string message, std::string_view script) {
    const auto* const english = std::ranges::find_if(
        kInEnglish, [&message](const auto& each) { return message.find(each.first) != message.npos; });
    std::string hint = LoneBrace(script);
    if (hint.empty()) hint = english != std::end(kInEnglish) ? english->second : OddSign(message);
    if (!hint.empty()) message += fmt::format(" ({})", hint);
    // Only after the search, because one entry of the table looks for the real line break. Written
    // as \n, it no longer splits the message in two.
    if (const std::size_t lineBreak = message.find('\n'); lineBreak != message.npos)
        message.replace(lineBreak, 1, "\\n");
    return message;
}

// Compiled code has neither the names that `var` gives nor the line on which a function begins.
std::vector<ScriptDeclaration> DeclarationsIn(std::string_view text) {
    std::vector<ScriptDeclaration> found;
    Quelba::ScriptLexer lexer(text, "");
    int depth = 0;
    // Set by `var`, `function` or `class`, and cleared by whatever cannot go on with it. In `var
    // a, b` the comma keeps it, so both names are found; in `function f(x)` the parenthesis clears
    // it, so x is not. Names within braces do not count.
    TokenType keyword = TokenType::None;
    for (const Quelba::Token& each : lexer.GetTokens()) {
        depth += each.type == TokenType::LeftBrace ? 1 : each.type == TokenType::RightBrace ? -1 : 0;
        if (each.type == TokenType::Var || each.type == TokenType::Function || each.type == TokenType::Class)
            keyword = each.type;
        else if (each.type == TokenType::Identifier && keyword != TokenType::None && depth == 0)
            found.push_back({keyword, std::string(lexer.Symbols().Text(each.symbol)), each.sourceLine});
        else if (keyword != TokenType::Var || each.type != TokenType::Comma)
            keyword = TokenType::None;
    }
    return found;
}

// Follows the code of one function as the machine would, with what is known of each value in its place. Each
// instruction is seen once: where ways meet, a value that differs is any value.
class CodeReading {
public:
    // Script, function and acts are kept by reference and must outlive the reading. One reading
    // serves one function, while `acts` is shared and grows from one reading to the next.
    CodeReading(const Quelba::SerializeData& script, const Quelba::ScriptFunctionData& function, int number,
                std::vector<ScriptAct>& acts)
        : script(script), code(function.scriptInstructions), number(number), acts(acts) {}

    // A single pass from front to back. Stacks saved by jumps to this place are joined before the
    // instruction runs, and `line` is set before Follow, because the operands and acts that it
    // makes take their line from it.
    void Read() {
        for (at = 0; at < code.size(); ++at) {
            if (const auto jumped = jumps.extract(at)) Join(jumped.mapped());
            line = code[at].line;
            Follow(code[at].opcode, code[at].opvalue);
        }
    }

private:
    using Stack = std::vector<ScriptOperand>;

    void Push(Kind kind, std::string name = {}) {
        stack.push_back({.kind = kind, .line = line, .name = std::move(name)});
    }
    // An empty stack gives an operand of which nothing is known, so that a reading that lost count
    // goes on instead of failing.
    ScriptOperand Pop() {
        if (stack.empty()) return {};
        ScriptOperand top = std::move(stack.back());
        stack.pop_back();
        return top;
    }
    void Pop(std::int64_t count) {
        for (; count > 0 && !stack.empty(); --count) stack.pop_back();
    }
    // Depth 0 is the top. Too great a depth pushes an unknown operand, so that the height of the
    // stack still grows by one.
    void Copy(std::size_t depth) {
        stack.push_back(depth < stack.size() ? stack[stack.size() - 1 - depth] : ScriptOperand());
    }
    std::string Text(int index) const {
        return index >= 0 && index < std::ssize(script.constString) ? script.constString[index] : "";
    }
    void Note(ScriptAct::Kind kind, ScriptOperand what, ScriptOperand with = {}, Opcode sign = Opcode::None) {
        acts.push_back(
            {kind, line, std::move(what), std::move(with), sign, number, kind == ScriptAct::Test && IsLoop()});
    }
    // Whether the jump leaves a loop: its last instruction leads back.
    bool IsLoop() const {
        // With a test at 3 that jumps to 9, the instruction at 8 decides: a Jump back to 1 makes
        // it a loop, while behind a plain `if` nothing there leads back to 3 or before. The bounds
        // are checked first, as `target` is used as an index.
        const auto target = static_cast<std::size_t>(code[at].opvalue);
        return target > at && target <= code.size() && code[target - 1].opcode == Opcode::Jump &&
               static_cast<std::size_t>(code[target - 1].opvalue) <= at;
    }

    // Behind an unconditional jump the stack at hand belongs to no way that leads here, so the
    // saved one replaces it. Otherwise both are compared from the bottom up, and an operand whose
    // kind or name differs keeps only its line.
    void Join(const Stack& other) {
        if (!isReached) stack = other;
        isReached = true;
        for (std::size_t i = 0; i < std::min(stack.size(), other.size()); ++i)
            if (stack[i].kind != other[i].kind || stack[i].name != other[i].name) stack[i] = {.line = stack[i].line};
    }
    // Saves the stack as it is at this moment, so callers must pop before or after, as the
    // instruction does. Jumps back are dropped, as the code they lead to has been read.
    void MayJump(int target) {
        if (target > static_cast<int>(at)) jumps.emplace(target, stack);
    }

    // The owner is known only if the object is a global: `a.b` has the owner "a", but in `a.b.c`
    // the member "c" has none. A key that is not a written text leaves the name empty and marks it
    // as computed.
    static ScriptOperand MemberOf(const ScriptOperand& object, const ScriptOperand& key, int line) {
        const bool isWritten = key.kind == Kind::Text && !key.isNameComputed;
        return {.kind = Kind::Member,
                .line = line,
                .name = isWritten ? key.name : "",
                .owner = object.kind == Kind::Global ? object.name : "",
                .isNameComputed = !isWritten};
    }
    ScriptOperand Key(int name) const { return {.kind = Kind::Text, .name = Text(name)}; }

    // A map that is written out at length takes its entries one by one.
    void Store(const ScriptOperand& object, const ScriptOperand& key, ScriptOperand value) {
        // Copies of a map operand share one list of entries, so an entry stored through a copy
        // also reaches the operand that stays on the stack. Filling such a map is no Set, as it
        // changes nothing that has a name.
        if (object.entries && key.kind == Kind::Text) object.entries->emplace_back(key.name, value);
        if (object.kind != Kind::Map) Note(ScriptAct::Set, MemberOf(object, key, line), std::move(value));
    }
    // For assignments that are values themselves. The mark goes along with the operand, so a Test
    // that takes it shows that it was assigned and not compared.
    void Leave(ScriptOperand value) {
        value.isAssigned = true;
        stack.push_back(std::move(value));
    }

    // The values lie below their keys: for a count of 2 the stack ends in v1 v2 k1 k2, and each
    // value finds its key 2 places further up. Entries whose key is not a text are left out, but
    // all 4 operands are taken off.
    void MakeMap(int count) {
        auto entries = std::make_shared<ScriptOperand::Entries>();
        const std::size_t size = static_cast<std::size_t>(count),
                          first = stack.size() - std::min(stack.size(), 2 * size);
        for (std::size_t i = first; i + size < stack.size(); ++i)
            if (stack[i + size].kind == Kind::Text) entries->emplace_back(stack[i + size].name, stack[i]);
        stack.resize(first);
        Push(Kind::Map);
        stack.back().entries = std::move(entries);
    }

    // The function lies on top of its arguments. The result keeps the function's name, so that a
    // later act can still tell where the value came from.
    void Call(std::int64_t arguments) {
        ScriptOperand function = Pop();
        Pop(arguments);
        Push(Kind::Result, function.name);
        Note(ScriptAct::Call, std::move(function));
    }

    // Only + can give a text. 1 + "a" is a text and 1 + 1 a number, but with a local on one side
    // and a number on the other the kind stays open, as the local may hold a text.
    static Kind KindOf(Opcode opcode, Kind left, Kind right) {
        if (Quelba::GroupOf(opcode) == Quelba::OpcodeType::Compare) return Kind::Boolean;
        if (opcode != Opcode::Plus || (left == Kind::Number && right == Kind::Number)) return Kind::Number;
        return left == Kind::Text || right == Kind::Text ? Kind::Text : Kind::Computed;
    }

    // Each case must take and leave as many operands as the machine does, or all names after it
    // shift. Opcodes without a case of their own are counted by PopsOf and PushesOf below; they
    // need one only if they carry a name or make an act.
    void Follow(Opcode opcode, int value) {
        switch (opcode) {
            case Opcode::LoadConstNull:
                return Push(Kind::Null);
            case Opcode::LoadConstDouble:
            case Opcode::LoadConstLong:
                return Push(Kind::Number);
            case Opcode::LoadConstString:
                return Push(Kind::Text, Text(value));
            case Opcode::LoadConstFalse:
            case Opcode::LoadConstTrue:
                return Push(Kind::Boolean);
            case Opcode::LoadLocal:
            case Opcode::LoadInternal:
                return Push(Kind::Local);
            case Opcode::LoadGlobalString:
                Push(Kind::Global, Text(value));
                return Note(ScriptAct::Read, stack.back());
            case Opcode::LoadValueString:
                stack.push_back(MemberOf(Pop(), Key(value), line));
                return Note(ScriptAct::Read, stack.back());
            case Opcode::LoadValueObject: {
                const ScriptOperand key = Pop();
                return stack.push_back(MemberOf(Pop(), key, line));
            }
            // Object and key both stay on the stack below the member, for a store that follows.
            // The copy of the object is taken off again at once, which leaves the key on top to be
            // read.
            case Opcode::LoadValueObjectDup: {
                Copy(1);
                const ScriptOperand object = Pop();
                return stack.push_back(MemberOf(object, stack.empty() ? ScriptOperand() : stack.back(), line));
            }
            case Opcode::CopyStackTop:
                return Copy(0);
            case Opcode::CopyStackTopIndex:
                return Copy(static_cast<std::size_t>(value));
            case Opcode::NewType:
                // The parent's name is in the data of the class and not on the stack, so its
                // reading is noted here. A negative index means no parent.
                if (const int parent = script.classes[value].parent; parent >= 0)
                    Note(ScriptAct::Read, {.kind = Kind::Global, .name = Text(parent)});
                return Push(Kind::Function);
            case Opcode::NewFunction:
            case Opcode::NewLambadaFunction:
                return Push(Kind::Function);
            case Opcode::NewMap:
            case Opcode::NewMapObject:
                return MakeMap(value);
            case Opcode::NewArray:
                Pop(value);
                return Push(Kind::Map);

            case Opcode::StoreGlobalString:
                return Note(ScriptAct::Set, {.kind = Kind::Global, .line = line, .name = Text(value)}, Pop());
            case Opcode::StoreGlobalStringAssign:
                Leave(Pop());
                return Note(ScriptAct::Set, {.kind = Kind::Global, .line = line, .name = Text(value)}, stack.back());
            case Opcode::StoreLocalAssign:
            case Opcode::StoreInternalAssign:
                return Leave(Pop());
            case Opcode::StoreValueString:
            case Opcode::StoreValueStringAssign: {
                // The value lies above the object and must come off first. It is popped in a
                // statement of its own, because C++ does not fix the order in which the arguments
                // of a call are evaluated.
                const ScriptOperand stored = Pop();
                Store(Pop(), Key(value), stored);
                return opcode == Opcode::StoreValueString ? void() : Leave(stored);
            }
            case Opcode::StoreValueObjectAssign: {
                const ScriptOperand stored = Pop(), key = Pop();
                Store(Pop(), key, stored);
                return Leave(stored);
            }

            case Opcode::Jump:
                MayJump(value);
                // From here to the next place where a saved stack is joined, the stack at hand
                // counts for nothing.
                isReached = false;
                return;
            case Opcode::FalseTo:
            case Opcode::TrueTo:
                // The condition is taken off before the stack is saved, as it is gone on both
                // ways.
                Note(ScriptAct::Test, Pop());
                return MayJump(value);
            case Opcode::FalseLoadFalse:
            case Opcode::TrueLoadTrue:
                // The other way round than above: in `a && b` a false `a` stays on the stack as
                // the result where the jump lands, and is taken off only where `b` is still to be
                // read.
                MayJump(value);
                return Pop(1);
            case Opcode::Call:
            case Opcode::CallVi:
                return Call(value);
            // Here `value` is not the count but an index into constLong, where the descriptor that
            // holds the count lies.
            case Opcode::CallUnfold:
            case Opcode::CallViUnfold:
                return Call(Quelba::CallDescriptor{script.constLong[value]}.Count());
            default:
                break;
        }
        const Quelba::OpcodeType group = Quelba::GroupOf(opcode);
        const std::int64_t taken = Quelba::PopsOf(opcode, value);
        if (taken == 2 && (group == Quelba::OpcodeType::Compute || group == Quelba::OpcodeType::Compare)) {
            ScriptOperand right = Pop(), left = Pop();
            Push(KindOf(opcode, left.kind, right.kind));
            // Keeps a joined text such as "a" + "b" from passing for a written key, as MemberOf
            // would otherwise take its empty name for the member's.
            stack.back().isNameComputed = true;
            return Note(ScriptAct::Compute, std::move(left), std::move(right), opcode);
        }
        Pop(taken);
        for (int given = Quelba::PushesOf(opcode); given > 0; --given) Push(Kind::Computed);
    }

    const Quelba::SerializeData& script;
    const std::vector<Quelba::ScriptInstruction>& code;
    const int number;
    std::vector<ScriptAct>& acts;
    Stack stack;
    std::map<std::size_t, Stack> jumps;  // ahead, with what lies on the stack then
    std::size_t at = 0;
    // False from a Jump until a saved stack is joined.
    bool isReached = true;
    int line = 0;
};

}  // namespace

// Gives "a.b" for a member of the global `a`, "a[…]" if its key is computed, and ".b" if the owner
// is not known.
std::string ScriptOperand::Shown() const {
    const std::string member = isNameComputed ? "[…]" : "." + name;
    return kind == Member ? owner + member : name;
}

ScriptOutline ScriptOutline::Of(std::string_view name, std::string_view text) {
    // Held to the end, as both the compiler and the lexers use the language. Nothing in here may
    // call Globals::Known, which takes the same lock when it is first used.
    const std::lock_guard guard(language);
    ScriptOutline outline;
    try {
        const Quelba::SerializeData script = Quelba::Serializer::Serialize(name, text);
        // The main code has the number 0 and the functions count from 1 in the order of
        // `script.functions`. A text that does not compile throws before this, so its outline has
        // no acts and no declarations.
        int number = 0;
        CodeReading(script, script.context, number, outline.acts).Read();
        for (const auto& each : script.functions) CodeReading(script, each, ++number, outline.acts).Read();
        outline.declarations = DeclarationsIn(text);
    } catch (const Quelba::ScriptError& error) {
        outline.error = InEnglish(error.Message(), text);
    }
    return outline;
}

}  // namespace pack
