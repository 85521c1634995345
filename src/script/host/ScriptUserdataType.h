#pragma once

#include "script/host/UserdataType.h"
#include "script/values/Dictionary.h"
#include "script/values/Userdata.h"

namespace Quelba {

// A host type in a script: calling it makes an object; its static members and nested types are its members.
class ScriptUserdataType final : public ScriptUserdata {
public:
    explicit ScriptUserdataType(const core::Type& type);

    HostType ValueType() override { return &core::TypeOf<const core::Type*>(); }
    HostType Type() override { return valueType; }
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    using ScriptObject::GetValue;
    using ScriptObject::SetValue;
    ScriptValue GetValue(ScriptText& key) override;
    void SetValue(ScriptText& key, const ScriptValue& value) override;
    TextRef ToString() override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

private:
    UserdataType& table;
    QuelbaDictionaryString<ScriptValue> methods;
};

// A host enumeration: its values by name, or by calling it with a name or a number.
class ScriptUserdataEnumType final : public ScriptUserdata {
public:
    explicit ScriptUserdataEnumType(const core::Type& type);

    HostType ValueType() override { return &core::TypeOf<const core::Type*>(); }
    HostType Type() override { return valueType; }
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    using ScriptObject::GetValue;
    ScriptValue GetValue(ScriptText& key) override;
    TextRef ToString() override;

    // `ignoreCase`: of a name. Any integer gives a value, also one without a name.
    static ScriptValue Parse(const core::Type& type, const ScriptValue& nameOrNumber, bool ignoreCase);
};

}  // namespace Quelba
