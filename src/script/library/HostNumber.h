#pragma once

#include <concepts>

#include "core/Numbers.h"
#include "script/values/Object.h"

// Numbers out of any value by the rules of `toNumber`, `toInt32` and the like, which take more than ScriptValue's own
// conversions: null is 0, true is 1, and texts are read.
namespace Quelba {

struct HostNumber {
    static double ToDouble(const ScriptValue& value);

    // Halves round to even; what does not fit the kind is an error.
    template <std::integral T>
    static T ToInteger(const ScriptValue& value) {
        const ScriptValue view = ViewOf(value);
        switch (view.valueType()) {
            case ScriptValue::nullValueType:
            case ScriptValue::falseValueType:
                return 0;
            case ScriptValue::trueValueType:
                return 1;
            case ScriptValue::doubleValueType:
                return core::ToInteger<T>(view.doubleValue());
            case ScriptValue::longValueType:
                return core::ToInteger<T>(view.longValue());
            case ScriptValue::stringValueType:
                return core::ParseInteger<T>(view.ToUtf8());
            default:
                break;
        }
        const int64_t number = view.hostNumber();
        if (view.hostKind() == HostKind::UInt64) return core::ToInteger<T>(static_cast<uint64_t>(number));
        return core::ToInteger<T>(number);
    }

private:
    // The value without its wrapper. Fails for objects that stand for no number.
    static ScriptValue ViewOf(const ScriptValue& value);
};

}  // namespace Quelba
