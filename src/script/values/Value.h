#pragma once

// How values lie in memory, and why
//
// A ScriptValue is 16 bytes: a tag word and a payload word.
//
//     tag word                                                          payload word
//     63        32 31        16 15        9     8      7     0
//     [   extra   ][ ClassMark ][ HostKind ][ counted ][ tag ]          double, int64, address of a HeapCell, 0
//
// - tag: one of the eight value types. Booleans are two tags without a payload.
// - counted: the payload is the address of a HeapCell (text, object or host object) on which this value holds one
//   count. Copying and destroying a value therefore test a single bit, and do nothing else for numbers, booleans and
//   null.
// - HostKind: says what a value of tag 7 is. Integers of an exact width and enumeration values carry their number in
//   the payload and need no memory of their own.
// - ClassMark: the classes of a script object as they were when the value was made from it, so that the machines
//   know an array or an instance without looking at the object. Only marks that never change may be read
//   here.
// - extra: the type number of an enumeration value. For a double the machines may keep a hint there, so compare the tag
//   (valueType()), never the whole word.
//
// Doubles and 64-bit integers are different values of the language, and both need all their 64 bits: there is no room
// for the tag within one word. With two words every test is one comparison with a constant, and the payload is used as
// it is.
//
// Members, elements, locals and arguments are all arrays of ScriptValue. Arguments travel as (pointer, count); the
// callee borrows them for the time of the call. Values may be held anywhere in the program, for as long as one likes,
// but only on the main thread: their counts are not atomic.

#include <bit>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "script/values/Heap.h"
#include "script/values/Text.h"

namespace core {
class Any;
}

namespace Quelba {

class Script;
class ScriptObject;
class HostObject;

enum class HostKind : uint8_t { None, Int8, UInt8, Int16, UInt16, Int32, UInt32, UInt64, Enum, Object };

class ScriptValue {
public:
    static constexpr uint8_t nullValueType = 0;
    static constexpr uint8_t scriptValueType = 1;
    static constexpr uint8_t doubleValueType = 2;
    static constexpr uint8_t longValueType = 3;
    static constexpr uint8_t trueValueType = 4;
    static constexpr uint8_t falseValueType = 5;
    static constexpr uint8_t stringValueType = 6;
    static constexpr uint8_t objectValueType = 7;

    static const ScriptValue Null, True, False, Zero, InvalidIndex;

    // --- Making values. Other integers than int64_t do not convert by themselves: write double(n) for a number, or
    // Exact(n) for an integer that a host method expects in exactly that width.

    constexpr ScriptValue() = default;
    constexpr ScriptValue(std::nullptr_t) {}
    template <std::same_as<bool> T>
    constexpr ScriptValue(T value) : word(value ? trueValueType : falseValueType) {}
    template <std::floating_point T>
    constexpr ScriptValue(T value) : word(doubleValueType), bits(std::bit_cast<uint64_t>(static_cast<double>(value))) {}
    template <std::signed_integral T>
    requires(sizeof(T) == 8) constexpr ScriptValue(T value) : word(longValueType), bits(static_cast<uint64_t>(value)) {}
    ScriptValue(std::string_view utf8) : ScriptValue(TextRef(ScriptText::FromUtf8(utf8))) {}
    ScriptValue(const std::string& utf8) : ScriptValue(std::string_view(utf8)) {}
    ScriptValue(const char* utf8) {  // a missing text is null
        if (utf8) *this = ScriptValue(std::string_view(utf8));
    }
    ScriptValue(TextRef text) {  // null when empty-handed; so are the next ones
        if (text) Take(TextWord, text.Detach());
    }
    ScriptValue(ScriptText* text) : ScriptValue(TextRef(text)) {}
    inline ScriptValue(ScriptObject* object);
    template <std::derived_from<ScriptObject> T>
    ScriptValue(const HeapRef<T>& object) : ScriptValue(static_cast<ScriptObject*>(object.Get())) {}
    inline explicit ScriptValue(HostObject* object);

    static ScriptValue Exact(int8_t value) { return Host(HostKind::Int8, value); }
    static ScriptValue Exact(uint8_t value) { return Host(HostKind::UInt8, value); }
    static ScriptValue Exact(int16_t value) { return Host(HostKind::Int16, value); }
    static ScriptValue Exact(uint16_t value) { return Host(HostKind::UInt16, value); }
    static ScriptValue Exact(int32_t value) { return Host(HostKind::Int32, value); }
    static ScriptValue Exact(uint32_t value) { return Host(HostKind::UInt32, value); }
    static ScriptValue Exact(uint64_t value) { return Host(HostKind::UInt64, static_cast<int64_t>(value)); }
    // `type` is the number that the host bridge gave to the enumeration.
    static ScriptValue Enum(uint32_t type, int64_t value) { return Host(HostKind::Enum, value, type); }

    // A text that stands in the source of a script: copying the value mostly costs no counting.
    static ScriptValue Constant(std::string_view utf8);

    // A host view (see Value) as scripts get it: small integers become numbers, host objects are wrapped.
    static ScriptValue CreateValue(const ScriptValue& hostView);

    // --- Copying is two moves and, for counted payloads, one increment.

    ScriptValue(const ScriptValue& other) : word(other.word), bits(other.bits) {
        if (word & Counted) Cell()->Retain();
    }
    ScriptValue(ScriptValue&& other) noexcept : word(other.word), bits(other.bits) { other.word = nullValueType; }
    ScriptValue& operator=(const ScriptValue& other) {
        if (other.word & Counted) other.Cell()->Retain();
        Replace(other.word, other.bits);
        return *this;
    }
    ScriptValue& operator=(ScriptValue&& other) noexcept {
        const uint64_t newWord = other.word, newBits = other.bits;
        other.word = nullValueType;
        Replace(newWord, newBits);
        return *this;
    }
    ~ScriptValue() {
        if (word & Counted) Cell()->Release();
    }
    void Swap(ScriptValue& other) noexcept {
        std::swap(word, other.word);
        std::swap(bits, other.bits);
    }

    // --- What it is

    uint8_t valueType() const { return static_cast<uint8_t>(word); }
    bool IsNull() const { return valueType() == nullValueType; }
    bool IsTrue() const { return valueType() == trueValueType; }
    bool IsFalse() const { return valueType() == falseValueType; }
    bool IsNumber() const { return (valueType() & 0xFE) == doubleValueType; }
    bool IsString() const { return valueType() == stringValueType; }
    bool IsScriptObject() const { return valueType() == scriptValueType; }

    // --- The payload. Each is valid only for its own tag.

    double doubleValue() const { return std::bit_cast<double>(bits); }
    int64_t longValue() const { return static_cast<int64_t>(bits); }
    ScriptText& stringValue() const { return static_cast<ScriptText&>(*Cell()); }
    inline ScriptObject& scriptValue() const;
    HostKind hostKind() const { return static_cast<HostKind>((word >> 9) & 0x7F); }
    int64_t hostNumber() const { return static_cast<int64_t>(bits); }        // every HostKind but Object
    uint32_t enumType() const { return static_cast<uint32_t>(word >> 32); }  // HostKind::Enum
    inline HostObject& hostObject() const;                                   // HostKind::Object

    // The script object, or null. With a class: null also when the object is none of that class.
    inline ScriptObject* Get() const;
    template <class T>
    inline T* Get() const;

    // The value as the host sees it: a wrapper gives the host object (tag 7) that it wraps, everything else itself.
    // This is also the form of map keys.
    ScriptValue Value() const;
    std::string ValueTypeName() const;

    // --- Conversions. Halves round to even; out of range is an OverflowException.

    int32_t ToInt32() const;
    int64_t ToLong() const;
    double ToDouble() const;
    TextRef ToString() const;
    std::string ToUtf8() const { return ToString()->ToUtf8(); }
    TextRef ToJson(bool supportKeyNumber) const;
    void WriteJson(TextBuilder& out, bool supportKeyNumber) const;

    // --- Comparing. The double 1 and the integer 1 are not equal here (the machines' `==` says otherwise).

    bool Equals(const ScriptValue& other) const;
    bool operator==(const ScriptValue& other) const { return Equals(other); }
    size_t GetHashCode() const;
    bool Less(const ScriptValue& other) const;
    bool Greater(const ScriptValue& other) const;

    // --- Members and calls, answered by the script object; with `script` also by the built-in types of numbers, texts
    // and booleans.

    ScriptValue GetValueByIndex(int32_t key, Script& script) const;
    ScriptValue GetValue(ScriptText& key) const;
    ScriptValue GetValue(ScriptText& key, Script& script) const;
    ScriptValue GetValue(const ScriptValue& key) const;  // a host view as key
    void SetValueByIndex(int32_t key, const ScriptValue& value) const;
    void SetValue(ScriptText& key, const ScriptValue& value) const;
    void SetValue(const ScriptValue& key, const ScriptValue& value) const;
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) const;
    ScriptValue Call(const ScriptValue& thisObject) const { return Call(thisObject, nullptr, 0); }
    // With the host's values as arguments. It lies with the conversions, in script/host.
    ScriptValue call(const ScriptValue& thisObject, std::span<const core::Any> args) const;
    ScriptValue call(const ScriptValue& thisObject) const { return Call(thisObject); }

    // --- For the machines: the two words as they lie.

    static constexpr uint64_t Counted = 0x100;
    static constexpr uint64_t TextWord = stringValueType | Counted;
    static constexpr uint64_t ObjectWord = scriptValueType | Counted;
    static constexpr int ClassMarkShift = 16;
    static constexpr uint64_t HostObjectWord = objectValueType | Counted | static_cast<uint64_t>(HostKind::Object) << 9;

    uint64_t word = nullValueType;
    uint64_t bits = 0;

    HeapCell* Cell() const { return reinterpret_cast<HeapCell*>(bits); }

private:
    static ScriptValue Host(HostKind kind, int64_t number, uint32_t extra = 0) {
        ScriptValue value;
        value.word = objectValueType | static_cast<uint64_t>(kind) << 9 | static_cast<uint64_t>(extra) << 32;
        value.bits = static_cast<uint64_t>(number);
        return value;
    }
    void Take(uint64_t newWord, HeapCell* counted) {
        word = newWord;
        bits = reinterpret_cast<uint64_t>(counted);
    }
    // The old value goes last: freeing it may run code that reads this one.
    void Replace(uint64_t newWord, uint64_t newBits) {
        const uint64_t oldWord = word;
        HeapCell* const oldCell = Cell();
        word = newWord;
        bits = newBits;
        if (oldWord & Counted) oldCell->Release();
    }
};

static_assert(sizeof(ScriptValue) == 16);

inline const ScriptValue ScriptValue::Null;
inline const ScriptValue ScriptValue::True{true};
inline const ScriptValue ScriptValue::False{false};
inline const ScriptValue ScriptValue::Zero{0.0};
inline const ScriptValue ScriptValue::InvalidIndex{-1.0};

// The argument at that position, null when fewer were given.
inline const ScriptValue& Arg(const ScriptValue* arguments, int length, int index) {
    return index < length ? arguments[index] : ScriptValue::Null;
}

// A host callback, the form in which libraries and the app offer functions to scripts (Script::CreateFunction owns it).
class QuelbaHandle {
public:
    // What a call does beside giving a result. It decides whether guests may call it, too (Guest.h).
    enum class Effect : uint8_t {
        Any,      // whatever it likes: only for the app's own scripts
        None,     // it only looks at what it is given
        OnThis,   // it changes the object that it is called on
        OnFirst,  // it changes its first argument
    };

    explicit QuelbaHandle(Effect effect = Effect::Any) : effect(effect) {}
    virtual ~QuelbaHandle() = default;
    virtual ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* args, int length) = 0;

    // For handles that hold script values, as in Container.
    virtual void Trace(Tracer&) const {}
    virtual void DropReferences() {}

    const Effect effect;
};

inline void Tracer::Visit(const ScriptValue& value) {
    if (value.word & ScriptValue::Counted && value.Cell()->kind == CellKind::Container) {
        VisitContainer(static_cast<Container&>(*value.Cell()));
    }
}

inline void Tracer::Visit(const ScriptValue* values, size_t count) {
    for (size_t i = 0; i < count; ++i) Visit(values[i]);
}

}  // namespace Quelba

#include "script/values/Object.h"
