#pragma once

#include "script/values/Value.h"

// The protocol through which machines, libraries and host code use every script object. Each operation has a default
// that does the plain thing or fails with a message naming the object; each kind overrides what it supports.
namespace Quelba {

enum class ObjectType : uint8_t { Type, Array, Map, Function, Instance, Enum, Namespace, UserData, Global };

// One bit per class that Get<T>() can ask for; an object carries those of its class and of all bases. A class that is
// asked for names its bit: `static constexpr uint16_t Mark = ClassMark::Array;` and sets it in its constructor:
// `marks |= Mark;`.
namespace ClassMark {
enum : uint16_t {
    Instance = 1 << 0,        // ScriptInstance
    Array = 1 << 1,           // ScriptArray
    Map = 1 << 2,             // ScriptMap
    Function = 1 << 3,        // ScriptFunction
    ScriptFunction = 1 << 4,  // ScriptScriptFunction
    HandleFunction = 1 << 5,  // ScriptHandleFunction
    MethodFunction = 1 << 6,  // ScriptMethodFunction
    Type = 1 << 7,            // ScriptType
    Namespace = 1 << 8,       // ScriptNamespace
    Userdata = 1 << 9,        // ScriptUserdata
    Global = 1 << 10,         // ScriptGlobal
    Bound = 1 << 11,          // a function that ignores the `this` of its caller
    HostOwner = 1 << 12,      // its destructor runs host code; ScriptUserdata and HostObject set it
    Record = 1 << 13,         // members by name lie in `shape` and `slots`: all instances, and maps in record mode
    Step = 1 << 14,           // the ScriptHandleFunction "next" of an iterator map: its handle is a PairsStep
    Guest = 1 << 15,          // made by a guest's code (Guest.h)
};
}

// A host type as the host bridge knows it. The language only hands it around.
using HostType = const void*;

// Classes that override one of two operations of the same name need `using ScriptObject::GetValue;` and the like.
class ScriptObject : public Container {
public:
    explicit ScriptObject(ObjectType type) {
        objectType = static_cast<uint8_t>(type);
        marks = maker;
    }

    // ClassMark::Guest while a guest's code runs, else 0.
    static inline uint16_t maker = 0;

    ObjectType Kind() const { return static_cast<ObjectType>(objectType); }
    bool IsFunction() const { return Kind() == ObjectType::Function; }
    bool IsArray() const { return Kind() == ObjectType::Array; }
    bool IsMap() const { return Kind() == ObjectType::Map; }
    bool IsType() const { return Kind() == ObjectType::Type; }
    bool IsInstance() const { return Kind() == ObjectType::Instance; }
    bool IsEnum() const { return Kind() == ObjectType::Enum; }
    bool IsUserData() const { return Kind() == ObjectType::UserData; }

    // By name from C++: object->Member("title"), object->SetMember("title", "Lantern Quarter").
    ScriptValue Member(std::string_view name) { return GetValue(*ScriptText::Intern(name)); }
    void SetMember(std::string_view name, const ScriptValue& value) { SetValue(*ScriptText::Intern(name), value); }

    virtual ScriptValue Value() { return ScriptValue(this); }
    virtual HostType ValueType() { return nullptr; }
    virtual HostType Type() { return ValueType(); }
    virtual std::string ValueTypeName();

    // By integer, by name, and by host view (a key of any other kind).
    virtual ScriptValue GetValueByIndex(int32_t key);
    virtual ScriptValue GetValue(ScriptText& key);
    virtual ScriptValue GetValue(const ScriptValue& key);
    virtual void SetValueByIndex(int32_t key, const ScriptValue& value);
    virtual void SetValue(ScriptText& key, const ScriptValue& value);
    virtual void SetValue(const ScriptValue& key, const ScriptValue& value);

    virtual bool Less(const ScriptValue& other);
    virtual bool LessOrEqual(const ScriptValue& other);
    virtual bool Greater(const ScriptValue& other);
    virtual bool GreaterOrEqual(const ScriptValue& other);
    virtual bool Equals(const ScriptValue& other) { return other.Get() == this; }

    virtual ScriptValue Plus(const ScriptValue& other);
    virtual ScriptValue Minus(const ScriptValue& other);
    virtual ScriptValue Multiply(const ScriptValue& other);
    virtual ScriptValue Divide(const ScriptValue& other);
    virtual ScriptValue Modulo(const ScriptValue& other);
    virtual ScriptValue InclusiveOr(const ScriptValue& other);
    virtual ScriptValue Combine(const ScriptValue& other);
    virtual ScriptValue XOR(const ScriptValue& other);
    virtual ScriptValue Shi(const ScriptValue& other);
    virtual ScriptValue Shr(const ScriptValue& other);

    // `parameters` are borrowed for the call; whoever keeps one copies it. Read them with Arg().
    virtual ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length);

    virtual TextRef ToString();
    // Appends the JSON text; by default ToString(). Who writes nested objects holds a Util::Nesting (Convert.h)
    // meanwhile: an object may contain itself.
    virtual void WriteJson(TextBuilder& out, bool supportKeyNumber);
    TextRef ToJson(bool supportKeyNumber);
    virtual HeapRef<ScriptObject> Clone(bool deep) { return this; }
};

// A host object inside a value of tag 7, neither number nor text nor wrapper. The bridge derives from it.
class HostObject : public Container {
public:
    HostObject() { marks |= ClassMark::HostOwner; }

    virtual HostType Type() const = 0;
    virtual std::string TypeName() const = 0;  // full name
    virtual TextRef ToString() const = 0;
    virtual bool Equals(const HostObject& other) const { return this == &other; }
    virtual size_t GetHashCode() const { return std::bit_cast<size_t>(this) >> 4; }
};

// The names under which a script class defines operators, construction and calls.
struct ScriptOperator {
    static constexpr std::string_view Plus = "+", Minus = "-", Multiply = "*", Divide = "/", Modulo = "%",
                                      InclusiveOr = "|", Combine = "&", XOR = "^", Shi = "<<", Shr = ">>",
                                      Greater = ">", GreaterOrEqual = ">=", Less = "<",
                                      LessOrEqual = "<=", Equal = "==", NotEqual = "!=", Invoke = "()",
                                      Constructor = "constructor";
};

// The host methods that give host types operators, and their places in a type's operator table.
struct UserdataOperator {
    enum Index : int {
        PlusIndex,
        MinusIndex,
        MultiplyIndex,
        DivideIndex,
        ModuloIndex,
        InclusiveOrIndex,
        CombineIndex,
        XORIndex,
        ShiIndex,
        ShrIndex,
        GreaterIndex,
        GreaterOrEqualIndex,
        LessIndex,
        LessOrEqualIndex,
        EqualIndex,
        GetItemIndex,
        SetItemIndex,
        OperatorCount
    };
    static constexpr std::string_view Names[OperatorCount] = {
        "op_Addition",  "op_Subtraction",     "op_Multiply",    "op_Division",
        "op_Modulus",   "op_BitwiseOr",       "op_BitwiseAnd",  "op_ExclusiveOr",
        "op_LeftShift", "op_RightShift",      "op_GreaterThan", "op_GreaterThanOrEqual",
        "op_LessThan",  "op_LessThanOrEqual", "op_Equality",    "get_Item",
        "set_Item"};
};

inline ScriptValue::ScriptValue(ScriptObject* object) {
    if (!object) return;
    object->Retain();
    Take(ObjectWord | static_cast<uint64_t>(object->marks) << ClassMarkShift, object);
}

inline ScriptValue::ScriptValue(HostObject* object) {
    if (!object) return;
    object->Retain();
    Take(HostObjectWord, object);
}

// References, because converting a pointer would first test it for null.
inline ScriptObject& ScriptValue::scriptValue() const {
    return static_cast<ScriptObject&>(static_cast<Container&>(*Cell()));
}
inline HostObject& ScriptValue::hostObject() const {
    return static_cast<HostObject&>(static_cast<Container&>(*Cell()));
}
inline ScriptObject* ScriptValue::Get() const { return IsScriptObject() ? &scriptValue() : nullptr; }

template <class T>
inline T* ScriptValue::Get() const {
    if (!IsScriptObject()) return nullptr;
    if constexpr (requires { T::Mark; }) {
        return Cell()->marks & T::Mark ? &static_cast<T&>(scriptValue()) : nullptr;
    } else {
        return dynamic_cast<T*>(&scriptValue());
    }
}

}  // namespace Quelba
