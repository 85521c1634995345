/*
 * Turns a script value into a double. Doubles return at once; other values go through ViewOf,
 * which takes off the wrapper and asks the bridge for an integer where an object may stand for
 * one.
 */
#include "script/library/HostNumber.h"

#include "script/Error.h"
#include "script/HostBridge.h"

namespace Quelba {

double HostNumber::ToDouble(const ScriptValue& value) {
    if (value.valueType() == ScriptValue::doubleValueType) return value.doubleValue();
    const ScriptValue view = ViewOf(value);
    switch (view.valueType()) {
        case ScriptValue::nullValueType:
        case ScriptValue::falseValueType:
            return 0;
        case ScriptValue::trueValueType:
            return 1;
        case ScriptValue::longValueType:
            return static_cast<double>(view.longValue());
        case ScriptValue::stringValueType:
            return core::ParseDouble(view.ToUtf8());
        default:
            break;
    }
    // What remains is a host integer, whose bits come as int64_t. A UInt64 must be read as
    // unsigned before it becomes a double: the bits of 18446744073709551615 would otherwise give
    // -1.
    const int64_t number = view.hostNumber();
    return view.hostKind() == HostKind::UInt64 ? static_cast<double>(static_cast<uint64_t>(number))
                                               : static_cast<double>(number);
}

ScriptValue HostNumber::ViewOf(const ScriptValue& value) {
    ScriptValue view = value.Value();
    const bool isHostObject = view.valueType() == ScriptValue::objectValueType && view.hostKind() == HostKind::Object;
    if (!isHostObject && !view.IsScriptObject()) return view;
    ScriptValue integer = HostBridge::Current().IntegerOf(view);
    if (integer.IsNull()) throw HostException("A " + view.ValueTypeName() + " cannot be converted to a number.");
    return integer;
}

}  // namespace Quelba
