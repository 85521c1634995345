// The second half of linking: members, elements, variables and calls.

#include "script/machine/Linker.h"

namespace Quelba::Linking {

// --- Members

// A map whose names stand in the source: they need no registers.
bool Linker::EmitRecord(int i) {
    // The values come first and their names lie above them: with count 2 and Top() 5, first is 2,
    // the values are at 2 and 3 and the names at 4 and 5. An empty map gives first = Top() + 1, so
    // both loops do nothing and the result becomes a new top entry.
    const int count = code[i].opvalue;
    const int first = Top() - 2 * count + 1;
    for (int position = first + count; position <= Top(); ++position) {
        // This is decided before anything is emitted or settled, so a false result leaves the code
        // and the stack as they were and the caller can link the map another way.
        if (stack[position].kind != Entry::Constant || !stack[position].value->IsString()) return false;
    }
    for (int position = first; position < first + count; ++position) Settle(position, i);
    Emit(LinkedOp::NewRecord, i, HomeOf(first), 0, static_cast<uint16_t>(count));
    EmitSpace(1, i);
    // One pointer follows for each name, in the order of the values, which lets the n-th name
    // belong to the n-th register from first.
    for (int position = first + count; position <= Top(); ++position) {
        EmitPointer(&stack[position].value->stringValue(), i);
    }
    stack.resize(first);
    PushHome();
    return true;
}

// Reads a member named in the source and returns the index of the next opcode to link. The result
// takes the object's own stack position, so the depth does not change.
int Linker::EmitMember(int i) {
    const int object = Top();
    // A read that is called at once is linked together with its call, because the object must
    // survive as `this` instead of being overwritten by the member.
    if (Is(i + 1, Opcode::CallVi) || Is(i + 1, Opcode::CallViUnfold)) return EmitReceiverCall(i, object);
    const uint16_t source = RegisterOf(object, i);
    // The copy has to come before the read, whose result goes to the home of the object and may
    // overwrite it.
    if (keepsReceiver) Emit(LinkedOp::Move, i, receiverRegister, source);
    // When the latest instruction is itself the member read that gave this object, as in `a.b.c`,
    // that earlier read is changed to the form for a chain.
    if (LoadsMember(Recent(), object)) out.code[Recent()].c = uint16_t(LinkedOp::GetOwnOfOwn);
    const int at = EmitValue(LinkedOp::GetMember, i, HomeOf(object), source, uint16_t(LinkedOp::GetOwn));
    EmitPointer(&loaded.strings[code[i].opvalue].stringValue(), i);
    EmitSpace(4, i);
    // Until something else claims the result, a store or return may still redirect this
    // instruction to another register, or an update may replace it.
    retargetable = at;
    stack.back() = {};
    return i + 1;
}

// Works as EmitMember does, but with two entries, the object and the key above it; both are
// replaced by one result in the home of the object.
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
    // The value must come from the very last instruction and the assignment's own result must be
    // unused, since the updating form leaves no value in a register. Every test here comes before
    // the first change, so after false the ordinary store can still be emitted.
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
    // The operation must have written the value being stored and read its left side from the same
    // register that holds the object now. An object that is neither in its home nor in a register,
    // such as a constant, is refused.
    if (word.a != HomeOf(object + 1) || word.b != target || stack[object].kind > Entry::Register) return false;
    // Names are compared by the address of the loaded string. A different name, as in `o.x = o.y +
    // 1`, must stay a separate read and store.
    if (out.code[last + 1].pointer != &loaded.strings[code[i].opvalue].stringValue()) return false;
    word.op = update;
    EmitSpace(1, i);
    // The instruction no longer produces a register value, so nothing may redirect it later.
    retargetable = -1;
    return true;
}

// `o.x = o.y + o.z` and `o.x = p.y`: the value needs no register when nothing else wants it.
void Linker::JoinWithStore(int value, int store) {
    // The store must already be emitted and be the latest instruction, which makes Recent(1) the
    // one just before it. It must also store exactly the register which that instruction wrote.
    // The store itself stays in place; only the instruction before it changes its form.
    if (value < 0 || Recent(1) != value || out.code[value].a != out.code[store].b) return;
    switch (LinkedOp& op = out.code[value].op) {
        case LinkedOp::GetMember:
            out.code[value].c = uint16_t(LinkedOp::CopyOwn);
            break;
#define X(name)                               \
    case LinkedOp::name##MemberMember:        \
        op = LinkedOp::name##MembersToMember; \
        break;
            QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            break;
    }
}

// Handles both the assignment whose value can be used further and the form that leaves nothing on
// the stack. Returns i + 2 where the following drop is taken in as well.
int Linker::EmitMemberStore(int i) {
    if (code[i].opcode == Opcode::StoreValueStringAssign && EmitMemberUpdate(i)) {
        stack.resize(Top() - 1);
        return i + 2;
    }
    const int object = Top() - 1;
    // This is noted before RegisterOf, which may emit loads and so change what the latest
    // instruction is.
    const int last = stack.back().kind == Entry::Home && Recent() == retargetable ? Recent() : -1;
    const uint16_t a = RegisterOf(object, i), b = RegisterOf(object + 1, i);
    const bool keep = code[i].opcode == Opcode::StoreValueStringAssign;
    // Position 0 may still be read after its entry is removed. Its value must then really lie in
    // its home, not just be described by the stack.
    if (!keep && object == 0 && bottomLive[i + 1]) Settle(0, i);
    const int store = Emit(LinkedOp::SetMember, i, a, b);
    EmitPointer(&loaded.strings[code[i].opvalue].stringValue(), i);
    EmitSpace(3, i);
    if (!keep) {
        stack.resize(object);
        return i + 1;
    }
    const bool dropped = IsDropped(i);
    stack.resize(object);
    if (dropped) {
        JoinWithStore(last, store);
        return i + 2;
    }
    PushHome();
    // The assignment's value is the stored value, but it belongs one position lower, where the
    // object was: with the object at 3 and the value at 4, the result goes to the home of 3.
    EmitValue(LinkedOp::Move, i, HomeOf(object), b);
    return i + 1;
}

// `a[i] = a[i] + 1` changes the element where it lies.
bool Linker::EmitIndexUpdate(int i) {
    // The stack holds object, key and value in this order, with the value on top.
    const int object = Top() - 2;
    const int last = Recent();
    if (last < 0 || last != retargetable || stack.back().kind != Entry::Home || !IsDropped(i)) return false;
    if (stack[object].kind > Entry::Register || stack[object + 1].kind > Entry::Register) return false;
    LinkedWord& word = out.code[last];
    LinkedWord& second = out.code[last + 1];
    LinkedOp update;
    // The two forms keep the key in different places. With a register on the right, the key is in
    // the second word and c is the right operand; with a number, c is the key and right stays 0.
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
    // Object and key must be the same registers for the read and the store, and the operation's
    // result must be the value stored. Otherwise `a[i] = a[j] + 1` would change the wrong element.
    if (word.a != HomeOf(object + 2) || word.b != lies(object) || key != lies(object + 1)) return false;
    word.op = update;
    // The destination gives way to the object, so b has to be copied to a before the key
    // overwrites b.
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
        // EmitIndexUpdate succeeds only if the next opcode drops the result, so that opcode is
        // skipped too.
        return i + 2;
    }
    const int object = Top() - 2;
    const uint16_t a = RegisterOf(object, i), b = RegisterOf(object + 1, i), c = RegisterOf(object + 2, i);
    Emit(LinkedOp::SetIndex, i, a, b, c);
    stack.resize(object);
    if (IsDropped(i)) return i + 2;
    PushHome();
    EmitValue(LinkedOp::Move, i, HomeOf(object), c);
    return i + 1;
}

// --- Places

// The caller expects the result in the first register, whose own value nobody needs any more.
void Linker::EmitReturn(int i) {
    const Entry::Kind kind = stack.back().kind;
    // The instruction that made the value writes it straight to register 0, which saves a move.
    // Values in other registers are returned from where they lie, and anything else, such as a
    // constant, is loaded into register 0 first.
    if (kind == Entry::Home && retargetable >= 0 && out.code[retargetable].a == HomeOf(Top())) {
        out.code[retargetable].a = 0;
        Emit(LinkedOp::ReturnFirst, i);
    } else if (kind == Entry::Home || kind == Entry::Register) {
        const uint16_t result = RegisterOf(Top(), i);
        Emit(result ? LinkedOp::Return : LinkedOp::ReturnFirst, i, result);
    } else {
        Load(0, stack.back(), i);
        Emit(LinkedOp::ReturnFirst, i);
    }
}

void Linker::StoreLocal(int i, bool keep) {
    const int top = Top();
    const uint16_t to = LocalRegister(code[i].opvalue);
    // Stack entries may name the local's register instead of holding a copy. In `x + (x = 5)` with
    // x = 1, the left x must be saved before the store, or the sum would be 10 instead of 6.
    SettleReaders(to, top, i);
    if (top == 0 && bottomLive[i + 1]) {
        Settle(0, i);
        // The value is still wanted in home 0 afterwards, so it is copied and the instruction that
        // made it is not redirected.
        Emit(LinkedOp::Move, i, to, HomeOf(0));
        if (!keep) stack.pop_back();
        return;
    }
    const Entry entry = stack.back();
    if (entry.kind == Entry::Home) {
        if (retargetable >= 0 && out.code[retargetable].a == HomeOf(top)) {
            out.code[retargetable].a = to;
            // The local now depends on this destination; redirecting the instruction again would
            // leave the local without its new value.
            retargetable = -1;
        } else {
            Emit(LinkedOp::Take, i, to, HomeOf(top));
        }
    } else if (entry.kind != Entry::Register || entry.source != to) {
        // A constant or another register is loaded directly into the local, without passing
        // through a home. Storing a local to itself reaches neither branch and emits nothing.
        Load(to, entry, i);
        retargetable = -1;
    }
    stack.pop_back();
    // The assignment's value is read from the local itself, so no copy is made; a later store to
    // the same local saves it through SettleReaders.
    if (keep) PushRegister(to, i);
}

// `count = count + 1` changes a captured variable where it lies. `cell` is its register, or, when it is odd, twice
// the number of a cell of the closure and one.
bool Linker::EmitCellUpdate(int i, uint16_t cell) {
    const int last = Recent();
    if (last < 0 || last != retargetable || stack.back().kind != Entry::Home) return false;
    // This is a copy, because the instruction is taken back below and emitted again in another
    // form.
    LinkedWord word = out.code[last];
    // Whole-number forms are treated as the general number forms, so that the cases below cover
    // them too.
    if (word.op == LinkedOp::AddWhole) word.op = LinkedOp::AddNumber;
    if (word.op == LinkedOp::SubtractWhole) word.op = LinkedOp::SubtractNumber;
    const bool outer = cell % 2;
    LinkedOp update;
    bool number = false, indexed = false;
    switch (word.op) {
#define X(name)                                                                        \
    case LinkedOp::name:                                                               \
        update = outer ? LinkedOp::name##ToOuter : LinkedOp::name##ToCell;             \
        break;                                                                         \
    case LinkedOp::name##Number:                                                       \
        update = outer ? LinkedOp::name##NumberToOuter : LinkedOp::name##NumberToCell; \
        number = true;                                                                 \
        break;                                                                         \
    case LinkedOp::name##RegisterIndex:                                                \
        update = outer ? LinkedOp::name##IndexToOuter : LinkedOp::name##IndexToCell;   \
        indexed = true;                                                                \
        break;
        QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            return false;
    }
    // The old value was loaded just before, or before the loads of other captured variables.
    const auto loadsCell = [this](int instruction, uint16_t to) {
        // Gives the cell in the same encoding as the parameter, so the two can be compared
        // directly: cell 3 of the closure is 7. It gives -1 if the instruction is no cell load
        // into that register.
        if (instruction < 0 || out.code[instruction].a != to) return -1;
        if (out.code[instruction].op == LinkedOp::GetOuter) return out.code[instruction].b * 2 + 1;
        return out.code[instruction].op == LinkedOp::GetCell ? out.code[instruction].b : -1;
    };
    const LinkedWord second = number || indexed ? out.code[last + 1] : LinkedWord();
    const int place = out.places[last], secondPlace = number || indexed ? out.places[last + 1] : 0;
    // The load of the old value is going to vanish, so its register may not serve as the right
    // operand as well. `count = count + count` therefore keeps its separate load and store.
    if (word.a != HomeOf(Top()) || word.b != word.a || (!number && word.c == word.b)) return false;
    if (indexed && second.a == word.b) return false;
    std::vector<std::pair<LinkedWord, int>> between;  // the last one first
    const auto passLoadOf = [&](uint16_t operand) {
        // Recent(0) is the operation, so the search starts one before it and goes one further back
        // for each load already found. An operand that did not come from a captured variable adds
        // nothing.
        const int load = Recent(between.size() + 1);
        if (loadsCell(load, operand) >= 0) between.emplace_back(out.code[load], out.places[load]);
    };
    // The index is looked for before the object because it was loaded after it, and the search
    // runs backwards.
    if (indexed) passLoadOf(second.a);
    if (!number) passLoadOf(word.c);
    // What remains just before must be the load of the very variable being stored. Nothing has
    // been removed up to here, so false is still harmless.
    if (loadsCell(Recent(between.size() + 1), word.b) != cell) return false;
    // The two extra instructions are the operation and the load of the old value. For `count =
    // count + other`, with both captured, three are taken back and two are emitted.
    for (size_t taken = 0; taken < between.size() + 2; ++taken) TakeBack();
    // The list is in reverse, so taking from its end restores the original order of the loads.
    for (; !between.empty(); between.pop_back()) {
        const auto& [load, loadPlace] = between.back();
        Emit(load.op, loadPlace, load.a, load.b, !indexed);  // 1: nobody else reads that register
    }
    Emit(update, place, outer ? cell / 2 : cell, word.c, indexed ? second.a : 0);
    if (number || indexed) EmitWord(second, secondPlace);
    return true;
}

void Linker::StoreCell(int i, bool keep) {
    const int number = out.ownCells[code[i].opvalue];
    // A variable with a register of its own is named by that register, any other by an odd number:
    // closure cell 3 becomes 7. EmitCellUpdate tells them apart by this.
    const int cell = number >= 0 ? number : code[i].opvalue * 2 + 1;
    const bool result = Top() == 0 && bottomLive[i + 1];
    // An update leaves no result in a register. It is therefore allowed only if the kept value is
    // dropped next or, when nothing is kept, if position 0 is not read afterwards.
    if ((keep ? IsDropped(i) : !result) && EmitCellUpdate(i, static_cast<uint16_t>(cell))) {
        // What the stack still describes is thrown away next.
        if (!keep) stack.pop_back();
        return;
    }
    const int own = out.ownCells[code[i].opvalue];
    const uint16_t value = RegisterOf(Top(), i);
    Emit(own >= 0 ? LinkedOp::SetCell : LinkedOp::SetOuter, i, static_cast<uint16_t>(own >= 0 ? own : code[i].opvalue),
         value);
    if (!keep) Drop(1, i, i + 1);
}

void Linker::StoreGlobal(int i, bool keep) {
    const bool known = code[i].opcode == Opcode::StoreGlobal || code[i].opcode == Opcode::StoreGlobalAssign;
    const uint16_t value = RegisterOf(Top(), i);
    // Both forms are followed by the same two items, the operand and the pointer to the global
    // object; just the instruction says how the operand is used.
    Emit(known ? LinkedOp::SetGlobal : LinkedOp::SetGlobalByName, i, value);
    EmitOperand(code[i].opvalue, i);
    EmitPointer(loaded.script.Global.Get(), i);
    if (!keep) Drop(1, i, i + 1);
}

// --- Calls

void Linker::EmitCall(int i, uint16_t window, uint16_t callee, int count, uint16_t receiver, bool spread) {
    // Emits only the call; the arguments must already lie side by side from window on, and the
    // caller adjusts the stack.
    if (receiver == NoRegister && !spread) {
        const auto behind = static_cast<uint16_t>(window + count * 16);  // becomes `this`
        if (callee == behind) {
            // The slot behind the arguments is overwritten, so a function lying there moves one
            // register up. With window 32 and count 2, behind is 64 and the function goes to 80.
            callee = static_cast<uint16_t>(behind + 16);
            Emit(LinkedOp::Take, i, callee, behind);
        }
        Emit(LinkedOp::CallValue, i, window, callee, static_cast<uint16_t>(count));
        return;
    }
    Emit(spread ? LinkedOp::CallSpread : LinkedOp::Call, i, window, callee, static_cast<uint16_t>(count));
    LinkedWord word;
    word.bits = 0;
    // The receiver travels in a second word. A spread call without one also comes here, and then
    // the word holds NoRegister.
    word.a = receiver;
    word.operand = spread ? code[i].opvalue : 0;
    EmitWord(word, i);
}

// Call and CallUnfold, or the load of a global that is called at once.
int Linker::EmitPlainCall(int i) {
    const Opcode opcode = code[i].opcode;
    if (opcode == Opcode::LoadGlobal || opcode == Opcode::LoadGlobalString) {
        const int count = code[i + 1].opvalue;
        const int first = Top() - count + 1;
        // The arguments were pushed before the function, and here the function is not on the stack
        // yet, so they are the top count entries. With no arguments, first is the position just
        // above the top.
        SettleFrom(first, i);
        Emit(opcode == Opcode::LoadGlobal ? LinkedOp::CallGlobal : LinkedOp::CallGlobalByName, i, HomeOf(first), 0,
             static_cast<uint16_t>(count));
        EmitOperand(code[i].opvalue, i);
        EmitPointer(loaded.script.Global.Get(), i + 1);
        stack.resize(first);
        PushHome();
        return i + 2;
    }
    // The popped entries include the function on top, which is not an argument. With count 2 and
    // Top() 4, the arguments are at 2 and 3 and the function is at 4.
    const int count = static_cast<int>(Popped(i)) - 1;
    const int first = Top() - count;
    const uint16_t callee = RegisterOf(Top(), i);
    // Arguments must be in their homes to form one unbroken window, while the function may be
    // called from whatever register holds it.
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
    // The arguments lie below the object: with the object at 5 and count 2, they are at 3 and 4.
    // For an element, the key is still above the object.
    const int first = object - count;
    const bool byName = code[i].opcode == Opcode::LoadValueString;
    // Settling from first to the top puts the arguments, the object and a key into their homes,
    // which the instructions below name directly.
    SettleFrom(first, i);
    if (keepsReceiver) Emit(LinkedOp::Move, i, receiverRegister, HomeOf(object));
    const void* name = byName ? &loaded.strings[code[i].opvalue].stringValue() : nullptr;
    // Only a named member called with plain arguments fits the single instruction. An element or a
    // spread call first reads the function into the home above the object, then calls it.
    if (byName && code[call].opcode == Opcode::CallVi) {
        Emit(LinkedOp::CallMember, i, HomeOf(first), 0, static_cast<uint16_t>(count));
        EmitPointer(name, i);
        EmitSpace(4, i);
        EmitSpace(1, call);
    } else {
        const uint16_t callee = HomeOf(object + 1);
        if (byName) {
            Emit(LinkedOp::GetMember, i, callee, HomeOf(object), uint16_t(LinkedOp::GetOwn));
            EmitPointer(name, i);
            EmitSpace(4, i);
        } else {
            // The key's own home receives the function, so the key is gone after this read, but
            // the object stays untouched for use as the receiver.
            Emit(LinkedOp::GetIndex, i, callee, HomeOf(object), HomeOf(object + 1));
        }
        EmitCall(call, HomeOf(first), callee, count, HomeOf(object), code[call].opcode == Opcode::CallViUnfold);
    }
    // Arguments, object and key all give way to the result, which lands in the home of the first
    // argument, or of the object if there are no arguments.
    stack.resize(first);
    PushHome();
    return call + 1;
}

}  // namespace Quelba::Linking
