/*
 * Sets the global `userdata`, whose two functions hand questions about host objects and their
 * types to the current HostBridge.
 */
#include "script/library/LibraryUserdata.h"

#include "script/HostBridge.h"
#include "script/library/Functions.h"
#include "script/values/Map.h"

namespace Quelba {
namespace {

ScriptValue FieldTypeOf(const LibraryCall& call) {
    return HostBridge::Current().FieldTypeOf(call.Argument<ScriptObject>(0), *call[1].ToString());
}

// Where either argument holds no object the answer is false and the bridge is not asked.
ScriptValue IsType(const LibraryCall& call) {
    ScriptObject* const object = call[0].Get();
    ScriptObject* const type = call[1].Get();
    return object && type && HostBridge::Current().IsType(*object, *type);
}

const LibraryFunction functions[] = {
    {"fieldTypeOf", Handle<FieldTypeOf>},
    {"isType", Handle<IsType>},
};

}  // namespace

void LibraryUserdata::Load(Script& script) {
    const HeapRef<ScriptMap> userdata = script.CreateMap();
    AddFunctions(script, *userdata, "Quelba.LibraryUserdata", functions);
    script.SetGlobal("userdata", userdata);
}

}  // namespace Quelba
