#include "script/HostBridge.h"

#include "script/Error.h"

namespace Quelba {

ScriptValue HostBridge::CreateArray(const ScriptValue& elementType, int32_t length) {
    throw ExecutionException("createArray: no host types are available");
}

ScriptValue HostBridge::ToArray(ScriptArray& elements, const ScriptValue& elementType) {
    throw ExecutionException("toArray: no host types are available");
}

ScriptValue HostBridge::ToEnum(const ScriptValue& enumType, const ScriptValue& nameOrNumber, bool ignoreCase) {
    throw ExecutionException("toEnum: no host types are available");
}

}  // namespace Quelba
