// The second half of linking: ways, jumps and values.

#include "script/machine/Linker.h"

namespace Quelba::Linking {

// Add, Subtract, Multiply and Divide have these forms. The order in the braces must match the
// fields of MemberForms. Anything else, such as Modulo, gets the empty result, whose entries are
// Move, the enumerator with value 0. The callers test memberMember against Move and then fall back
// to plain arithmetic.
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

// Gives all the shapes one ordering opcode can take: a value, a jump when it holds or fails, a
// jump back, and the same jumps with a number on the right. The order in the braces must match the
// fields of Comparison. An opcode that is no ordering yields Move everywhere, so callers must
// check the opcode first.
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

// Lays down what must be in place before the body runs: fresh cells, nulls in registers that may
// be read before a store, and the parameters in their final homes. The address table gets one
// entry more than there are instructions, because position `size` stands for running off the end.
void Linker::EmitStart() {
    const int parameters = function.parameterCount;
    address.assign(size + 1, -1);
    Emit(LinkedOp::Exit, 0);                       // never run: gives errors at the entry a place
    std::vector<int32_t> newCells = out.ownCells;  // those of parameters are made with their values
    // The leading instructions store the parameters. A captured parameter gets its cell from
    // KeepInCell further down, so a NewCell for it here would be thrown away at once.
    for (int i = 0; i < parameters; ++i) {
        if (code[i].opcode == Opcode::StoreInternal) newCells[code[i].opvalue] = -1;
    }
    for (const int32_t cell : newCells) {
        if (cell >= 0) Emit(LinkedOp::NewCell, 0, static_cast<uint16_t>(cell));
    }
    if (keepsReceiver) Emit(LinkedOp::LoadNull, 0, receiverRegister);
    // Counting begins at 1 because slot 0 holds `this`, which NewClosure reads through
    // LocalRegister(0).
    for (int slot = 1; slot < ScriptContext::VariableValueLength; ++slot) {
        if (readBeforeWritten[slot]) Emit(LinkedOp::LoadNull, 0, LocalRegister(slot));
    }
    // Some code reads the bottom stack place before pushing anything there. It then finds the last
    // parameter, or null without parameters. Registers are 16 bytes apart, so with three
    // parameters the last one is at (3 - 1) * 16 = 32.
    if (bottomLive[0]) {
        if (parameters > 0) {
            Emit(LinkedOp::Move, 0, HomeOf(0), static_cast<uint16_t>((parameters - 1) * 16));
        } else {
            Emit(LinkedOp::LoadNull, 0, HomeOf(0));
        }
    }
    for (int i = 0; i < parameters; ++i) {
        const auto argument = static_cast<uint16_t>(i * 16);
        const int n = code[i].opvalue;
        // Argument i arrives in register i. A local that already lives there needs no instruction.
        // A captured one gets a new cell around its value, or, when ownCells has -1, goes into the
        // cell that the closure brings.
        if (code[i].opcode == Opcode::StoreLocal) {
            if (LocalRegister(n) != argument) Emit(LinkedOp::Move, i, LocalRegister(n), argument);
        } else if (out.ownCells[n] >= 0) {
            Emit(LinkedOp::KeepInCell, 0, static_cast<uint16_t>(out.ownCells[n]), argument);
        } else {
            Emit(LinkedOp::SetOuter, i, static_cast<uint16_t>(n), argument);
        }
    }
}

// Translates one way through the code, from i until it returns or meets code that is already
// placed. At the start each stack place is taken to be in its own temporary, so whoever jumps here
// must have settled its values first. EmitStep gives the next position, which need not be the next
// instruction, and -1 ends the way.
void Linker::EmitFrom(int i) {
    stack.assign(depth[i], {});
    Forget();
    while (i >= 0) {
        // Other ways can arrive at a label, and they know nothing of values still pending on this
        // one. Pending values are therefore written to their homes, and earlier instructions are
        // forgotten so that later ones are not merged with them.
        if (label[i]) {
            SettleFrom(0, std::max(0, i - 1));
            Forget();
        }
        if (address[i] >= 0) {
            // A way that leads to code which stands there already. Every circle has one of these. The end of a numeric
            // `for` is as short as a jump to it.
            if (i < size && EmitForLoop(i)) {
                // From the loop's last part, target[i + 4] is the test, and the target of the jump
                // three instructions behind it is the exit. Linking goes on there.
                i = target[target[i + 4] + 3];
                continue;
            }
            // With exact steps a plain jump is enough, since EmitUnconditional puts a Loop or a
            // Checkpoint at jumps back itself. Otherwise this jump may be what closes a circle, so
            // it has to give way to cycle passes.
            Emit(exactSteps ? LinkedOp::Jump : LinkedOp::Loop, std::max(0, i - 1));
            EmitJump(i, std::max(0, i - 1));
            return;
        }
        // Set before the step, since the step may emit nothing; the address is then that of
        // whatever comes next. Instructions that a step takes in along with its first one keep -1,
        // so a way that enters at one of them translates it anew.
        address[i] = static_cast<int>(out.code.size());
        if (i == size) {
            Emit(LinkedOp::Return, std::max(0, size - 1), HomeOf(0));
            return;
        }
        i = EmitStep(i);
    }
}

// Brings a pending stack entry into a register. Home means that the value already is in its
// temporary, so there is nothing to do; the other kinds have existed only in the linker's stack
// until now.
void Linker::Load(uint16_t to, const Entry& entry, int i) {
    switch (entry.kind) {
        case Entry::Home:
            break;
        case Entry::Register:
            EmitValue(LinkedOp::Move, i, to, entry.source);
            break;
        case Entry::Number: {
            const int at = EmitValue(LinkedOp::LoadNumber, i, to);
            // Here 5.0 gets the hint 6 and 0.0 gets 1, while 2.5, -1.0 and -0.0 get 0, which means
            // no hint.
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

// Translates the instruction at i, and sometimes those behind it, and returns where to go on, or
// -1 at the end of a way. Constants and locals emit nothing: they are pushed as entries and wait
// for their consumer. So `x + 1` needs no load of x or of 1, but becomes one instruction with both
// operands.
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
            // The loaded script has this as a bare integer, so a ScriptValue is made for it. The
            // code keeps a pointer to that value, which stays valid because a deque does not move
            // its elements when it grows at the end.
            PushConstant(&out.constants.emplace_back(loaded.data.constLong[n]), i);
            return i + 1;
        case Opcode::LoadConstString:
            PushConstant(&loaded.strings[n], i);
            return i + 1;
        case Opcode::LoadLocal:
            PushRegister(LocalRegister(n), i);
            return i + 1;
        case Opcode::LoadInternal: {
            const int own = out.ownCells[n];
            PushHome();
            EmitValue(own >= 0 ? LinkedOp::GetCell : LinkedOp::GetOuter, i, HomeOf(Top()),
                      static_cast<uint16_t>(own >= 0 ? own : n));
            return i + 1;
        }
        case Opcode::LoadGlobal:
        case Opcode::LoadGlobalString: {
            const bool known = code[i].opcode == Opcode::LoadGlobal;
            // A global that is called at once is left to EmitPlainCall, with i still at the load,
            // so that load and call can become one instruction.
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
            const uint16_t object = RegisterOf(Top() - 1, i), key = RegisterOf(Top(), i);
            // A later CallVi takes `this` from the receiver register, so the object is saved
            // there. Object and key stay on the stack, and the element is pushed above them: two
            // entries become three.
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
            // Home is relative to an entry's own position. Copied as it is, it would claim that
            // the new place holds the value already, so the copy refers to the register of the
            // original instead.
            if (entry.kind == Entry::Home) {
                PushRegister(HomeOf(position), i);
            } else {
                // A copy is passed because `entry` refers into the stack, which may move its
                // elements when it grows.
                Push(Entry(entry), i);
            }
            return i + 1;
        }

        case Opcode::NewFunction:
        case Opcode::NewLambadaFunction:
            PushHome();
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
            // With Top() at 5 and n = 3 the elements are at 3, 4 and 5, and the array replaces
            // them at 3. With n = 0 this is the place above the top, so nothing is removed and the
            // array is simply pushed.
            const int first = Top() - n + 1;
            SettleFrom(first, i);
            Emit(LinkedOp::NewArray, i, HomeOf(first), 0, static_cast<uint16_t>(n));
            stack.resize(first);
            PushHome();
            return i + 1;
        }
        case Opcode::NewMap:
        case Opcode::NewMapObject: {
            const int first = Top() - 2 * n + 1;
            // Tried before settling, while constant keys can still be recognised as entries;
            // SettleFrom would turn them into registers. On success nothing is left to do here.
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
            // The register is taken before the entry is reset. Afterwards the entry would name the
            // home, which need not hold the operand.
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
            // EachStep can jump to two places, and both expect the stack in its homes, so
            // everything is settled before it.
            SettleFrom(0, i);
            if (Is(i + 1, Opcode::FalseTo)) {
                Emit(LinkedOp::EachStep, i, callee);
                // The first target is the loop's exit, when no item is left. The second is behind
                // the test, when the step has delivered an item. The ordinary call follows for any
                // other callee, and its FalseTo is translated in the next step.
                EmitJump(target[i + 1], i);
                EmitJump(i + 2, i);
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
            // The popped values include the callee. With three popped and Top() at 4, count is 2,
            // the arguments are at 2 and 3, and the callee is at 4. The arguments must be in their
            // homes, since these become the callee's first registers, and the result replaces the
            // first one.
            const int count = static_cast<int>(Popped(i)) - 1;
            const int first = Top() - count;
            const uint16_t callee = RegisterOf(Top(), i);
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
    // Most of the time no jump is emitted: linking simply goes on at the target, and its code
    // lands right here. A jump is needed when the target stands already and lies behind;
    // EmitLoopTest may then replace it with the loop's test, after which the way goes on at the
    // test's exit.
    const int to = target[i];
    if (label[to]) SettleFrom(0, i);
    const bool back = to <= i;
    if (address[to] >= 0 && back && EmitLoopTest(i)) return target[to + 3];
    if (address[to] >= 0 && back) {
        SettleFrom(0, i);
        Emit(LinkedOp::Loop, i);
        EmitJump(to, i);
        return -1;
    }
    // The jump back vanishes because its target is placed here, but with exact steps it still has
    // to count.
    if (back && exactSteps) Emit(LinkedOp::Checkpoint, i);
    return to;
}

int Linker::EmitConditional(int i) {
    const bool keeps = KeepsValue(code[i].opcode), onTrue = JumpsOnTrue(code[i].opcode);
    // Both sides pop the condition, yet code may still read the bottom place afterwards. It must
    // then really be in its temporary, not just known to the linker.
    if (Top() == 0 && (bottomLive[i + 1] || bottomLive[target[i]])) Settle(0, i);
    // On these jumps the tested value stays on the stack at the target, which looks for it in its
    // home. This is not needed where the target drops it right away.
    if (keeps && !dropsOnJump[i]) Settle(Top(), i);
    SettleBelow(Top(), i);

    const Entry::Kind kind = stack.back().kind;
    if (!keeps && kind != Entry::Home && kind != Entry::Register) {  // while (true)
        // A condition known while linking needs no test. Only null and false count as false, so
        // the number 0 is true. For `true` before a FalseTo, linking goes on at i + 1 and the exit
        // is not entered from here.
        const bool truthy = kind != Entry::Null && kind != Entry::False;
        stack.pop_back();
        return truthy == onTrue ? target[i] : i + 1;
    }
    const LinkedOp op = keeps ? (onTrue ? LinkedOp::JumpIfTrue : LinkedOp::JumpIfFalse)
                              : (onTrue ? LinkedOp::JumpIfTruthy : LinkedOp::JumpIfFalsy);
    Emit(op, i, RegisterOf(Top(), i));
    EmitJump(target[i], i);
    stack.pop_back();
    return i + 1;
}

// A comparison and the jump that tests it become one instruction.
int Linker::EmitComparison(int i) {
    const Comparison comparison = ComparisonOf(code[i].opcode);
    const int left = Top() - 1;
    const int jump = i + 1;
    if (!IsTest(jump)) {
        const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
        stack.resize(left);
        PushHome();
        EmitValue(comparison.value, i, HomeOf(left), a, b);
        return i + 1;
    }
    const bool onTrue = JumpsOnTrue(code[jump].opcode);
    SettleBelow(left, i);
    // Only a number on the right has a form of its own; one on the left is loaded into a register
    // by RegisterOf.
    const bool number = stack[left + 1].kind == Entry::Number;
    const uint16_t a = RegisterOf(left, i), b = number ? 0 : RegisterOf(left + 1, i);
    Emit(number ? (onTrue ? comparison.jumpIfNumber : comparison.jumpUnlessNumber)
                : (onTrue ? comparison.jumpIf : comparison.jumpUnless),
         i, a, b);
    const double constant = stack[left + 1].number;
    stack.resize(left);
    // The joined instruction leaves no truth value, but the target reads one from the bottom
    // place. The jump therefore goes to a stub that loads it first. Stubs are numbered behind
    // `size`: with size 40 and two stubs so far, this one is 43. The fixup must note the code
    // position before EmitSpace fills that word.
    if (left == 0 && bottomLive[target[jump]]) {
        fixups.push_back({static_cast<int>(out.code.size()), size + 1 + static_cast<int>(stubs.size())});
        stubs.push_back({i, target[jump], onTrue});
        EmitSpace(1, i);
        // The stub's own jump is emitted later, so the target is queued now to be translated in
        // time.
        if (address[target[jump]] < 0) open.push_back(target[jump]);
    } else {
        EmitJump(target[jump], i);
    }
    if (number) EmitNumber(constant, i);
    // Going on without the jump means the opposite result, which the bottom place has to show as
    // well.
    if (left == 0 && bottomLive[jump + 1]) Emit(onTrue ? LinkedOp::LoadFalse : LinkedOp::LoadTrue, i, HomeOf(0));
    return jump + 1;
}

// The jump back to a simple test does the test itself.
bool Linker::EmitLoopTest(int i) {
    // The test is two loads, the comparison and a conditional jump, so the body starts at test +
    // 4. For `i < 10` the end of the loop becomes one LoopIfLessNumber to the body; when it fails,
    // the caller goes on at the exit.
    const int test = target[i];
    if (!IsLoopTest(test)) return false;
    // With an empty stack the comparison's result would land in the bottom place. If body or exit
    // reads it there, the short form cannot be used, because it stores no result.
    if (stack.empty() && (bottomLive[test + 4] || bottomLive[target[test + 3]])) return false;
    SettleFrom(0, i);
    const Comparison comparison = ComparisonOf(code[test + 2].opcode);
    const bool number = code[test + 1].opcode == Opcode::LoadConstDouble;
    const uint16_t a = LocalRegister(code[test].opvalue);
    const uint16_t b = number ? 0 : LocalRegister(code[test + 1].opvalue);
    // The place is that of the comparison and not of the jump at i, so that an error names the
    // same instruction as in the first round.
    Emit(number ? comparison.loopIfNumber : comparison.loopIf, test + 2, a, b);
    EmitJump(test + 4, i);
    if (number) EmitNumber(loaded.data.constDouble[code[test + 1].opvalue], test + 2);
    return true;
}

int Linker::EmitEquality(int i) {
    const int left = Top() - 1;
    const int jump = i + 1;
    const bool equal = code[i].opcode == Opcode::Equal;
    // Unlike EmitComparison this makes no stubs. When either side reads the result from the bottom
    // place, the value is computed and the jump tests it separately.
    if (!IsTest(jump) || (left == 0 && (bottomLive[jump + 1] || bottomLive[target[jump]]))) {
        const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
        stack.resize(left);
        PushHome();
        EmitValue(equal ? LinkedOp::Equal : LinkedOp::NotEqual, i, HomeOf(left), a, b);
        return i + 1;
    }
    const bool onTrue = JumpsOnTrue(code[jump].opcode);
    SettleBelow(left, i);
    // Equal before a FalseTo jumps when the values differ, so this is false; NotEqual before a
    // FalseTo jumps when they are equal, so this is true.
    const bool whenEqual = equal == onTrue;
    if (stack[left + 1].kind == Entry::Number) {
        const double number = stack[left + 1].number;
        Emit(whenEqual ? LinkedOp::JumpIfEqualNumber : LinkedOp::JumpIfNotEqualNumber, i, RegisterOf(left, i));
        EmitJump(target[jump], i);
        EmitNumber(number, i);
        stack.resize(left);
        return jump + 1;
    }
    if (stack[left + 1].kind == Entry::Null) {
        Emit(whenEqual ? LinkedOp::JumpIfNull : LinkedOp::JumpIfNotNull, i, RegisterOf(left, i));
        EmitJump(target[jump], i);
        stack.resize(left);
        return jump + 1;
    }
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
    Emit(constant ? (whenEqual ? LinkedOp::JumpIfEqualConstant : LinkedOp::JumpIfNotEqualConstant)
                  : (whenEqual ? LinkedOp::JumpIfEqual : LinkedOp::JumpIfNotEqual),
         i, a, b);
    EmitJump(target[jump], i);
    if (constant) EmitPointer(constant, i);
    stack.resize(left);
    return jump + 1;
}

// The end of a numeric `for`: the counter grows by the step, and the jump back repeats the test.
//     CopyStackTop, LoadLocal i, Plus, StoreLocal i, Jump → test
//     test: CopyStackTopIndex 1, LoadLocal i, GreaterOrEqual, FalseTo → exit
bool Linker::EmitForLoop(int i) {
    // Step and limit must be the two topmost entries, with the step on top. In a loop to 3 by 1,
    // the counter 3 becomes 4, 3 >= 4 fails, and the code falls through to the exit.
    if (code[i].opcode != Opcode::CopyStackTop || Top() < 1) return false;
    if (!Is(i + 1, Opcode::LoadLocal) || !Is(i + 2, Opcode::Plus) || !Is(i + 3, Opcode::StoreLocal)) return false;
    if (!Is(i + 4, Opcode::Jump) || target[i + 4] > i) return false;
    const int test = target[i + 4];
    const int counter = code[i + 1].opvalue;
    if (!IsNumericFor(test) || code[test + 1].opvalue != counter || code[i + 3].opvalue != counter) return false;
    if (target[test + 3] <= i) return false;  // linking goes on at the exit, and must come to an end
    SettleFrom(0, i);
    // The three words carry three places: the sum, the jump and the comparison. The last one is
    // reserved for its place, so that an error in the comparison names the right instruction.
    Emit(LinkedOp::ForLoop, i + 2, LocalRegister(counter), HomeOf(Top() - 1), HomeOf(Top()));
    EmitJump(test + 4, i + 4);
    EmitSpace(1, test + 2);
    return true;
}

// Appends one address for each stub, in the order in which EmitComparison numbered them. The
// numbers fit only while `address` has exactly size + 1 entries at the start.
void Linker::EmitStubs() {
    for (const Stub& stub : stubs) {
        address.push_back(Emit(stub.value ? LinkedOp::LoadTrue : LinkedOp::LoadFalse, stub.place, HomeOf(0)));
        Emit(LinkedOp::Jump, stub.place);
        EmitJump(stub.target, stub.place);
    }
}

// --- Values

void Linker::EmitArithmetic(int i, LinkedOp op, LinkedOp withNumber, LinkedOp numberWith) {
    const int left = Top() - 1;
    // Copies, since the calls below may change the stack.
    const Entry l = stack[left], r = stack[left + 1];
    const uint16_t to = HomeOf(left);
    // A read cannot become an operand when the right side is a copy of it, as code from a file may have it.
    const bool copied = r.kind == Entry::Register && r.source == to;
    if (!copied && (EmitMemberArithmetic(i, op) || EmitIndexArithmetic(i, op))) return;
    // A hint above 1 means a whole number from 1 up, because 0 has the hint 1; this keeps out zero
    // as a divisor.
    if (op == LinkedOp::Modulo && r.kind == Entry::Number && IndexHint(r.number) > 1) {
        const uint16_t a = RegisterOf(left, i);
        const int at = EmitValue(LinkedOp::ModuloWhole, i, to, a);
        const auto divisor = static_cast<uint64_t>(r.number);
        EmitWord({.bits = divisor}, i);
        // The reciprocal of the divisor, scaled by 2^64 and rounded up, lets a multiplication take
        // the place of a division. For 10 it is 1844674407370955162; for 1 the sum wraps around to
        // 0.
        EmitWord({.bits = UINT64_MAX / divisor + 1}, i);
        retargetable = at;
    } else if (r.kind == Entry::Number) {
        const uint16_t a = RegisterOf(left, i);
        // The number must fit the 16 bits of c. So 1 and 65535 qualify for AddWhole, while 0, 2.5
        // and 70000 stay with AddNumber. The double follows in its own word in either case.
        const bool whole = IndexHint(r.number) > 1 && r.number <= UINT16_MAX;
        if (whole && op == LinkedOp::Add) withNumber = LinkedOp::AddWhole;
        if (whole && op == LinkedOp::Subtract) withNumber = LinkedOp::SubtractWhole;
        const int at = EmitValue(withNumber, i, to, a, whole ? static_cast<uint16_t>(r.number) : 0);
        EmitNumber(r.number, i);
        retargetable = at;
    } else if (l.kind == Entry::Number) {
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
    const bool rightMember = LoadsMember(Recent(), right);
    // For two members the last two instructions must be the two reads. The right one must not take
    // its object from the left one's result: taking back the left read would leave that register
    // unwritten. With a number or register on the right, nothing was emitted for it, so the left
    // read is still the last.
    const bool leftMember = rightMember
                                ? LoadsMember(Recent(1), left) && out.code[Recent()].b != HomeOf(left)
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
    // The right read was emitted last and has to be taken back first.
    const Member rightRead = rightMember ? takeBack() : Member();
    const Member leftRead = leftMember ? takeBack() : Member();
    const uint16_t a = leftMember ? leftRead.object : RegisterOf(left, i);
    const uint16_t b = rightMember ? rightRead.object : r.kind == Entry::Register ? r.source : 0;
    const LinkedOp form = !leftMember                 ? forms.registerMember
                          : rightMember               ? forms.memberMember
                          : r.kind == Entry::Register ? forms.memberRegister
                                                      : forms.memberNumber;
    const int at = Emit(form, i, HomeOf(left), a, b);
    // Left before right, each with its name and two empty words for shape and slot. Each keeps the
    // place of its own read, so a failing read is still reported there. That makes 1 + 3 + 3 = 7
    // words for two members.
    for (const Member& member : {leftRead, rightRead}) {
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
    // A constant on the left would first need a load, so `2 * a[i]` keeps its read and uses the
    // form with a number on the left. This is decided before anything is taken back.
    if (rightIndex && stack[left].kind != Entry::Home && stack[left].kind != Entry::Register) return false;

    const LinkedWord read = out.code[Recent()];
    const int place = out.places[Recent()];
    TakeBack();
    int at;
    if (rightIndex) {
        at = Emit(forms.registerIndex, i, HomeOf(left), RegisterOf(left, i), read.b);
    } else if (r.kind == Entry::Register) {
        at = Emit(forms.indexRegister, i, HomeOf(left), read.b, r.source);
    } else {
        at = Emit(forms.indexNumber, i, HomeOf(left), read.b, read.c);
    }
    // The first word has room for three registers. With a number the key fits there and this word
    // holds the number; otherwise it holds the key's register, with the other bits cleared. Its
    // place is that of the read.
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

// For operators without an instruction of their own: the second word holds the function to call
// with both registers.
void Linker::EmitBinary(int i, ScriptValue (*operation)(const ScriptValue&, const ScriptValue&)) {
    const int left = Top() - 1;
    const uint16_t a = RegisterOf(left, i), b = RegisterOf(left + 1, i);
    const int at = EmitValue(LinkedOp::Binary, i, HomeOf(left), a, b);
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

}  // namespace Quelba::Linking
