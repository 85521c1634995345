#include "script/library/ProtoObject.h"

#include "script/Array.h"
#include "script/HostBridge.h"
#include "script/Map.h"
#include "script/Members.h"
#include "script/Type.h"
#include "script/library/Functions.h"

namespace Quelba {

namespace {

ScriptValue ToString(const LibraryCall& call) { return call.thisObject.ToString(); }

// The class from which the search for the wanted one starts; null when there is none.
ScriptObject* TypeOf(Script& script, const ScriptValue& value) {
    switch (value.valueType()) {
        case ScriptValue::trueValueType:
        case ScriptValue::falseValueType:
            return script.TypeBoolean;
        case ScriptValue::doubleValueType:
        case ScriptValue::longValueType:
            return script.TypeNumber;
        case ScriptValue::stringValueType:
            return script.TypeString;
        case ScriptValue::scriptValueType:
            break;
        default:
            return script.TypeObject;
    }
    if (value.Get<ScriptArray>()) return script.TypeArray;
    if (value.Get<ScriptMap>()) return script.TypeMap;
    if (value.Get<ScriptFunction>()) return script.TypeFunction;
    if (auto* instance = value.Get<ScriptInstance>()) return instance->Prototype().Get();
    return value.Get();
}

ScriptValue InstanceOf(const LibraryCall& call) {
    ScriptObject* start = TypeOf(call.script, call.thisObject);
    if (!start) return false;
    ScriptValue type = start;
    if (!type.Get<ScriptType>()) {
        ScriptObject* wanted = call[0].Get();
        if (!wanted) throw HostException("instanceOf needs a type");
        return HostBridge::Current().IsType(*start, *wanted);
    }
    for (int i = 0; i < prototypeChainMax; ++i) {
        if (type.Equals(call[0])) return true;
        type = ScriptValue(type.Get<ScriptType>()->Prototype());
        if (!type.Get<ScriptType>()) return false;
    }
    FailEndlessChain();
}

const LibraryFunction functions[] = {{"toString", Handle<ToString>}, {"instanceOf", Handle<InstanceOf>}};

}  // namespace

void ProtoObject::Load(Script& script, ScriptType& type) {
    AddFunctions(script, type, "Quelba.ProtoObject", functions);
}

}  // namespace Quelba
