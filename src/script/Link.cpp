/*
 * Turns the stack instructions of one function into register instructions. Run first reads the
 * code in several passes, for operands, jump targets, stack depths, loops, live values and
 * registers, and each builds on what earlier ones have stored. Then it writes words, following one
 * path at a time from the list `open`, while `stack` describes what the machine's stack would
 * hold. Jump distances are filled in last, when the addresses are known. If a check fails, Link
 * returns a LinkedFunction to which it has given no start.
 */
#include "script/Link.h"

#include <algorithm>
#include <bitset>

#include "script/Operators.h"
#include "script/Script.h"

// How stack code becomes register code
//
// The linker follows the code as the machine would, with a stack of descriptions in place of values. Loading a local or
// a constant emits nothing: its description says where the value is, and the instruction that uses it reads it there.
// Only where paths meet must every value lie in its own temporary ("at home").
//
// One rule of the language needs care: code that runs to its end returns what was last placed at the bottom of the
// stack. `bottomLive` tells where that can still matter; there the bottom's temporary gets the value even if no
// instruction reads it.
namespace Quelba {
namespace {

using Locals = std::bitset<ScriptContext::VariableValueLength>;

// Registers are named by their byte offset in the frame, 16 bytes apart. This value is no multiple
// of 16 and so cannot be one.
constexpr uint16_t NoRegister = 0xFFFF;
// The last register then begins at 511 * 16 = 8176, which fits the 16 bits of an operand.
constexpr int MostRegisters = 512;

// What is known about one position of the stack. The order of the kinds matters: `kind >
// Entry::Register` is used below to find constants, which have no register yet. A default Entry is
// a value at home.
struct Entry {
    enum Kind : uint8_t { Home, Register, Number, Constant, Null, True, False };

    Kind kind = Home;
    uint16_t source = 0;  // Register: where the value lies
    double number = 0;
    const ScriptValue* value = nullptr;
};

// One comparison in all its shapes: it leaves a truth value, jumps when it holds or fails, or
// jumps back at the end of a loop. The jumps also come with a number as right operand.
struct Comparison {
    LinkedOp value, jumpIf, jumpUnless, loopIf, jumpIfNumber, jumpUnlessNumber, loopIfNumber;
};

// The forms of arithmetic that read members themselves.
struct MemberForms {
    LinkedOp registerMember, memberRegister, memberNumber, memberMember;
    LinkedOp registerIndex, indexRegister, indexNumber;
};

// An operator without such forms gives an empty result. Callers recognise it by comparing a member
// with LinkedOp::Move, so Move has to be the zero value of LinkedOp.
MemberForms MemberFormsOf(LinkedOp op) {
    switch (op) {
#define X(name)                                                                                                \
    case LinkedOp::name:                                                                                       \
        return {LinkedOp::name##RegisterMember, LinkedOp::name##MemberRegister, LinkedOp::name##MemberNumber,  \
                LinkedOp::name##MemberMember,   LinkedOp::name##RegisterIndex,  LinkedOp::name##IndexRegister, \
                LinkedOp::name##IndexNumber};
        QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            return {};
    }
}

// For anything but an order comparison the result is empty too, and IsLoopTest relies on reading
// LinkedOp::Move there.
Comparison ComparisonOf(Opcode opcode) {
    switch (opcode) {
#define X(name)                                     \
    case Opcode::name:                              \
        return {LinkedOp::name,                     \
                LinkedOp::JumpIf##name,             \
                LinkedOp::JumpUnless##name,         \
                LinkedOp::LoopIf##name,             \
                LinkedOp::JumpIf##name##Number,     \
                LinkedOp::JumpUnless##name##Number, \
                LinkedOp::LoopIf##name##Number};
        QUELBA_LINKED_ORDER(X)
#undef X
        default:
            return {};
    }
}

class Linker {
public:
    explicit Linker(LinkedFunction& out)
        : out(out),
          context(out.context),
          loaded(context.loaded),
          function(context.function),
          code(function.scriptInstructions),
          size(static_cast<int>(code.size())),
          exactSteps(Heap::attention & Heap::StepLimit) {}

    // The order is fixed: depths need the shortened targets, live values need depths and labels,
    // and registers need the deepest stack and keepsReceiver. No code has been written when a
    // check fails, though AssignRegisters may have filled other fields of `out` by then.
    bool Run() {
        if (!CheckOperands()) return false;
        ShortenJumps();
        if (!FindDepths()) return false;
        FindLoops();
        FindLiveValues();
        if (!AssignRegisters()) return false;
        EmitStart();
        // Writing begins behind the stores of the arguments, which EmitStart has replaced.
        open.push_back(function.parameterCount);
        while (!open.empty()) {
            const int start = open.back();
            open.pop_back();
            // Several jumps can queue the same start before it is written; the later entries are
            // skipped here.
            if (address[start] < 0) EmitFrom(start);
        }
        EmitStubs();
        // Distances count words from the first word of the jumping instruction, not from the word
        // that holds them: an instruction at 40 with its target at 52 gets 12.
        for (const Fixup& fixup : fixups) out.code[fixup.word].jump = address[fixup.target] - fixup.instruction;
        return true;
    }

private:
    // --- Reading the code

    bool CheckOperands() const;
    bool HasCellsFor(const ScriptFunctionData& made) const;
    void ShortenJumps();
    bool FindDepths();
    void FindLoops();
    void FindLiveValues();
    bool AssignRegisters();

    bool FallsThrough(int i) const {
        const Opcode opcode = code[i].opcode;
        return opcode != Opcode::Jump && opcode != Opcode::Ret && opcode != Opcode::RetNone;
    }
    // The position that the instruction writes, or -1.
    int Written(int i) const;
    int64_t Popped(int i) const {
        const ScriptInstruction& step = code[i];
        int64_t n = step.opvalue;
        // A Descriptor operand is only an index into constLong; how many values are taken stands
        // in the entry there.
        if (OperandOf(step.opcode) == OperandKind::Descriptor) n = CallDescriptor{loaded.data.constLong[n]}.Count();
        return PopsOf(step.opcode, n);
    }
    // CopyStackTopIndex 1, LoadLocal i, GreaterOrEqual, FalseTo
    bool IsNumericFor(int test) const {
        // The step lies on top and the limit below it, so index 1 copies the limit: the test is
        // limit >= i.
        return code[test].opcode == Opcode::CopyStackTopIndex && code[test].opvalue == 1 &&
               Is(test + 1, Opcode::LoadLocal) && Is(test + 2, Opcode::GreaterOrEqual) && Is(test + 3, Opcode::FalseTo);
    }
    // A local compared with another or a number, and FalseTo
    bool IsLoopTest(int test) const {
        return code[test].opcode == Opcode::LoadLocal &&
               (Is(test + 1, Opcode::LoadLocal) || Is(test + 1, Opcode::LoadConstDouble)) && test + 2 < size &&
               !label[test + 2] && ComparisonOf(code[test + 2].opcode).value != LinkedOp::Move &&
               Is(test + 3, Opcode::FalseTo);
    }
    // False at a label too, so that no path leads into the middle of a group recognised through
    // this. The first instruction of a test is looked at without it and may have a label.
    bool Is(int i, Opcode opcode) const { return i < size && !label[i] && code[i].opcode == opcode; }
    // A value left by instruction i is thrown away at once, and nobody asks for it later.
    bool IsDropped(int i) const { return Is(i + 1, Opcode::Pop) && !(depth[i + 1] == 1 && bottomLive[i + 2]); }

    // --- Writing

    int Emit(LinkedOp op, int place, uint16_t a = 0, uint16_t b = 0, uint16_t c = 0) {
        LinkedWord word;
        word.op = op;
        word.a = a;
        word.b = b;
        word.c = c;
        // A new instruction ends the chance to change the target of the one before. EmitValue
        // opens it again for its own.
        retargetable = -1;
        // Only first words are noted here. Operands are added with EmitWord, so `recent` counts
        // whole instructions, and TakeBack removes one with all its words.
        recent.push_back(EmitWord(word, place));
        return recent.back();
    }
    // Past a label nothing may be changed or taken back any more: whoever jumps to the label has
    // not run what stands before it.
    void Forget() {
        retargetable = -1;
        recent.clear();
    }
    // The last instruction, or one before it; -1 when a label lies between.
    int Recent(size_t before = 0) const { return before < recent.size() ? recent[recent.size() - 1 - before] : -1; }
    void TakeBack() {
        // Cuts off everything from the start of the last instruction. It must not be a jump, since
        // a fixup would still point into it; the callers take back reads and arithmetic only.
        out.code.resize(recent.back());
        out.places.resize(recent.back());
        recent.pop_back();
        retargetable = -1;
    }
    // An instruction whose only effect is the value in `a`.
    int EmitValue(LinkedOp op, int place, uint16_t a, uint16_t b = 0, uint16_t c = 0) {
        const int at = Emit(op, place, a, b, c);
        // Whoever stores or returns the value next may put another register into `a`, which saves
        // a move.
        retargetable = at;
        return at;
    }
    int EmitWord(LinkedWord word, int place) {
        out.code.push_back(word);
        out.places.push_back(place);
        return static_cast<int>(out.code.size()) - 1;
    }
    void EmitPointer(const void* pointer, int place) {
        LinkedWord word;
        word.bits = 0;
        word.pointer = pointer;
        EmitWord(word, place);
    }
    void EmitNumber(double number, int place) {
        LinkedWord word;
        word.number = number;
        EmitWord(word, place);
    }
    void EmitOperand(int operand, int place) {
        LinkedWord word;
        word.jump = 0;
        word.operand = operand;
        EmitWord(word, place);
    }
    void EmitSpace(int words, int place) {
        for (int i = 0; i < words; ++i) EmitPointer(nullptr, place);
    }
    // The word with the distance of a jump, whose instruction begins at `instruction`.
    void EmitJump(int target, int instruction, int place) {
        // The distance stays 0 until the end of Run. The values that the target expects must be at
        // home by now, because EmitFrom starts there with all positions at home.
        fixups.push_back({static_cast<int>(out.code.size()), instruction, target});
        EmitOperand(0, place);
        if (address[target] < 0) open.push_back(target);
    }

    void EmitStart();
    void EmitFrom(int i);
    int EmitStep(int i);  // the next instruction on this path, or -1
    void EmitStubs();

    int EmitUnconditional(int i);
    int EmitConditional(int i);
    int EmitComparison(int i);
    bool EmitLoopTest(int i);
    int EmitEquality(int i);
    bool EmitForLoop(int i);
    void EmitArithmetic(int i, LinkedOp op, LinkedOp withNumber, LinkedOp numberWith);
    void EmitBinary(int i, ScriptValue (*operation)(const ScriptValue&, const ScriptValue&));
    void EmitReturn(int i);
    void EmitUnary(int i, ScriptValue (*operation)(const ScriptValue&));
    bool EmitRecord(int i);
    bool LoadsMember(int instruction, int position) const {
        return instruction >= 0 && out.code[instruction].op == LinkedOp::GetMember &&
               out.code[instruction].a == HomeOf(position) && stack[position].kind == Entry::Home;
    }
    bool EmitMemberArithmetic(int i, LinkedOp op);
    bool EmitMemberUpdate(int i);
    bool LoadsIndex(int instruction, int position) const {
        if (instruction < 0 || stack[position].kind != Entry::Home) return false;
        const LinkedWord& word = out.code[instruction];
        return (word.op == LinkedOp::GetIndex || word.op == LinkedOp::GetIndexKept) && word.a == HomeOf(position);
    }
    bool EmitIndexArithmetic(int i, LinkedOp op);
    bool EmitIndexUpdate(int i);
    int EmitMember(int i);
    int EmitIndex(int i);
    int EmitMemberStore(int i);
    int EmitIndexStore(int i);
    void EmitCall(int i, uint16_t window, uint16_t callee, int count, uint16_t receiver, bool spread);
    int EmitPlainCall(int i);
    int EmitReceiverCall(int i, int objectAt);
    void StoreLocal(int i, bool keep);
    void StoreCell(int i, bool keep);
    bool EmitCellUpdate(int i, uint16_t cell);
    void StoreGlobal(int i, bool keep);

    // --- The stack of descriptions

    uint16_t HomeOf(int position) const { return static_cast<uint16_t>(temporaries + position * 16); }
    int Top() const { return static_cast<int>(stack.size()) - 1; }
    void Push(Entry entry, int i) {
        stack.push_back(entry);
        // With the code LoadLocal, Pop and then the end, nothing reads the value, yet the last
        // Return takes it from the first temporary. So it is moved there now.
        if (Top() == 0 && bottomLive[i + 1]) Settle(0, i);
    }
    void PushHome() { stack.push_back({}); }
    void PushRegister(uint16_t source, int i) {
        Entry entry;
        entry.kind = Entry::Register;
        entry.source = source;
        Push(entry, i);
    }
    void PushKind(Entry::Kind kind, int i) {
        Entry entry;
        entry.kind = kind;
        Push(entry, i);
    }
    void PushConstant(const ScriptValue* value, int i) {
        Entry entry;
        entry.kind = Entry::Constant;
        entry.value = value;
        Push(entry, i);
    }
    // Takes `count` entries off. The bottom one may still be the function's result.
    void Drop(int count, int i, int next) {
        // Once everything is taken off, the first temporary is all that remains of the bottom
        // value, so it must have been filled.
        if (count > 0 && count == static_cast<int>(stack.size()) && bottomLive[next]) Settle(0, i);
        stack.resize(stack.size() - count);
    }
    void Load(uint16_t target, const Entry& entry, int i);
    void Settle(int position, int i) {
        if (stack[position].kind == Entry::Home) return;
        Load(HomeOf(position), stack[position], i);
        stack[position] = {};
    }
    void SettleFrom(int position, int i) {
        for (; position <= Top(); ++position) Settle(position, i);
    }
    void SettleBelow(int end, int i) {
        for (int position = 0; position < end; ++position) Settle(position, i);
    }
    // Before a register changes: nobody may go on reading the old value there.
    void SettleReaders(uint16_t source, int end, int i) {
        for (int position = 0; position < end; ++position) {
            if (stack[position].kind == Entry::Register && stack[position].source == source) Settle(position, i);
        }
    }
    uint16_t RegisterOf(int position, int i) {
        // A variable is read where it lies, so callers may read the register they get but not
        // write to it. A constant is loaded into its temporary first.
        if (stack[position].kind == Entry::Register) return stack[position].source;
        Settle(position, i);
        return HomeOf(position);
    }
    uint16_t LocalRegister(int slot) const { return localRegisters[slot]; }

    struct Fixup {
        int word;
        int instruction;
        int target;
    };
    struct Stub {  // on the way to `target` the bottom of the stack becomes `value`
        int word;
        int instruction;
        int target;
        bool value;
    };

    LinkedFunction& out;
    ScriptContext& context;
    LoadedScript& loaded;
    ScriptFunctionData& function;
    std::vector<ScriptInstruction>& code;
    const int size;
    const bool exactSteps;  // each backward jump of the stack code counts

    // By instruction, with one more for the end of the code
    std::vector<int> target;        // of jumps
    std::vector<char> dropsOnJump;  // a FalseLoadFalse or TrueLoadTrue whose value nobody wants at the target
    std::vector<int> depth;         // values on the stack, -1: never reached
    std::vector<char> label;        // paths meet here
    std::vector<char> bottomLive;
    // Index of the first word written for an instruction, -1 until then.
    std::vector<int> address;

    bool usesIndexes = false;  // somewhere the function reads or writes object[key]
    // Some CallVi does not directly follow the read of its function. Each read of a member or
    // element then copies its object to receiverRegister as well.
    bool keepsReceiver = false;
    uint16_t receiverRegister = 0;
    Locals readBeforeWritten;
    std::vector<uint16_t> localRegisters;
    int temporaries = 0;  // offset of the first
    int deepest = 1;

    std::vector<Entry> stack;
    std::vector<int> open;
    std::vector<Fixup> fixups;
    std::vector<Stub> stubs;
    // The last instruction, as long as its `a` may still be replaced; otherwise -1.
    int retargetable = -1;
    std::vector<int> recent;  // instructions since the last label
};

// A closure gets cells of the function that makes it.
bool Linker::HasCellsFor(const ScriptFunctionData& made) const {
    // A link holds two cell numbers: the upper 16 bits name a cell of the maker, the lower ones a
    // cell of the new function. 0x00020001 hands on the maker's cell 2 as cell 1.
    return std::all_of(made.internals.begin(), made.internals.end(), [&](int32_t link) {
        return link >> 16 >= 0 && link >> 16 < function.internalCount && (link & 0xFFFF) < made.internalCount;
    });
}

// Code from a file may be anything. What the machine would not do for code of the compiler, it does not do here.
bool Linker::CheckOperands() const {
    // Each parameter has its own store at the start of the code, so there cannot be more
    // parameters than instructions.
    if (function.parameterCount < 0 || function.parameterCount > size || function.parameterCount > 100) return false;
    if (function.param && function.parameterCount == 0) return false;
    if (function.internalCount < 0 || function.internalCount > 128 || size > 20'000'000) return false;
    for (const int32_t link : function.internals) {
        if ((link & 0xFFFF) >= function.internalCount) return false;
    }
    const SerializeData& data = loaded.data;
    for (const ScriptInstruction& step : code) {
        const int64_t n = step.opvalue;
        const auto below = [n](size_t count) { return n >= 0 && n < static_cast<int64_t>(count); };
        bool valid = true;
        switch (OperandOf(step.opcode)) {
            case OperandKind::None:
                break;
            case OperandKind::Double:
                valid = below(data.constDouble.size());
                break;
            case OperandKind::Long:
                valid = below(data.constLong.size());
                break;
            case OperandKind::String:
                valid = below(loaded.strings.size());
                break;
            case OperandKind::Local:
                valid = below(ScriptContext::VariableValueLength);
                break;
            case OperandKind::Internal:
                valid = below(function.internalCount);
                break;
            case OperandKind::Global:
                valid = below(loaded.script.Global->Count());
                break;
            case OperandKind::Key:
                // An operand of this kind is refused whatever its value, and the function with it.
                valid = false;
                break;
            case OperandKind::Depth:
            case OperandKind::Count:
                valid = below(ScriptContext::StackValueLength);
                if (step.opcode == Opcode::Call || step.opcode == Opcode::CallVi) {
                    // Exactly ParameterLength arguments are allowed, hence the one more.
                    valid = below(ScriptContext::ParameterLength + 1);
                }
                break;
            case OperandKind::Function:
                valid = below(loaded.functions.size()) && HasCellsFor(loaded.functions[n].function);
                break;
            case OperandKind::Class:
                valid = below(data.classes.size());
                break;
            case OperandKind::Target:
                // A jump to `size` is valid: it leads to the end of the code, where EmitFrom
                // writes the last Return.
                valid = below(size + 1);
                break;
            case OperandKind::Descriptor:
                valid = below(data.constLong.size());
                valid = valid && CallDescriptor{data.constLong[n]}.Count() >= 0 &&
                        CallDescriptor{data.constLong[n]}.Count() <= ScriptContext::ParameterLength;
                break;
        }
        if (!valid) return false;
    }
    return true;
}

// `a && b` leaves a truth value that an `if` then tests. When the left side decides, the way on is known: the jump goes
// there at once and leaves nothing.
void Linker::ShortenJumps() {
    target.assign(size, -1);
    dropsOnJump.assign(size, 0);
    for (int i = 0; i < size; ++i) {
        if (OperandOf(code[i].opcode) != OperandKind::Target) continue;
        target[i] = code[i].opvalue;
        if (code[i].opcode != Opcode::FalseLoadFalse && code[i].opcode != Opcode::TrueLoadTrue) continue;
        const bool value = code[i].opcode == Opcode::TrueLoadTrue;
        // Follows the known value from test to test. In `if (a && b)` a FalseLoadFalse leads to a
        // FalseTo. False makes that test jump, so its target is taken over and the value is
        // dropped. If a TrueTo stood there, the way would go on right behind it. Another
        // FalseLoadFalse hands the value on, and the search continues at its target.
        while (target[i] > i && target[i] < size && !dropsOnJump[i]) {
            const ScriptInstruction& next = code[target[i]];
            const bool keeps = next.opcode == Opcode::FalseLoadFalse || next.opcode == Opcode::TrueLoadTrue;
            const bool tests = next.opcode == Opcode::FalseTo || next.opcode == Opcode::TrueTo;
            if (!keeps && !tests) break;
            const bool wanted = next.opcode == Opcode::TrueTo || next.opcode == Opcode::TrueLoadTrue;
            if (value == wanted && next.opvalue <= target[i]) break;  // only code from a file jumps back here
            // A keeping jump that meets its opposite loses the value too: with false, a
            // TrueLoadTrue does not jump but pops it.
            dropsOnJump[i] = tests || value != wanted;
            target[i] = value == wanted ? next.opvalue : target[i] + 1;
        }
    }
}

// False when the depth is not the same on all ways to an instruction, or leaves the limits of a frame.
bool Linker::FindDepths() {
    depth.assign(size + 1, -1);
    label.assign(size + 1, 0);
    std::vector<char> entries(size + 1, 0);
    std::vector<int> ways{0};
    depth[0] = function.parameterCount;
    entries[0] = 1;
    // Notes that `i` is reached with `values` on the stack. With only one way in, even by a Jump,
    // it needs no label, since the linker just goes on writing there. A second way in or a
    // conditional jump makes it a label. Arriving with another depth than before fails the
    // function.
    const auto reach = [&](int i, int values, bool jump) {
        if (jump) label[i] = 1;
        // Set back to 1, so that the char does not overflow when many ways lead here.
        if (entries[i]++) label[i] = 1, entries[i] = 1;
        if (depth[i] >= 0) return depth[i] == values;
        depth[i] = values;
        ways.push_back(i);
        return true;
    };
    while (!ways.empty()) {
        const int i = ways.back();
        ways.pop_back();
        deepest = std::max(deepest, depth[i]);
        if (i == size) continue;
        const Opcode opcode = code[i].opcode;
        const int64_t after = depth[i] - Popped(i);
        if (after < 0) return false;
        if (opcode == Opcode::CopyStackTop && depth[i] == 0) return false;
        if (opcode == Opcode::CopyStackTopIndex && code[i].opvalue >= depth[i]) return false;
        const int left = static_cast<int>(after) + PushesOf(opcode);
        deepest = std::max(deepest, left);
        if (deepest > ScriptContext::StackValueLength) return false;
        if (FallsThrough(i) && !reach(i + 1, left, false)) return false;
        if (target[i] < 0) continue;
        const bool conditional = opcode != Opcode::Jump;
        // Only a plain Jump may go backwards; FindLoops looks at no other instruction for the end
        // of a loop.
        if (conditional && target[i] <= i) return false;
        // A keeping jump pops its value when it goes straight on and leaves it when it jumps. So
        // the target has one value more, unless ShortenJumps has found that it is dropped.
        const bool kept = (opcode == Opcode::FalseLoadFalse || opcode == Opcode::TrueLoadTrue) && !dropsOnJump[i];
        if (!reach(target[i], left + kept, conditional)) return false;
    }
    // The stores that bring arguments into their places are no code of their own here.
    for (int i = 0; i < function.parameterCount; ++i) {
        if (code[i].opcode != Opcode::StoreLocal && code[i].opcode != Opcode::StoreInternal) return false;
        // EmitStart handles these stores once, at the entry, and they get no address to which a
        // jump could lead.
        if (label[i]) return false;
    }
    return true;
}

// The end of a loop repeats the test at its start, and then goes on behind that.
void Linker::FindLoops() {
    for (int i = 0; i < size; ++i) {
        const Opcode opcode = code[i].opcode;
        usesIndexes |= opcode == Opcode::LoadValueObject || opcode == Opcode::LoadValueObjectDup ||
                       opcode == Opcode::StoreValueObjectAssign;
        if (opcode != Opcode::Jump || target[i] > i || depth[i] < 0) continue;
        // The fused end of a loop jumps behind the four instructions of the test. The label makes
        // sure that all values are at home when the body begins, whichever way it is entered.
        if (IsNumericFor(target[i]) || IsLoopTest(target[i])) label[target[i] + 4] = 1;
    }
    for (int i = 0; i < size; ++i) {
        // EachStep has a jump of its own to the body behind the FalseTo.
        if (code[i].opcode == Opcode::CallEach && Is(i + 1, Opcode::FalseTo)) label[i + 2] = 1;
        if (code[i].opcode != Opcode::CallVi && code[i].opcode != Opcode::CallViUnfold) continue;
        const Opcode before = i > 0 ? code[i - 1].opcode : Opcode::None;
        // A CallVi right behind its read is written together with it and knows the object. In
        // other cases, also when another path leads to the call, the object has to be remembered.
        if (label[i] || (before != Opcode::LoadValueString && before != Opcode::LoadValueObject)) keepsReceiver = true;
    }
}

// A result lands where the lowest of the values taken off lay: Plus at depth 3 takes two and
// writes position 1.
int Linker::Written(int i) const {
    switch (code[i].opcode) {
        case Opcode::StoreLocalAssign:
        case Opcode::StoreInternalAssign:
        case Opcode::StoreGlobalAssign:
        case Opcode::StoreGlobalStringAssign:
            return -1;  // the value stays as it is
        case Opcode::LoadValueObjectDup:
        case Opcode::CallEach:
            // Both leave what they read on the stack and put the result on top.
            return depth[i];
        default:
            return PushesOf(code[i].opcode) ? depth[i] - static_cast<int>(Popped(i)) : -1;
    }
}

// Backwards: which locals are read before they are written, and where the bottom of the stack can become the result.
void Linker::FindLiveValues() {
    struct Live {
        Locals locals;
        bool bottom = false;
        bool operator==(const Live&) const = default;
    };
    std::vector<Live> atLabel(size + 1);
    atLabel[size].bottom = true;
    bottomLive.assign(size + 2, 0);
    bottomLive[size] = 1;
    // Goes round until nothing changes at a label, because a backward jump is visited before its
    // target and uses what the last round has found there.
    for (bool changed = true; changed;) {
        changed = false;
        Live live = atLabel[size];
        for (int i = size - 1; i >= 0; --i) {
            if (depth[i] < 0) {
                live = {};
                continue;
            }
            // What the next instruction needs does not count behind a Jump or a return.
            if (!FallsThrough(i)) live = {};
            if (target[i] >= 0) {
                live.locals |= atLabel[target[i]].locals;
                live.bottom |= atLabel[target[i]].bottom;
            }
            // The instruction replaces the bottom, so what lay there before cannot be the result.
            if (Written(i) == 0) live.bottom = false;
            const int n = code[i].opvalue;
            switch (code[i].opcode) {
                case Opcode::LoadLocal:
                    live.locals.set(n);
                    break;
                case Opcode::StoreLocal:
                case Opcode::StoreLocalAssign:
                    live.locals.reset(n);
                    break;
                default:
                    break;
            }
            bottomLive[i] = live.bottom;
            if (!(atLabel[i] == live)) {
                changed |= label[i];
                atLabel[i] = live;
            }
        }
    }
    // Locals that some path reads before it stores them. EmitStart sets these to null, except slot
    // 0, which is `this`, and spares the others the work.
    readBeforeWritten = atLabel[0].locals;
}

// Lays out the frame: arguments, `this`, the locals in use, the function's own cells, the receiver
// if it is kept, and then the temporaries. With two parameters the arguments lie at 0 and 16,
// `this` at 32, and the next local that needs a register at 48.
bool Linker::AssignRegisters() {
    const int parameters = function.parameterCount;
    localRegisters.assign(ScriptContext::VariableValueLength, NoRegister);
    localRegisters[0] = static_cast<uint16_t>(parameters * 16);
    int next = parameters + 1;
    for (int i = 0; i < parameters; ++i) {
        if (code[i].opcode != Opcode::StoreLocal) continue;
        uint16_t& local = localRegisters[code[i].opvalue];
        // The local takes over the register in which its argument arrives, which saves a move. If
        // two parameters are stored to one local, only the first does so.
        if (local == NoRegister) local = static_cast<uint16_t>(i * 16);
    }
    bool lambda = false, thisStored = false;
    for (int i = 0; i < size; ++i) {
        lambda |= code[i].opcode == Opcode::NewLambadaFunction;
        if (OperandOf(code[i].opcode) != OperandKind::Local) continue;
        thisStored |= code[i].opvalue == 0 && code[i].opcode != Opcode::LoadLocal;
        uint16_t& local = localRegisters[code[i].opvalue];
        if (local == NoRegister) local = static_cast<uint16_t>(next++ * 16);
    }
    if (lambda && thisStored) return false;  // arrow functions get the `this` of the start

    // 0 marks a cell that the function makes itself, -1 one that comes from outside. Each own cell
    // then gets a register. Its offset is never 0, since an argument or `this` lies there.
    out.ownCells.assign(function.internalCount, 0);
    for (const int32_t link : function.internals) out.ownCells[link & 0xFFFF] = -1;
    for (int32_t& cell : out.ownCells) {
        if (cell == 0) cell = next++ * 16;
    }
    if (keepsReceiver) receiverRegister = static_cast<uint16_t>(next++ * 16);
    temporaries = next * 16;
    // Above the deepest value a call places `this`, the function and, when it makes an object, one value more.
    const int registers = next + deepest + 4;
    if (registers > MostRegisters) return false;
    out.frameBytes = registers * 16;
    out.exactArguments = function.param ? -1 : parameters;
    return true;
}

void Linker::EmitStart() {
    const int parameters = function.parameterCount;
    address.assign(size + 1, -1);
    Emit(LinkedOp::Exit, 0);  // never run: gives errors at the entry a place
    for (const int32_t cell : out.ownCells) {
        if (cell >= 0) Emit(LinkedOp::NewCell, 0, static_cast<uint16_t>(cell));
    }
    // A CallVi might be reached before any read has set the receiver, so it starts as null.
    if (keepsReceiver) Emit(LinkedOp::LoadNull, 0, receiverRegister);
    for (int slot = 1; slot < ScriptContext::VariableValueLength; ++slot) {
        if (readBeforeWritten[slot]) Emit(LinkedOp::LoadNull, 0, LocalRegister(slot));
    }
    if (bottomLive[0]) {
        if (parameters > 0) {
            // The first store takes the top of the stack, so the arguments lie there in reverse,
            // with the last one at the bottom. With two parameters the first temporary gets the
            // register at 16.
            Emit(LinkedOp::Move, 0, HomeOf(0), static_cast<uint16_t>((parameters - 1) * 16));
        } else {
            Emit(LinkedOp::LoadNull, 0, HomeOf(0));
        }
    }
    for (int i = 0; i < parameters; ++i) {
        const auto argument = static_cast<uint16_t>(i * 16);
        const int n = code[i].opvalue;
        if (code[i].opcode == Opcode::StoreLocal) {
            // If the local has another register, an earlier parameter has given it one, or it is
            // `this`. The earlier store is done by then, so the later one wins, as it does on the
            // stack.
            if (LocalRegister(n) != argument) Emit(LinkedOp::Move, i, LocalRegister(n), argument);
        } else if (out.ownCells[n] >= 0) {
            Emit(LinkedOp::SetCell, i, static_cast<uint16_t>(out.ownCells[n]), argument);
        } else {
            Emit(LinkedOp::SetOuter, i, static_cast<uint16_t>(n), argument);
        }
    }
}

void Linker::EmitFrom(int i) {
    // Whoever has opened this start has settled the values before jumping.
    stack.assign(depth[i], {});
    Forget();
    while (i >= 0) {
        if (label[i]) {
            // These moves belong to the path that falls into the label. They are written before
            // its address is taken, so jumps to the label do not run them.
            SettleFrom(0, std::max(0, i - 1));
            Forget();
        }
        if (address[i] >= 0) {
            // A way that leads to code which stands there already. Every circle has one of these. The end of a numeric
            // `for` is as short as a jump to it.
            if (i < size && EmitForLoop(i)) {
                // The fused instruction has taken care of the way back. What remains is the exit,
                // which is the target of the FalseTo in the loop's test.
                i = target[target[i + 4] + 3];
                continue;
            }
            // With exact steps only backward jumps of the stack code count. This one is added by
            // the linker, so it is a plain Jump then.
            const int at = Emit(exactSteps ? LinkedOp::Jump : LinkedOp::Loop, std::max(0, i - 1));
            EmitJump(i, at, std::max(0, i - 1));
            return;
        }
        address[i] = static_cast<int>(out.code.size());
        if (i == size) {
            // Running off the end returns the bottom of the stack, which has been kept in the
            // first temporary for this.
            Emit(LinkedOp::Return, std::max(0, size - 1), HomeOf(0));
            return;
        }
        i = EmitStep(i);
    }
}

void Linker::Load(uint16_t to, const Entry& entry, int i) {
    switch (entry.kind) {
        case Entry::Home:
            break;
        case Entry::Register:
            EmitValue(LinkedOp::Move, i, to, entry.source);
            break;
        case Entry::Number: {
            const int at = EmitValue(LinkedOp::LoadNumber, i, to);
            out.code[at].hint = IndexHint(entry.number);
            EmitNumber(entry.number, i);
            retargetable = at;
            break;
        }
        case Entry::Constant: {
            const int at = EmitValue(LinkedOp::LoadConstant, i, to);
            EmitPointer(entry.value, i);
            retargetable = at;
            break;
        }
        case Entry::Null:
            EmitValue(LinkedOp::LoadNull, i, to);
            break;
        case Entry::True:
            EmitValue(LinkedOp::LoadTrue, i, to);
            break;
        case Entry::False:
            EmitValue(LinkedOp::LoadFalse, i, to);
            break;
    }
}

int Linker::EmitStep(int i) {
    const int n = code[i].opvalue;
    switch (code[i].opcode) {
        case Opcode::LoadConstNull:
            PushKind(Entry::Null, i);
            return i + 1;
        case Opcode::LoadConstTrue:
            PushKind(Entry::True, i);
            return i + 1;
        case Opcode::LoadConstFalse:
            PushKind(Entry::False, i);
            return i + 1;
        case Opcode::LoadConstDouble: {
            Entry entry;
            entry.kind = Entry::Number;
            entry.number = loaded.data.constDouble[n];
            Push(entry, i);
            return i + 1;
        }
        case Opcode::LoadConstLong:
            // The description, and later the code, keep the address of this constant, so the
            // container must not move its elements as it grows.
            PushConstant(&out.constants.emplace_back(loaded.data.constLong[n]), i);
            return i + 1;
        case Opcode::LoadConstString:
            PushConstant(&loaded.strings[n], i);
            return i + 1;
        case Opcode::LoadLocal:
            PushRegister(LocalRegister(n), i);
            return i + 1;
        case Opcode::LoadInternal: {
            // An own cell is addressed by the register that holds it, one from outside by its
            // number.
            const int own = out.ownCells[n];
            PushHome();
            EmitValue(own >= 0 ? LinkedOp::GetCell : LinkedOp::GetOuter, i, HomeOf(Top()),
                      static_cast<uint16_t>(own >= 0 ? own : n));
            return i + 1;
        }
        case Opcode::LoadGlobal:
        case Opcode::LoadGlobalString: {
            const bool known = code[i].opcode == Opcode::LoadGlobal;
            // Load and call become one instruction, and both are skipped.
            if (Is(i + 1, Opcode::Call)) return EmitPlainCall(i);
            PushHome();
            const int at = EmitValue(known ? LinkedOp::GetGlobal : LinkedOp::GetGlobalByName, i, HomeOf(Top()));
            EmitOperand(n, i);
            EmitPointer(loaded.script.Global.Get(), i);
            retargetable = at;
            return i + 1;
        }
        case Opcode::LoadValueString:
            return EmitMember(i);
        case Opcode::LoadValueObject:
            return EmitIndex(i);
        case Opcode::LoadValueObjectDup: {
            // Object and key stay on the stack for later use, so the element goes into a new
            // temporary above them.
            const uint16_t object = RegisterOf(Top() - 1, i), key = RegisterOf(Top(), i);
            if (keepsReceiver) Emit(LinkedOp::Move, i, receiverRegister, object);
            PushHome();
            EmitValue(LinkedOp::GetIndexKept, i, HomeOf(Top()), object, key);
            return i + 1;
        }
        case Opcode::CopyStackTop:
        case Opcode::CopyStackTopIndex: {
            const int position = Top() - (code[i].opcode == Opcode::CopyStackTop ? 0 : n);
            if (EmitForLoop(i)) return target[target[i + 4] + 3];
            const Entry& entry = stack[position];
            if (entry.kind == Entry::Home) {
                // A copy of a value at home costs no instruction: it is described as a read of
                // that temporary, which lies deeper in the stack and is given up later than the
                // copy.
                PushRegister(HomeOf(position), i);
            } else {
                Push(Entry(entry), i);
            }
            return i + 1;
        }

        case Opcode::NewFunction:
        case Opcode::NewLambadaFunction:
            PushHome();
            // The operands behind the target tell whether it is an arrow function and where `this`
            // lies, which such a function takes along.
            Emit(LinkedOp::NewClosure, i, HomeOf(Top()), code[i].opcode == Opcode::NewLambadaFunction,
                 LocalRegister(0));
            EmitOperand(n, i);
            return i + 1;
        case Opcode::NewType:
            PushHome();
            Emit(LinkedOp::NewClass, i, HomeOf(Top()));
            EmitOperand(n, i);
            return i + 1;
        case Opcode::NewArray: {
            // The elements must lie in neighbouring temporaries, and the result replaces the
            // first. With n = 3 and the top at position 4, `first` is 2.
            const int first = Top() - n + 1;
            SettleFrom(first, i);
            Emit(LinkedOp::NewArray, i, HomeOf(first), 0, static_cast<uint16_t>(n));
            stack.resize(first);
            PushHome();
            return i + 1;
        }
        case Opcode::NewMap:
        case Opcode::NewMapObject: {
            // Each entry takes two positions: all values lie first and the keys behind them, as
            // EmitRecord reads them.
            const int first = Top() - 2 * n + 1;
            if (code[i].opcode == Opcode::NewMap && n > 0 && EmitRecord(i)) return i + 1;
            SettleFrom(first, i);
            Emit(LinkedOp::NewMap, i, HomeOf(first), code[i].opcode == Opcode::NewMap, static_cast<uint16_t>(n));
            stack.resize(first);
            PushHome();
            return i + 1;
        }

        case Opcode::StoreLocal:
        case Opcode::StoreLocalAssign:
            StoreLocal(i, code[i].opcode == Opcode::StoreLocalAssign);
            return i + 1;
        case Opcode::StoreInternal:
        case Opcode::StoreInternalAssign:
            StoreCell(i, code[i].opcode == Opcode::StoreInternalAssign);
            return i + 1;
        case Opcode::StoreGlobal:
        case Opcode::StoreGlobalString:
            StoreGlobal(i, false);
            return i + 1;
        case Opcode::StoreGlobalAssign:
        case Opcode::StoreGlobalStringAssign:
            StoreGlobal(i, true);
            return i + 1;
        case Opcode::StoreValueString:
        case Opcode::StoreValueStringAssign:
            return EmitMemberStore(i);
        case Opcode::StoreValueObjectAssign:
            return EmitIndexStore(i);

#define X(opcode, op)                                                                \
    case Opcode::opcode:                                                             \
        EmitArithmetic(i, LinkedOp::op, LinkedOp::op##Number, LinkedOp::Number##op); \
        return i + 1;
            X(Plus, Add)
            X(Minus, Subtract)
            X(Multiply, Multiply)
            X(Divide, Divide)
            X(Modulo, Modulo)
#undef X
#define X(opcode)                         \
    case Opcode::opcode:                  \
        EmitBinary(i, Operators::opcode); \
        return i + 1;
            X(InclusiveOr)
            X(Combine)
            X(XOR)
            X(Shr)
            X(Shi)
#undef X
        case Opcode::FlagNot: {
            const uint16_t value = RegisterOf(Top(), i);
            stack.back() = {};
            EmitValue(LinkedOp::Not, i, HomeOf(Top()), value);
            return i + 1;
        }
        case Opcode::FlagMinus:
            EmitUnary(i, Operators::FlagMinus);
            return i + 1;
        case Opcode::FlagNegative:
            EmitUnary(i, Operators::FlagNegative);
            return i + 1;

        case Opcode::Less:
        case Opcode::LessOrEqual:
        case Opcode::Greater:
        case Opcode::GreaterOrEqual:
            return EmitComparison(i);
        case Opcode::Equal:
        case Opcode::NotEqual:
            return EmitEquality(i);

        case Opcode::Jump:
            return EmitUnconditional(i);
        case Opcode::FalseTo:
        case Opcode::TrueTo:
        case Opcode::FalseLoadFalse:
        case Opcode::TrueLoadTrue:
            return EmitConditional(i);
        case Opcode::Pop:
            Drop(1, i, i + 1);
            return i + 1;
        case Opcode::PopNumber:
            Drop(n, i, i + 1);
            return i + 1;

        case Opcode::CallEach: {
            const uint16_t object = RegisterOf(Top() - 1, i), callee = RegisterOf(Top(), i);
            // Two jumps leave from here, so all values must be at home.
            SettleFrom(0, i);
            if (Is(i + 1, Opcode::FalseTo)) {
                // EachStep gets two ways on, to the exit of the loop and to its body. The ordinary
                // call is still written behind it, and the FalseTo after that, for the case that
                // it takes neither.
                const int at = Emit(LinkedOp::EachStep, i, callee);
                EmitJump(target[i + 1], at, i);
                EmitJump(i + 2, at, i);
            }
            PushHome();
            EmitCall(i, HomeOf(Top()), callee, 0, object, false);
            return i + 1;
        }
        case Opcode::Call:
        case Opcode::CallUnfold:
            return EmitPlainCall(i);
        case Opcode::CallVi:
        case Opcode::CallViUnfold: {  // not behind a member read, or EmitMember and EmitIndex had taken it
            const bool spread = code[i].opcode == Opcode::CallViUnfold;
            // Popped counts the function as well, which is no argument.
            const int count = static_cast<int>(Popped(i)) - 1;
            const int first = Top() - count;
            const uint16_t callee = RegisterOf(Top(), i);
            // The arguments must lie side by side in their temporaries; the function may be read
            // where it is.
            for (int position = first; position < Top(); ++position) Settle(position, i);
            EmitCall(i, HomeOf(first), callee, count, receiverRegister, spread);
            stack.resize(first);
            PushHome();
            return i + 1;
        }
        case Opcode::Ret:
            EmitReturn(i);
            return -1;
        case Opcode::RetNone:
            Emit(LinkedOp::ReturnNull, i);
            return -1;
        default:
            return i + 1;  // instructions without effect
    }
}

// --- Jumps

int Linker::EmitUnconditional(int i) {
    const int to = target[i];
    // Without a label there is no other way to the target, and the descriptions can simply be
    // carried on.
    if (label[to]) SettleFrom(0, i);
    const bool back = to <= i;
    // The instruction that repeats the test also jumps back into the body, so only the exit is
    // left to write.
    if (address[to] >= 0 && back && EmitLoopTest(i)) return target[to + 3];
    if (address[to] >= 0 && back) {
        SettleFrom(0, i);
        const int at = Emit(back || !exactSteps ? LinkedOp::Loop : LinkedOp::Jump, i);
        EmitJump(to, at, i);
        return -1;
    }
    // The target has not been written yet and will stand right here, so no jump is needed. The
    // checkpoint takes its place, so that the step still counts.
    if (back && exactSteps) Emit(LinkedOp::Checkpoint, i);
    return to;
}

int Linker::EmitConditional(int i) {
    const Opcode opcode = code[i].opcode;
    const bool keeps = opcode == Opcode::FalseLoadFalse || opcode == Opcode::TrueLoadTrue;
    const bool onTrue = opcode == Opcode::TrueTo || opcode == Opcode::TrueLoadTrue;
    // The tested value is itself the bottom, and the pop below would lose it.
    if (Top() == 0 && (bottomLive[i + 1] || bottomLive[target[i]])) Settle(0, i);
    // The target expects the kept value in its temporary.
    if (keeps && !dropsOnJump[i]) Settle(Top(), i);
    SettleBelow(Top(), i);

    const Entry::Kind kind = stack.back().kind;
    // A constant decides now, and only the way it chooses is followed. All but null and false are
    // truthy here, even the number 0.
    if (!keeps && kind != Entry::Home && kind != Entry::Register) {  // while (true)
        const bool truthy = kind != Entry::Null && kind != Entry::False;
        stack.pop_back();
        return truthy == onTrue ? target[i] : i + 1;
    }
    const LinkedOp op = keeps ? (onTrue ? LinkedOp::JumpIfTrue : LinkedOp::JumpIfFalse)
                              : (onTrue ? LinkedOp::JumpIfTruthy : LinkedOp::JumpIfFalsy);
    const int at = Emit(op, i, RegisterOf(Top(), i));
    EmitJump(target[i], at, i);
    stack.pop_back();
    return i + 1;
}

// A comparison and the jump that tests it become one instruction.
int Linker::EmitComparison(int i) {
    const Comparison comparison = ComparisonOf(code[i].opcode);
    const int left = Top() - 1;
    const int jump = i + 1;
    const bool plainTest = Is(jump, Opcode::FalseTo) || Is(jump, Opcode::TrueTo);
    // A keeping jump can be fused only if nobody wants its value at the target, because the fused
    // instruction writes no truth value.
    const bool test =
        plainTest || ((Is(jump, Opcode::FalseLoadFalse) || Is(jump, Opcode::TrueLoadTrue)) && dropsOnJump[jump]);
    if (!test) {
        const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
        stack.resize(left);
        PushHome();
        EmitValue(comparison.value, i, HomeOf(left), a, b);
        return i + 1;
    }
    const bool onTrue = code[jump].opcode == Opcode::TrueTo || code[jump].opcode == Opcode::TrueLoadTrue;
    SettleBelow(left, i);
    const bool number = stack[left + 1].kind == Entry::Number;
    const uint16_t a = RegisterOf(left, i), b = number ? 0 : RegisterOf(left + 1, i);
    const int at = Emit(number ? (onTrue ? comparison.jumpIfNumber : comparison.jumpUnlessNumber)
                               : (onTrue ? comparison.jumpIf : comparison.jumpUnless),
                        i, a, b);
    const double constant = stack[left + 1].number;
    stack.resize(left);
    // At the target the bottom has to hold the truth value, which the fused jump does not write.
    // The jump therefore goes to a stub that does. For a TrueTo it is taken when the comparison
    // holds, so the stub loads true.
    if (left == 0 && bottomLive[target[jump]]) {
        stubs.push_back({static_cast<int>(out.code.size()), at, target[jump], onTrue});
        EmitOperand(0, i);
        if (address[target[jump]] < 0) open.push_back(target[jump]);
    } else {
        EmitJump(target[jump], at, i);
    }
    if (number) EmitNumber(constant, i);
    // Straight on the truth value is the opposite one: behind a TrueTo that did not jump it is
    // false.
    if (left == 0 && bottomLive[jump + 1]) Emit(onTrue ? LinkedOp::LoadFalse : LinkedOp::LoadTrue, i, HomeOf(0));
    return jump + 1;
}

// The jump back to a simple test does the test itself.
bool Linker::EmitLoopTest(int i) {
    const int test = target[i];
    if (!IsLoopTest(test)) return false;
    // On an empty stack the truth value would become the bottom, and this form writes none. If it
    // can matter, the loop jumps back to the ordinary test.
    if (stack.empty() && (bottomLive[test + 4] || bottomLive[target[test + 3]])) return false;
    SettleFrom(0, i);
    const Comparison comparison = ComparisonOf(code[test + 2].opcode);
    const bool number = code[test + 1].opcode == Opcode::LoadConstDouble;
    const uint16_t a = LocalRegister(code[test].opvalue);
    const uint16_t b = number ? 0 : LocalRegister(code[test + 1].opvalue);
    // The comparison keeps the place of the test, while the distance behind it has that of the
    // jump.
    const int at = Emit(number ? comparison.loopIfNumber : comparison.loopIf, test + 2, a, b);
    // Taken while the test holds. Falling through is the exit, where EmitUnconditional goes on.
    EmitJump(test + 4, at, i);
    if (number) EmitNumber(loaded.data.constDouble[code[test + 1].opvalue], test + 2);
    return true;
}

int Linker::EmitEquality(int i) {
    const int left = Top() - 1;
    const int jump = i + 1;
    const bool equal = code[i].opcode == Opcode::Equal;
    const bool test = Is(jump, Opcode::FalseTo) || Is(jump, Opcode::TrueTo) ||
                      ((Is(jump, Opcode::FalseLoadFalse) || Is(jump, Opcode::TrueLoadTrue)) && dropsOnJump[jump]);
    // There are no stubs here as in EmitComparison. When the bottom matters, the truth value is
    // written to its temporary, and the jump tests it as an instruction of its own.
    if (!test || (left == 0 && (bottomLive[jump + 1] || bottomLive[target[jump]]))) {
        const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
        stack.resize(left);
        PushHome();
        EmitValue(equal ? LinkedOp::Equal : LinkedOp::NotEqual, i, HomeOf(left), a, b);
        return i + 1;
    }
    const bool onTrue = code[jump].opcode == Opcode::TrueTo || code[jump].opcode == Opcode::TrueLoadTrue;
    SettleBelow(left, i);
    // Two negations cancel out: `a != b` with a FalseTo jumps when a and b are equal.
    const bool whenEqual = equal == onTrue;
    if (stack[left + 1].kind == Entry::Number) {
        const double number = stack[left + 1].number;
        const int at =
            Emit(whenEqual ? LinkedOp::JumpIfEqualNumber : LinkedOp::JumpIfNotEqualNumber, i, RegisterOf(left, i));
        EmitJump(target[jump], at, i);
        EmitNumber(number, i);
        stack.resize(left);
        return jump + 1;
    }
    if (stack[left + 1].kind == Entry::Null) {
        const int at = Emit(whenEqual ? LinkedOp::JumpIfNull : LinkedOp::JumpIfNotNull, i, RegisterOf(left, i));
        EmitJump(target[jump], at, i);
        stack.resize(left);
        return jump + 1;
    }
    // Only a constant on the right is built into the instruction. One on the left is loaded into
    // its temporary by RegisterOf.
    const ScriptValue* constant = nullptr;
    switch (stack[left + 1].kind) {
        case Entry::Constant:
            constant = stack[left + 1].value;
            break;
        case Entry::True:
            constant = &ScriptValue::True;
            break;
        case Entry::False:
            constant = &ScriptValue::False;
            break;
        default:
            break;
    }
    const uint16_t a = RegisterOf(left, i), b = constant ? 0 : RegisterOf(left + 1, i);
    const int at = Emit(constant ? (whenEqual ? LinkedOp::JumpIfEqualConstant : LinkedOp::JumpIfNotEqualConstant)
                                 : (whenEqual ? LinkedOp::JumpIfEqual : LinkedOp::JumpIfNotEqual),
                        i, a, b);
    EmitJump(target[jump], at, i);
    if (constant) EmitPointer(constant, i);
    stack.resize(left);
    return jump + 1;
}

// The end of a numeric `for`: the counter grows by the step, and the jump back repeats the test.
//     CopyStackTop, LoadLocal i, Plus, StoreLocal i, Jump → test
//     test: CopyStackTopIndex 1, LoadLocal i, GreaterOrEqual, FalseTo → exit
bool Linker::EmitForLoop(int i) {
    // The stack must hold the limit and the step above it. Both stay there throughout the loop,
    // and the instruction names their temporaries and the register of the counter.
    if (code[i].opcode != Opcode::CopyStackTop || Top() < 1) return false;
    if (!Is(i + 1, Opcode::LoadLocal) || !Is(i + 2, Opcode::Plus) || !Is(i + 3, Opcode::StoreLocal)) return false;
    if (!Is(i + 4, Opcode::Jump) || target[i + 4] > i) return false;
    const int test = target[i + 4];
    const int counter = code[i + 1].opvalue;
    // The instruction before the test is read below, so the test must not be the first one. All
    // three uses of the counter must mean the same local.
    if (test == 0 || !IsNumericFor(test) || code[test + 1].opvalue != counter || code[i + 3].opvalue != counter)
        return false;
    SettleFrom(0, i);
    // A constant step stands just before the test.
    const ScriptInstruction& step = code[test - 1];
    const double number = step.opcode == Opcode::LoadConstDouble ? loaded.data.constDouble[step.opvalue] : 0;
    // The index form is chosen only if the function reads or writes elements at all, and if no
    // other path leads to the instruction before the test.
    const bool index = usesIndexes && !label[test - 1] && IndexHint(number) > 1;
    const int at = Emit(index ? LinkedOp::ForIndexLoop : LinkedOp::ForLoop, i + 2, LocalRegister(counter),
                        HomeOf(Top() - 1), HomeOf(Top()));
    // Leads behind the test, into the body. The callers go on writing at the exit.
    EmitJump(test + 4, at, i + 4);
    LinkedWord difference;
    difference.bits = index ? static_cast<uint64_t>(IndexHint(number) - 1) << 32 : 0;
    EmitWord(difference, test + 2);
    return true;
}

void Linker::EmitStubs() {
    for (const Stub& stub : stubs) {
        // Set directly and not by a fixup, because the stub stands for no instruction of the stack
        // code and has no entry in `address`.
        out.code[stub.word].jump = static_cast<int>(out.code.size()) - stub.instruction;
        const int place = out.places[stub.instruction];
        Emit(stub.value ? LinkedOp::LoadTrue : LinkedOp::LoadFalse, place, HomeOf(0));
        const int at = Emit(LinkedOp::Jump, place);
        // All paths have been written by now, so this adds a fixup but opens no new start.
        EmitJump(stub.target, at, place);
    }
}

// --- Values

void Linker::EmitArithmetic(int i, LinkedOp op, LinkedOp withNumber, LinkedOp numberWith) {
    const int left = Top() - 1;
    const Entry l = stack[left], r = stack[left + 1];
    const uint16_t to = HomeOf(left);
    // Tried before an operand is settled. Settling may emit an instruction, and the read that
    // could be built in would no longer be the last one.
    if (EmitMemberArithmetic(i, op) || EmitIndexArithmetic(i, op)) return;
    if (op == LinkedOp::Modulo && r.kind == Entry::Number && IndexHint(r.number) > 1) {
        const uint16_t a = RegisterOf(left, i);
        const int at = EmitValue(LinkedOp::ModuloWhole, i, to, a);
        EmitNumber(r.number, i);
        LinkedWord word;
        // This is 2^64 divided by the divisor and rounded up, for 8 exactly 2^61; multiplying by
        // it can replace a division. IndexHint has to keep out numbers below 1, or the division
        // here would be by zero.
        word.bits = UINT64_MAX / static_cast<uint32_t>(r.number) + 1;
        EmitWord(word, i);
        retargetable = at;
    } else if (r.kind == Entry::Number) {
        const uint16_t a = RegisterOf(left, i);
        const int at = EmitValue(withNumber, i, to, a);
        EmitNumber(r.number, i);
        retargetable = at;
    } else if (l.kind == Entry::Number) {
        // A number on the left has a form of its own, because order matters in `1 - x`.
        const uint16_t b = RegisterOf(left + 1, i);
        const int at = EmitValue(numberWith, i, to, b);
        EmitNumber(l.number, i);
        retargetable = at;
    } else {
        const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
        EmitValue(op, i, to, a, b);
    }
    stack.resize(left);
    PushHome();
}

// Members that were read just before become operands.
bool Linker::EmitMemberArithmetic(int i, LinkedOp op) {
    const MemberForms forms = MemberFormsOf(op);
    if (forms.memberMember == LinkedOp::Move) return false;
    const int left = Top() - 1, right = Top();
    const Entry r = stack[right];
    // The last instruction may have read the right operand and the one before it the left. For
    // `p.x + q.y` both are built in. For `p.x + 1` the last one is the left read, since a number
    // emits nothing.
    const bool rightMember = LoadsMember(Recent(), right);
    const bool leftMember = r.kind == Entry::Home
                                ? rightMember && LoadsMember(Recent(1), left)
                                : (r.kind == Entry::Number || r.kind == Entry::Register) && LoadsMember(Recent(), left);
    if (!rightMember && !leftMember) return false;

    struct Member {
        uint16_t object = 0;
        const void* name = nullptr;
        int place = 0;
    };
    const auto takeBack = [this] {  // the last instruction, which is a GetMember
        const int last = Recent();
        const Member member{out.code[last].b, out.code[last + 1].pointer, out.places[last]};
        TakeBack();
        return member;
    };
    // The right one goes first: it was written last, and only the last instruction can be taken
    // back.
    const Member rightRead = rightMember ? takeBack() : Member();
    const Member leftRead = leftMember ? takeBack() : Member();
    // Done after the reads are gone, because a constant on the left is loaded here and adds an
    // instruction.
    const uint16_t a = leftMember ? leftRead.object : RegisterOf(left, i);
    const uint16_t b = rightMember ? rightRead.object : r.kind == Entry::Register ? r.source : 0;
    const LinkedOp form = !leftMember                 ? forms.registerMember
                          : rightMember               ? forms.memberMember
                          : r.kind == Entry::Register ? forms.memberRegister
                                                      : forms.memberNumber;
    const int at = Emit(form, i, HomeOf(left), a, b);
    for (const Member& member : {leftRead, rightRead}) {
        // An operand that is no member has no name here and gets no words. A member gets its name
        // and two empty words, under the place of the read that they replace.
        if (!member.name) continue;
        EmitPointer(member.name, member.place);
        EmitSpace(2, member.place);
    }
    if (form == forms.memberNumber) EmitNumber(r.number, i);
    retargetable = at;
    stack.resize(left);
    PushHome();
    return true;
}

// An element that was read just before becomes an operand.
bool Linker::EmitIndexArithmetic(int i, LinkedOp op) {
    const MemberForms forms = MemberFormsOf(op);
    if (forms.memberMember == LinkedOp::Move) return false;
    const int left = Top() - 1, right = Top();
    const Entry r = stack[right];
    const bool rightIndex = LoadsIndex(Recent(), right);
    const bool leftIndex =
        !rightIndex && (r.kind == Entry::Number || r.kind == Entry::Register) && LoadsIndex(Recent(), left);
    if (!rightIndex && !leftIndex) return false;
    // A constant on the left has no register yet, and these forms take none there.
    if (rightIndex && stack[left].kind != Entry::Home && stack[left].kind != Entry::Register) return false;

    const LinkedWord read = out.code[Recent()];
    const int place = out.places[Recent()];
    TakeBack();
    int at;
    if (rightIndex) {
        // Target, object, key and the other operand are four things, but an instruction names
        // three registers. The last goes into a second word. For `a[i] + 1`, b is a, c is i and
        // the second word holds the 1.
        at = Emit(forms.registerIndex, i, HomeOf(left), RegisterOf(left, i), read.b);
    } else if (r.kind == Entry::Register) {
        at = Emit(forms.indexRegister, i, HomeOf(left), read.b, r.source);
    } else {
        at = Emit(forms.indexNumber, i, HomeOf(left), read.b, read.c);
    }
    LinkedWord second;
    second.bits = 0;
    if (r.kind == Entry::Number) {
        second.number = r.number;
    } else {
        second.a = read.c;
    }
    EmitWord(second, place);
    retargetable = at;
    stack.resize(left);
    PushHome();
    return true;
}

void Linker::EmitBinary(int i, ScriptValue (*operation)(const ScriptValue&, const ScriptValue&)) {
    const int left = Top() - 1;
    const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
    const int at = EmitValue(LinkedOp::Binary, i, HomeOf(left), a, b);
    // These operators share one instruction, which carries the address of the function to call.
    EmitPointer(reinterpret_cast<const void*>(operation), i);
    retargetable = at;
    stack.resize(left);
    PushHome();
}

void Linker::EmitUnary(int i, ScriptValue (*operation)(const ScriptValue&)) {
    const uint16_t value = RegisterOf(Top(), i);
    const int at = EmitValue(LinkedOp::Unary, i, HomeOf(Top()), value);
    EmitPointer(reinterpret_cast<const void*>(operation), i);
    retargetable = at;
    stack.back() = {};
}

// --- Members

// A map whose names stand in the source: they need no registers.
bool Linker::EmitRecord(int i) {
    const int count = code[i].opvalue;
    // For `{x: 1, y: 2}` the stack holds the values 1 and 2 and above them the two names; `first`
    // is the position of the lowest value.
    const int first = Top() - 2 * count + 1;
    for (int position = first + count; position <= Top(); ++position) {
        // All names are checked before anything is written, so that NewMap can still be used
        // instead.
        if (stack[position].kind != Entry::Constant || !stack[position].value->IsString()) return false;
    }
    for (int position = first; position < first + count; ++position) Settle(position, i);
    Emit(LinkedOp::NewRecord, i, HomeOf(first), 0, static_cast<uint16_t>(count));
    EmitSpace(1, i);
    for (int position = first + count; position <= Top(); ++position) {
        EmitPointer(&stack[position].value->stringValue(), i);
    }
    stack.resize(first);
    PushHome();
    return true;
}

int Linker::EmitMember(int i) {
    const int object = Top();
    if (Is(i + 1, Opcode::CallVi) || Is(i + 1, Opcode::CallViUnfold)) return EmitReceiverCall(i, object);
    const uint16_t source = RegisterOf(object, i);
    // Has to come before the read, whose result may replace the object in the same temporary.
    if (keepsReceiver) Emit(LinkedOp::Move, i, receiverRegister, source);
    const int at = EmitValue(LinkedOp::GetMember, i, HomeOf(object), source);
    EmitPointer(&loaded.strings[code[i].opvalue].stringValue(), i);
    EmitSpace(4, i);
    retargetable = at;
    stack.back() = {};
    return i + 1;
}

int Linker::EmitIndex(int i) {
    const int object = Top() - 1;
    if (Is(i + 1, Opcode::CallVi) || Is(i + 1, Opcode::CallViUnfold)) return EmitReceiverCall(i, object);
    const uint16_t source = RegisterOf(object, i), key = RegisterOf(object + 1, i);
    if (keepsReceiver) Emit(LinkedOp::Move, i, receiverRegister, source);
    EmitValue(LinkedOp::GetIndex, i, HomeOf(object), source, key);
    stack.resize(object);
    PushHome();
    return i + 1;
}

// `o.x = o.x + 1` changes the member where it lies.
bool Linker::EmitMemberUpdate(int i) {
    const int object = Top() - 1;
    const int last = Recent();
    // The arithmetic must be the last instruction with its result still in the temporary, and
    // nobody may want the value of the assignment.
    if (last < 0 || last != retargetable || stack.back().kind != Entry::Home || !IsDropped(i)) return false;
    LinkedWord& word = out.code[last];
    LinkedOp update;
    switch (word.op) {
#define X(name)                                  \
    case LinkedOp::name##MemberRegister:         \
        update = LinkedOp::name##ToMember;       \
        break;                                   \
    case LinkedOp::name##MemberNumber:           \
        update = LinkedOp::name##NumberToMember; \
        break;
        QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            return false;
    }
    const uint16_t target = stack[object].kind == Entry::Register ? stack[object].source : HomeOf(object);
    // Object and name must be the same on both sides. `o.x = p.x + 1` ends here and is stored in
    // the ordinary way.
    if (word.a != HomeOf(object + 1) || word.b != target || stack[object].kind > Entry::Register) return false;
    if (out.code[last + 1].pointer != &loaded.strings[code[i].opvalue].stringValue()) return false;
    word.op = update;
    // Nothing has been written behind the instruction, so it can still grow by a word.
    EmitSpace(1, i);
    retargetable = -1;
    return true;
}

int Linker::EmitMemberStore(int i) {
    if (code[i].opcode == Opcode::StoreValueStringAssign && EmitMemberUpdate(i)) {
        // Object and value are gone, and the Pop behind the store is skipped with it.
        stack.resize(Top() - 1);
        return i + 2;
    }
    const int object = Top() - 1;
    const uint16_t a = RegisterOf(object, i), b = RegisterOf(object + 1, i);
    const bool keep = code[i].opcode == Opcode::StoreValueStringAssign;
    // This store takes both values off, and the object at the bottom may then be the function's
    // result.
    if (!keep && object == 0 && bottomLive[i + 1]) Settle(0, i);
    Emit(LinkedOp::SetMember, i, a, b);
    EmitPointer(&loaded.strings[code[i].opvalue].stringValue(), i);
    EmitSpace(3, i);
    if (!keep) {
        stack.resize(object);
        return i + 1;
    }
    const bool dropped = IsDropped(i);
    stack.resize(object);
    if (dropped) return i + 2;
    PushHome();
    // The assignment is itself a value, which now lies where the object was.
    EmitValue(LinkedOp::Move, i, HomeOf(object), b);
    return i + 1;
}

// `a[i] = a[i] + 1` changes the element where it lies.
bool Linker::EmitIndexUpdate(int i) {
    const int object = Top() - 2;
    const int last = Recent();
    if (last < 0 || last != retargetable || stack.back().kind != Entry::Home || !IsDropped(i)) return false;
    // A constant as object or key has no register that could be compared with those of the read.
    if (stack[object].kind > Entry::Register || stack[object + 1].kind > Entry::Register) return false;
    LinkedWord& word = out.code[last];
    LinkedWord& second = out.code[last + 1];
    LinkedOp update;
    uint16_t key, right = 0;
    switch (word.op) {
#define X(name)                                 \
    case LinkedOp::name##IndexRegister:         \
        update = LinkedOp::name##ToIndex;       \
        key = second.a;                         \
        right = word.c;                         \
        break;                                  \
    case LinkedOp::name##IndexNumber:           \
        update = LinkedOp::name##NumberToIndex; \
        key = word.c;                           \
        break;
        QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            return false;
    }
    const auto lies = [this](int position) {
        return stack[position].kind == Entry::Register ? stack[position].source : HomeOf(position);
    };
    // In `a[i] = a[j] + 1` the keys differ, so the read with its sum and the store stay two
    // instructions.
    if (word.a != HomeOf(object + 2) || word.b != lies(object) || key != lies(object + 1)) return false;
    word.op = update;
    // An update has no target register, so object, key and right operand move up into a, b and c.
    // A number stays in the second word.
    word.a = word.b;
    word.b = key;
    word.c = right;
    EmitSpace(1, i);
    retargetable = -1;
    return true;
}

int Linker::EmitIndexStore(int i) {
    if (EmitIndexUpdate(i)) {
        stack.resize(Top() - 2);
        return i + 2;
    }
    const int object = Top() - 2;
    const uint16_t a = RegisterOf(object, i), b = RegisterOf(object + 1, i), c = RegisterOf(object + 2, i);
    Emit(LinkedOp::SetIndex, i, a, b, c);
    stack.resize(object);
    // Asked after the store is written. If a Pop follows, it is skipped; otherwise the value moves
    // to where the object lay.
    if (IsDropped(i)) return i + 2;
    PushHome();
    EmitValue(LinkedOp::Move, i, HomeOf(object), c);
    return i + 1;
}

// --- Places

// The caller expects the result in the first register, whose own value nobody needs any more.
void Linker::EmitReturn(int i) {
    const Entry::Kind kind = stack.back().kind;
    if (kind == Entry::Home && retargetable >= 0 && out.code[retargetable].a == HomeOf(Top())) {
        // The instruction that computes the value writes it straight into the first register,
        // without a move.
        out.code[retargetable].a = 0;
        Emit(LinkedOp::ReturnFirst, i);
    } else if (kind == Entry::Home || kind == Entry::Register) {
        const uint16_t result = RegisterOf(Top(), i);
        // Offset 0 is the register of the first argument, or of `this` without parameters.
        // Returning that moves nothing.
        Emit(result ? LinkedOp::Return : LinkedOp::ReturnFirst, i, result);
    } else {
        Load(0, stack.back(), i);
        Emit(LinkedOp::ReturnFirst, i);
    }
}

void Linker::StoreLocal(int i, bool keep) {
    const int top = Top();
    const uint16_t to = LocalRegister(code[i].opvalue);
    // In `i + (i = 5)` the left i is only described as a read of its register. It gets a copy
    // before the register changes; with i at 2 the sum would otherwise be 10 and not 7.
    SettleReaders(to, top, i);
    if (top == 0 && bottomLive[i + 1]) {
        Settle(0, i);
        Emit(LinkedOp::Move, i, to, HomeOf(0));
        if (!keep) stack.pop_back();
        return;
    }
    const Entry entry = stack.back();
    if (entry.kind == Entry::Home) {
        // `x = a + b` becomes a single Add into x. If SettleReaders has emitted something, the Add
        // is no longer the last instruction, and the value is taken from its temporary.
        if (retargetable >= 0 && out.code[retargetable].a == HomeOf(top)) {
            out.code[retargetable].a = to;
            retargetable = -1;
        } else {
            Emit(LinkedOp::Take, i, to, HomeOf(top));
        }
    } else if (entry.kind != Entry::Register || entry.source != to) {
        // A local stored into itself does not come here and needs no instruction.
        Load(to, entry, i);
        retargetable = -1;
    }
    stack.pop_back();
    // Whoever uses the value of the assignment reads it in the local.
    if (keep) PushRegister(to, i);
}

// `count = count + 1` changes a captured variable where it lies.
bool Linker::EmitCellUpdate(int i, uint16_t cell) {
    const int last = Recent();
    if (last < 0 || last != retargetable || stack.back().kind != Entry::Home) return false;
    const LinkedWord word = out.code[last];
    LinkedOp update;
    bool number = false;
    switch (word.op) {
#define X(name)                                \
    case LinkedOp::name:                       \
        update = LinkedOp::name##ToCell;       \
        break;                                 \
    case LinkedOp::name##Number:               \
        update = LinkedOp::name##NumberToCell; \
        number = true;                         \
        break;
        QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            return false;
    }
    // The old value was loaded just before, or before the load of another captured variable.
    const auto loadsCell = [this](int instruction, uint16_t to) {
        if (instruction < 0 || out.code[instruction].a != to) return -1;
        // One number names a cell: an own one by its register, which is a multiple of 16, and one
        // from outside by twice its number plus 1. Even and odd keep them apart. StoreCell counts
        // in the same way.
        if (out.code[instruction].op == LinkedOp::GetOuter) return out.code[instruction].b * 2 + 1;
        return out.code[instruction].op == LinkedOp::GetCell ? out.code[instruction].b : -1;
    };
    // The left operand must have lain in the temporary that gets the result; only then can it come
    // from a load made for this step.
    if (word.a != HomeOf(Top()) || word.b != word.a) return false;
    int load = 1;
    // In `sum = sum + step` with both captured, the load of step stands between the load of sum
    // and the addition.
    if (!number && loadsCell(Recent(1), word.c) >= 0 && word.c != word.b) load = 2;
    if (loadsCell(Recent(load), word.b) != cell) return false;
    const double constant = number ? out.code[last + 1].number : 0;
    const int place = out.places[last];
    TakeBack();
    // With `load` 1 this is the read of the changed cell, which is no longer needed. With 2 it is
    // the read of the right operand, which is written again once the cell's read before it is
    // gone.
    const LinkedWord between = out.code[Recent()];
    const int placeBetween = out.places[Recent()];
    TakeBack();
    if (load == 2) {
        TakeBack();
        Emit(between.op, placeBetween, between.a, between.b);
    }
    // With an own cell at 48, `count = count + 1` had a GetCell and an AddNumber. What is left is
    // AddNumberToCell for 48 with the 1 behind it.
    Emit(update, place, cell, word.c);
    if (number) EmitNumber(constant, place);
    return true;
}

void Linker::StoreCell(int i, bool keep) {
    const int number = out.ownCells[code[i].opvalue];
    const int cell = number >= 0 ? number : code[i].opvalue * 2 + 1;
    const bool result = Top() == 0 && bottomLive[i + 1];
    // The update puts no value on the stack. So the value of an assignment must be dropped next,
    // and that of a plain store must not be the function's result.
    if ((keep ? IsDropped(i) : !result) && EmitCellUpdate(i, static_cast<uint16_t>(cell))) {
        // What the stack still describes is thrown away next.
        if (!keep) stack.pop_back();
        return;
    }
    const int own = out.ownCells[code[i].opvalue];
    const uint16_t value = RegisterOf(Top(), i);
    Emit(own >= 0 ? LinkedOp::SetCell : LinkedOp::SetOuter, i, static_cast<uint16_t>(own >= 0 ? own : code[i].opvalue),
         value);
    // Not a plain pop_back, because a value at the bottom may still be the result.
    if (!keep) Drop(1, i, i + 1);
}

void Linker::StoreGlobal(int i, bool keep) {
    const bool known = code[i].opcode == Opcode::StoreGlobal || code[i].opcode == Opcode::StoreGlobalAssign;
    const uint16_t value = RegisterOf(Top(), i);
    Emit(known ? LinkedOp::SetGlobal : LinkedOp::SetGlobalByName, i, value);
    EmitOperand(code[i].opvalue, i);
    EmitPointer(loaded.script.Global.Get(), i);
    if (!keep) Drop(1, i, i + 1);
}

// --- Calls

void Linker::EmitCall(int i, uint16_t window, uint16_t callee, int count, uint16_t receiver, bool spread) {
    if (receiver == NoRegister && !spread) {
        // With the window at 64 and two arguments this is 96. A function whose temporary is that
        // one moves on to 112 before `this` takes its place.
        const auto behind = static_cast<uint16_t>(window + count * 16);  // becomes `this`
        if (callee == behind) {
            callee = static_cast<uint16_t>(behind + 16);
            Emit(LinkedOp::Take, i, callee, behind);
        }
        Emit(LinkedOp::CallValue, i, window, callee, static_cast<uint16_t>(count));
        return;
    }
    Emit(spread ? LinkedOp::CallSpread : LinkedOp::Call, i, window, callee, static_cast<uint16_t>(count));
    LinkedWord word;
    word.bits = 0;
    // In a spread call without an object this is NoRegister.
    word.a = receiver;
    word.operand = spread ? code[i].opvalue : 0;
    EmitWord(word, i);
}

// Call and CallUnfold, or the load of a global that is called at once.
int Linker::EmitPlainCall(int i) {
    const Opcode opcode = code[i].opcode;
    if (opcode == Opcode::LoadGlobal || opcode == Opcode::LoadGlobalString) {
        const int count = code[i + 1].opvalue;
        // The function has not been pushed, so the top of the stack is the last argument.
        const int first = Top() - count + 1;
        SettleFrom(first, i);
        Emit(opcode == Opcode::LoadGlobal ? LinkedOp::CallGlobal : LinkedOp::CallGlobalByName, i, HomeOf(first), 0,
             static_cast<uint16_t>(count));
        EmitOperand(code[i].opvalue, i);
        EmitPointer(loaded.script.Global.Get(), i + 1);
        stack.resize(first);
        PushHome();
        return i + 2;
    }
    const int count = static_cast<int>(Popped(i)) - 1;
    // Here the function itself is on top, with the arguments below it.
    const int first = Top() - count;
    const uint16_t callee = RegisterOf(Top(), i);
    for (int position = first; position < Top(); ++position) Settle(position, i);
    EmitCall(i, HomeOf(first), callee, count, NoRegister, opcode == Opcode::CallUnfold);
    stack.resize(first);
    PushHome();
    return i + 1;
}

// A member read and the call of what it gave, with the object as `this`.
int Linker::EmitReceiverCall(int i, int object) {
    const int call = i + 1;
    const int count = static_cast<int>(Popped(call)) - 1;
    // The arguments lie below the object: with the object at position 5 and two arguments, `first`
    // is 3. The result goes there.
    const int first = object - count;
    const bool byName = code[i].opcode == Opcode::LoadValueString;
    SettleFrom(first, i);
    if (keepsReceiver) Emit(LinkedOp::Move, i, receiverRegister, HomeOf(object));
    const void* name = byName ? &loaded.strings[code[i].opvalue].stringValue() : nullptr;
    if (byName && code[call].opcode == Opcode::CallVi) {
        Emit(LinkedOp::CallMember, i, HomeOf(first), 0, static_cast<uint16_t>(count));
        EmitPointer(name, i);
        EmitSpace(4, i);
        // The last word has the place of the call, the ones before it that of the read.
        EmitSpace(1, call);
    } else {
        // The temporary above the object. For an element it is also that of the key, which the
        // function replaces once it has been read.
        const uint16_t callee = HomeOf(object + 1);
        if (byName) {
            Emit(LinkedOp::GetMember, i, callee, HomeOf(object));
            EmitPointer(name, i);
            EmitSpace(4, i);
        } else {
            Emit(LinkedOp::GetIndex, i, callee, HomeOf(object), HomeOf(object + 1));
        }
        EmitCall(call, HomeOf(first), callee, count, HomeOf(object), code[call].opcode == Opcode::CallViUnfold);
    }
    stack.resize(first);
    PushHome();
    return call + 1;
}

}  // namespace

std::unique_ptr<LinkedFunction> Link(ScriptContext& context) {
    auto linked = std::make_unique<LinkedFunction>(context);
    // The first object may be partly filled, so a fresh one is returned in its place. The result
    // is never null.
    if (!Linker(*linked).Run()) return std::make_unique<LinkedFunction>(context);
    // Skips the Exit at word 0. The pointer leads into `code`, which must not grow after this.
    linked->start = linked->code.data() + 1;
    return linked;
}

void DestroyLinked(LinkedFunction* linked) { delete linked; }

}  // namespace Quelba
