#pragma once

#include <algorithm>
#include <bitset>

#include "script/Script.h"
#include "script/machine/Link.h"
#include "script/values/Operators.h"

// How stack code becomes register code
//
// The linker follows the code as the machine would, with a stack of descriptions in place of values. Loading a local or
// a constant emits nothing: its description says where the value is, and the instruction that uses it reads it there.
// Only where paths meet must every value lie in its own temporary ("at home").
//
// One rule of the language needs care: code that runs to its end returns what was last placed at the bottom of the
// stack. `bottomLive` tells where that can still matter; there the bottom's temporary gets the value even if no
// instruction reads it.
namespace Quelba::Linking {

using Locals = std::bitset<ScriptContext::VariableValueLength>;

constexpr int MostRegisters = 512;

struct Entry {
    enum Kind : uint8_t { Home, Register, Number, Constant, Null, True, False };

    Kind kind = Home;
    uint16_t source = 0;  // Register: where the value lies
    double number = 0;
    const ScriptValue* value = nullptr;
};

struct Comparison {
    LinkedOp value, jumpIf, jumpUnless, loopIf, jumpIfNumber, jumpUnlessNumber, loopIfNumber;
};

// The forms of arithmetic that read members themselves.
struct MemberForms {
    LinkedOp registerMember, memberRegister, memberNumber, memberMember;
    LinkedOp registerIndex, indexRegister, indexNumber;
};

MemberForms MemberFormsOf(LinkedOp op);
Comparison ComparisonOf(Opcode opcode);

// The four conditional jumps: two take their value off the stack, two keep it when they jump.
inline bool TestsValue(Opcode jump) { return jump == Opcode::FalseTo || jump == Opcode::TrueTo; }
inline bool KeepsValue(Opcode jump) { return jump == Opcode::FalseLoadFalse || jump == Opcode::TrueLoadTrue; }
inline bool JumpsOnTrue(Opcode jump) { return jump == Opcode::TrueTo || jump == Opcode::TrueLoadTrue; }

class Linker {
public:
    explicit Linker(LinkedFunction& out)
        : out(out),
          context(out.context),
          loaded(context.loaded),
          function(context.function),
          code(function.scriptInstructions),
          size(static_cast<int>(code.size())),
          exactSteps(Heap::attention & (Heap::StepLimit | Heap::GuestCall)) {}

    bool Run() {
        if (!CheckOperands()) return false;
        ShortenJumps();
        if (!FindDepths()) return false;
        FindLoops();
        FindLiveValues();
        if (!AssignRegisters()) return false;
        EmitStart();
        open.push_back(function.parameterCount);
        while (!open.empty()) {
            const int start = open.back();
            open.pop_back();
            if (address[start] < 0) EmitFrom(start);
        }
        EmitStubs();
        for (const Fixup& fixup : fixups) out.code[fixup.word].target = &out.code[address[fixup.target]];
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
        if (OperandOf(step.opcode) == OperandKind::Descriptor) n = CallDescriptor{loaded.data.constLong[n]}.Count();
        return PopsOf(step.opcode, n);
    }
    // CopyStackTopIndex 1, LoadLocal i, GreaterOrEqual, FalseTo
    bool IsNumericFor(int test) const {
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
    bool Is(int i, Opcode opcode) const { return i < size && !label[i] && code[i].opcode == opcode; }
    // A conditional jump that leaves nothing of the value that the instruction before gave it.
    bool IsTest(int i) const { return i < size && !label[i] && (TestsValue(code[i].opcode) || dropsOnJump[i]); }
    // A value left by instruction i is thrown away at once, and nobody asks for it later.
    bool IsDropped(int i) const { return Is(i + 1, Opcode::Pop) && !(depth[i + 1] == 1 && bottomLive[i + 2]); }

    // --- Writing

    int Emit(LinkedOp op, int place, uint16_t a = 0, uint16_t b = 0, uint16_t c = 0) {
        LinkedWord word;
        word.op = op;
        word.a = a;
        word.b = b;
        word.c = c;
        retargetable = -1;
        recent.push_back(EmitWord(word, place));
        return recent.back();
    }
    void Forget() {
        retargetable = -1;
        recent.clear();
    }
    // The last instruction, or one before it; -1 when a label lies between.
    int Recent(size_t before = 0) const { return before < recent.size() ? recent[recent.size() - 1 - before] : -1; }
    void TakeBack() {
        out.code.resize(recent.back());
        out.places.resize(recent.back());
        recent.pop_back();
        retargetable = -1;
    }
    // An instruction whose only effect is the value in `a`.
    int EmitValue(LinkedOp op, int place, uint16_t a, uint16_t b = 0, uint16_t c = 0) {
        const int at = Emit(op, place, a, b, c);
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
        word.front = 0;
        word.operand = operand;
        EmitWord(word, place);
    }
    void EmitSpace(int words, int place) {
        for (int i = 0; i < words; ++i) EmitPointer(nullptr, place);
    }
    // The word with the target of a jump, which is filled in when all code stands.
    void EmitJump(int target, int place) {
        fixups.push_back({static_cast<int>(out.code.size()), target});
        EmitSpace(1, place);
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
    void JoinWithStore(int value, int store);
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
        if (stack[position].kind == Entry::Register) return stack[position].source;
        Settle(position, i);
        return HomeOf(position);
    }
    uint16_t LocalRegister(int slot) const { return localRegisters[slot]; }

    struct Fixup {
        int word;
        int target;  // of the stack code; behind its end: a stub
    };
    struct Stub {  // on the way to `target` the bottom of the stack becomes `value`
        int place;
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
    std::vector<int> address;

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
    int retargetable = -1;
    std::vector<int> recent;  // instructions since the last label
};

}  // namespace Quelba::Linking
