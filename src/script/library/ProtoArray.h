#pragma once

#include "script/values/Array.h"

namespace Quelba {

class Script;
class ScriptType;

struct ProtoArray {
    static void Load(Script& script, ScriptType& type);
    static TextRef Join(ScriptArray& array, const ScriptValue& separator);
};

}  // namespace Quelba
