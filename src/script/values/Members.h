#pragma once

#include "script/values/Object.h"

namespace Quelba {

// The member that reading `key` on an object finds: its own, else the one of its prototype, and so on to the root type.
// For instances, maps and classes; scripts can tie their prototypes into a circle, which is an error here.
ScriptValue ReadMember(ScriptObject& object, ScriptText& key);
// The same for an object that lacks it itself.
ScriptValue ReadInherited(const ScriptValue& prototype, ScriptText& key);

// Most prototypes that a chain may have.
constexpr int prototypeChainMax = 1000;
[[noreturn]] void FailEndlessChain();

}  // namespace Quelba
