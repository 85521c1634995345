/*
 * Carries out the operations on a value by switching on its tag. Script objects answer for
 * themselves: nearly every operation is handed on to the object. Numbers, texts, null and booleans
 * are handled here, and host values are told apart once more by their host kind. Plain values have
 * no members of their own, so the lookups that get a Script ask its classes instead. What a type
 * does not support ends in an exception that names the type.
 */
#include "script/values/Value.h"

#include "core/Numbers.h"
#include "script/Error.h"
#include "script/HostBridge.h"
#include "script/Script.h"
#include "script/values/Convert.h"
#include "script/values/Type.h"

namespace Quelba {

namespace {

// Turns a range error of the core into the exception that scripts know; other errors pass through.
template <class T, class From>
T Converted(From number) {
    try {
        return core::ToInteger<T>(number);
    } catch (const core::NumberRangeError& error) {
        throw OverflowException(error.what());
    }
}

const char* ExactName(HostKind kind) {
    // Indexed by the number of the kind, so the order must follow HostKind.
    static constexpr const char* names[] = {"None", "int8", "byte",  "short", "uint16",
                                            "int",  "uint", "ulong", "Enum",  "Object"};
    return names[static_cast<int>(kind)];
}

TextRef NumberText(auto number) {
    // The buffer may live on the stack, because FromLatin copies the units.
    char buffer[core::numberTextMax];
    return ScriptText::FromLatin({buffer, core::WriteNumber(number, buffer)});
}

const TextRef& Word(uint8_t valueType) {
    static const TextRef* const words =
        new TextRef[3]{ScriptText::Intern("null"), ScriptText::Intern("true"), ScriptText::Intern("false")};
    // Any other tag gives "false", so callers must have dealt with numbers, texts and objects
    // before.
    return words[valueType == ScriptValue::nullValueType ? 0 : valueType == ScriptValue::trueValueType ? 1 : 2];
}

[[noreturn]] void Fail(const ScriptValue& value, std::string_view reason) {
    throw ExecutionException("类型[" + value.ValueTypeName() + "]" + std::string(reason));
}

[[noreturn]] void FailMember(const ScriptValue& value, std::string_view access, std::string_view kind,
                             const std::string& key) {
    Fail(value, "不支持" + std::string(access) + "变量 " + std::string(kind) + " : [" + key + "]");
}

}  // namespace

// --- The host's view

ScriptValue ScriptValue::Value() const { return IsScriptObject() ? scriptValue().Value() : *this; }

ScriptValue ScriptValue::Constant(std::string_view utf8) {
    const TextRef text = ScriptText::Intern(utf8);
    // A text that cannot be kept becomes an ordinary value that counts its reference.
    if (!text->Keep()) return text;
    ScriptValue value;
    // Filled in by hand, without counting a reference: Keep holds one for ever, so the text
    // outlives `text` and each copy of this value.
    value.word = stringValueType;
    value.bits = std::bit_cast<uint64_t>(static_cast<HeapCell*>(text.Get()));
    return value;
}

// Brings what the host handed over into the form scripts work with. Values that are not host
// values pass unchanged.
ScriptValue ScriptValue::CreateValue(const ScriptValue& hostView) {
    if (hostView.valueType() != objectValueType) return hostView;
    switch (hostView.hostKind()) {
        case HostKind::Enum:
            return hostView;
        // Not made a double like the smaller kinds: from 2^53 on a double no longer holds every
        // integer, and 2^53 + 1 would become 2^53.
        case HostKind::UInt64:
        case HostKind::Object:
            return HostBridge::Current().Wrap(hostView);
        default:
            return static_cast<double>(hostView.hostNumber());
    }
}

std::string ScriptValue::ValueTypeName() const {
    switch (valueType()) {
        case nullValueType:
            return "Null";
        case scriptValueType:
            return scriptValue().ValueTypeName();
        // Both kinds of number have one name, as they also share one class in GetValue.
        case doubleValueType:
        case longValueType:
            return "Number";
        case trueValueType:
        case falseValueType:
            return "Boolean";
        case stringValueType:
            return "String";
        // Host values go on below, where their kind decides.
        default:
            break;
    }
    if (hostKind() == HostKind::Object) return hostObject().TypeName();
    if (hostKind() == HostKind::Enum) return HostBridge::Current().EnumTypeName(enumType());
    return ExactName(hostKind());
}

// --- Conversions

int32_t ScriptValue::ToInt32() const {
    switch (valueType()) {
        case doubleValueType:
            return Converted<int32_t>(doubleValue());
        case longValueType:
            return Converted<int32_t>(longValue());
        case objectValueType:
            // Two steps with a range check each: a host number of 5000000000 passes ToLong and
            // then fails here, instead of being cut to 32 bits.
            return Converted<int32_t>(ToLong());
        default:
            Fail(*this, "不支持转换为 int32");
    }
}

int64_t ScriptValue::ToLong() const {
    switch (valueType()) {
        case doubleValueType:
            return Converted<int64_t>(doubleValue());
        case longValueType:
            return longValue();
        case objectValueType:
            // A wrapped object has no number to read, so it must be refused before hostNumber is
            // used.
            if (hostKind() == HostKind::Object) {
                throw HostException("A " + ValueTypeName() + " cannot be converted to a number");
            }
            // hostNumber returns the 64 bits as signed. Read as unsigned again, 2^63 and above
            // fail the range check instead of coming out negative.
            if (hostKind() == HostKind::UInt64) return Converted<int64_t>(static_cast<uint64_t>(hostNumber()));
            return hostNumber();
        default:
            Fail(*this, "不支持转换为 long");
    }
}

double ScriptValue::ToDouble() const {
    switch (valueType()) {
        case doubleValueType:
            return doubleValue();
        case longValueType:
            return static_cast<double>(longValue());
        case objectValueType:
            // Must come before ToLong, which fails from 2^63 on, while a double can hold such
            // sizes, if rounded.
            if (hostKind() == HostKind::UInt64) return static_cast<double>(static_cast<uint64_t>(hostNumber()));
            // Leaves the refusal of host objects to ToLong.
            return static_cast<double>(ToLong());
        default:
            Fail(*this, "不支持转换为 double");
    }
}

TextRef ScriptValue::ToString() const {
    switch (valueType()) {
        case scriptValueType:
            return scriptValue().ToString();
        case doubleValueType:
            return NumberText(doubleValue());
        case longValueType:
            return NumberText(longValue());
        case stringValueType:
            return &stringValue();
        case objectValueType:
            break;
        // Null, true and false are left; their texts are made once and shared.
        default:
            return Word(valueType());
    }
    switch (hostKind()) {
        case HostKind::Object:
            return hostObject().ToString();
        case HostKind::Enum:
            return ScriptText::FromUtf8(HostBridge::Current().EnumText(enumType(), hostNumber()));
        case HostKind::UInt64:
            // Unsigned again: 64 set bits are 18446744073709551615, where NumberText(hostNumber())
            // would write -1.
            return ScriptText::FromLatin(std::to_string(static_cast<uint64_t>(hostNumber())));
        default:
            return NumberText(hostNumber());
    }
}

TextRef ScriptValue::ToJson(bool supportKeyNumber) const {
    TextBuilder out;
    WriteJson(out, supportKeyNumber);
    return out.Finish();
}

void ScriptValue::WriteJson(TextBuilder& out, bool supportKeyNumber) const {
    char buffer[core::numberTextMax];
    switch (valueType()) {
        case scriptValueType:
            // Writes into the same builder, so nested objects add to one text instead of each
            // making its own.
            scriptValue().WriteJson(out, supportKeyNumber);
            break;
        case doubleValueType:
            out.Append(std::string_view(buffer, core::WriteNumber(doubleValue(), buffer)));
            break;
        case longValueType:
            out.Append(std::string_view(buffer, core::WriteNumber(longValue(), buffer)));
            break;
        case stringValueType:
            Util::WriteJsonString(out, stringValue());
            break;
        case objectValueType:
            // All host values go out as JSON strings, those that hold a number included.
            Util::WriteJsonString(out, *ToString());
            break;
        default:
            out.Append(*Word(valueType()));
    }
}

// --- Comparing

bool ScriptValue::Equals(const ScriptValue& other) const {
    // The tags must agree, so the double 1 and the long 1 are not equal.
    if (valueType() != other.valueType()) return false;
    switch (valueType()) {
        case scriptValueType:
            return scriptValue().Equals(other);
        case doubleValueType:
            // By the rules of floating point: 0 equals -0, and NaN does not equal even itself.
            return doubleValue() == other.doubleValue();
        case longValueType:
            return longValue() == other.longValue();
        case stringValueType:
            return stringValue().Equals(other.stringValue());
        case objectValueType:
            if (hostKind() != other.hostKind()) return false;
            if (hostKind() == HostKind::Object) return hostObject().Equals(other.hostObject());
            // The same number in two enum types makes two different values.
            return hostNumber() == other.hostNumber() && enumType() == other.enumType();
        default:
            // For null, true and false the tag says everything.
            return true;
    }
}

// Equal numbers, texts and host objects hash alike; a script object hashes by its identity.
size_t ScriptValue::GetHashCode() const {
    constexpr uint64_t factor = 0x9E3779B97F4A7C15;
    uint64_t payload = bits;
    switch (valueType()) {
        case doubleValueType:
            // Equals takes both zeros as equal, but their bits differ in the sign. Without this
            // they would hash differently, and a lookup with one would miss the other.
            if (doubleValue() == 0) payload = 0;  // minus zero is zero
            break;
        case stringValueType:
            // Hashes the units and not the address, since Equals also accepts two separate texts
            // with the same units.
            return stringValue().Hash();
        case objectValueType:
            // Needs a host object's hash to agree with its Equals.
            if (hostKind() == HostKind::Object) payload = hostObject().GetHashCode();
            break;
        default:
            break;
    }
    // The upper half of the product is taken, because low payload bits reach it through the
    // multiplication, while the lowest bits of a product depend only on the lowest ones of its
    // factors.
    return ((payload ^ valueType()) * factor) >> 32;
}

bool ScriptValue::Less(const ScriptValue& other) const {
    // The left side decides: a script object on the right of a plain number ends in the exception.
    if (IsScriptObject()) return scriptValue().Less(other);
    // No conversion between the two kinds of number: a long against a double is refused, as in
    // Equals.
    if (valueType() == other.valueType()) {
        if (valueType() == longValueType) return longValue() < other.longValue();
        if (valueType() == doubleValueType) return doubleValue() < other.doubleValue();
    }
    throw ExecutionException("【<】运算符不支持当前类型 : " + ValueTypeName());
}

// Not the opposite of Less: for equal numbers and for NaN both are false, and a script object
// answers each question separately.
bool ScriptValue::Greater(const ScriptValue& other) const {
    if (IsScriptObject()) return scriptValue().Greater(other);
    if (valueType() == other.valueType()) {
        if (valueType() == longValueType) return longValue() > other.longValue();
        if (valueType() == doubleValueType) return doubleValue() > other.doubleValue();
    }
    throw ExecutionException("【>】运算符不支持当前类型 : " + ValueTypeName());
}

// --- Members and calls

ScriptValue ScriptValue::GetValueByIndex(int32_t key, Script& script) const {
    switch (valueType()) {
        case scriptValueType:
            return scriptValue().GetValueByIndex(key);
        case doubleValueType:
        case longValueType:
            return script.TypeNumber->GetValueByIndex(key);
        case trueValueType:
        case falseValueType:
            return script.TypeBoolean->GetValueByIndex(key);
        case stringValueType:
            return script.TypeString->GetValueByIndex(key);
        // Null and host values fail here. By name, host values do have members, from TypeObject.
        default:
            FailMember(*this, "获取", "Index", std::to_string(key));
    }
}

ScriptValue ScriptValue::GetValue(ScriptText& key) const {
    // Without a Script there is no class to ask, so only script objects have members in this
    // overload.
    if (!IsScriptObject()) FailMember(*this, "获取", "String", Util::Shown(key));
    return scriptValue().GetValue(key);
}

ScriptValue ScriptValue::GetValue(ScriptText& key, Script& script) const {
    switch (valueType()) {
        case scriptValueType:
            return scriptValue().GetValue(key);
        case doubleValueType:
        case longValueType:
            return script.TypeNumber->GetValue(key);
        case trueValueType:
        case falseValueType:
            return script.TypeBoolean->GetValue(key);
        case stringValueType:
            return script.TypeString->GetValue(key);
        case objectValueType:
            return script.TypeObject->GetValue(key);
        // Null is what remains, and it has no members.
        default:
            FailMember(*this, "获取", "String", Util::Shown(key));
    }
}

ScriptValue ScriptValue::GetValue(const ScriptValue& key) const {
    // A function as key is itself the result, whatever it is looked up in. This comes before the
    // type check, so it holds for null too.
    if (key.IsScriptObject() && key.Cell()->marks & ClassMark::Function) return key;
    if (!IsScriptObject()) FailMember(*this, "获取", "Object", Util::Shown(*key.ToString()));
    return scriptValue().GetValue(key);
}

void ScriptValue::SetValueByIndex(int32_t key, const ScriptValue& value) const {
    // Setting has no way through the classes: a member set on a number or a text fails and does
    // not change its class. The method is const because the object changes, not the value that
    // refers to it.
    if (!IsScriptObject()) FailMember(*this, "设置", "Index", std::to_string(key));
    scriptValue().SetValueByIndex(key, value);
}

void ScriptValue::SetValue(ScriptText& key, const ScriptValue& value) const {
    if (!IsScriptObject()) FailMember(*this, "设置", "String", Util::Shown(key));
    scriptValue().SetValue(key, value);
}

void ScriptValue::SetValue(const ScriptValue& key, const ScriptValue& value) const {
    if (!IsScriptObject()) FailMember(*this, "设置", "Object", Util::Shown(*key.ToString()));
    scriptValue().SetValue(key, value);
}

ScriptValue ScriptValue::Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) const {
    // Only rules out plain and host values; whether a script object can be called is up to its own
    // Call.
    if (!IsScriptObject()) throw NoFunctionException(ValueTypeName());
    return scriptValue().Call(thisObject, parameters, length);
}

}  // namespace Quelba
