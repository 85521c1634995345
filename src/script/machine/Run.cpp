// The fast machine: runs the register code of Link.h.
//
// What the loop keeps in registers: `pc`, the running instruction; `base`, the window of the running function; `frame`,
// its record. Everything else is reached from these.
//
// A register owns its value. Writing one releases the old value, returning from a function releases nothing: what it
// left behind is overwritten by the next call or cleared when the outermost script ends.
//
// Anything that may raise an error or run other scripts is a call out of the loop, with LEAVE before it: the record
// then tells where the function stands, and a nested run takes its registers behind this window.

#include "script/machine/FastMachine.h"

namespace Quelba::Fast {

// Runs from the given record until an Exit word is reached. The caller must have filled function
// and base of the record, and cells too if the code touches outer variables. A script function
// that calls another does not enter Run again: the call moves frame one record up and goes on in
// this same loop, and a return moves it down again.
void Run(Frame* frame) {
    // DISPATCH indexes this table with the number in the op field, so LinkedOp has to count its
    // names in the order of QUELBA_LINKED. A name in that list without a label of its own below
    // does not compile.
    static void* const labels[] = {
#define X(name, words) &&op##name,
        QUELBA_LINKED(X)
#undef X
    };

    void* const* table = labels;
    asm("" : "+r"(table));  // or its address would be computed again before every jump

    LinkedWord* pc = frame->function->start;
    // A char pointer, because operands that name a register are byte offsets from the window. They
    // are added as they stand, without a multiplication by the size of a value.
    char* base = frame->base;
    // Of a call: the arguments and behind them `this`; how many there are; what is called.
    ScriptValue* window = nullptr;
    int count = 0;
    const ScriptValue* callee = nullptr;

// Valid only for operands that name a register. The same fields carry other things in some
// instructions: an index into frame->cells for outer variables, a number of values in calls and
// new arrays, a flag in NewClosure. There the field is read directly, and A, B or C would reach an
// unrelated register.
#define R(offset) (*reinterpret_cast<ScriptValue*>(base + (offset)))
#define A R(pc->a)
#define B R(pc->b)
#define C R(pc->c)
// The op is read from the word at each dispatch. An instruction may therefore write another op
// into its own word and dispatch again without moving pc: the new op then handles the same
// operands at once, and later runs go straight to it.
#define DISPATCH() goto* table[static_cast<uint16_t>(pc->op)]
// The count covers the whole instruction, its first word and the data words behind it. If it were
// wrong, a pointer, a shape or a number would be taken for the next instruction.
#define NEXT(words)  \
    do {             \
        pc += words; \
        DISPATCH();  \
    } while (false)
// The target lies in word 1 of each instruction that uses this, whatever else it carries.
// Constants to compare with therefore start at word 2.
#define JUMP()             \
    do {                   \
        pc = pc[1].target; \
        DISPATCH();        \
    } while (false)
// `word` is the one of the running instruction that stands for the step that may fail.
#define LEAVE(word)                                                      \
    do {                                                                 \
        frame->next = pc + (word) + 1;                                   \
        machine.running = frame;                                         \
        ScriptContext::depth = static_cast<int>(frame - machine.frames); \
    } while (false)
// It is reached through frame, so after a call or a return it names the script of the function
// that runs then.
#define SCRIPT frame->function->context.loaded.script
#define ATTEND(word)                        \
    do {                                    \
        if (Heap::attention) [[unlikely]] { \
            LEAVE(word);                    \
            SCRIPT.Attend();                \
        }                                   \
    } while (false)

    // With -1 the record's next is pc itself: the function stands before its first instruction,
    // and nothing of it has run yet.
    ATTEND(-1);
    DISPATCH();

opMove:
    Copy(A, B);
    NEXT(1);
opTake:
    Take(A, B);
    NEXT(1);
// The lower half of a value's word tells that it is a double, the upper half is a hint. A hint
// above zero is the number plus one, so 5.0 carries 6. Arithmetic with whole numbers relies on
// this: AddWhole with the constant 3 makes 9 out of the hint 6 and writes 8.0 without adding
// doubles. A hint that does not fit its number would give wrong results there.
opLoadNumber:
    Put(A, NumberWord | static_cast<uint64_t>(pc->hint) << 32, pc[1].bits);
    NEXT(2);
opLoadConstant:
    Copy(A, *pc[1].value);
    NEXT(2);
opLoadNull:
    Put(A, ScriptValue::nullValueType, 0);
    NEXT(1);
opLoadTrue:
    PutTruth(A, true);
    NEXT(1);
opLoadFalse:
    PutTruth(A, false);
    NEXT(1);

opNewCell:
    LEAVE(0);
    NewCell(A);
    NEXT(1);
// The new cell is put into A before B is read, so the two must be different registers. Otherwise
// the value would be gone and the cell would be copied into itself.
opKeepInCell:
    LEAVE(0);
    NewCell(A);
    Copy(CellIn(A).value, B);
    NEXT(1);
opGetCell:
    Copy(A, CellIn(B).value);
    NEXT(1);
opSetCell:
    Copy(CellIn(A).value, B);
    NEXT(1);
// A read of an outer variable settles its form on its first run: JoinedWithNext picks the op,
// which is stored and dispatched at the same place. The form may take in the following instruction
// too, as GetTwoOuters does. The joined forms that add to another outer variable fall back to
// GetOneOuter for good when they meet something other than two doubles.
opGetOuter:
    pc->op = JoinedWithNext(pc);
    DISPATCH();
opGetOneOuter:
    CopyAgain(A, frame->cells[pc->b]->value);
    NEXT(1);
// The registers of the second read come from the next instruction's own word, which stays as it
// is. Both words are passed over afterwards, or the second read would be done twice.
opGetTwoOuters:
    CopyAgain(A, frame->cells[pc->b]->value);
    CopyAgain(R(pc[1].a), frame->cells[pc[1].b]->value);
    NEXT(2);
// The roles are the reverse of a read: a is the index of the cell and b the register.
opSetOuter:
    Copy(frame->cells[pc->a]->value, B);
    NEXT(1);

// ResolveGlobal works on the words at pc, and control then falls into the op that this instruction
// becomes. So the first run already takes the slot from word 1 and the table from word 2, like the
// later ones. LoadGlobal is the matching change for the stack code.
opGetGlobalByName:
    LEAVE(0);
    ResolveGlobal(*frame, pc, LinkedOp::GetGlobal, Opcode::LoadGlobal);
// The instruction keeps the table and the slot number, not the address of the value. The objects
// are indexed anew at each run.
opGetGlobal:
    Copy(A, static_cast<const ScriptGlobal*>(pc[2].pointer)->objects[pc[1].operand]);
    NEXT(3);
opSetGlobalByName:
    LEAVE(0);
    {
        // One register instruction stands for two of the stack code, the store that pops its value
        // and the one that leaves it. To know which one it came from, the position of the word is
        // looked up in places: if places[12] is 5, word 12 came from scriptInstructions[5]. The
        // choice decides what the stack code's instruction is to become.
        const Opcode original = frame->function->context.function
                                    .scriptInstructions[frame->function->places[pc - frame->function->code.data()]]
                                    .opcode;
        ResolveGlobal(*frame, pc, LinkedOp::SetGlobal,
                      original == Opcode::StoreGlobalString ? Opcode::StoreGlobal : Opcode::StoreGlobalAssign);
    }
opSetGlobal:
    Copy(static_cast<const ScriptGlobal*>(pc[2].pointer)->objects[pc[1].operand], A);
    NEXT(3);

// The words that remember a member are a pair: the shape the object had, and behind it the place
// of the member as a byte offset. The second argument is the number of words in front of the pair.
// OWN(B, 1) compares pc[2] and SLOT(B, 1) uses pc[3]; with 4 they are pc[5] and pc[6]. SLOT must
// not be used before OWN has held, since the offset means nothing for another shape.
#define OWN(object, words) HasShape(object, pc[(words) + 1])
#define SLOT(object, words) Slot(object, pc[(words) + 2])
// The instruction in that word sets a member which the object has.
#define REPLACES(word) \
    ((pc[word].op == LinkedOp::SetEntry || pc[word].op == LinkedOp::SetOwn) && OWN(R(pc[word].a), (word) + 1))

// A read of a member (6 words) and the store of it into another object (5 words) done as one. The
// register between them is not written on this way, so the form fits only where nothing reads it
// later. If either shape differs, or the store has become another op, the read is done alone and
// the store at word 6 then runs by itself.
opCopyOwn:
    if (OWN(B, 1) && Mostly(REPLACES(6))) {
        const ScriptValue& object = R(pc[6].a);
        ++Instance(object).changes;
        Copy(SLOT(object, 7), SLOT(B, 1));
        NEXT(11);
    }
    goto opGetOwn;
// Two reads in a row, as in a.b.c, without putting the middle object into a register. The second
// instruction's op is tested first, because its words 2 and 3, here pc[8] and pc[9], hold a shape
// and an offset only while it is a GetOwn; in GetInherited word 3 is a pointer to a value. When a
// test fails, control falls into opGetOwn, which does the first read, and the second follows as an
// instruction of its own.
opGetOwnOfOwn:
    if (HasShape(B, pc[2]) && Mostly(pc[6].op == LinkedOp::GetOwn)) {
        if (const ScriptValue& inner = Slot(B, pc[3]); HasShape(inner, pc[8])) {
            Copy(R(pc[6].a), Slot(inner, pc[9]));
            NEXT(12);
        }
    }
// All forms of a member read are 6 words long, so one can take the place of another without moving
// any code. A miss goes to opGetMember, where GetMember is handed pc and with it the words of this
// instruction.
opGetOwn : {
    const ScriptValue& object = B;
    if (HasShape(object, pc[2])) [[likely]] {
        Copy(A, Slot(object, pc[3]));
        NEXT(6);
    }
    goto opGetMember;
}
// The member was not found in the object itself but in what it inherits from, so word 3 points
// straight at the value instead of holding an offset. It may be used only after InheritsAsBefore
// has agreed. A miss falls into opGetMember.
opGetInherited : {
    const ScriptValue& object = B;
    if (InheritsAsBefore(object, pc)) {
        Copy(A, *pc[3].value);
        NEXT(6);
    }
}
opGetMember:
    LEAVE(0);
    GetMember(pc, A, B, SCRIPT);
    NEXT(6);

// Only a plain instance is written here, and its count of changes is left alone. SetEntry below
// takes whatever has the remembered shape and does count. Both are 5 words long, like SetNew and
// SetMember, and end in opSetMember on a miss.
opSetOwn : {
    const ScriptValue& object = A;
    if (Mostly(IsPlainInstance(object)) && HasShape(object, pc[2])) {
        Copy(Slot(object, pc[3]), B);
        NEXT(5);
    }
    goto opSetMember;
}
opSetEntry : {
    const ScriptValue& object = A;
    if (HasShape(object, pc[2])) [[likely]] {
        ++Instance(object).changes;
        Copy(Slot(object, pc[3]), B);
        NEXT(5);
    }
    goto opSetMember;
}
// Adds a member the object does not have yet. Word 2 is the shape before, word 3 the byte offset
// of the new slot, word 4 the shape after. The slot must lie within the room already there: at 16
// bytes a value, a capacity of 4 is 64 bytes, so offset 48 is taken here and 64 goes to SetMember.
opSetNew : {
    const ScriptValue& object = A;
    if (IsPlainInstance(object) && Instance(object).shape == pc[2].pointer &&
        pc[3].bits < Instance(object).SlotCapacity() * sizeof(ScriptValue)) {
        // The slot is raw memory so far. Copy would release an old value that does not exist,
        // hence the construction in place. The shape is changed afterwards, so that it does not
        // name the member before the slot holds a value.
        new (&Slot(object, pc[3])) ScriptValue(B);
        Instance(object).shape = pc[4].shape;
        NEXT(5);
    }
}
opSetMember:
    LEAVE(0);
    SetMember(pc, A, B);
    NEXT(5);

// The quick way is an array with a key inside its length. When the object is a map, GetIndex turns
// into GetEntry for the next runs, while this run is still finished by ReadIndex. The test of the
// op is there because the macro also makes GetIndexKept, which keeps its form.
#define GET_INDEX(name, opcode)                                                                             \
    op##name : {                                                                                            \
        const ScriptValue &object = B, &key = C;                                                            \
        uint32_t index;                                                                                     \
        if (Mostly(Is(object, ClassMark::Array)) && IsIndex(key, Array(object).length, index)) [[likely]] { \
            Copy(A, Array(object).items[index]);                                                            \
            NEXT(1);                                                                                        \
        }                                                                                                   \
        if (Is(object, ClassMark::Map) && pc->op == LinkedOp::GetIndex) pc->op = LinkedOp::GetEntry;        \
        LEAVE(0);                                                                                           \
        ReadIndex(A, object, key, SCRIPT, opcode);                                                          \
        NEXT(1);                                                                                            \
    }
    GET_INDEX(GetIndex, "LoadValueObject")
    GET_INDEX(GetIndexKept, "LoadValueObjectDup")

opGetEntry : {
    // The counterpart of GetIndex for maps. A map without the key goes to ReadIndex and the form
    // stays. Anything but a map turns the instruction back into GetIndex and dispatches it again.
    // The two cannot send each other round in circles, because GetIndex finishes the instruction
    // itself whatever the object is.
    const ScriptValue &object = B, &key = C;
    if (const ScriptValue* entry = EntryOf(object, key)) [[likely]] {
        Copy(A, *entry);
        NEXT(1);
    }
    if (Is(object, ClassMark::Map)) {
        LEAVE(0);
        ReadIndex(A, object, key, SCRIPT, "LoadValueObject");
        NEXT(1);
    }
    pc->op = LinkedOp::GetIndex;
    DISPATCH();
}

opSetIndex : {
    const ScriptValue &object = A, &key = B;
    uint32_t index;
    if (Mostly(Is(object, ClassMark::Array)) && IsIndex(key, Array(object).length, index)) [[likely]] {
        Copy(Array(object).items[index], C);
        NEXT(1);
    }
    // Appends to an array that has room. With length 3 and capacity 4 the key 3 passes both tests,
    // the value is constructed in items[3], which held none, and the length becomes 4. The key 4
    // then fails the test against the capacity and is left to Operators::SetMember, as is a key
    // that would leave a gap.
    if (Is(object, ClassMark::Array) && IsIndex(key, Array(object).capacity, index) &&
        index == static_cast<uint32_t>(Array(object).length)) {
        new (Array(object).items + Array(object).length++) ScriptValue(C);
        NEXT(1);
    }
    // The change of form serves the next runs; this store is still done by the general call below.
    if (Is(object, ClassMark::Map)) pc->op = LinkedOp::SetEntryAt;
    LEAVE(0);
    Operators::SetMember(object, key, C);
    NEXT(1);
}
opSetEntryAt : {
    const ScriptValue &object = A, &key = B;
    // Only an existing entry is replaced here, and the change is counted on the map. A new key
    // goes to Operators::SetMember, and an object that is no map turns the instruction back into
    // SetIndex.
    if (ScriptValue* entry = EntryOf(object, key)) [[likely]] {
        ++Map(object).changes;
        Copy(*entry, C);
        NEXT(1);
    }
    if (Is(object, ClassMark::Map)) {
        LEAVE(0);
        Operators::SetMember(object, key, C);
        NEXT(1);
    }
    pc->op = LinkedOp::SetIndex;
    DISPATCH();
}

// b is a flag here. When it is set, the value in C goes along as the object the closure is bound
// to; otherwise a null pointer tells that there is none.
opNewClosure:
    LEAVE(0);
    NewClosure(*frame, pc[1].operand, A, pc->b ? &C : nullptr);
    NEXT(2);
opNewClass:
    LEAVE(0);
    NewClass(*frame, pc[1].operand, A);
    NEXT(2);
// c is the number of values, which lie in consecutive registers from A on.
opNewArray:
    LEAVE(0);
    NewArray(SCRIPT, &A, pc->c);
    NEXT(1);
// The length of this instruction varies: two words and one more for each value, so a record of
// three values takes five.
opNewRecord:
    LEAVE(0);
    NewRecord(SCRIPT, pc, &A, pc->c);
    NEXT(2 + pc->c);
opNewMap:
    LEAVE(0);
    NewMap(SCRIPT, &A, pc->c, pc->b);
    NEXT(1);

// The tag is copied before A is written, so A and B may be the same register. True and false are
// settled here; all other values, null among them, go through Operators::FlagNot.
opNot : {
    const uint8_t tag = B.valueType();
    if (tag == ScriptValue::trueValueType || tag == ScriptValue::falseValueType) {
        PutTruth(A, tag == ScriptValue::falseValueType);
        NEXT(1);
    }
    LEAVE(0);
    Compute(Operators::FlagNot, A, B);
    NEXT(1);
}
// Word 1 holds the function as a bare pointer. The type in the cast has to be that of the function
// stored there, for nothing checks it: one operand here, two in opBinary.
opUnary:
    LEAVE(0);
    Compute(reinterpret_cast<ScriptValue (*)(const ScriptValue&)>(const_cast<void*>(pc[1].pointer)), A, B);
    NEXT(2);
opBinary:
    LEAVE(0);
    Compute(reinterpret_cast<Operation>(const_cast<void*>(pc[1].pointer)), A, B, C);
    NEXT(2);

// `first` and the last argument deal with two registers in ways of their own, before and behind that for two doubles.
#define ARITHMETIC(name, slow, expression, first, ...)                    \
    op##name : {                                                          \
        const ScriptValue &left = B, &right = C;                          \
        first if (IsNumber(left) && IsNumber(right)) [[likely]] {         \
            const double l = left.doubleValue(), r = right.doubleValue(); \
            PutNumber(A, expression);                                     \
            NEXT(1);                                                      \
        }                                                                 \
        __VA_ARGS__                                                       \
        LEAVE(0);                                                         \
        slow(A, left, right);                                             \
        NEXT(1);                                                          \
    }                                                                     \
    op##name##Number : {                                                  \
        const ScriptValue& left = B;                                      \
        const double r = pc[1].number;                                    \
        if (IsNumber(left)) [[likely]] {                                  \
            const double l = left.doubleValue();                          \
            PutNumber(A, expression);                                     \
            NEXT(2);                                                      \
        }                                                                 \
        LEAVE(0);                                                         \
        WithNumber<slow>(A, left, r);                                     \
        NEXT(2);                                                          \
    }                                                                     \
    opNumber##name : {                                                    \
        const ScriptValue& right = B;                                     \
        const double l = pc[1].number;                                    \
        if (IsNumber(right)) [[likely]] {                                 \
            const double r = right.doubleValue();                         \
            PutNumber(A, expression);                                     \
            NEXT(2);                                                      \
        }                                                                 \
        LEAVE(0);                                                         \
        NumberWith<slow>(A, l, right);                                    \
        NEXT(2);                                                          \
    }

// Integers wrap around, as their bits do.
#define INTEGERS(sign)                                     \
    if (left.word == LongWord && right.word == LongWord) { \
        Put(A, LongWord, left.bits sign right.bits);       \
        NEXT(1);                                           \
    }

// It is mostly an index, and so it gets its hint.
#define WHOLE_REMAINDER                                                                               \
    if (uint32_t whole, divisor; IsWhole(left, whole) && IsSmallDivisor(right, divisor)) [[likely]] { \
        PutWhole(A, WholeRemainder(whole, divisor));                                                  \
        NEXT(1);                                                                                      \
    }

    // Each line makes three instructions: two registers, a register with a constant on its right,
    // and a constant with a register on its right. The sides are kept apart because subtraction,
    // division and remainder depend on them, and joining texts does too. Two doubles are computed
    // in place, and for Add, Subtract and Multiply two integers as well. Divide has no such
    // branch, so two integers go to the slow function, as do mixed operands.
    ARITHMETIC(Add, Plus, l + r, , INTEGERS(+))
    ARITHMETIC(Subtract, Minus, l - r, , INTEGERS(-))
    ARITHMETIC(Multiply, Multiply, l * r, , INTEGERS(*))
    ARITHMETIC(Divide, Divide, l / r, )
    ARITHMETIC(
        Modulo, Modulo, Remainder(l, r), WHOLE_REMAINDER,
        if (double rest; IsNumber(left) && right.valueType() == ScriptValue::longValueType &&
                         IsWholeRemainder(left.doubleValue(), right.longValue(), rest)) {
            // A double divided by an integer leaves a double, although the divisor is an integer:
            // 7.0 % 4 gives 3.0.
            PutNumber(A, rest);
            NEXT(1);
        })

#define MEMBERS(name, slow, sign)                                                         \
    op##name##RegisterMember : {                                                          \
        const ScriptValue &left = B, &object = C;                                         \
        if (OWN(object, 1) && IsNumber(left)) [[likely]] {                                \
            if (const ScriptValue& right = SLOT(object, 1); IsNumber(right)) [[likely]] { \
                PutNumber(A, left.doubleValue() sign right.doubleValue());                \
                NEXT(4);                                                                  \
            }                                                                             \
        }                                                                                 \
        LEAVE(0);                                                                         \
        ComputeWithMembers(*frame, pc, slow, A, left, 0, object, 1);                      \
        NEXT(4);                                                                          \
    }                                                                                     \
    op##name##MemberRegister : {                                                          \
        const ScriptValue &object = B, &right = C;                                        \
        if (OWN(object, 1) && IsNumber(right)) [[likely]] {                               \
            if (const ScriptValue& left = SLOT(object, 1); IsNumber(left)) [[likely]] {   \
                PutNumber(A, left.doubleValue() sign right.doubleValue());                \
                NEXT(4);                                                                  \
            }                                                                             \
        }                                                                                 \
        LEAVE(0);                                                                         \
        ComputeWithMembers(*frame, pc, slow, A, object, 1, right, 0);                     \
        NEXT(4);                                                                          \
    }                                                                                     \
    op##name##MemberNumber : {                                                            \
        const ScriptValue& object = B;                                                    \
        if (OWN(object, 1)) [[likely]] {                                                  \
            if (const ScriptValue& left = SLOT(object, 1); IsNumber(left)) [[likely]] {   \
                PutNumber(A, left.doubleValue() sign pc[4].number);                       \
                NEXT(5);                                                                  \
            }                                                                             \
        }                                                                                 \
        LEAVE(0);                                                                         \
        ComputeWithNumber(*frame, pc, slow, A, object);                                   \
        NEXT(5);                                                                          \
    }                                                                                     \
    op##name##MemberMember : {                                                            \
        const ScriptValue &leftObject = B, &rightObject = C;                              \
        if (OWN(leftObject, 1) && OWN(rightObject, 4)) [[likely]] {                       \
            const ScriptValue &left = SLOT(leftObject, 1), &right = SLOT(rightObject, 4); \
            if (IsNumber(left) && IsNumber(right)) [[likely]] {                           \
                PutNumber(A, left.doubleValue() sign right.doubleValue());                \
                NEXT(7);                                                                  \
            }                                                                             \
        }                                                                                 \
        LEAVE(0);                                                                         \
        ComputeWithMembers(*frame, pc, slow, A, leftObject, 1, rightObject, 4);           \
        NEXT(7);                                                                          \
    }                                                                                     \
    op##name##MembersToMember : {                                                         \
        const ScriptValue &leftObject = B, &rightObject = C;                              \
        if (REPLACES(7) && OWN(leftObject, 1) && OWN(rightObject, 4)) [[likely]] {        \
            const ScriptValue &left = SLOT(leftObject, 1), &right = SLOT(rightObject, 4); \
            if (IsNumber(left) && IsNumber(right)) [[likely]] {                           \
                const ScriptValue& object = R(pc[7].a);                                   \
                ++Instance(object).changes;                                               \
                PutNumber(SLOT(object, 8), left.doubleValue() sign right.doubleValue());  \
                NEXT(12);                                                                 \
            }                                                                             \
        }                                                                                 \
        goto op##name##MemberMember;                                                      \
    }                                                                                     \
    op##name##ToMember : {                                                                \
        const ScriptValue &object = B, &right = C;                                        \
        if (OWN(object, 1) && IsNumber(right)) [[likely]] {                               \
            if (ScriptValue& member = SLOT(object, 1); IsNumber(member)) [[likely]] {     \
                ++Instance(object).changes;                                               \
                RenewNumber(member, member.doubleValue() sign right.doubleValue());       \
                NEXT(5);                                                                  \
            }                                                                             \
        }                                                                                 \
        LEAVE(0);                                                                         \
        ChangeMember(*frame, pc, slow, object, right, 4);                                 \
        NEXT(5);                                                                          \
    }                                                                                     \
    op##name##NumberToMember : {                                                          \
        const ScriptValue& object = B;                                                    \
        if (OWN(object, 1)) [[likely]] {                                                  \
            if (ScriptValue& member = SLOT(object, 1); IsNumber(member)) [[likely]] {     \
                ++Instance(object).changes;                                               \
                RenewNumber(member, member.doubleValue() sign pc[4].number);              \
                NEXT(6);                                                                  \
            }                                                                             \
        }                                                                                 \
        LEAVE(0);                                                                         \
        ChangeMemberByNumber(*frame, pc, slow, object);                                   \
        NEXT(6);                                                                          \
    }

    MEMBERS(Add, Plus, +)
    MEMBERS(Subtract, Minus, -)
    MEMBERS(Multiply, Multiply, *)
    MEMBERS(Divide, Divide, /)

#define INDEXES(name, slow, sign)                                                                       \
    op##name##RegisterIndex : {                                                                         \
        const ScriptValue &left = B, &object = C, &key = R(pc[1].a);                                    \
        if (const ScriptValue* right = Element(object, key); right && IsNumber(left)) [[likely]] {      \
            PutNumber(A, left.doubleValue() sign right->doubleValue());                                 \
            NEXT(2);                                                                                    \
        }                                                                                               \
        LEAVE(1);                                                                                       \
        ComputeWithIndex(*frame, pc, slow, A, object, key, &left, nullptr);                             \
        NEXT(2);                                                                                        \
    }                                                                                                   \
    op##name##IndexRegister : {                                                                         \
        const ScriptValue &object = B, &right = C, &key = R(pc[1].a);                                   \
        if (const ScriptValue* left = Element(object, key); left && IsNumber(right)) [[likely]] {       \
            PutNumber(A, left->doubleValue() sign right.doubleValue());                                 \
            NEXT(2);                                                                                    \
        }                                                                                               \
        LEAVE(1);                                                                                       \
        ComputeWithIndex(*frame, pc, slow, A, object, key, nullptr, &right);                            \
        NEXT(2);                                                                                        \
    }                                                                                                   \
    op##name##IndexNumber : {                                                                           \
        const ScriptValue &object = B, &key = C;                                                        \
        if (const ScriptValue* left = Element(object, key)) [[likely]] {                                \
            PutNumber(A, left->doubleValue() sign pc[1].number);                                        \
            NEXT(2);                                                                                    \
        }                                                                                               \
        LEAVE(1);                                                                                       \
        ComputeWithIndex(*frame, pc, slow, A, object, key, nullptr, nullptr);                           \
        NEXT(2);                                                                                        \
    }                                                                                                   \
    op##name##ToIndex : {                                                                               \
        const ScriptValue &object = A, &key = B, &right = C;                                            \
        if (ScriptValue* element = IsNumber(right) ? Element<true>(object, key) : nullptr) [[likely]] { \
            RenewNumber(*element, element->doubleValue() sign right.doubleValue());                     \
            NEXT(3);                                                                                    \
        }                                                                                               \
        LEAVE(1);                                                                                       \
        ChangeElement(*frame, pc, slow, object, key, &right);                                           \
        NEXT(3);                                                                                        \
    }                                                                                                   \
    op##name##NumberToIndex : {                                                                         \
        const ScriptValue &object = A, &key = B;                                                        \
        if (ScriptValue* element = Element<true>(object, key)) [[likely]] {                             \
            RenewNumber(*element, element->doubleValue() sign pc[1].number);                            \
            NEXT(3);                                                                                    \
        }                                                                                               \
        LEAVE(1);                                                                                       \
        ChangeElement(*frame, pc, slow, object, key, nullptr);                                          \
        NEXT(3);                                                                                        \
    }

    INDEXES(Add, Plus, +)
    INDEXES(Subtract, Minus, -)
    INDEXES(Multiply, Multiply, *)
    INDEXES(Divide, Divide, /)

#define CELL(name, slow, sign, Kind, cell)                                                          \
    op##name##To##Kind : {                                                                          \
        ScriptValue& value = (cell).value;                                                          \
        const ScriptValue& right = B;                                                               \
        if (IsNumber(value) && IsNumber(right)) [[likely]] {                                        \
            RenewNumber(value, value.doubleValue() sign right.doubleValue());                       \
            NEXT(1);                                                                                \
        }                                                                                           \
        LEAVE(0);                                                                                   \
        ChangeCell(slow, value, right);                                                             \
        NEXT(1);                                                                                    \
    }                                                                                               \
    op##name##NumberTo##Kind : {                                                                    \
        ScriptValue& value = (cell).value;                                                          \
        if (IsNumber(value)) [[likely]] {                                                           \
            RenewNumber(value, value.doubleValue() sign pc[1].number);                              \
            NEXT(2);                                                                                \
        }                                                                                           \
        LEAVE(0);                                                                                   \
        ChangeCellByNumber(slow, value, pc[1].number);                                              \
        NEXT(2);                                                                                    \
    }                                                                                               \
    op##name##IndexTo##Kind : {                                                                     \
        ScriptValue& value = (cell).value;                                                          \
        const ScriptValue &object = B, &key = C;                                                    \
        if (const ScriptValue* right = Element(object, key); right && IsNumber(value)) [[likely]] { \
            RenewNumber(value, value.doubleValue() sign right->doubleValue());                      \
            NEXT(2);                                                                                \
        }                                                                                           \
        LEAVE(1);                                                                                   \
        ChangeCellByIndex(*frame, pc, slow, value, object, key);                                    \
        NEXT(2);                                                                                    \
    }
#define CELLS(name, slow, sign)                                               \
    CELL(name, slow, sign, Cell, CellIn(A))                                   \
    CELL(name, slow, sign, Outer, *frame->cells[pc->a])                       \
    op##name##OuterToOuter : {                                                \
        const ScriptValue& right = frame->cells[pc->b]->value;                \
        ScriptValue& value = frame->cells[pc[1].a]->value;                    \
        if (IsNumber(value) && IsNumber(right)) [[likely]] {                  \
            RenewNumber(value, value.doubleValue() sign right.doubleValue()); \
            NEXT(2);                                                          \
        }                                                                     \
        pc->op = LinkedOp::GetOneOuter;                                       \
        DISPATCH();                                                           \
    }

    CELLS(Add, Plus, +)
    CELLS(Subtract, Minus, -)
    CELLS(Multiply, Multiply, *)
    CELLS(Divide, Divide, /)

#define WHOLE(name, sign)                                                                                \
    op##name##Whole : {                                                                                  \
        const ScriptValue& left = B;                                                                     \
        const auto hint = static_cast<int64_t>(left.word) >> 32, result = hint sign pc->c;               \
        if (IsNumber(left) && Mostly(std::min(hint, result) > 0)) {                                      \
            Put(A, NumberWord | result << 32, std::bit_cast<uint64_t>(static_cast<double>(result - 1))); \
            NEXT(2);                                                                                     \
        }                                                                                                \
        if (IsNumber(left)) {                                                                            \
            PutNumber(A, left.doubleValue() sign pc[1].number);                                          \
            NEXT(2);                                                                                     \
        }                                                                                                \
        goto op##name##Number;                                                                           \
    }
    WHOLE(Add, +)
    WHOLE(Subtract, -)

opModuloWhole : {
    // The remainder by a constant whole number. Word 1 is the divisor as an integer, and word 2
    // goes with it into RemainderBy. With 17 on the left and 5 in word 1 the result is 2, written
    // with its hint. A left side that IsWhole refuses gets the divisor as a double and takes the
    // general way.
    const ScriptValue& left = B;
    if (uint32_t whole; IsWhole(left, whole)) [[likely]] {
        PutWhole(A, RemainderBy(whole, pc[1].bits, pc[2].bits));
        NEXT(3);
    }
    LEAVE(0);
    WithNumber<Modulo>(A, left, static_cast<double>(static_cast<int64_t>(pc[1].bits)));
    NEXT(3);
}

// Jumps when the comparison comes out as wanted. The length of an array is an integer, and a counter mostly a double.
#define JUMP_IF(left, sign, right, name, wanted, place, words)               \
    if (IsNumber(left) && IsNumber(right)) {                                 \
        if ((left.doubleValue() sign right.doubleValue()) == wanted) JUMP(); \
    } else if (left.word == LongWord && right.word == LongWord) {            \
        if ((left.longValue() sign right.longValue()) == wanted) JUMP();     \
    } else if (double l, r; AsDouble(left, l) && AsDouble(right, r)) {       \
        if ((l sign r) == wanted) JUMP();                                    \
    } else {                                                                 \
        LEAVE(place);                                                        \
        if (Operators::name(left, right) == wanted) JUMP();                  \
    }                                                                        \
    NEXT(words);

// A jump back is attended to before its test, as in the stack code.
#define ORDER_JUMP(jump, name, sign, wanted, back)                                 \
    op##jump : {                                                                   \
        if (back) ATTEND(1);                                                       \
        const ScriptValue &left = A, &right = B;                                   \
        JUMP_IF(left, sign, right, name, wanted, 0, 2)                             \
    }                                                                              \
    op##jump##Number : {                                                           \
        if (back) ATTEND(1);                                                       \
        const ScriptValue& left = A;                                               \
        if (double l; AsDouble(left, l)) {                                         \
            if ((l sign pc[2].number) == wanted) JUMP();                           \
            NEXT(3);                                                               \
        }                                                                          \
        LEAVE(0);                                                                  \
        if (HoldsForNumber<Operators::name>(left, pc[2].number) == wanted) JUMP(); \
        NEXT(3);                                                                   \
    }

// Each line makes the comparison that yields a value and three kinds of jump, each against a
// register or a constant. JumpUnless is not the same as a jump on the opposite comparison: NaN < 5
// is false, so JumpUnlessLess jumps, while JumpIfGreaterOrEqual does not, since NaN >= 5 is false
// too. One must not be replaced by the other. LoopIf is the form for jumps back and looks at
// Heap::attention first.
#define ORDER(name, sign)                                             \
    op##name : {                                                      \
        const ScriptValue &left = B, &right = C;                      \
        if (IsNumber(left) && IsNumber(right)) [[likely]] {           \
            PutTruth(A, left.doubleValue() sign right.doubleValue()); \
            NEXT(1);                                                  \
        }                                                             \
        LEAVE(0);                                                     \
        PutTruth(A, Operators::name(left, right));                    \
        NEXT(1);                                                      \
    }                                                                 \
    ORDER_JUMP(JumpIf##name, name, sign, true, false)                 \
    ORDER_JUMP(JumpUnless##name, name, sign, false, false)            \
    ORDER_JUMP(LoopIf##name, name, sign, true, true)

    ORDER(Less, <)
    ORDER(LessOrEqual, <=)
    ORDER(Greater, >)
    ORDER(GreaterOrEqual, >=)

#define EQUALITY(name, words, left, right, then)  \
    op##name : {                                  \
        bool equal;                               \
        if (!IsEqualAtOnce(left, right, equal)) { \
            LEAVE(0);                             \
            equal = Equal(left, right);           \
        }                                         \
        then;                                     \
        NEXT(words);                              \
    }

    EQUALITY(Equal, 1, B, C, PutTruth(A, equal))
    EQUALITY(NotEqual, 1, B, C, PutTruth(A, !equal))
    EQUALITY(JumpIfEqual, 2, A, B, if (equal) JUMP())
    EQUALITY(JumpIfNotEqual, 2, A, B, if (!equal) JUMP())
#define EQUAL_NUMBER(name, sign)                                                    \
    op##name : {                                                                    \
        const ScriptValue& left = A;                                                \
        if (IsNumber(left)) [[likely]] {                                            \
            if (left.doubleValue() sign pc[2].number) JUMP();                       \
            NEXT(3);                                                                \
        }                                                                           \
        LEAVE(0);                                                                   \
        if (true sign HoldsForNumber<Operators::Equal>(left, pc[2].number)) JUMP(); \
        NEXT(3);                                                                    \
    }
    EQUAL_NUMBER(JumpIfEqualNumber, ==)
    EQUAL_NUMBER(JumpIfNotEqualNumber, !=)

    EQUALITY(JumpIfEqualConstant, 3, A, *pc[2].value, if (equal) JUMP())
    EQUALITY(JumpIfNotEqualConstant, 3, A, *pc[2].value, if (!equal) JUMP())

    // Only a script object may say that it equals null.
opJumpIfNull : {
    const ScriptValue& left = A;
    // The whole word is compared, hint half included. That works because null is written with the
    // bare type and nothing above it.
    if (left.word == ScriptValue::nullValueType) JUMP();
    if (!left.IsScriptObject()) NEXT(2);
    LEAVE(0);
    if (Equal(left, ScriptValue::Null)) JUMP();
    NEXT(2);
}
// The mirror of JumpIfNull, with the two cheap answers swapped: null goes on, and a value that is
// no script object jumps without being asked.
opJumpIfNotNull : {
    const ScriptValue& left = A;
    if (left.word == ScriptValue::nullValueType) NEXT(2);
    if (!left.IsScriptObject()) JUMP();
    LEAVE(0);
    if (!Equal(left, ScriptValue::Null)) JUMP();
    NEXT(2);
}

// The jump back of a loop falls into the plain jump after looking at Heap::attention. Without that
// look, a loop that makes no calls would run on however long attention is wanted.
opLoop:
    ATTEND(0);
opJump:
    JUMP();
opCheckpoint:
    ATTEND(0);
    NEXT(1);
// Two pairs of tests that must not be mixed. This pair asks Operators::IsFalse, and one jumps
// exactly when the other does not. The pair below asks for the truth values themselves, as
// FalseLoadFalse and TrueLoadTrue of the stack code do, so a number such as 3 passes both without
// a jump.
opJumpIfFalsy:
    if (Operators::IsFalse(A)) JUMP();
    NEXT(2);
opJumpIfTruthy:
    if (!Operators::IsFalse(A)) JUMP();
    NEXT(2);
opJumpIfFalse:
    if (A.IsFalse()) JUMP();
    NEXT(2);
opJumpIfTrue:
    if (A.IsTrue()) JUMP();
    NEXT(2);

// The end of a counting loop in one instruction of three words: add the step, look at
// Heap::attention, jump back while the end is not passed. The end itself still gets its round. The
// words also stand for these steps in LEAVE and ATTEND: 0 for the sum, 1 for the attention, 2 for
// the comparison.
opForLoop : {
    ScriptValue& counter = A;
    const ScriptValue &end = B, &step = C;
    // By ones it counts in the hint, which is the next number already: no round waits for a sum of doubles.
    const bool byOne = step.word == HintedWord(1);
    // The counter's hint is its number plus one. At 4.0 the hint is 5, so 5.0 is written and the
    // hint becomes 6. Zero or less means there is no usable hint. The same test catches the end of
    // the range: once the counter is 2147483647.0, its hint has run over into the negative, and
    // the next round adds doubles instead.
    const auto next = static_cast<int32_t>(counter.word >> 32);
    // Wanted attention also closes this way, because it has no ATTEND of its own; the general way
    // below does.
    if (Mostly(byOne) && IsNumber(counter) && Mostly(next > 0) && IsNumber(end) && Mostly(!Heap::attention)) {
        counter.word += HintedWord(1) - HintedWord(0);
        counter.bits = std::bit_cast<uint64_t>(static_cast<double>(next));
        if (Mostly(end.doubleValue() >= next)) JUMP();
        NEXT(3);
    }
    if (IsNumber(counter) && IsNumber(step)) {
        const double number = step.doubleValue() + counter.doubleValue();
        // The old hint belongs to the old number and must go, or later whole-number arithmetic
        // would compute with it. A new one is worked out only when counting by ones. The fields
        // may be written directly, since a number owns nothing that would have to be released.
        counter.word = NumberWord;
        counter.bits = std::bit_cast<uint64_t>(number);
        if (byOne) counter.word |= uint64_t{IndexHint(number)} << 32;
    } else if (counter.word == LongWord && step.word == LongWord) {
        counter.bits += step.bits;
    } else {
        LEAVE(0);
        // The counter is the result and also the right operand. The step stands on the left here
        // as in the sum of doubles above, which matters when Plus joins texts.
        Plus(counter, step, counter);
    }
    ATTEND(1);
    JUMP_IF(end, >=, counter, GreaterOrEqual, true, 2, 3)
}

// One step of a loop over items whose iterator is a built-in function marked as a step. NextItem
// is called directly instead of through a call: when it returns false the loop is left by the
// target in word 1, otherwise control goes on at the target in word 2. Any other callee makes this
// instruction do nothing, and the code right behind its three words takes over.
opEachStep : {
    const ScriptValue& callee = A;
    if (Is(callee, ClassMark::HandleFunction) && callee.Cell()->marks & ClassMark::Step) [[likely]] {
        LEAVE(0);
        if (!NextItem(static_cast<ScriptHandleFunction&>(callee.scriptValue()))) JUMP();
        pc = pc[2].target;
        DISPATCH();
    }
    NEXT(3);
}

// Each way of calling sets up the same three things for the shared code at call: window at the
// first argument, with the receiver right behind the last; count; and callee. It also moves pc
// behind its own words first. Here the receiver is null, and it is written before the callee is
// read, so B must not be the register behind the arguments.
opCallValue:
    window = &A;
    count = pc->c;
    callee = &B;
    Put(window[count], ScriptValue::nullValueType, 0);
    pc += 1;
    goto call;
opCall:
    window = &A;
    count = pc->c;
    callee = &B;
    // The receiver has to come to window[count]. If it is there already, nothing is moved. If the
    // callee lies there, it is taken one register further first, or the receiver would overwrite
    // it. With two arguments and the callee in window[2], the callee goes to window[3] and the
    // receiver to window[2].
    if (const ScriptValue& receiver = R(pc[1].a); &receiver != &window[count]) {
        if (callee == &window[count]) {
            Take(window[count + 1], window[count]);
            callee = &window[count + 1];
        }
        Copy(window[count], receiver);
    }
    pc += 2;
    goto call;
// As with GetGlobalByName, the instruction is resolved once and falls into the op it becomes. It
// is left with word 2, its last one, so next already lies behind the call.
opCallGlobalByName:
    LEAVE(2);
    ResolveGlobal(*frame, pc, LinkedOp::CallGlobal, Opcode::LoadGlobal);
opCallGlobal:
    window = &A;
    count = pc->c;
    // The function is called where it lies in the global table, without a copy in a register.
    callee = &static_cast<const ScriptGlobal*>(pc[2].pointer)->objects[pc[1].operand];
    Put(window[count], ScriptValue::nullValueType, 0);
    pc += 3;
    goto call;
// In this and the following calls of a member the object already lies behind the arguments, where
// it serves as the receiver too. They are all 7 words long, so that one can replace another in
// place.
opCallInherited : {
    window = &A;
    count = pc->c;
    const ScriptValue& object = window[count];
    if (InheritsAsBefore(object, pc)) {
        callee = pc[3].value;
        pc += 7;
        goto call;
    }
    goto opCallMember;
}
opCallBuiltIn:
    window = &A;
    count = pc->c;
    // The method is remembered for one type of value and one state of ScriptType::epoch. If either
    // differs, the remembered pointer is not used and the method is looked up again.
    if (window[count].valueType() == pc[2].bits && pc[5].bits == ScriptType::epoch) [[likely]] {
        callee = pc[3].value;
        pc += 7;
        goto call;
    }
    goto opCallMember;
opCallOwn : {
    window = &A;
    count = pc->c;
    const ScriptValue& object = window[count];
    if (HasShape(object, pc[2])) [[likely]] {
        callee = &Slot(object, pc[3]);
        pc += 7;
        goto call;
    }
}
// The place where all calls of members end when nothing remembered fits. FindCallee is given the
// register behind the receiver for the function it finds, so window[count + 1] has to be free. It
// is handed pc as well, and pc must still be at the start of the instruction then; it moves on
// only afterwards.
opCallMember:
    window = &A;
    count = pc->c;
    LEAVE(0);
    FindCallee(pc, window[count + 1], window[count], SCRIPT);
    callee = &window[count + 1];
    pc += 7;
    goto call;

// `pc` is behind the call.
call:
    if (Is(*callee, ClassMark::ScriptFunction)) [[likely]] {
        auto& function = static_cast<ScriptScriptFunction&>(callee->scriptValue());
        const LinkedStart* entry = &function.entry;
        // The quick way needs exactly the number of arguments the function was linked for.
        // Otherwise Prepare sees to the window and names the place to start at, or returns null
        // when the call has to go the general way. The branch for bound functions is passed over
        // in that case, so a bound receiver is up to Prepare.
        if (entry->exactArguments != count) [[unlikely]] {
            LEAVE(-1);
            entry = Prepare(function, window, count);
            if (!entry) goto callOther;
        } else if (Is(*callee, ClassMark::Bound)) [[unlikely]] {
            // The object the function is bound to replaces whatever receiver the call brought
            // along.
            Copy(window[count], static_cast<ScriptScriptBindFunction&>(function).bindObject);
        }
        // The return reads next from this record, so it must be stored before pc is set to the
        // start of the called function.
        frame->next = pc;
        // Tested before the step up, so the record at index ValueCacheLength is the last one used.
        // FailTooDeep must not come back, for the lines behind it would fill a record beyond that.
        if (frame == machine.frames + ScriptContext::ValueCacheLength) [[unlikely]] {
            LEAVE(-1);
            function.context->FailTooDeep();
        }
        ++frame;
        // The arguments are not copied: the new window starts right on them. With two arguments
        // they are registers 0 and 1 of the called function, and the receiver is register 2.
        // Register 0 is also the caller's A, which is how the result gets back.
        base = reinterpret_cast<char*>(window);
        pc = entry->start;
        frame->base = base;
        frame->function = function.linked;
        frame->cells = function.cells;
        // The furthest point any window has reached. It only grows here, and a return does not
        // lower it, because values left behind by finished calls still lie below it.
        if (base + entry->frameBytes > machine.behindLast) machine.behindLast = base + entry->frameBytes;
        // The new record is complete by now, so it can be left like any other, standing before its
        // first instruction. Looking here as well as in loops means that deep recursion without a
        // loop also notices Heap::attention.
        ATTEND(-1);
        DISPATCH();
    }
    if (Is(*callee, ClassMark::HandleFunction)) {
        const auto& function = static_cast<ScriptHandleFunction&>(callee->scriptValue());
        // The length is answered without a call. When there are no arguments, window[0] and
        // window[count] are one register, and the length takes the place of the array.
        if (function.isArrayLength && Is(window[count], ClassMark::Array)) {
            Put(window[0], LongWord, static_cast<uint64_t>(Array(window[count]).length));
            DISPATCH();
        }
        // This may be read even without arguments, for then the receiver lies there. Such a call
        // passes neither of the two tests on count and ends at callOther.
        if (!IsNumber(window[0])) goto callOther;
        // Functions from numbers to a number are called with no LEAVE before them, so the ones
        // stored in ofOneNumber and ofTwoNumbers must neither raise an error nor run a script. A
        // null pointer means that the function has no such form.
        if (count == 1 && function.ofOneNumber) {
            PutNumber(window[0], function.ofOneNumber(window[0].doubleValue()));
            DISPATCH();
        }
        if (count == 2 && function.ofTwoNumbers && IsNumber(window[1])) {
            PutNumber(window[0], function.ofTwoNumbers(window[0].doubleValue(), window[1].doubleValue()));
            DISPATCH();
        }
    }
// Everything without a quick way ends here, also values that are no functions at all. pc is
// already behind the call, hence -1, and the result is expected in window[0] as after the other
// calls.
callOther:
    LEAVE(-1);
    CallOther(*callee, window, count);
    DISPATCH();
// The descriptor is one of the script's 64-bit constants, and word 1 holds its index. For three
// arguments with the second one spread it is 3 << 8 | 2, that is 770: Count gives 3 and
// IsSpread(1) is true. NoRegister in the same word stands for a call without a receiver.
opCallSpread:
    LEAVE(0);
    CallSpread(&A, {frame->function->context.loaded.data.constLong[pc[1].operand]}, B,
               pc[1].a == NoRegister ? ScriptValue::Null : R(pc[1].a));
    NEXT(2);

// The result goes to register 0, which is the register where the caller expects it. It can be
// taken rather than copied, as no instruction of this function reads its registers again.
opReturn : {
    ScriptValue &result = A, &to = R(0);
    if (&result != &to) Take(to, result);
    --frame;
    // base and pc are the two things held outside the record, so both have to be fetched again
    // after the step down. The function and its cells follow from frame itself.
    base = frame->base;
    pc = frame->next;
    DISPATCH();
}
// The value is copied, since the cell may still be in use by others. Control then falls into
// opReturnFirst, which expects the result in register 0, so A has to be that register.
opReturnOuter:
    Copy(A, frame->cells[pc->b]->value);
opReturnFirst:
    --frame;
    base = frame->base;
    pc = frame->next;
    DISPATCH();
opReturnNull:
    Put(R(0), ScriptValue::nullValueType, 0);
    --frame;
    base = frame->base;
    pc = frame->next;
    DISPATCH();

// The only return statement of Run. A return from the record it was started with goes on at next
// of the record below, so that one has to lead to an Exit word.
opExit:
    return;
}

}  // namespace Quelba::Fast
