#pragma once

#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include "core/Numbers.h"
#include "script/Script.h"
#include "script/library/Pairs.h"
#include "script/machine/Link.h"
#include "script/machine/RepeatedCall.h"
#include "script/values/Array.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Operators.h"
#include "script/values/Type.h"

// What the files of the fast machine share; see Run.cpp for how it works.
namespace Quelba::Fast {

constexpr uint64_t NumberWord = ScriptValue::doubleValueType;
constexpr uint64_t LongWord = ScriptValue::longValueType;

struct Frame {
    LinkedWord* next;  // the word behind the one that it stands at
    char* base;
    LinkedFunction* function;
    const HeapRef<InternalValue>* cells;  // of the closure
};

struct Registers {
    // Never freed: the last values of a process may be destroyed after everything static.
    char* const first =
        static_cast<char*>(std::calloc((ScriptContext::ValueCacheLength + 1) * 512, sizeof(ScriptValue)));
    char* behindLast = first;  // no register from here on was ever written
    Frame frames[ScriptContext::ValueCacheLength + 2] = {};
    Frame* running = frames;  // the innermost that called out
};

inline Registers machine;

inline LinkedWord exitCode[1] = {{.bits = static_cast<uint64_t>(LinkedOp::Exit)}};

// --- What the loop calls for less common cases. It makes no temporary values itself: they would cost it a register and
// the ways to clean them up.

// For a part of a condition, which [[likely]] does not reach: the usual way through an instruction takes no jump.
[[gnu::always_inline]] inline bool Mostly(bool condition) { return __builtin_expect(condition, true); }

// The values of two words are moved one by one: a 16-byte load just behind two 8-byte stores would wait for both.
[[gnu::always_inline]] inline void Put(ScriptValue& to, uint64_t word, uint64_t bits) {
    if (to.word & ScriptValue::Counted) [[unlikely]] {
        HeapCell* const old = to.Cell();
        to.word = word;
        to.bits = bits;
        old->Release();
    } else {
        to.word = word;
        to.bits = bits;
    }
}

[[gnu::always_inline]] inline void PutNumber(ScriptValue& to, double number) {
    Put(to, NumberWord, std::bit_cast<uint64_t>(number));
}

// The same where a number stands already.
[[gnu::always_inline]] inline void RenewNumber(ScriptValue& to, double number) {
    to.word = NumberWord;
    to.bits = std::bit_cast<uint64_t>(number);
}

// The tag word of a whole number, which is below the largest of its type, with its hint.
constexpr uint64_t HintedWord(uint32_t number) { return NumberWord | uint64_t{number + 1} << 32; }

[[gnu::always_inline]] inline void PutWhole(ScriptValue& to, uint32_t number) {
    Put(to, HintedWord(number), std::bit_cast<uint64_t>(static_cast<double>(number)));
}

[[gnu::always_inline]] inline void PutTruth(ScriptValue& to, bool value) {
    Put(to, value ? ScriptValue::trueValueType : ScriptValue::falseValueType, 0);
}

[[gnu::always_inline]] inline void Copy(ScriptValue& to, const ScriptValue& from) {
    const uint64_t word = from.word, bits = from.bits;
    if (word & ScriptValue::Counted) reinterpret_cast<HeapCell*>(bits)->Retain();
    Put(to, word, bits);
}

// For what is likely still there from the last time, as an object that a closure uses in every call.
[[gnu::always_inline]] inline void CopyAgain(ScriptValue& to, const ScriptValue& from) {
    const uint64_t word = from.word, bits = from.bits;
    if (word & ScriptValue::Counted) {
        if (Mostly(to.bits == bits && to.word == word)) return;
        reinterpret_cast<HeapCell*>(bits)->Retain();
    }
    Put(to, word, bits);
}

// Leaves `from` null.
[[gnu::always_inline]] inline void Take(ScriptValue& to, ScriptValue& from) {
    const uint64_t word = from.word, bits = from.bits;
    from.word = ScriptValue::nullValueType;
    Put(to, word, bits);
}

// Only the lower half of a number's tag word counts: the upper may hold an index hint.
[[gnu::always_inline]] inline bool IsNumber(const ScriptValue& value) {
    return Mostly(static_cast<uint32_t>(value.word) == NumberWord);
}

[[gnu::always_inline]] inline bool Is(const ScriptValue& value, uint64_t classMark) {
    return value.word & classMark << ScriptValue::ClassMarkShift;
}

// Also for integers beside a double, which then count as one.
[[gnu::always_inline]] inline bool AsDouble(const ScriptValue& value, double& number) {
    if (IsNumber(value)) {
        number = value.doubleValue();
        return true;
    }
    number = static_cast<double>(value.longValue());
    return value.word == LongWord;
}

using Arithmetic = void (*)(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);

using Comparison = bool (*)(const ScriptValue& left, const ScriptValue& right);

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

[[gnu::noinline]] inline void Compute(Operation operation, ScriptValue& to, const ScriptValue& left,
                                      const ScriptValue& right) {
    to = operation(left, right);
}

[[gnu::noinline]] inline void Compute(ScriptValue (*operation)(const ScriptValue&), ScriptValue& to,
                                      const ScriptValue& value) {
    to = operation(value);
}

[[gnu::noinline]] inline void ReadIndex(ScriptValue& to, const ScriptValue& object, const ScriptValue& key,
                                        Script& script, const char* opcode) {
    to = Operators::Member(object, key, script, opcode);
}

// The number without its fraction; any number when it is too large for 64 bits.
[[gnu::always_inline]] inline int64_t Truncated(double number) {
#ifdef __SSE2__
    return _mm_cvttsd_si64(_mm_set_sd(number));
#else
    return std::abs(number) < 0x1p62 ? static_cast<int64_t>(number) : INT64_MIN;
#endif
}

// A double that is a whole number of 32 bits without a sign.
[[gnu::always_inline]] inline bool IsWhole(const ScriptValue& value, uint32_t& whole) {
    if (!IsNumber(value)) return false;
    if (Mostly(value.word >> 32)) {
        whole = static_cast<uint32_t>(value.word >> 32) - 1;
        return true;
    }
    whole = static_cast<uint32_t>(Truncated(value.doubleValue()));
    return Mostly(std::bit_cast<uint64_t>(static_cast<double>(whole)) == value.bits);
}

// A divisor that leaves only remainders with a hint: a double, or an integer such as the length of an array.
[[gnu::always_inline]] inline bool IsSmallDivisor(const ScriptValue& value, uint32_t& divisor) {
    if (value.word != LongWord) return IsWhole(value, divisor) && Mostly(divisor - 1 < INT32_MAX);
    divisor = static_cast<uint32_t>(value.bits);
    return Mostly(value.bits - 1 < INT32_MAX);
}

// The fraction of whole / divisor in 64 bits, times the divisor. `reciprocal` is 2^64 / divisor, rounded up.
[[gnu::always_inline]] inline uint32_t RemainderBy(uint32_t whole, uint64_t divisor, uint64_t reciprocal) {
    return static_cast<uint32_t>(static_cast<unsigned __int128>(reciprocal * whole) * divisor >> 64);
}

// A divisor that is not known beforehand is mostly small, and two products are much faster than a division.
[[gnu::always_inline]] inline uint32_t WholeRemainder(uint32_t whole, uint32_t divisor) {
    static constexpr auto reciprocals = [] {
        std::array<uint64_t, 1025> table{};
        for (size_t i = 1; i < table.size(); ++i) table[i] = UINT64_MAX / i + 1;
        return table;
    }();
    return Mostly(divisor < reciprocals.size()) ? RemainderBy(whole, divisor, reciprocals[divisor]) : whole % divisor;
}

// Whole numbers are what scripts use it for, and an integer division is much faster.
[[gnu::always_inline]] inline bool IsWholeRemainder(double left, int64_t right, double& rest) {
    const int64_t whole = Truncated(left);
    if (static_cast<double>(whole) != left || std::signbit(left) || right <= 0) return false;
    const auto l = static_cast<uint64_t>(whole), r = static_cast<uint64_t>(right);
    // The processor divides short numbers faster.
    rest =
        static_cast<double>((l | r) >> 32 ? static_cast<int64_t>(l % r)
                                          : static_cast<int64_t>(static_cast<uint32_t>(l) % static_cast<uint32_t>(r)));
    return true;
}

double Remainder(double left, double right);

// Arithmetic on values of any kind.
void Minus(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);
void Multiply(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);
void Divide(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);
void Modulo(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);

// Appends to a text in place when this register is its only owner, so that `text += part` in a loop costs no copy each
// time.
void Plus(ScriptValue& to, const ScriptValue& left, const ScriptValue& right);

// Objects are equal only to themselves unless they or their classes define "==". Which do not is remembered.
bool HasOwnEquality(const ScriptValue& object);

bool Equal(const ScriptValue& left, const ScriptValue& right);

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
int32_t ResolveGlobal(const Frame& frame, LinkedWord* pc, LinkedOp linked, Opcode original);

// --- Members. An instruction remembers where it found one: the shape, then the offset of the slot, or the class's
// member with the prototype and the epoch for which that is true.

[[gnu::always_inline]] inline bool IsPlainInstance(const ScriptValue& value) {  // no map, which counts its changes
    constexpr uint64_t map = uint64_t{ClassMark::Map} << ScriptValue::ClassMarkShift;
    constexpr uint64_t instance = uint64_t{ClassMark::Instance} << ScriptValue::ClassMarkShift;
    return (value.word & (map | instance)) == instance;
}

inline ScriptInstance& Instance(const ScriptValue& value) { return static_cast<ScriptInstance&>(value.scriptValue()); }

[[gnu::always_inline]] inline bool HasShape(const ScriptValue& object, const LinkedWord& word) {
    return Mostly(Is(object, ClassMark::Instance)) && Mostly(Instance(object).shape == word.shape);
}

[[gnu::always_inline]] inline bool InheritsAsBefore(const ScriptValue& object, const LinkedWord* pc) {
    return HasShape(object, pc[2]) && Mostly(Instance(object).prototype.bits == pc[4].bits) &&
           Mostly(pc[5].bits == ScriptType::epoch);
}

[[gnu::always_inline]] inline ScriptValue& Slot(const ScriptValue& object, const LinkedWord& offset) {
    return *reinterpret_cast<ScriptValue*>(reinterpret_cast<char*>(Instance(object).slots) + offset.bits);
}

// The member of that name in a class or its parents.
const ScriptValue* FindInherited(const ScriptValue& prototype, const ScriptText* name);

// Notes the place of a member in the words from pc[1] on. False when it cannot be remembered.
bool Remember(LinkedWord* pc, const ScriptValue& object, LinkedOp own, LinkedOp inherited);

void GetMember(LinkedWord* pc, ScriptValue& to, const ScriptValue& object, Script& script);

void SetMember(LinkedWord* pc, const ScriptValue& object, const ScriptValue& value);

// The member that an operand names. `words` are its name and where it was found; from now on, where it is found now.
ScriptValue ReadOperand(LinkedWord* words, const ScriptValue& object, Script& script);

// Arithmetic whose operands are members where a word is given, and otherwise values.
void ComputeWithMembers(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to, const ScriptValue& left,
                        int leftWord, const ScriptValue& right, int rightWord);

void ChangeMember(Frame& frame, LinkedWord* pc, Arithmetic operation, const ScriptValue& object,
                  const ScriptValue& right, int storeWord);

[[gnu::noinline]] inline void ComputeWithNumber(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to,
                                                const ScriptValue& object) {
    ComputeWithMembers(frame, pc, operation, to, object, 1, pc[4].number, 0);
}

[[gnu::noinline]] inline void ChangeMemberByNumber(Frame& frame, LinkedWord* pc, Arithmetic operation,
                                                   const ScriptValue& object) {
    ChangeMember(frame, pc, operation, object, pc[4].number, 5);
}

// What a GetOuter becomes on its first run: the instruction behind it may be done along with it.
LinkedOp JoinedWithNext(const LinkedWord* pc);

// --- Calls

void FindCallee(LinkedWord* pc, ScriptValue& to, const ScriptValue& object, Script& script);

// Brings arguments and `this` to where the callee expects them. Null when the plain machine must run it.
LinkedFunction* Prepare(ScriptScriptFunction& function, ScriptValue* window, int count);

void CallOther(const ScriptValue& callee, ScriptValue* window, int count);

// One step of a walk that `pairs` began.
bool NextItem(ScriptHandleFunction& function);

void CallSpread(ScriptValue* window, CallDescriptor call, const ScriptValue& callee, const ScriptValue& receiver);

// --- New objects

inline InternalValue& CellIn(const ScriptValue& value) {
    return static_cast<InternalValue&>(static_cast<Container&>(*value.Cell()));
}

void NewClosure(const Frame& frame, int32_t index, ScriptValue& to, const ScriptValue* boundTo);

// All cells of the running function in their order.
std::vector<HeapRef<InternalValue>> Cells(const Frame& frame);

[[gnu::noinline]] inline void NewClass(const Frame& frame, int32_t index, ScriptValue& to) {
    to = frame.function->context.MakeClass(index, Cells(frame).data());
}

void NewArray(Script& script, ScriptValue* values, int count);

void NewMap(Script& script, ScriptValue* values, int count, bool textKeys);

// A map with names from the source. Once made, the next one gets the same shape at once.
void NewRecord(Script& script, LinkedWord* pc, ScriptValue* values, int count);

void NewCell(ScriptValue& to);

inline ScriptArray& Array(const ScriptValue& value) { return static_cast<ScriptArray&>(value.scriptValue()); }

inline ScriptMap& Map(const ScriptValue& value) { return static_cast<ScriptMap&>(value.scriptValue()); }

// The index that a key stands for, if it is one of that many.
[[gnu::always_inline]] inline bool IsIndex(const ScriptValue& key, int32_t length, uint32_t& index) {
    return IsWhole(key, index) && Mostly(index < static_cast<uint32_t>(length));
}

// The map's entry for a text or a number; null when it has none, and for every other object or key.
[[gnu::always_inline]] inline ScriptValue* EntryOf(const ScriptValue& object, const ScriptValue& key) {
    if (!Mostly(Is(object, ClassMark::Map))) return nullptr;
    if (key.IsString()) return Map(object).FindAgain(key.stringValue());
    if (uint32_t whole; IsWhole(key, whole)) return Map(object).FindWhole(key, whole);
    return key.IsNumber() ? Map(object).Find(key) : nullptr;
}

// The element of an array or the entry of a map, if it is a number.
template <bool toChange = false>
[[gnu::always_inline]] inline ScriptValue* Element(const ScriptValue& object, const ScriptValue& key) {
    if (Mostly(Is(object, ClassMark::Array))) {
        uint32_t index;
        if (!IsIndex(key, Array(object).length, index)) return nullptr;
        ScriptValue* const element = Array(object).items + index;
        return IsNumber(*element) ? element : nullptr;
    }
    ScriptValue* const entry = EntryOf(object, key);
    if (!entry || !IsNumber(*entry)) return nullptr;
    if (toChange) ++Map(object).changes;
    return entry;
}

// Arithmetic with an element, the operand for which no value is given. A number that belongs to the instruction is on
// the right.
void ComputeWithIndex(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to, const ScriptValue& object,
                      const ScriptValue& key, const ScriptValue* left, const ScriptValue* right);

void ChangeElement(Frame& frame, LinkedWord* pc, Arithmetic operation, const ScriptValue& object,
                   const ScriptValue& key, const ScriptValue* right);

void ChangeCell(Arithmetic operation, ScriptValue& value, const ScriptValue& right);

// By an element of an array or a map.
void ChangeCellByIndex(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& value,
                       const ScriptValue& object, const ScriptValue& key);

[[gnu::noinline]] inline void ChangeCellByNumber(Arithmetic operation, ScriptValue& value, double right) {
    ChangeCell(operation, value, right);
}

// Runs the function of that frame until it returns.
void Run(Frame* frame);

}  // namespace Quelba::Fast
