#pragma once

#include "script/values/Value.h"

namespace Quelba {

class Script;
class ScriptType;

struct ProtoObject {
    static void Load(Script& script, ScriptType& type);
    // The type of a plain value, an array, a map or a function, whatever prototype it was given; else null.
    static ScriptType* BuiltInType(Script& script, const ScriptValue& value);
};

}  // namespace Quelba
