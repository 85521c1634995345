#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoArray {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
