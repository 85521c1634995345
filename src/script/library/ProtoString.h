#pragma once

#include <span>

#include "script/values/Value.h"

namespace Quelba {

struct LibraryFunction;

class Script;
class ScriptType;

struct ProtoString {
    static void Load(Script& script, ScriptType& type);
    static std::span<const LibraryFunction> Functions();
    // The first argument, of which there must be one, with each "{}" replaced by the next of the others. Places that
    // are left over stay, arguments that are left over are ignored.
    static TextRef Format(const ScriptValue* args, int length);
};

}  // namespace Quelba
