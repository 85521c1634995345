#include "script/library/HostNumber.h"

#include "script/Error.h"

namespace Quelba {

double HostNumber::ToDouble(const ScriptValue& value) {
    const ScriptValue view = value.Value();
    switch (view.valueType()) {
        case ScriptValue::nullValueType:
        case ScriptValue::falseValueType:
            return 0;
        case ScriptValue::trueValueType:
            return 1;
        case ScriptValue::doubleValueType:
            return view.doubleValue();
        case ScriptValue::longValueType:
            return static_cast<double>(view.longValue());
        case ScriptValue::stringValueType:
            return core::ParseDouble(view.ToUtf8());
        default:
            break;
    }
    const int64_t number = NumberOf(view);
    return view.hostKind() == HostKind::UInt64 ? static_cast<double>(static_cast<uint64_t>(number))
                                               : static_cast<double>(number);
}

int64_t HostNumber::NumberOf(const ScriptValue& hostView) {
    if (hostView.IsScriptObject() || hostView.hostKind() == HostKind::Object) {
        throw HostException("A " + hostView.ValueTypeName() + " cannot be converted to a number.");
    }
    return hostView.hostNumber();
}

}  // namespace Quelba
