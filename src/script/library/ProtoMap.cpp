/*
 * Implements the members of the script map type. Each handler takes its map from the call through
 * This; clear and remove change that map and return it, while plus and minus work on a copy and
 * leave both operands alone. Both forEach forms share Walk and differ only in the order of the
 * arguments they pass.
 */
#include "script/library/ProtoMap.h"

#include "script/library/Functions.h"
#include "script/values/Array.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

namespace Quelba {

namespace {

ScriptValue Length(const LibraryCall& call) { return double(call.This<ScriptMap>().Count()); }

ScriptValue Clear(const LibraryCall& call) {
    call.This<ScriptMap>().Clear();
    return call.thisObject;
}

ScriptValue Remove(const LibraryCall& call) {
    auto& map = call.This<ScriptMap>();
    // Each argument is one key, so several entries can go in a single call.
    for (int i = 0; i < call.length; ++i) map.Remove(call[i].Value());
    return call.thisObject;
}

ScriptValue ContainsKey(const LibraryCall& call) { return call.This<ScriptMap>().ContainsKey(call[0].Value()); }
ScriptValue ContainsValue(const LibraryCall& call) { return call.This<ScriptMap>().ContainsValue(call[0]); }
ScriptValue Keys(const LibraryCall& call) { return call.This<ScriptMap>().GetKeys(); }
ScriptValue Values(const LibraryCall& call) { return call.This<ScriptMap>().GetValues(); }

// Calls the function for each entry until it returns false; the result is then the number of entries visited.
ScriptValue Walk(const LibraryCall& call, int keyPlace) {
    ScriptFunction* function = call.Function(0);
    if (!function) return 0.0;
    // A walk that reaches the end gives 0, so a result above 0 means the function stopped it:
    // false at the third entry gives 3.
    double visited = 0;
    for (ScriptMap::Walk walk(call.This<ScriptMap>()); walk.Next();) {
        ++visited;
        ScriptValue pair[2];
        // With keyPlace 0 the function gets key, value; with 1 it gets value, key.
        pair[keyPlace] = ScriptValue::CreateValue(walk.Key());
        pair[1 - keyPlace] = walk.Value();
        if (function->Call(ScriptValue::Null, pair, 2).IsFalse()) return visited;
    }
    return 0.0;
}
ScriptValue ForEach(const LibraryCall& call) { return Walk(call, 0); }
ScriptValue ForEachValue(const LibraryCall& call) { return Walk(call, 1); }

ScriptValue Plus(const LibraryCall& call) {
    HeapRef<ScriptMap> result = call.This<ScriptMap>().NewCopy();
    // The argument's entries are set after the copy is made, so for a key in both maps its value
    // is the one set last.
    for (ScriptMap::Walk walk(call.Argument<ScriptMap>(0)); walk.Next();) result->SetValue(walk.Key(), walk.Value());
    return result;
}

ScriptValue Minus(const LibraryCall& call) {
    HeapRef<ScriptMap> result = call.This<ScriptMap>().NewCopy();
    // An array stands for a list of keys to leave out; any other value is taken as one key.
    if (auto* keys = call[0].Get<ScriptArray>()) {
        for (int i = 0; i < keys->Length(); ++i) result->Remove(keys->Get(i).Value());
    } else {
        result->Remove(call[0].Value());
    }
    return result;
}

const LibraryFunction functions[] = {
    {"length", Reads<Length>},
    {"count", Reads<Length>, "length"},
    {"clear", Changes<Clear>},
    {"remove", Changes<Remove>},
    {"containsKey", Reads<ContainsKey>},
    {"containsValue", Reads<ContainsValue>},
    {"keys", Reads<Keys>},
    {"values", Reads<Values>},
    {"forEach", Reads<ForEach>},
    {"forEachValue", Reads<ForEachValue>},
    {"+", Reads<Plus>, "plus"},
    {"-", Reads<Minus>, "minus"},
};

}  // namespace

std::span<const LibraryFunction> ProtoMap::Functions() { return functions; }

void ProtoMap::Load(Script& script, ScriptType& type) { AddFunctions(script, type, "Quelba.ProtoMap", functions); }

}  // namespace Quelba
