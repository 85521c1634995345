/*
 * Provides toString and instanceOf for script values, and decides which built-in type a value
 * belongs to. instanceOf asks BuiltInType first, then follows prototypes through script types, and
 * leaves questions about host types to HostBridge.
 */
#include "script/library/ProtoObject.h"

#include "script/HostBridge.h"
#include "script/library/Functions.h"
#include "script/values/Array.h"
#include "script/values/Map.h"
#include "script/values/Members.h"
#include "script/values/Type.h"
#include "script/values/Userdata.h"

namespace Quelba {

namespace {

ScriptValue ToString(const LibraryCall& call) { return call.thisObject.ToString(); }

// Compares the type itself before its prototypes, so a type counts as derived from itself. A null
// type gives false.
bool IsOrDerivesFrom(const ScriptType* type, const ScriptValue& wanted) {
    for (int i = 0; type; ++i, type = type->Prototype().Get<ScriptType>()) {
        if (type == wanted.Get()) return true;
        // Without this limit, prototypes that form a ring would keep the loop running forever.
        if (i == prototypeChainMax) FailEndlessChain();
    }
    return false;
}

ScriptValue InstanceOf(const LibraryCall& call) {
    const ScriptValue& value = call.thisObject;
    if (ScriptType* const builtIn = ProtoObject::BuiltInType(call.script, value))
        return IsOrDerivesFrom(builtIn, call[0]);
    if (const auto* type = value.Get<ScriptType>()) return IsOrDerivesFrom(type, call[0]);
    const auto* const instance = value.Get<ScriptInstance>();
    const ScriptValue start = instance ? instance->Prototype() : value;
    // An instance whose prototype is a host object can only be judged by the host, and only when
    // the wanted type is one too.
    const bool ofHost = start.Get<ScriptUserdata>() && call[0].Get<ScriptUserdata>();
    if (instance && !ofHost) return IsOrDerivesFrom(start.Get<ScriptType>(), call[0]);
    return HostBridge::Current().IsType(*start.Get(), call.Argument<ScriptUserdata>(0));
}

const LibraryFunction functions[] = {{"toString", Reads<ToString>}, {"instanceOf", Reads<InstanceOf>}};

}  // namespace

ScriptType* ProtoObject::BuiltInType(Script& script, const ScriptValue& value) {
    if (value.IsTrue() || value.IsFalse()) return script.TypeBoolean;
    if (value.IsNumber()) return script.TypeNumber;
    if (value.IsString()) return script.TypeString;
    // Values that are no script object end here, so the tests below see script objects alone.
    if (!value.IsScriptObject()) return script.TypeObject;
    if (value.Get<ScriptArray>()) return script.TypeArray;
    if (value.Get<ScriptMap>()) return script.TypeMap;
    if (value.Get<ScriptFunction>()) return script.TypeFunction;
    return nullptr;
}

void ProtoObject::Load(Script& script, ScriptType& type) {
    AddFunctions(script, type, "Quelba.ProtoObject", functions);
}

}  // namespace Quelba
