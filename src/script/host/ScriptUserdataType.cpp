/*
 * Presents host types to scripts as values that can be called and have members. A class value
 * makes an instance when called and passes member access to the type's table with a null object,
 * as there is no instance. An enumeration value needs no table: it turns names and numbers into
 * script values that carry the number TypeManager gave the enumeration.
 */
#include "script/host/ScriptUserdataType.h"

#include "script/Error.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"

namespace Quelba {

// --- Classes and plain values

ScriptUserdataType::ScriptUserdataType(const core::Type& type) : table(TypeManager::GetType(type)) {
    value = HostValue::View(&type);
    valueType = &type;
}

ScriptValue ScriptUserdataType::Call(const ScriptValue&, const ScriptValue* parameters, int length) {
    return table.CreateInstance(parameters, length);
}

ScriptValue ScriptUserdataType::GetValue(ScriptText& key) {
    if (const ScriptValue* known = methods.Find(ScriptText::FindInterned(key))) return *known;
    MethodRef method;
    ScriptValue found = table.GetValue(nullptr, key, method);
    if (!method) return found;
    // This function is bound to no object, so one serves the whole type and is kept for later
    // reads.
    const ScriptValue function = new ScriptStaticMethodFunction(std::move(method));
    methods.Set(key, function);
    return function;
}

void ScriptUserdataType::SetValue(ScriptText& key, const ScriptValue& value) { table.SetValue(nullptr, key, value); }

TextRef ScriptUserdataType::ToString() {
    const core::Type& type = TypeOf(valueType);
    // Only maps get the composed script name with their key and element; other types show their
    // plain name.
    return ScriptText::FromUtf8(type.kind == core::Kind::Map ? TypeManager::NameOf(type) : type.name);
}

void ScriptUserdataType::Trace(Tracer& tracer) const {
    ScriptUserdata::Trace(tracer);
    for (int i = 0; i < methods.Count(); ++i) tracer.Visit(methods.ValueAt(i));
}

void ScriptUserdataType::DropReferences() {
    methods.Clear();
    ScriptUserdata::DropReferences();
}

// --- Enumerations

ScriptUserdataEnumType::ScriptUserdataEnumType(const core::Type& type) {
    value = HostValue::View(&type);
    valueType = &type;
}

ScriptValue ScriptUserdataEnumType::GetValue(ScriptText& key) {
    const core::Type& type = TypeOf(valueType);
    if (const core::EnumMember* member = type.EnumMemberNamed(key.ToUtf8())) {
        return ScriptValue::Enum(TypeManager::EnumNumber(type), member->value);
    }
    throw ExecutionException("枚举[" + TypeManager::NameOf(type) + "] 元素[" + Util::Shown(key) + "] 不存在");
}

ScriptValue ScriptUserdataEnumType::Call(const ScriptValue&, const ScriptValue* parameters, int length) {
    // This must come before `parameters[0]` is read. A true second argument makes the search for a
    // name ignore case.
    if (length == 0) throw HostException("An enumeration value is made from its name or number");
    return Parse(TypeOf(valueType), parameters[0], Arg(parameters, length, 1).IsTrue());
}

ScriptValue ScriptUserdataEnumType::Parse(const core::Type& type, const ScriptValue& nameOrNumber, bool ignoreCase) {
    const uint32_t number = TypeManager::EnumNumber(type);
    // A string is taken as a name even if it looks like a number: "2" is searched among the
    // members and throws if there is none of that name.
    if (!nameOrNumber.IsString()) return ScriptValue::Enum(number, nameOrNumber.ToInt32());
    const std::string name = nameOrNumber.ToUtf8();
    if (const core::EnumMember* member = type.EnumMemberNamed(name, ignoreCase)) {
        return ScriptValue::Enum(number, member->value);
    }
    throw HostException("The enumeration " + TypeManager::NameOf(type) + " has no value " + name);
}

TextRef ScriptUserdataEnumType::ToString() { return ScriptText::FromUtf8(TypeOf(valueType).name); }

}  // namespace Quelba
