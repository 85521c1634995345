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

#include <cmath>
#include <cstdlib>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include "core/Numbers.h"
#include "script/Array.h"
#include "script/Function.h"
#include "script/Link.h"
#include "script/Map.h"
#include "script/Operators.h"
#include "script/RepeatedCall.h"
#include "script/Script.h"
#include "script/Type.h"
#include "script/library/Pairs.h"

namespace Quelba {
namespace {

// The whole tag word of a double without an index hint. Comparing a full word with it is stricter
// than IsNumber: a number that carries a hint in the upper half fails here, so the writers below
// replace its word as well and the old hint cannot outlive the number it belonged to.
constexpr uint64_t NumberWord = ScriptValue::doubleValueType;
// Stands in the second word of a spread call where the register of `this` would be; the callee
// then gets null as `this`.
constexpr uint16_t NoRegister = 0xFFFF;

// One activation. LEAVE and the calls both write `next` as one word past the place in question, so
// the same field serves as the return address and, less one, as the index into `places` when an
// error needs its position.
struct Frame {
    LinkedWord* next;  // the word behind the one that it stands at
    char* base;
    LinkedFunction* function;
    // Borrowed, not retained: the record just points at the closure's own array. IsRunning also
    // compares this pointer, to tell apart closures that share one linked function.
    const HeapRef<InternalValue>* cells;  // of the closure
};

// Memory and records of the machine. The registers come zeroed from calloc because Put looks at
// the old word of a register before it writes it, even on the first write. The first record stands
// for what is outside any run and has no function; activations use the records from index 1 up to
// ValueCacheLength.
struct Registers {
    // Never freed: the last values of a process may be destroyed after everything static.
    char* const first =
        static_cast<char*>(std::calloc((ScriptContext::ValueCacheLength + 1) * 512, sizeof(ScriptValue)));
    // A high-water mark: raised on entering a function and never lowered by a return, since a
    // return leaves values behind. ClearRegisters goes as far as this and then sets it back.
    char* behindLast = first;  // no register from here on was ever written
    Frame frames[ScriptContext::ValueCacheLength + 2] = {};
    Frame* running = frames;  // the innermost that called out
};

// The single instance for the process, shared by nested runs and not thread-local. It may
// therefore serve one thread at a time.
Registers machine;

// A program of one word. Entry::Run makes it the return address below the activation that it
// starts, so the last return jumps to opExit like to any other instruction and no return has to
// test whether it was the outermost.
LinkedWord exitCode[1] = {{.bits = static_cast<uint64_t>(LinkedOp::Exit)}};

// --- What the loop calls for less common cases. It makes no temporary values itself: they would cost it a register and
// the ways to clean them up.

// The values of two words are moved one by one: a 16-byte load just behind two 8-byte stores would wait for both.
[[gnu::always_inline]] inline void Put(ScriptValue& to, uint64_t word, uint64_t bits) {
    // The old word and cell are read before they are overwritten, and the release comes last:
    // destroying an object can set off more work, which must find the new value already in place.
    // The caller hands over a reference that it owns, so a counted value must have been retained
    // before.
    const uint64_t old = to.word;
    HeapCell* const cell = to.Cell();
    to.word = word;
    to.bits = bits;
    if (old & ScriptValue::Counted) [[unlikely]]
        cell->Release();
}
// Where a number goes there mostly was one.
[[gnu::always_inline]] inline void PutNumber(ScriptValue& to, double number) {
    // The full word is compared, so a number with a hint goes the other way and loses it. Were a
    // register that holds 3 with hint 4 to get just the bits of 7, IsIndex would still trust the
    // hint and pick element 3.
    if (to.word == NumberWord) [[likely]] {
        to.bits = std::bit_cast<uint64_t>(number);
    } else {
        Put(to, NumberWord, std::bit_cast<uint64_t>(number));
    }
}
// The tag alone says which truth value it is. Equality of truth values compares words and does not
// look at the bits.
[[gnu::always_inline]] inline void PutTruth(ScriptValue& to, bool value) {
    Put(to, value ? ScriptValue::trueValueType : ScriptValue::falseValueType, 0);
}
[[gnu::always_inline]] inline void Copy(ScriptValue& to, const ScriptValue& from) {
    // Both halves are read and the new value is retained before Put releases the old one. That
    // order carries copies such as `x = x.next`, where the source lies inside the object that the
    // target register may be the last to hold. A hint travels with its number, because a word with
    // a hint is copied whole.
    const uint64_t word = from.word, bits = from.bits;
    if (word == NumberWord && to.word == NumberWord) {
        to.bits = bits;
        return;
    }
    if (word & ScriptValue::Counted) reinterpret_cast<HeapCell*>(bits)->Retain();
    Put(to, word, bits);
}
// Leaves `from` null.
[[gnu::always_inline]] inline void Take(ScriptValue& to, ScriptValue& from) {
    // Moves the reference without touching its count. The source becomes null first, so that a
    // later write to it does not release what the target now owns.
    const uint64_t word = from.word, bits = from.bits;
    from.word = ScriptValue::nullValueType;
    Put(to, word, bits);
}

// Only the lower half of a number's tag word counts: the upper may hold an index hint.
[[gnu::always_inline]] inline bool IsNumber(const ScriptValue& value) {
    return static_cast<uint32_t>(value.word) == NumberWord;
}
[[gnu::always_inline]] inline bool Is(const ScriptValue& value, uint64_t classMark) {
    // The class marks of an object are repeated in the tag word, so its kind is known without
    // reading the object. With several bits in the mark, one that matches is enough: 0xFFFF asks
    // whether there is a class mark at all in these 16 bits.
    return value.word & classMark << ScriptValue::ClassMarkShift;
}
// Also for integers beside a double, which then count as one.
bool AsDouble(const ScriptValue& value, double& number) {
    // On false `number` is left unset. The callers first make sure that at least one side is a
    // double; two integers are left to Operators, which decides what integer arithmetic gives. A
    // large integer is rounded to the nearest double here.
    if (IsNumber(value)) {
        number = value.doubleValue();
    } else if (value.valueType() == ScriptValue::longValueType) {
        number = static_cast<double>(value.longValue());
    } else {
        return false;
    }
    return true;
}

// The tag word of a loop counter after a step, which is given as a difference of hints.
[[gnu::always_inline]] inline uint64_t StepHint(uint64_t word, uint64_t step) {
    // A hint is the index plus one in the upper half, and zero there means none. A counter of 3
    // has hint 4; a step of one adds 1 to the upper half and gives hint 5, index 4. Without a
    // hint, or when the sum leaves 64 bits, the plain number word comes back and IsIndex works
    // from the number itself.
    if (!(word >> 32) || __builtin_add_overflow(word, step, &word)) return NumberWord;
    return word;
}

using Arithmetic = void (*)(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);
using Comparison = bool (*)(const ScriptValue& left, const ScriptValue& right);

// Turns the number of an instruction into a value outside the loop, so that Run needs no temporary
// with a destructor. The operation is a template argument, which makes the call inside a direct
// one.
template <Arithmetic operation>
[[gnu::noinline]] void WithNumber(ScriptValue& to, const ScriptValue& left, double right) {
    operation(to, left, right);
}
template <Arithmetic operation>
[[gnu::noinline]] void NumberWith(ScriptValue& to, double left, const ScriptValue& right) {
    operation(to, left, right);
}
template <Comparison comparison>
[[gnu::noinline]] bool HoldsForNumber(const ScriptValue& left, double right) {
    return comparison(left, right);
}

using Operation = ScriptValue (*)(const ScriptValue&, const ScriptValue&);

// The result is complete before it is assigned, so the target may be the same register as an
// operand.
[[gnu::noinline]] void Compute(Operation operation, ScriptValue& to, const ScriptValue& left,
                               const ScriptValue& right) {
    to = operation(left, right);
}

[[gnu::noinline]] void Compute(ScriptValue (*operation)(const ScriptValue&), ScriptValue& to,
                               const ScriptValue& value) {
    to = operation(value);
}

// The last argument names the stack instruction that this read stands for and is passed on to
// Operators::Member.
[[gnu::noinline]] void ReadIndex(ScriptValue& to, const ScriptValue& object, const ScriptValue& key, Script& script,
                                 const char* opcode) {
    to = Operators::Member(object, key, script, opcode);
}

[[noreturn, gnu::noinline]] void FailTooDeep() { throw IndexException(); }

// The number without its fraction; any number when it is too large for 64 bits.
[[gnu::always_inline]] inline int64_t Truncated(double number) {
#ifdef __SSE2__
    // Cuts toward zero: 2.7 gives 2 and -2.7 gives -2. For NaN and for what does not fit, the
    // processor delivers INT64_MIN. Callers that need an exact whole number convert the result
    // back and compare it with the original.
    return _mm_cvttsd_si64(_mm_set_sd(number));
#else
    // The limit keeps the conversion within what the language defines. NaN fails the comparison
    // too and ends up as INT64_MIN.
    return std::abs(number) < 0x1p62 ? static_cast<int64_t>(number) : INT64_MIN;
#endif
}

// Whole numbers are what scripts use it for, and an integer division is much faster.
[[gnu::always_inline]] inline bool IsWholeRemainder(double left, int64_t right, double& rest) {
    // Takes only a left side that is whole and not negative, and a divisor above zero; `rest` is
    // set just when the result is true. For 7 and 3 the upper halves of both are empty, so the
    // 32-bit division runs and gives 1. For 7.5 the conversion back gives 7, which differs, and
    // the caller must use another way.
    const int64_t whole = Truncated(left);
    if (static_cast<double>(whole) != left || whole < 0 || right <= 0) return false;
    const auto l = static_cast<uint64_t>(whole), r = static_cast<uint64_t>(right);
    // The processor divides short numbers faster.
    rest =
        static_cast<double>((l | r) >> 32 ? static_cast<int64_t>(l % r)
                                          : static_cast<int64_t>(static_cast<uint32_t>(l) % static_cast<uint32_t>(r)));
    return true;
}

// Tries the integer way first and leaves the rest to fmod: 7.5 and 2 give 1.5, -7 and 3 give -1
// with the sign of the left side, and a divisor of zero gives NaN.
double Remainder(double left, double right) {
    const int64_t whole = Truncated(right);
    if (double rest; static_cast<double>(whole) == right && IsWholeRemainder(left, whole, rest)) return rest;
    return std::fmod(left, right);
}

// Makes the slow half of an operation, under the name that Operators uses for it. A double beside
// an integer is computed here, so 7 as an integer divided by 2.0 gives 3.5; two integers, texts
// and objects go to Operators. Both operands are in `l` and `r` before the target is written, so
// it may be one of them.
#define SLOW(name, expression)                                                                        \
    [[gnu::noinline]] void name(ScriptValue& to, const ScriptValue& left, const ScriptValue& right) { \
        double l, r;                                                                                  \
        if ((IsNumber(left) || IsNumber(right)) && AsDouble(left, l) && AsDouble(right, r)) {         \
            PutNumber(to, expression);                                                                \
        } else {                                                                                      \
            to = Operators::name(left, right);                                                        \
        }                                                                                             \
    }
SLOW(Minus, l - r)
SLOW(Multiply, l* r)
SLOW(Divide, l / r)
SLOW(Modulo, Remainder(l, r))
#undef SLOW

// Appends to a text in place when this register is its only owner, so that `text += part` in a loop costs no copy each
// time.
[[gnu::noinline]] void Plus(ScriptValue& to, const ScriptValue& left, const ScriptValue& right) {
    // Without a text on the left this is the same choice as in the other slow operations: mixed
    // numbers here, all else in Operators, including a number in front of a text.
    if (!left.IsString()) {
        double l, r;
        if ((IsNumber(left) || IsNumber(right)) && AsDouble(left, l) && AsDouble(right, r)) {
            PutNumber(to, l + r);
        } else {
            to = Operators::Plus(left, right);
        }
        return;
    }
    // A double is written into this buffer and appended from there, which saves a text object for
    // it. `length` stays zero when the right side is a text, and the steps below tell the two
    // cases apart by that.
    char digits[core::numberTextMax];
    size_t length = 0;
    if (right.valueType() == ScriptValue::doubleValueType) {
        length = core::WriteNumber(right.doubleValue(), digits);
    } else if (!right.IsString()) {
        // Integers, null, truth values and objects on the right are left to Operators.
        to = Operators::Plus(left, right);
        return;
    }
    // Takes the text out of the register for the time of the append, so that the register does not
    // count as a second owner, and puts it back in the destructor, also when the append throws.
    // Append gets the reference itself and may leave another text in it. A word that is not
    // counted holds no reference to take over, so one is added first.
    struct Held {
        ScriptValue& owner;
        TextRef text;
        explicit Held(ScriptValue& owner) : owner(owner), text(TextRef::Adopt(&owner.stringValue())) {
            if (!(owner.word & ScriptValue::Counted)) text->Retain();
            owner.word = ScriptValue::nullValueType;
        }
        ~Held() {
            owner.word = ScriptValue::TextWord;
            owner.bits = std::bit_cast<uint64_t>(static_cast<HeapCell*>(text.Detach()));
        }
    };
    // Keeps the right text alive on its own. In `text += text` both operands are one register,
    // which becomes null while the text is held, and in `a = b + a` the target is overwritten with
    // the left side before the right one is read.
    const TextRef tail = length ? TextRef() : TextRef(&right.stringValue());
    // For another target the text is shared first. The left register then still owns it too, so
    // the sole-owner case is the one where target and left are the same.
    if (&to != &left) to = left;
    const Held held(to);
    if (length) {
        ScriptText::Append(const_cast<TextRef&>(held.text), {digits, length});
    } else {
        ScriptText::Append(const_cast<TextRef&>(held.text), *tail);
    }
}

// Mostly an integer, the length of something, and the counter of a loop.
[[gnu::noinline]] bool IsAtLeast(const ScriptValue& end, const ScriptValue& counter) {
    // The arguments are in the order end, counter, so it answers whether the loop goes on, with
    // the end included. An integer end beside a double counter is compared as doubles; other pairs
    // go to Operators, in the same order. NaN on either side ends the loop.
    double last, number;
    if (IsNumber(counter) && AsDouble(end, last) && AsDouble(counter, number)) return last >= number;
    return Operators::GreaterOrEqual(end, counter);
}

bool HasOwnEquality(const ScriptValue& object);

[[gnu::noinline]] bool Equal(const ScriptValue& left, const ScriptValue& right) {
    // Two instances are compared by address once the left one is known to have no own "==". The
    // left side alone decides this; what the right one defines is not asked.
    if (Is(left, ClassMark::Instance) && !HasOwnEquality(left)) {
        return right.IsScriptObject() && left.Cell() == right.Cell();
    }
    return Operators::Equal(left, right);
}

// Settles the pairs that need no call out of the loop. False means undecided, and `equal` is then
// unset. The order of the cases matters: the third one relies on numbers and texts having had
// their turn, so that comparing the tag words is enough for null and truth values.
[[gnu::always_inline]] inline bool IsEqualAtOnce(const ScriptValue& left, const ScriptValue& right, bool& equal) {
    if (IsNumber(left) && IsNumber(right)) {
        equal = left.doubleValue() == right.doubleValue();
    } else if (left.IsString() && right.IsString()) {
        equal = left.stringValue().Equals(right.stringValue());
    } else if (left.word < ScriptValue::objectValueType && !left.IsNumber()) {
        equal = left.word == right.word;  // null and truth values
    } else if (!Is(left, 0xFFFF) && right.word == ScriptValue::nullValueType) {
        equal = left.valueType() == ScriptValue::nullValueType;  // no object that could have its own "=="
    } else {
        return false;
    }
    return true;
}

// A global gets its slot when an instruction first names it; from then on the instruction goes there directly, also in
// the code that it was linked from.
int32_t ResolveGlobal(const Frame& frame, LinkedWord* pc, LinkedOp linked, Opcode original) {
    // The operand is first an index into the strings and afterwards the slot of the global, so the
    // instruction must change together with it: resolved a second time, the slot would be taken
    // for the index of a name. The name is looked up before either is written. `places` leads from
    // the word back to the stack instruction, which gets the same slot.
    LoadedScript& loaded = frame.function->context.loaded;
    const int32_t slot = loaded.script.Global->GetIndex(loaded.strings[pc[1].operand].stringValue());
    pc->op = linked;
    pc[1].operand = slot;
    frame.function->context.function.scriptInstructions[frame.function->places[pc - frame.function->code.data()]]
        .SetOpcode(original, slot);
    return slot;
}

// A name that a script computes: words[name]. Mostly it lies where the last search found it.
[[gnu::noinline]] ScriptValue* SearchEntry(ScriptMap& map, ScriptText& name) {
    // A hit in a record is noted in its shape, so that SlotOf finds it next time without a search.
    // A map that is no record is searched each time. Null means that there is no such entry, and
    // the caller goes the general way.
    ScriptValue* const entry = map.FindText(name);
    if (entry && map.IsRecord()) map.shape->Remember(name, static_cast<int>(entry - map.slots));
    return entry;
}

// --- Members. An instruction remembers where it found one: the shape, then the offset of the slot, or the class's
// member with the prototype and the epoch for which that is true.

[[gnu::always_inline]] inline bool IsPlainInstance(const ScriptValue& value) {  // no map, which counts its changes
    constexpr uint64_t map = uint64_t{ClassMark::Map} << ScriptValue::ClassMarkShift;
    constexpr uint64_t instance = uint64_t{ClassMark::Instance} << ScriptValue::ClassMarkShift;
    return (value.word & (map | instance)) == instance;
}
// Does not check. The callers test the class mark in the value first.
ScriptInstance& Instance(const ScriptValue& value) { return static_cast<ScriptInstance&>(value.scriptValue()); }

// The member of that name in a class or its parents.
const ScriptValue* FindInherited(const ScriptValue& prototype, const ScriptText* name) {
    // The nearest class wins. The walk ends after 100 classes, so a chain that leads back to
    // itself ends too. The result points into the class and is remembered only together with the
    // epoch, which tells whether it still holds.
    ScriptType* type = prototype.Get<ScriptType>();
    for (int i = 0; type && i < 100; ++i) {
        if (const ScriptValue* member = type->FindMember(name)) return member;
        type = type->prototype.Get<ScriptType>();
    }
    return nullptr;
}

// Notes the place of a member in the words from pc[1] on. False when it cannot be remembered.
bool Remember(LinkedWord* pc, const ScriptValue& object, LinkedOp own, LinkedOp inherited) {
    // Fills the words behind the name: the shape in pc[2], then either the byte offset of an own
    // slot in pc[3], or the class's member there with the prototype in pc[4] and the epoch in
    // pc[5]. Shapes that are not shared are refused, since a match would say nothing about other
    // objects.
    if (!Is(object, ClassMark::Instance)) return false;
    ScriptInstance& instance = Instance(object);
    if (!instance.shape->IsShared() || instance.shape == Shape::Elsewhere()) return false;
    const auto* name = static_cast<const ScriptText*>(pc[1].pointer);
    // Written before it is known whether the member will be found. On false the words may be half
    // filled, so the caller must put an instruction there that does not use them.
    pc[2].pointer = instance.shape;
    const int slot = instance.shape->Find(name);
    if (slot >= 0) {
        // The offset is in bytes, so the fast path just adds it to the start of the slots: with
        // values of 16 bytes, slot 2 is offset 32.
        pc[3].bits = slot * sizeof(ScriptValue);
        pc->op = own;
        return true;
    }
    // Asked only when the object has no slot of that name, as an own member hides an inherited
    // one. Objects of different classes can have the same shape, which is why the prototype is
    // noted as well.
    const ScriptValue* member = FindInherited(instance.prototype, name);
    if (!member) return false;
    pc[3].value = member;
    pc[4].bits = instance.prototype.bits;
    pc[5].bits = ScriptType::epoch;
    pc->op = inherited;
    return true;
}

[[gnu::noinline]] void GetMember(LinkedWord* pc, ScriptValue& to, const ScriptValue& object, Script& script) {
    auto* name = static_cast<ScriptText*>(const_cast<void*>(pc[1].pointer));
    // Notes the place for the next time and then reads in the general way, which also handles a
    // name that is not there. When nothing could be noted, the instruction goes back to GetMember
    // and tries again at its next run.
    if (!Remember(pc, object, LinkedOp::GetOwn, LinkedOp::GetInherited)) pc->op = LinkedOp::GetMember;
    to = object.GetValue(*name, script);
}

[[gnu::noinline]] void SetMember(LinkedWord* pc, const ScriptValue& object, const ScriptValue& value) {
    auto* name = static_cast<ScriptText*>(const_cast<void*>(pc[1].pointer));
    // The general instruction is put in first, so that the early returns and an error in SetValue
    // leave one that makes no assumption about the shape.
    pc->op = LinkedOp::SetMember;
    if (!Is(object, ClassMark::Instance) || !Instance(object).shape->IsShared()) return object.SetValue(*name, value);
    ScriptInstance& instance = Instance(object);
    // Setting a new name changes the shape, so the old one must be kept to recognise the next
    // object in the same state. If an object with just `x` gets `y`, the words hold the shape
    // before, offset 16 for slot 1, and the shape after.
    const Shape* before = instance.shape;
    object.SetValue(*name, value);
    const int slot = instance.shape->Find(name);
    if (slot < 0 || !instance.shape->IsShared()) return;
    const bool map = instance.marks & ClassMark::Map;
    // A map that gained a name is not remembered, because SetNew does not count changes as a map
    // needs.
    if (instance.shape != before && map) return;
    pc[2].pointer = before;
    pc[3].bits = slot * sizeof(ScriptValue);
    pc[4].pointer = instance.shape;
    // Three ways to write: a new slot with a change of shape, an entry of a map with its change
    // counted, and an existing slot of a plain instance.
    pc->op = instance.shape != before ? LinkedOp::SetNew : map ? LinkedOp::SetEntry : LinkedOp::SetOwn;
}

// The member that an operand names. `words` are its name and where it was found; from now on, where it is found now.
ScriptValue ReadOperand(LinkedWord* words, const ScriptValue& object, Script& script) {
    // Unlike Remember it leaves the instruction as it is: the member arithmetic compares the shape
    // at each run and comes here when it differs. An inherited member is not noted, so such an
    // operand takes this way every time.
    auto* name = static_cast<ScriptText*>(const_cast<void*>(words[0].pointer));
    if (Is(object, ClassMark::Instance) && Instance(object).shape->IsShared()) {
        const int slot = Instance(object).shape->Find(name);
        if (slot >= 0) {
            words[1].pointer = Instance(object).shape;
            words[2].bits = slot * sizeof(ScriptValue);
        }
    }
    return object.GetValue(*name, script);
}

// Arithmetic whose operands are members where a word is given, and otherwise values.
[[gnu::noinline]] void ComputeWithMembers(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to,
                                          const ScriptValue& left, int leftWord, const ScriptValue& right,
                                          int rightWord) {
    // `leftWord` and `rightWord` are the distance from `pc` to the name of a member, and zero says
    // that the operand is the value itself. Left is read before right.
    Script& script = frame.function->context.loaded.script;
    const auto read = [&](const ScriptValue& operand, int word) {
        // Moves the recorded place to the word of this operand, so that an error while reading it
        // is reported there and not at the arithmetic.
        frame.next = pc + word + 1;
        return word ? ReadOperand(pc + word, operand, script) : operand;
    };
    // Own copies, because reading the right member or running the operation may change the place
    // where the left one came from, and the target may be an operand.
    const ScriptValue l = read(left, leftWord), r = read(right, rightWord);
    // Back to the first word, which stands for the operation itself.
    frame.next = pc + 1;
    operation(to, l, r);
}

[[gnu::noinline]] void ChangeMember(Frame& frame, LinkedWord* pc, Arithmetic operation, const ScriptValue& object,
                                    const ScriptValue& right, int storeWord) {
    // `object.text += part` appends in the member itself. Over a separate result the member would
    // remain a second owner and the text would be copied each time. The shape must match the noted
    // one, as the offset in pc[3] is true for that shape only, and the change is counted because
    // SetValue is bypassed.
    if (operation == Plus && Is(object, ClassMark::Instance) && Instance(object).shape == pc[2].pointer) {
        auto& member = *reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + pc[3].bits);
        if (member.IsString() && (right.IsString() || IsNumber(right))) {
            ++Instance(object).changes;
            return Plus(member, member, right);
        }
    }
    // The usual order of read, compute and store. Before the store the record moves on to
    // `storeWord`, the word that stands for it.
    ScriptValue result;
    ComputeWithMembers(frame, pc, operation, result, object, 1, right, 0);
    frame.next = pc + storeWord + 1;
    object.SetValue(*static_cast<ScriptText*>(const_cast<void*>(pc[1].pointer)), result);
}

[[gnu::noinline]] void ComputeWithNumber(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to,
                                         const ScriptValue& object) {
    ComputeWithMembers(frame, pc, operation, to, object, 1, pc[4].number, 0);
}

[[gnu::noinline]] void ChangeMemberByNumber(Frame& frame, LinkedWord* pc, Arithmetic operation,
                                            const ScriptValue& object) {
    // The number takes word 4 here, which moves the word of the store from 4 to 5.
    ChangeMember(frame, pc, operation, object, pc[4].number, 5);
}

// --- Calls

[[gnu::noinline]] void FindCallee(LinkedWord* pc, ScriptValue& to, const ScriptValue& object, Script& script) {
    // The fast forms use the callee where it lies. This one has to copy it, since the general read
    // gives a value and not a place; the register behind `this` is used for that.
    if (!Remember(pc, object, LinkedOp::CallOwn, LinkedOp::CallInherited)) pc->op = LinkedOp::CallMember;
    to = object.GetValue(*static_cast<ScriptText*>(const_cast<void*>(pc[1].pointer)), script);
}

// Brings arguments and `this` to where the callee expects them. Null when the plain machine must run it.
[[gnu::noinline]] LinkedFunction* Prepare(ScriptScriptFunction& function, ScriptValue* window, int count) {
    // Links the function at its first call. Null is returned before the window has been touched,
    // so the caller can still pass the same arguments to CallOther.
    ScriptContext& context = *function.context;
    if (!context.linked) context.linked.reset(Link(context).release());
    LinkedFunction* linked = context.linked.get();
    if (!linked->start || context.loaded.script.plain) return nullptr;
    function.linked = linked;
    // The start data is copied into the function object, and later calls with the exact number of
    // arguments find it there without coming here.
    function.entry = *linked;

    // The bound object replaces whatever `this` the call gave.
    if (function.marks & ClassMark::Bound) {
        window[count] = static_cast<ScriptScriptBindFunction&>(function).bindObject;
    }
    const int wanted = context.function.parameterCount;
    HeapRef<ScriptArray> rest;
    // The last parameter collects the surplus. With 2 parameters and 4 arguments, the values 1 to
    // 3 go into the array, `this` moves from window[4] to window[2] and the array becomes
    // window[1]. With too few arguments the array stays empty. It is filled before the moves below
    // overwrite its sources.
    if (context.function.param) {
        rest = context.loaded.script.CreateArray();
        for (int i = wanted - 1; i < count; ++i) rest->Add(window[i]);
    }
    if (count != wanted) {
        // `this` lies right behind the arguments and must end up right behind the parameters. It
        // is taken out first, because filling the missing ones with null starts exactly at its
        // place: with 1 argument for 3 parameters it moves from window[1] to window[3], and 1 and
        // 2 become null.
        ScriptValue receiver = std::move(window[count]);
        for (int i = count; i < wanted; ++i) window[i] = ScriptValue();
        window[wanted] = std::move(receiver);
    }
    if (rest) window[wanted - 1] = rest;
    return linked;
}

[[gnu::noinline]] void CallOther(const ScriptValue& callee, ScriptValue* window, int count) {
    // A host function without a bound object is called through its handle directly. It is retained
    // for that time, as the register or member that held it may get another value during the call.
    // The result goes to window[0], where the calling instruction expects it.
    if (Is(callee, ClassMark::HandleFunction) && !Is(callee, ClassMark::Bound)) {
        auto& function = static_cast<ScriptHandleFunction&>(callee.scriptValue());
        const HeapRef<ScriptHandleFunction> held = &function;
        try {
            const ScriptHandleFunction::Nesting nesting;
            window[0] = function.handle->Call(window[count], window, count);
            return;
        } catch (const std::exception& error) {
            function.RaiseCallError(error);
        }
    }
    const ScriptValue held = callee;  // the place where it lies may change meanwhile
    window[0] = held.Call(window[count], window, count);
}

// One step of a walk that `pairs` began.
[[gnu::noinline]] bool NextItem(ScriptHandleFunction& function) {
    // The function stays alive during the step even if the script drops it meanwhile. The cast to
    // PairsStep is not checked here: the caller has tested the Step mark.
    const HeapRef<ScriptHandleFunction> held = &function;
    try {
        return static_cast<PairsStep*>(function.handle)->Next();
    } catch (const std::exception& error) {
        function.RaiseCallError(error);
    }
}

[[gnu::noinline]] void CallSpread(ScriptValue* window, CallDescriptor call, const ScriptValue& callee,
                                  const ScriptValue& receiver) {
    // Collects the arguments outside the registers, since their number is known only now. For
    // `f(a, ...[1, 2])` two registers become three arguments. A register marked as spread that
    // holds no array is passed on as one value, and the limit is tested before anything is added.
    std::vector<ScriptValue> arguments;
    for (int64_t i = 0; i < call.Count(); ++i) {
        const ScriptArray* spread = call.IsSpread(i) ? window[i].Get<ScriptArray>() : nullptr;
        const ScriptValue* first = spread ? spread->items : &window[i];
        const size_t count = spread ? spread->length : 1;
        if (arguments.size() + count > ScriptContext::ParameterLength) throw IndexException();
        arguments.insert(arguments.end(), first, first + count);
    }
    // A copy that keeps the function alive, as the call may change the register it came from.
    const ScriptValue function = callee;
    window[0] = function.Call(receiver, arguments.data(), static_cast<int>(arguments.size()));
}

// --- New objects

InternalValue& CellIn(const ScriptValue& value) {
    // The caller must know that the value holds a cell, as after NewCell; nothing is checked here.
    return static_cast<InternalValue&>(static_cast<Container&>(*value.Cell()));
}

[[gnu::noinline]] void NewClosure(const Frame& frame, int32_t index, ScriptValue& to, const ScriptValue* boundTo) {
    ScriptContext& made = frame.function->context.loaded.functions[index];
    const HeapRef<ScriptScriptFunction> closure =
        boundTo ? new ScriptScriptBindFunction(made, *boundTo) : new ScriptScriptFunction(made);
    // A link packs two indexes: 0x00020001 makes cell 2 of the running function cell 1 of the new
    // closure. A negative entry in `ownCells` says that the running function got that cell from
    // its own closure, otherwise it is the byte offset of the register with the cell. The cell is
    // shared, not its value, so both see later changes.
    for (const int32_t link : made.function.internals) {
        const int32_t from = link >> 16, own = frame.function->ownCells[from];
        closure->cells[link & 0xFFFF] =
            own < 0 ? frame.cells[from] : &CellIn(*reinterpret_cast<const ScriptValue*>(frame.base + own));
    }
    // Once the code is linked, a new closure starts ready for the fast call and needs no visit to
    // Prepare when the number of arguments fits.
    if (made.linked && made.linked->start) {
        closure->linked = made.linked.get();
        closure->entry = *closure->linked;
    }
    to = closure;
}

// All cells of the running function in their order.
std::vector<HeapRef<InternalValue>> Cells(const Frame& frame) {
    // Follows the same rule as NewClosure, but for all cells. The vector holds references of its
    // own.
    std::vector<HeapRef<InternalValue>> cells;
    for (size_t i = 0; i < frame.function->ownCells.size(); ++i) {
        const int32_t own = frame.function->ownCells[i];
        if (own < 0) {
            cells.push_back(frame.cells[i]);
        } else {
            cells.emplace_back(&CellIn(*reinterpret_cast<const ScriptValue*>(frame.base + own)));
        }
    }
    return cells;
}

[[gnu::noinline]] void NewClass(const Frame& frame, int32_t index, ScriptValue& to) {
    // The vector is a temporary and lives until MakeClass returns, so the pointer is good for that
    // call only.
    to = frame.function->context.MakeClass(index, Cells(frame).data());
}

[[gnu::noinline]] void NewArray(Script& script, ScriptValue* values, int count) {
    HeapRef<ScriptArray> array = script.CreateArray();
    array->EnsureCapacity(count);
    // The elements are constructed and not assigned, as there is no old value to release in the
    // new memory. `length` follows when all are there. The array itself goes to the first register
    // at the end, after the value from there was moved out.
    for (int i = 0; i < count; ++i) new (array->items + i) ScriptValue(std::move(values[i]));
    array->length = count;
    values[0] = array;
}

[[gnu::noinline]] void NewMap(Script& script, ScriptValue* values, int count, bool textKeys) {
    HeapRef<ScriptMap> map = script.CreateMap();
    for (int i = 0; i < count; ++i) {
        // The keys lie behind all the values: with a count of 2, registers 0 and 1 are values and
        // 2 and 3 their keys. Entries are set in this order, and the map replaces the first value
        // only when it is complete.
        const ScriptValue& key = values[count + i];
        if (!textKeys) {
            map->SetValue(key.Value(), values[i]);
        } else if (key.IsString()) {
            map->SetValue(key.stringValue(), values[i]);
        } else {
            throw HostException("Value cannot be null.");
        }
    }
    values[0] = map;
}

// A map with names from the source. Once made, the next one gets the same shape at once.
[[gnu::noinline]] void NewRecord(Script& script, LinkedWord* pc, ScriptValue* values, int count) {
    const HeapRef<ScriptMap> map = new ScriptMap(script);
    // pc[1] is null until a map made here had a shape that can be reused. From then on the values
    // are filled in at once, without looking at the names in the words from pc[2] on.
    if (auto* shape = static_cast<Shape*>(const_cast<void*>(pc[1].pointer))) {
        map->Fill(*shape, values, count);
        values[0] = map;
        return;
    }
    for (int i = 0; i < count; ++i) {
        map->SetValue(*static_cast<ScriptText*>(const_cast<void*>(pc[2 + i].pointer)), values[i]);
    }
    // The count must match, because the values are later assigned to the slots one by one. In `{a:
    // 1, a: 2}` two values share one name, the shape has fewer slots than there are values, and it
    // is not kept.
    if (map->IsRecord() && map->shape->IsShared() && map->shape->Count() == count) pc[1].pointer = map->shape;
    values[0] = map;
}

[[gnu::noinline]] void NewCell(ScriptValue& to) {
    const HeapRef<InternalValue> cell = new InternalValue;
    // One reference for the register. The other belongs to `cell` and ends with this method. A new
    // cell is made at every run, so a closure from an earlier pass of a loop keeps its own.
    cell->Retain();
    Put(to, ScriptValue::ObjectWord, std::bit_cast<uint64_t>(static_cast<HeapCell*>(cell.Get())));
}

ScriptArray& Array(const ScriptValue& value) { return static_cast<ScriptArray&>(value.scriptValue()); }
ScriptMap& Map(const ScriptValue& value) { return static_cast<ScriptMap&>(value.scriptValue()); }

// The index that a key stands for, if it is one of that many.
[[gnu::always_inline]] inline bool IsIndex(const ScriptValue& key, int32_t length, uint32_t& index) {
    if (!IsNumber(key)) return false;
    // A number without a hint has zero in the upper half, and less one that becomes the largest
    // 32-bit number, which is below no length. So one comparison covers both a missing hint and
    // one that is too large.
    index = static_cast<uint32_t>(key.word >> 32) - 1;
    if (index < static_cast<uint32_t>(length)) return true;
    // Without a usable hint the number itself decides. As unsigned, a negative one is huge and
    // fails the same test as one beyond the end; 2.5 becomes 2, which is in range but not equal to
    // the key. On false `index` may hold anything.
    const int64_t whole = Truncated(key.doubleValue());
    index = static_cast<uint32_t>(whole);
    return static_cast<uint64_t>(whole) < static_cast<uint64_t>(length) &&
           static_cast<double>(whole) == key.doubleValue();
}

// The element, if it is a number in an array.
[[gnu::always_inline]] inline ScriptValue* Element(const ScriptValue& object, const ScriptValue& key) {
    // Null stands for every case that the number path cannot take: no array, no valid index, or an
    // element that is no double.
    uint32_t index;
    if (!Is(object, ClassMark::Array) || !IsIndex(key, Array(object).length, index)) return nullptr;
    ScriptValue* const element = Array(object).items + index;
    return IsNumber(*element) ? element : nullptr;
}

// Arithmetic with an element, the operand for which no value is given. A number that belongs to the instruction is on
// the right.
[[gnu::noinline]] void ComputeWithIndex(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to,
                                        const ScriptValue& object, const ScriptValue& key, const ScriptValue* left,
                                        const ScriptValue* right) {
    // The caller left with the place at the second word, which stands for the read. The stack
    // instruction at that word tells which of two names Operators::Member is given.
    const LinkedFunction& function = *frame.function;
    const int32_t place = function.places[pc + 1 - function.code.data()];
    const bool kept = function.context.function.scriptInstructions[place].opcode == Opcode::LoadValueObjectDup;
    const ScriptValue element =
        Operators::Member(object, key, function.context.loaded.script, kept ? "LoadValueObjectDup" : "LoadValueObject");
    // The element has been read, so the place goes back to the first word for the arithmetic. An
    // error in either step is then reported at its own instruction.
    frame.next = pc + 1;
    if (left) {
        operation(to, *left, element);
    } else if (right) {
        operation(to, element, *right);
    } else {
        // With neither operand given, the number in pc[1] is the right side and becomes a value
        // here.
        operation(to, element, pc[1].number);
    }
}

[[gnu::noinline]] void ChangeElement(Frame& frame, LinkedWord* pc, Arithmetic operation, const ScriptValue& object,
                                     const ScriptValue& key, const ScriptValue* right) {
    ScriptValue result;
    // Reads and computes into a separate result, and then moves the place to the third word, which
    // stands for the store. The element changes only when both went well.
    ComputeWithIndex(frame, pc, operation, result, object, key, nullptr, right);
    frame.next = pc + 3;
    Operators::SetMember(object, key, result);
}

[[gnu::noinline]] void ChangeCell(Arithmetic operation, ScriptValue& value, const ScriptValue& right) {
    // A text is both target and left side, so that Plus can append to it in place; with a copy as
    // below it would have two owners.
    if (value.IsString()) return operation(value, value, right);
    const ScriptValue left = value;  // its own operator may change the variable
    ScriptValue result;
    operation(result, left, right);
    value = result;
}

[[gnu::noinline]] void ChangeCellByNumber(Arithmetic operation, ScriptValue& value, double right) {
    ChangeCell(operation, value, right);
}

// Objects are equal only to themselves unless they or their classes define "==". Which do not is remembered.
[[gnu::noinline]] bool HasOwnEquality(const ScriptValue& object) {
    // One remembered answer, always that there is no own "==". It holds for this shape, this
    // prototype and this epoch together. A table entry that was never used has a null shape and
    // matches no object.
    struct Plain {
        const Shape* shape;
        uint64_t prototype;
        uint64_t epoch;
    };
    static Plain known[64];
    // Made once and detached from its reference, so it is never freed and its address can be
    // searched for in every shape.
    static ScriptText& name = *ScriptText::Intern(ScriptOperator::Equal).Detach();
    const ScriptInstance& instance = Instance(object);
    const Shape* const shape = instance.shape;
    // The place in the table follows from both addresses; their lowest five bits are dropped. Two
    // kinds of object that meet at one place replace each other, which costs a new search and no
    // wrong answer, as all three fields are compared.
    Plain& plain = known[(std::bit_cast<size_t>(shape) >> 5 ^ instance.prototype.bits >> 5) % 64];
    if (plain.shape == shape && plain.prototype == instance.prototype.bits && plain.epoch == ScriptType::epoch)
        return false;
    // True also means that it cannot be ruled out, and the caller then lets Operators::Equal
    // decide. That is the answer for shapes that are not shared, whose members cannot be
    // remembered by shape.
    if (!shape->IsShared() || shape == Shape::Elsewhere() || shape->Find(&name) >= 0) return true;
    ScriptType* type = instance.prototype.Get<ScriptType>();
    // Only a walk that reaches the root without finding the name gives false and is remembered. A
    // chain that ends earlier or is longer than 100 classes gives true.
    for (int i = 0; type && i < 100; ++i, type = type->prototype.Get<ScriptType>()) {
        if (type->FindMember(&name)) return true;
        if (!type->IsRoot()) continue;
        plain = {shape, instance.prototype.bits, ScriptType::epoch};
        return false;
    }
    return true;
}

// --- The loop

void Run(Frame* frame) {
    // The jump targets, indexed by the instruction's number. The order must be that of LinkedOp:
    // the lists of Link.h are expanded here in a fixed sequence, and a change to one side alone
    // sends instructions to foreign code.
    static void* const labels[] = {
#define X(name, words) &&op##name,
        QUELBA_LINKED(X)
#undef X
#define X(name) &&op##name, &&op##name##Number, &&opNumber##name,
            QUELBA_LINKED_ARITHMETIC(X)
#undef X
#define X(name)                                                                                                 \
    &&op##name##RegisterMember, &&op##name##MemberRegister, &&op##name##MemberNumber, &&op##name##MemberMember, \
        &&op##name##ToMember, &&op##name##NumberToMember,
                QUELBA_LINKED_MEMBERS(X)
#undef X
#define X(name)                                                                                         \
    &&op##name##RegisterIndex, &&op##name##IndexRegister, &&op##name##IndexNumber, &&op##name##ToIndex, \
        &&op##name##NumberToIndex,
                    QUELBA_LINKED_MEMBERS(X)
#undef X
#define X(name) &&op##name##ToCell, &&op##name##NumberToCell,
                        QUELBA_LINKED_MEMBERS(X)
#undef X
#define X(name)                                                                                     \
    &&op##name, &&opJumpIf##name, &&opJumpUnless##name, &&opLoopIf##name, &&opJumpIf##name##Number, \
        &&opJumpUnless##name##Number, &&opLoopIf##name##Number,
                            QUELBA_LINKED_ORDER(X)
#undef X
    };

    void* const* table = labels;
    asm("" : "+r"(table));  // or its address would be computed again before every jump

    // `pc` and `base` are copies for speed. The record learns of `pc` only through LEAVE or a
    // call, so nothing outside the loop may rely on `next` without one of them.
    LinkedWord* pc = frame->function->start;
    char* base = frame->base;
    // Of a call: the arguments and behind them `this`; how many there are; what is called.
    ScriptValue* window = nullptr;
    int count = 0;
    const ScriptValue* callee = nullptr;

// Operands are byte offsets from the window, so reaching a register takes one addition and no
// multiplication.
#define R(offset) (*reinterpret_cast<ScriptValue*>(base + (offset)))
// These three are evaluated anew at each use and follow `pc` and `base`. Once either has moved on,
// they mean registers of another instruction or another function.
#define A R(pc->a)
#define B R(pc->b)
#define C R(pc->c)
// Each instruction ends with a jump of its own straight to the next one, without a common place in
// between. Just the lower 16 bits of `op` select the target.
#define DISPATCH() goto* table[static_cast<uint16_t>(pc->op)]
#define NEXT(words)  \
    do {             \
        pc += words; \
        DISPATCH();  \
    } while (false)
// The distance counts words from the start of the jumping instruction, not from the one behind it,
// and lies in pc[1]. `pc` must therefore still stand at the first word.
#define JUMP()            \
    do {                  \
        pc += pc[1].jump; \
        DISPATCH();       \
    } while (false)
// `word` is the one of the running instruction that stands for the step that may fail.
#define LEAVE(word)                                                      \
    do {                                                                 \
        frame->next = pc + (word) + 1;                                   \
        machine.running = frame;                                         \
        ScriptContext::depth = static_cast<int>(frame - machine.frames); \
    } while (false)
#define SCRIPT frame->function->context.loaded.script

    // A raised flag is answered by Attend on entry, at calls and at the steps back of loops, so a
    // loop that calls nothing gets there too. The record is brought up to date first, as Attend is
    // a call out of the loop.
    if (Heap::attention) [[unlikely]] {
        LEAVE(-1);
        SCRIPT.Attend();
    }
    DISPATCH();

opMove:
    Copy(A, B);
    NEXT(1);
opTake:
    Take(A, B);
    NEXT(1);
opLoadNumber:
    // The hint of a literal is joined to the tag once here. A constant 3 with hint 4 can then be
    // used as an index without converting the double.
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
opGetCell:
    Copy(A, CellIn(B).value);
    NEXT(1);
opSetCell:
    Copy(CellIn(A).value, B);
    NEXT(1);
opGetOuter:
    // Cells of the closure are reached by index through the record, those that the function made
    // itself by the offset of their register. Linking has decided which of the two instructions
    // applies.
    Copy(A, frame->cells[pc->b]->value);
    NEXT(1);
opSetOuter:
    Copy(frame->cells[pc->a]->value, B);
    NEXT(1);

opGetGlobalByName:
    LEAVE(0);
    // Goes on into the resolved form below: the operand is now the slot, and later runs start
    // there.
    ResolveGlobal(*frame, pc, LinkedOp::GetGlobal, Opcode::LoadGlobal);
opGetGlobal:
    Copy(A, static_cast<const ScriptGlobal*>(pc[2].pointer)->objects[pc[1].operand]);
    NEXT(3);
opSetGlobalByName:
    LEAVE(0);
    {
        // Read before ResolveGlobal overwrites it. Both ways of storing share one fast
        // instruction, but the stack code has one for each, and this tells which to put there.
        const Opcode original = frame->function->context.function
                                    .scriptInstructions[frame->function->places[pc - frame->function->code.data()]]
                                    .opcode;
        ResolveGlobal(*frame, pc, LinkedOp::SetGlobal,
                      original == Opcode::StoreGlobalString ? Opcode::StoreGlobal : Opcode::StoreGlobalAssign);
    }
opSetGlobal:
    Copy(static_cast<const ScriptGlobal*>(pc[2].pointer)->objects[pc[1].operand], A);
    NEXT(3);

opGetOwn : {
    const ScriptValue& object = B;
    // Equal shapes mean equal slots, so one comparison of pointers replaces the search for the
    // name. The target may be the register of the object itself; Copy retains the member before it
    // releases the object.
    if (Is(object, ClassMark::Instance) && Instance(object).shape == pc[2].pointer) [[likely]] {
        Copy(A, *reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + pc[3].bits));
        NEXT(6);
    }
    goto opGetMember;
}
opGetInherited : {
    const ScriptValue& object = B;
    // Three things must still hold: the shape, so that no own member hides the inherited one; the
    // prototype, as other classes can share the shape; and the epoch for which the member was
    // found. If one fails, control runs on into the general form, which notes the place anew.
    if (Is(object, ClassMark::Instance) && Instance(object).shape == pc[2].pointer &&
        Instance(object).prototype.bits == pc[4].bits && pc[5].bits == ScriptType::epoch) [[likely]] {
        Copy(A, *pc[3].value);
        NEXT(6);
    }
}
opGetMember:
    LEAVE(0);
    GetMember(pc, A, B, SCRIPT);
    NEXT(6);

opSetOwn : {
    const ScriptValue& object = A;
    // A map is turned away even if its shape fits, because its changes must be counted; opSetEntry
    // does that.
    if (IsPlainInstance(object) && Instance(object).shape == pc[2].pointer) [[likely]] {
        Copy(*reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + pc[3].bits), B);
        NEXT(5);
    }
    goto opSetMember;
}
opSetEntry : {
    const ScriptValue& object = A;
    if (Is(object, ClassMark::Instance) && Instance(object).shape == pc[2].pointer) [[likely]] {
        ++Instance(object).changes;
        Copy(*reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + pc[3].bits), B);
        NEXT(5);
    }
    goto opSetMember;
}
opSetNew : {
    const ScriptValue& object = A;
    // The slot must fit into the memory that the object has: with room for 4 values of 16 bytes,
    // offset 48 passes and 64 does not. The general form below takes over then and can enlarge it.
    if (IsPlainInstance(object) && Instance(object).shape == pc[2].pointer &&
        pc[3].bits < Instance(object).SlotCapacity() * sizeof(ScriptValue)) {
        ScriptInstance& instance = Instance(object);
        // Constructed, not copied over: the memory behind the last slot holds no value yet, and
        // Copy would try to release what lies there. The shape that declares the slot valid is set
        // afterwards.
        new (reinterpret_cast<char*>(instance.slots) + pc[3].bits) ScriptValue(B);
        instance.shape = static_cast<Shape*>(const_cast<void*>(pc[4].pointer));
        NEXT(5);
    }
}
opSetMember:
    LEAVE(0);
    SetMember(pc, A, B);
    NEXT(5);

// Reads an element of an array, and everything else in the general way. When the plain form meets
// a map, it changes itself into opGetEntry for its next runs; the Kept form stays as it is,
// because it passes another name to ReadIndex.
#define GET_INDEX(name, opcode)                                                                      \
    op##name : {                                                                                     \
        const ScriptValue &object = B, &key = C;                                                     \
        uint32_t index;                                                                              \
        if (Is(object, ClassMark::Array) && IsIndex(key, Array(object).length, index)) {             \
            Copy(A, Array(object).items[index]);                                                     \
            NEXT(1);                                                                                 \
        }                                                                                            \
        if (Is(object, ClassMark::Map) && pc->op == LinkedOp::GetIndex) pc->op = LinkedOp::GetEntry; \
        LEAVE(0);                                                                                    \
        ReadIndex(A, object, key, SCRIPT, opcode);                                                   \
        NEXT(1);                                                                                     \
    }
    GET_INDEX(GetIndex, "LoadValueObject")
    GET_INDEX(GetIndexKept, "LoadValueObjectDup")

opGetEntry : {
    const ScriptValue &object = B, &key = C;
    if (Is(object, ClassMark::Map) && key.IsString()) [[likely]] {
        ScriptMap& map = Map(object);
        ScriptText& name = key.stringValue();
        // The shape may have noted the slot of this name, and a result from MostSharedNames on
        // means that it has not. SearchEntry then looks for it and notes it. A name that the map
        // does not have goes to the general read.
        if (const uint32_t slot = map.shape->SlotOf(name); slot < Shape::MostSharedNames) [[likely]] {
            Copy(A, map.slots[slot]);
            NEXT(1);
        }
        if (const ScriptValue* entry = SearchEntry(map, name)) {
            Copy(A, *entry);
            NEXT(1);
        }
        LEAVE(0);
        ReadIndex(A, object, key, SCRIPT, "LoadValueObject");
        NEXT(1);
    }
    // No map or no text key: the instruction turns back into the form for arrays and runs as that
    // at once.
    pc->op = LinkedOp::GetIndex;
    goto opGetIndex;
}

opSetIndex : {
    const ScriptValue &object = A, &key = B;
    uint32_t index;
    // Only an index below the length is written here. Whatever lies behind the end, or is no
    // array, goes to Operators::SetMember.
    if (Is(object, ClassMark::Array) && IsIndex(key, Array(object).length, index)) {
        Copy(Array(object).items[index], C);
        NEXT(1);
    }
    if (Is(object, ClassMark::Map)) pc->op = LinkedOp::SetEntryAt;
    LEAVE(0);
    Operators::SetMember(object, key, C);
    NEXT(1);
}
opSetEntryAt : {
    const ScriptValue &object = A, &key = B;
    if (Is(object, ClassMark::Map) && key.IsString()) [[likely]] {
        ScriptMap& map = Map(object);
        ScriptText& name = key.stringValue();
        if (const uint32_t slot = map.shape->SlotOf(name); slot < Shape::MostSharedNames) [[likely]] {
            // A map counts writes to existing entries too. Both fast paths do it themselves, as
            // neither calls the map's own SetValue.
            ++map.changes;
            Copy(map.slots[slot], C);
            NEXT(1);
        }
        if (ScriptValue* entry = SearchEntry(map, name)) {
            ++map.changes;
            Copy(*entry, C);
            NEXT(1);
        }
        LEAVE(0);
        Operators::SetMember(object, key, C);
        NEXT(1);
    }
    pc->op = LinkedOp::SetIndex;
    goto opSetIndex;
}

opNewClosure:
    LEAVE(0);
    // `b` is only a flag that tells whether the closure is bound; the object for it is then in
    // `c`.
    NewClosure(*frame, pc[1].operand, A, pc->b ? &C : nullptr);
    NEXT(2);
opNewClass:
    LEAVE(0);
    NewClass(*frame, pc[1].operand, A);
    NEXT(2);
opNewArray:
    LEAVE(0);
    NewArray(SCRIPT, &A, pc->c);
    NEXT(1);
opNewRecord:
    LEAVE(0);
    NewRecord(SCRIPT, pc, &A, pc->c);
    // The instruction is as long as its record: the first word, the shape and one word for each
    // name, so 4 words for two names.
    NEXT(2 + pc->c);
opNewMap:
    LEAVE(0);
    NewMap(SCRIPT, &A, pc->c, pc->b);
    NEXT(1);

opNot : {
    // The two truth values are swapped by their tags alone; what other values count as is left to
    // FlagNot.
    const uint8_t tag = B.valueType();
    if (tag == ScriptValue::trueValueType || tag == ScriptValue::falseValueType) {
        PutTruth(A, tag == ScriptValue::falseValueType);
        NEXT(1);
    }
    LEAVE(0);
    Compute(Operators::FlagNot, A, B);
    NEXT(1);
}
opUnary:
    LEAVE(0);
    // The word holds the address of the function to call, stored as an object pointer and cast
    // back to its real type here.
    Compute(reinterpret_cast<ScriptValue (*)(const ScriptValue&)>(const_cast<void*>(pc[1].pointer)), A, B);
    NEXT(2);
opBinary:
    LEAVE(0);
    Compute(reinterpret_cast<Operation>(const_cast<void*>(pc[1].pointer)), A, B, C);
    NEXT(2);

// Makes three forms: two registers, a number on the right, a number on the left. The last is
// needed where order matters, as in `1 - x`. Both operands are read before the target is written,
// so `x = x + 1` works in one register. What is passed at the end is a further fast case between
// the number path and the slow one.
#define ARITHMETIC(name, slow, expression, ...)                           \
    op##name : {                                                          \
        const ScriptValue &left = B, &right = C;                          \
        if (IsNumber(left) && IsNumber(right)) [[likely]] {               \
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

    ARITHMETIC(Add, Plus, l + r)
    ARITHMETIC(Subtract, Minus, l - r)
    ARITHMETIC(Multiply, Multiply, l * r)
    ARITHMETIC(Divide, Divide, l / r)
    ARITHMETIC(
        Modulo, Modulo, Remainder(l, r),
        if (double rest; IsNumber(left) && right.valueType() == ScriptValue::longValueType &&
                         IsWholeRemainder(left.doubleValue(), right.longValue(), rest)) {
            // A double on the left and an integer on the right, as in `i % list.length`, still
            // avoids the call. If the left side has a fraction or is negative, the slow path
            // follows.
            PutNumber(A, rest);
            NEXT(1);
        })

#define OWN(object, words) (Is(object, ClassMark::Instance) && Instance(object).shape == pc[(words) + 1].pointer)
#define SLOT(object, words) \
    (*reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + pc[(words) + 2].bits))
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
    op##name##ToMember : {                                                                \
        const ScriptValue &object = B, &right = C;                                        \
        if (OWN(object, 1) && IsNumber(right)) [[likely]] {                               \
            if (ScriptValue& member = SLOT(object, 1); IsNumber(member)) [[likely]] {     \
                ++Instance(object).changes;                                               \
                PutNumber(member, member.doubleValue() sign right.doubleValue());         \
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
                PutNumber(member, member.doubleValue() sign pc[4].number);                \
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

#define INDEXES(name, slow, sign)                                                                  \
    op##name##RegisterIndex : {                                                                    \
        const ScriptValue &left = B, &object = C, &key = R(pc[1].a);                               \
        if (const ScriptValue* right = Element(object, key); right && IsNumber(left)) [[likely]] { \
            PutNumber(A, left.doubleValue() sign right->doubleValue());                            \
            NEXT(2);                                                                               \
        }                                                                                          \
        LEAVE(1);                                                                                  \
        ComputeWithIndex(*frame, pc, slow, A, object, key, &left, nullptr);                        \
        NEXT(2);                                                                                   \
    }                                                                                              \
    op##name##IndexRegister : {                                                                    \
        const ScriptValue &object = B, &right = C, &key = R(pc[1].a);                              \
        if (const ScriptValue* left = Element(object, key); left && IsNumber(right)) [[likely]] {  \
            PutNumber(A, left->doubleValue() sign right.doubleValue());                            \
            NEXT(2);                                                                               \
        }                                                                                          \
        LEAVE(1);                                                                                  \
        ComputeWithIndex(*frame, pc, slow, A, object, key, nullptr, &right);                       \
        NEXT(2);                                                                                   \
    }                                                                                              \
    op##name##IndexNumber : {                                                                      \
        const ScriptValue &object = B, &key = C;                                                   \
        if (const ScriptValue* left = Element(object, key)) [[likely]] {                           \
            PutNumber(A, left->doubleValue() sign pc[1].number);                                   \
            NEXT(2);                                                                               \
        }                                                                                          \
        LEAVE(1);                                                                                  \
        ComputeWithIndex(*frame, pc, slow, A, object, key, nullptr, nullptr);                      \
        NEXT(2);                                                                                   \
    }                                                                                              \
    op##name##ToIndex : {                                                                          \
        const ScriptValue &object = A, &key = B, &right = C;                                       \
        if (ScriptValue* element = Element(object, key); element && IsNumber(right)) [[likely]] {  \
            PutNumber(*element, element->doubleValue() sign right.doubleValue());                  \
            NEXT(3);                                                                               \
        }                                                                                          \
        LEAVE(1);                                                                                  \
        ChangeElement(*frame, pc, slow, object, key, &right);                                      \
        NEXT(3);                                                                                   \
    }                                                                                              \
    op##name##NumberToIndex : {                                                                    \
        const ScriptValue &object = A, &key = B;                                                   \
        if (ScriptValue* element = Element(object, key)) [[likely]] {                              \
            PutNumber(*element, element->doubleValue() sign pc[1].number);                         \
            NEXT(3);                                                                               \
        }                                                                                          \
        LEAVE(1);                                                                                  \
        ChangeElement(*frame, pc, slow, object, key, nullptr);                                     \
        NEXT(3);                                                                                   \
    }

    INDEXES(Add, Plus, +)
    INDEXES(Subtract, Minus, -)
    INDEXES(Multiply, Multiply, *)
    INDEXES(Divide, Divide, /)

#define CELL(number) ((number) % 2 ? *frame->cells[(number) / 2] : CellIn(R(number))).value
#define CELLS(name, slow, sign)                                             \
    op##name##ToCell : {                                                    \
        ScriptValue& value = CELL(pc->a);                                   \
        const ScriptValue& right = B;                                       \
        if (IsNumber(value) && IsNumber(right)) [[likely]] {                \
            PutNumber(value, value.doubleValue() sign right.doubleValue()); \
            NEXT(1);                                                        \
        }                                                                   \
        LEAVE(0);                                                           \
        ChangeCell(slow, value, right);                                     \
        NEXT(1);                                                            \
    }                                                                       \
    op##name##NumberToCell : {                                              \
        ScriptValue& value = CELL(pc->a);                                   \
        if (IsNumber(value)) [[likely]] {                                   \
            PutNumber(value, value.doubleValue() sign pc[1].number);        \
            NEXT(2);                                                        \
        }                                                                   \
        LEAVE(0);                                                           \
        ChangeCellByNumber(slow, value, pc[1].number);                      \
        NEXT(2);                                                            \
    }

    CELLS(Add, Plus, +)
    CELLS(Subtract, Minus, -)
    CELLS(Multiply, Multiply, *)
    CELLS(Divide, Divide, /)

opModuloWhole : {
    // The remainder by a constant without a division. pc[2] must be 2^64 divided by the divisor,
    // rounded up. For 7 and 3, the product with 7 keeps in its lower 64 bits the fraction of 7/3,
    // a little over a third of 2^64; times 3 that just passes 2^64, and the upper half is 1.
    const ScriptValue& left = B;
    if (IsNumber(left)) [[likely]] {
        const double number = left.doubleValue();
        const int64_t whole = Truncated(number);
        // The method is exact for whole numbers of up to 32 bits. As unsigned, a negative one is
        // above the limit and fails as well; the conversion back sorts out fractions.
        if (static_cast<uint64_t>(whole) <= UINT32_MAX && static_cast<double>(whole) == number) [[likely]] {
            // The fraction of whole / divisor in 64 bits, times the divisor.
            const uint64_t fraction = pc[2].bits * static_cast<uint64_t>(whole);
            const auto divisor = static_cast<uint32_t>(pc[1].number);
            PutNumber(A, static_cast<double>(
                             static_cast<int64_t>((static_cast<unsigned __int128>(fraction) * divisor) >> 64)));
            NEXT(3);
        }
        // Still a number, but negative, too large or with a fraction: 7.5 by 3 gives 1.5 here.
        PutNumber(A, Remainder(number, pc[1].number));
        NEXT(3);
    }
    LEAVE(0);
    WithNumber<Modulo>(A, left, pc[1].number);
    NEXT(3);
}

// Makes all forms of one comparison: the truth value, the jumps on true and on false, and the step
// back of a loop. The same name selects the method of Operators for what is not two doubles.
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
    ORDER_JUMP(JumpIf##name, name, sign, true)                        \
    ORDER_JUMP(JumpUnless##name, name, sign, false)                   \
    ORDER_LOOP(name, sign)
// `wanted` is the outcome that jumps. The jump on false is not the same as a jump on the opposite
// comparison: with NaN `a < b` is false and JumpUnlessLess jumps, while JumpIfGreaterOrEqual does
// not. The distance is in pc[1] and a number in pc[2], so the form with a number is 3 words long.
#define ORDER_JUMP(jump, name, sign, wanted)                                       \
    op##jump : {                                                                   \
        const ScriptValue &left = A, &right = B;                                   \
        if (IsNumber(left) && IsNumber(right)) [[likely]] {                        \
            if ((left.doubleValue() sign right.doubleValue()) == wanted) JUMP();   \
            NEXT(2);                                                               \
        }                                                                          \
        LEAVE(0);                                                                  \
        if (Operators::name(left, right) == wanted) JUMP();                        \
        NEXT(2);                                                                   \
    }                                                                              \
    op##jump##Number : {                                                           \
        const ScriptValue& left = A;                                               \
        if (IsNumber(left)) [[likely]] {                                           \
            if ((left.doubleValue() sign pc[2].number) == wanted) JUMP();          \
            NEXT(3);                                                               \
        }                                                                          \
        LEAVE(0);                                                                  \
        if (HoldsForNumber<Operators::name>(left, pc[2].number) == wanted) JUMP(); \
        NEXT(3);                                                                   \
    }

// The step back is attended to before the test, as in the stack code.
#define ORDER_LOOP(name, sign)                                           \
    opLoopIf##name : {                                                   \
        if (Heap::attention) [[unlikely]] {                              \
            LEAVE(1);                                                    \
            SCRIPT.Attend();                                             \
        }                                                                \
        const ScriptValue &left = A, &right = B;                         \
        if (IsNumber(left) && IsNumber(right)) [[likely]] {              \
            if (left.doubleValue() sign right.doubleValue()) JUMP();     \
            NEXT(2);                                                     \
        }                                                                \
        LEAVE(0);                                                        \
        if (Operators::name(left, right)) JUMP();                        \
        NEXT(2);                                                         \
    }                                                                    \
    opLoopIf##name##Number : {                                           \
        if (Heap::attention) [[unlikely]] {                              \
            LEAVE(1);                                                    \
            SCRIPT.Attend();                                             \
        }                                                                \
        const ScriptValue& left = A;                                     \
        if (IsNumber(left)) [[likely]] {                                 \
            if (left.doubleValue() sign pc[2].number) JUMP();            \
            NEXT(3);                                                     \
        }                                                                \
        LEAVE(0);                                                        \
        if (HoldsForNumber<Operators::name>(left, pc[2].number)) JUMP(); \
        NEXT(3);                                                         \
    }

    // Each of these four makes the seven labels that the table of jump targets lists for an order.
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
    // Null itself and values that are no script objects are settled without a call. For an object
    // Equal is asked, which compares addresses if there is no own "==" and so gives false for
    // null.
    if (left.word == ScriptValue::nullValueType) JUMP();
    if (!left.IsScriptObject()) NEXT(2);
    LEAVE(0);
    if (Equal(left, ScriptValue::Null)) JUMP();
    NEXT(2);
}
opJumpIfNotNull : {
    const ScriptValue& left = A;
    if (left.word == ScriptValue::nullValueType) NEXT(2);
    if (!left.IsScriptObject()) JUMP();
    LEAVE(0);
    if (!Equal(left, ScriptValue::Null)) JUMP();
    NEXT(2);
}

opLoop:
    // The step back of a loop looks at the flag first and then runs on into the plain jump.
    if (Heap::attention) [[unlikely]] {
        LEAVE(0);
        SCRIPT.Attend();
    }
opJump:
    JUMP();
opCheckpoint:
    if (Heap::attention) {
        LEAVE(0);
        SCRIPT.Attend();
    }
    NEXT(1);
opJumpIfFalsy:
    // The first pair goes by Operators::IsFalse and its exact opposite. The second pair asks the
    // value itself, and JumpIfTrue uses IsTrue, not the negation of IsFalse, so the pairs must not
    // be exchanged.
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

// Steps the counter, attends, then tests against the end, which is included. `nextWord` is worked
// out from the old tag before it is replaced. The three words stand for the addition, the step
// back and the comparison, and each LEAVE names its own. A counter or step that is no double goes
// through Plus, with the step on the left.
#define FOR_LOOP(name, isStep, nextWord)                                                        \
    op##name : {                                                                                \
        ScriptValue& counter = A;                                                               \
        const ScriptValue &end = B, &step = C;                                                  \
        if (IsNumber(counter) && isStep) [[likely]] {                                           \
            counter.word = nextWord;                                                            \
            counter.bits = std::bit_cast<uint64_t>(step.doubleValue() + counter.doubleValue()); \
        } else {                                                                                \
            LEAVE(0);                                                                           \
            Plus(counter, step, counter);                                                       \
        }                                                                                       \
        if (Heap::attention) [[unlikely]] {                                                     \
            LEAVE(1);                                                                           \
            SCRIPT.Attend();                                                                    \
        }                                                                                       \
        if (IsNumber(counter) && IsNumber(end)) [[likely]] {                                    \
            if (end.doubleValue() >= counter.doubleValue()) JUMP();                             \
            NEXT(3);                                                                            \
        }                                                                                       \
        LEAVE(2);                                                                               \
        if (IsAtLeast(end, counter)) JUMP();                                                    \
        NEXT(3);                                                                                \
    }
    // The first form drops any hint. The second carries it along with the step from pc[2], so that
    // `list[i]` needs no conversion; it does not test the step, which must be known to be a double
    // when it is linked.
    FOR_LOOP(ForLoop, IsNumber(step), NumberWord)
    FOR_LOOP(ForIndexLoop, true, StepHint(counter.word, pc[2].bits))

opEachStep : {
    const ScriptValue& callee = A;
    // The mark is read from the function object itself, as the tag only says that it is a host
    // function. With a further item control goes by pc[2], at the end by pc[1]. Any other callee
    // goes on with the instruction behind this one.
    if (Is(callee, ClassMark::HandleFunction) && callee.Cell()->marks & ClassMark::Step) [[likely]] {
        LEAVE(0);
        pc += NextItem(static_cast<ScriptHandleFunction&>(callee.scriptValue())) ? pc[2].jump : pc[1].jump;
        DISPATCH();
    }
    NEXT(3);
}

opCallValue:
    window = &A;
    count = pc->c;
    callee = &B;
    // A call of a plain value has null as `this`, in its place behind the arguments.
    Put(window[count], ScriptValue::nullValueType, 0);
    pc += 1;
    goto call;
opCall:
    window = &A;
    count = pc->c;
    callee = &B;
    // `this` must lie behind the arguments. If the callee occupies that register, it is first
    // moved one further, or copying the receiver would overwrite it. Nothing is done when the
    // receiver is already there.
    if (const ScriptValue& receiver = R(pc[1].a); &receiver != &window[count]) {
        if (callee == &window[count]) {
            Take(window[count + 1], window[count]);
            callee = &window[count + 1];
        }
        Copy(window[count], receiver);
    }
    pc += 2;
    goto call;
opCallGlobalByName:
    LEAVE(2);
    ResolveGlobal(*frame, pc, LinkedOp::CallGlobal, Opcode::LoadGlobal);
opCallGlobal:
    window = &A;
    count = pc->c;
    // Points into the table of globals, so the function is called without being copied to a
    // register.
    callee = &static_cast<const ScriptGlobal*>(pc[2].pointer)->objects[pc[1].operand];
    Put(window[count], ScriptValue::nullValueType, 0);
    pc += 3;
    goto call;
opCallInherited : {
    window = &A;
    count = pc->c;
    // The object of a member call was put behind the arguments beforehand and becomes `this`
    // without a copy. All forms of this call are 7 words long, so that one can be replaced by
    // another in place.
    const ScriptValue& object = window[count];
    if (Is(object, ClassMark::Instance) && Instance(object).shape == pc[2].pointer &&
        Instance(object).prototype.bits == pc[4].bits && pc[5].bits == ScriptType::epoch) [[likely]] {
        callee = pc[3].value;
        pc += 7;
        goto call;
    }
    goto opCallMember;
}
opCallOwn : {
    window = &A;
    count = pc->c;
    const ScriptValue& object = window[count];
    if (Is(object, ClassMark::Instance) && Instance(object).shape == pc[2].pointer) [[likely]] {
        callee = reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + pc[3].bits);
        pc += 7;
        goto call;
    }
}
opCallBasic:
opCallMember:
    window = &A;
    count = pc->c;
    LEAVE(0);
    // The callee goes one register behind `this`, where it does not disturb the window of the
    // call.
    FindCallee(pc, window[count + 1], window[count], SCRIPT);
    callee = &window[count + 1];
    pc += 7;
    goto call;

// `pc` is behind the call.
call:
    if (Is(*callee, ClassMark::ScriptFunction)) [[likely]] {
        auto& function = static_cast<ScriptScriptFunction&>(callee->scriptValue());
        // Number of arguments, start and size come from the copy in the function object, so an
        // exact call does not look at the context. A differing number, or a bound `this`, needs
        // Prepare first.
        const LinkedStart* entry = &function.entry;
        if (entry->exactArguments != count || Is(*callee, ClassMark::Bound)) [[unlikely]] {
            LEAVE(-1);
            entry = Prepare(function, window, count);
            if (!entry) goto callOther;
        }
        // The return address, and less one also the place of this call while the callee runs.
        frame->next = pc;
        // The limit is tested before the new record is taken, so the error is reported at the call
        // in the calling function.
        if (frame == machine.frames + ScriptContext::ValueCacheLength) [[unlikely]] {
            LEAVE(-1);
            FailTooDeep();
        }
        ++frame;
        // The window of the caller becomes the base of the callee: the arguments are its first
        // registers as they lie, and nothing is copied. It also makes the callee's register 0 the
        // one where the caller expects the result.
        base = reinterpret_cast<char*>(window);
        pc = entry->start;
        frame->base = base;
        frame->function = function.linked;
        frame->cells = function.cells;
        // Raised on entry and not at each write, so ClearRegisters will cover whatever this
        // function leaves behind.
        if (base + entry->frameBytes > machine.behindLast) machine.behindLast = base + entry->frameBytes;
        if (Heap::attention) [[unlikely]] {
            LEAVE(-1);
            SCRIPT.Attend();
        }
        DISPATCH();
    }
callOther:
    // `pc` is already behind the call, and with -1 the record points at its last word. The result
    // is in window[0] when CallOther returns, and the caller goes on.
    LEAVE(-1);
    CallOther(*callee, window, count);
    DISPATCH();
opCallSpread:
    LEAVE(0);
    // The constant packs the number of registers and which of them are spread.
    CallSpread(&A, {frame->function->context.loaded.data.constLong[pc[1].operand]}, B,
               pc[1].a == NoRegister ? ScriptValue::Null : R(pc[1].a));
    NEXT(2);

opReturn : {
    ScriptValue &result = A, &to = R(0);
    // Register 0 is the first of the caller's window, so the result is handed over by this move.
    // The other registers keep their values. `running` and `depth` are not lowered here; the next
    // LEAVE sets both.
    if (&result != &to) Take(to, result);
    --frame;
    base = frame->base;
    pc = frame->next;
    DISPATCH();
}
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

opExit:
    // Reached through `exitCode`, when the activation that Entry started has returned. The result
    // is then in the first register of its window.
    return;
}

// Puts the place of each activation down to `entry` in front of the error that is being handled.
[[noreturn]] void Unwind(const Frame* entry) {
    std::exception_ptr error = std::current_exception();
    // Starts at the innermost activation that called out, which is why a LEAVE must come before
    // anything that can throw. Going outward, each round throws the error once more, lets the
    // context add its place and keeps what comes back for the next round. Activations below
    // `entry` belong to an earlier run and are left to it.
    for (const Frame* frame = machine.running; frame >= entry; --frame) {
        const LinkedFunction& function = *frame->function;
        try {
            try {
                std::rethrow_exception(error);
            } catch (...) {
                // `next` is one past the word in question, so one less gives the word whose place
                // is wanted.
                function.context.RethrowWithPlace(function.places[frame->next - 1 - function.code.data()]);
            }
        } catch (...) {
            error = std::current_exception();
        }
    }
    std::rethrow_exception(error);
}

[[gnu::noinline]] void ClearRegisters() {
    // Assigning an empty value releases the old one. Only registers that some function could have
    // used are visited, not the whole memory.
    for (char* at = machine.first; at < machine.behindLast; at += sizeof(ScriptValue)) {
        *reinterpret_cast<ScriptValue*>(at) = ScriptValue();
    }
    machine.behindLast = machine.first;
}

// A place for an activation behind those that run, and what a run from C++ must give back.
class Entry {
public:
    Entry(LinkedFunction& function, const HeapRef<InternalValue>* cells)
        : function(function),
          cells(cells),
          running(machine.running),
          depth(ScriptContext::depth),
          next(machine.frames[depth].next) {
        // The new window begins behind all registers of the function that called out. Outside any
        // run the lowest record has no function, and the window begins at the first register.
        base = running->function ? running->base + running->function->frameBytes : machine.first;
        if (base + function.frameBytes > machine.behindLast) machine.behindLast = base + function.frameBytes;
    }
    ~Entry() {
        // The state from before the run is restored first, so that objects destroyed by the
        // clearing do not meet a machine that still seems to be running.
        Leave();
        if (depth == 0) ClearRegisters();
    }
    Entry(const Entry&) = delete;

    // Parameters, and `this` behind them; the result comes to lie in the first.
    ScriptValue* Window() const { return reinterpret_cast<ScriptValue*>(base); }

    void Run() const {
        // The record below gets the exit as its return address for the time of the run. It belongs
        // to the function that called out, which needs its own value again; Leave puts it back.
        machine.frames[depth].next = exitCode;
        Frame* const frame = &machine.frames[depth + 1];
        frame->base = base;
        frame->function = &function;
        frame->cells = cells;
        try {
            Quelba::Run(frame);
        } catch (...) {
            // Adds the places of this run's activations while their records are still intact.
            // Restoring the state is left to the destructor or to Leave.
            Unwind(frame);
        }
    }
    void Leave() const {
        // May run more than once, as it just writes the saved values: RepeatedCall uses it after
        // each call and the destructor does so again.
        machine.running = running;
        ScriptContext::depth = depth;
        machine.frames[depth].next = next;
    }

private:
    LinkedFunction& function;
    const HeapRef<InternalValue>* const cells;
    Frame* const running;
    // Must be declared before `next`, whose initial value is read from the record at this depth.
    const int depth;
    LinkedWord* const next;
    char* base;
};

bool HasCells(const LinkedFunction& function, const HeapRef<InternalValue>* cells) {
    // A negative entry is a cell that must come from the closure. If one is missing, or no cells
    // were given at all, the fast code would follow a null pointer, so the caller has to take the
    // other way.
    for (size_t i = 0; i < function.ownCells.size(); ++i) {
        if (function.ownCells[i] < 0 && !(cells && cells[i])) return false;
    }
    return true;
}

}  // namespace

bool ScriptScriptFunction::IsRunning() const {
    // Walks from the innermost activation down to the lowest record, which stands for no function.
    // The linked function alone is not enough, since closures of the same code share it; the cells
    // tell them apart.
    for (const Frame* frame = machine.running; frame > machine.frames; --frame) {
        if (frame->function == context->linked.get() && frame->cells == cells) return true;
    }
    return false;
}

ScriptValue ScriptContext::ExecuteFast(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                       const HeapRef<InternalValue>* internalValues) {
    if (!linked) linked.reset(Link(*this).release());
    // Code that could not be linked for this machine, or that lacks cells it needs, is run by the
    // plain one with the same arguments.
    if (!linked->start || !HasCells(*linked, internalValues)) {
        return ExecutePlain(thisObject, args, length, internalValues);
    }
    if (depth >= ValueCacheLength) throw IndexException();

    // Claims the window before it is filled; the destructor restores the machine on every way out,
    // also when creating the array or running fails.
    const Entry entry(*linked, internalValues);
    ScriptValue* const window = entry.Window();
    const int parameters = function.parameterCount;
    for (int i = 0; i < parameters; ++i) window[i] = Arg(args, length, i);
    // The last parameter takes all arguments from its position on: with 2 parameters and 4
    // arguments the array gets arguments 1, 2 and 3, and with just one it stays empty. Arguments
    // beyond the parameters are otherwise left out.
    if (function.param) {
        HeapRef<ScriptArray> rest = loaded.script.CreateArray();
        for (int i = parameters - 1; i < length; ++i) rest->Add(args[i]);
        window[parameters - 1] = rest;
    }
    window[parameters] = thisObject;
    entry.Run();
    // The result is moved out before `entry` is destroyed, which in an outermost run clears the
    // registers.
    return std::move(*window);
}

// Keeps one Entry for the whole series, so the window is found once and not for every call. What
// is bound is also looked up once; an unbound function gets null as `this`.
struct RepeatedCall::Prepared {
    Prepared(LinkedFunction& linked, ScriptScriptFunction& function)
        : entry(linked, function.cells),
          thisObject(function.marks & ClassMark::Bound ? static_cast<ScriptScriptBindFunction&>(function).bindObject
                                                       : ScriptValue()) {}

    const Entry entry;
    const ScriptValue thisObject;
};

RepeatedCall::RepeatedCall(ScriptFunction& called, int length) : function(&called), length(length) {
    // Outside of any script a run also begins and ends the machine's work.
    const bool inside = ScriptContext::depth > 0 && ScriptContext::depth < ScriptContext::ValueCacheLength;
    // Without `prepared` the calls still work, by way of ScriptFunction::Call. That holds for host
    // functions too.
    if (!inside || !(called.marks & ClassMark::ScriptFunction)) return;
    auto& code = static_cast<ScriptScriptFunction&>(called);
    ScriptContext& context = *code.context;
    if (!context.linked) context.linked.reset(Link(context).release());
    LinkedFunction& linked = *context.linked;
    // Only a function that takes exactly this many arguments is prepared, because the calls write
    // to the window directly and do not fill missing parameters or collect surplus ones as Prepare
    // does.
    if (!linked.start || context.loaded.script.plain || linked.exactArguments != length) return;
    if (HasCells(linked, code.cells)) prepared = std::make_unique<Prepared>(linked, code);
}

RepeatedCall::~RepeatedCall() = default;

const ScriptValue& RepeatedCall::operator()(const ScriptValue* args) {
    // Kept in a field, since the caller gets a reference and not a value.
    if (!prepared) return result = function->Call(ScriptValue::Null, args, length);
    ScriptValue* const window = prepared->entry.Window();
    // Arguments and `this` are written anew for every call: the function may have changed its
    // parameters, and the last result lies in the first of these registers. `this` goes to
    // window[length], right behind the parameters, as their number is known to be the same.
    for (int i = 0; i < length; ++i) Copy(window[i], args[i]);
    Copy(window[length], prepared->thisObject);
    prepared->entry.Run();
    // Between two calls the machine stands as if none were running, so the caller's own calls and
    // errors find the right record. If the run throws, this is skipped and the destructor of the
    // Entry does it.
    prepared->entry.Leave();
    return window[0];
}

}  // namespace Quelba
