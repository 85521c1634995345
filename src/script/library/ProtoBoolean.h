/*
 * Declares a loader for the boolean type that adds nothing.
 */
#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoBoolean {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
