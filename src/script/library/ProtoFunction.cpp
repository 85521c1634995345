/*
 * Gives script functions their members for binding an object, reading it back and calling on a
 * chosen object; Load registers the table.
 */
#include "script/library/ProtoFunction.h"

#include "script/library/Functions.h"
#include "script/values/Type.h"

namespace Quelba {

namespace {

ScriptValue Bind(const LibraryCall& call) { return call.This<ScriptFunction>().SetBindObject(call[0]); }

ScriptValue BindObject(const LibraryCall& call) { return call.This<ScriptFunction>().BindObject(); }

ScriptValue CallWith(const LibraryCall& call) {
    if (call.length < 1) throw HostException("call needs the object to call the function on");
    // The first argument becomes the object, the rest move up: call(o, 1, 2) passes 1 and 2.
    return call.thisObject.Call(call[0], call.args + 1, call.length - 1);
}

const LibraryFunction functions[] = {
    {"bind", Reads<Bind>}, {"bindObject", Handle<BindObject>}, {"call", Reads<CallWith>}};

}  // namespace

void ProtoFunction::Load(Script& script, ScriptType& type) {
    AddFunctions(script, type, "Quelba.ProtoFunction", functions);
}

}  // namespace Quelba
