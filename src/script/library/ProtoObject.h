#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoObject {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
