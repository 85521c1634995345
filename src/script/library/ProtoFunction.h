/*
 * Declares the loader that gives script functions their members.
 */
#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoFunction {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
