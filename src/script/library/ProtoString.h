#pragma once

#include "script/values/Value.h"

namespace Quelba {

class Script;
class ScriptType;

struct ProtoString {
    static void Load(Script& script, ScriptType& type);
    // The first argument, of which there must be one, with each "{}" replaced by the next of the others. Places that
    // are left over stay, arguments that are left over are ignored.
    static TextRef Format(const ScriptValue* args, int length);
};

}  // namespace Quelba
