/*
 * Declares a loader for the number type that adds nothing.
 */
#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoNumber {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
