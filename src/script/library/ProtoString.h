#pragma once

namespace Quelba {

class Script;
class ScriptType;

struct ProtoString {
    static void Load(Script& script, ScriptType& type);
};

}  // namespace Quelba
