#pragma once

#include <vector>

#include "script/host/Conversion.h"
#include "script/values/Userdata.h"

namespace Quelba {

// A host delegate in a script: it can be called, joined with "+" and taken apart with "-". The same one that was given
// to AddListener takes the listener away with RemoveListener.
class ScriptUserdataDelegate final : public ScriptUserdata {
public:
    // Null for one without anything to call.
    static ScriptValue Make(const core::Type& type, const void* delegate);

    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    ScriptValue Plus(const ScriptValue& other) override;
    ScriptValue Minus(const ScriptValue& other) override;
    using ScriptObject::GetValue;
    ScriptValue GetValue(ScriptText& key) override;
    TextRef ToString() override;

private:
    explicit ScriptUserdataDelegate(core::Any delegate);
    static ScriptValue Join(std::vector<core::Any> parts);

    const core::Any delegate;
};

// A delegate type: calling it with a script function makes a delegate.
class ScriptUserdataDelegateType final : public ScriptUserdata {
public:
    explicit ScriptUserdataDelegateType(const core::Type& type);

    HostType ValueType() override { return &core::TypeOf<const core::Type*>(); }
    HostType Type() override { return valueType; }
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    TextRef ToString() override;
};

}  // namespace Quelba
