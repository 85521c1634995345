#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoMap {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
