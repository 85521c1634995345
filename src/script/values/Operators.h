#pragma once

#include "script/values/Value.h"

// What the operators and the computed members of the language do with any values. The machines have short ways for
// numbers of their own and come here for the rest.
namespace Quelba::Operators {

ScriptValue Plus(const ScriptValue& left, const ScriptValue& right);
ScriptValue Minus(const ScriptValue& left, const ScriptValue& right);
ScriptValue Multiply(const ScriptValue& left, const ScriptValue& right);
ScriptValue Divide(const ScriptValue& left, const ScriptValue& right);
ScriptValue Modulo(const ScriptValue& left, const ScriptValue& right);
ScriptValue InclusiveOr(const ScriptValue& left, const ScriptValue& right);
ScriptValue Combine(const ScriptValue& left, const ScriptValue& right);
ScriptValue XOR(const ScriptValue& left, const ScriptValue& right);
ScriptValue Shi(const ScriptValue& left, const ScriptValue& right);
ScriptValue Shr(const ScriptValue& left, const ScriptValue& right);

ScriptValue FlagNot(const ScriptValue& value);
ScriptValue FlagMinus(const ScriptValue& value);
ScriptValue FlagNegative(const ScriptValue& value);

bool Greater(const ScriptValue& left, const ScriptValue& right);
bool GreaterOrEqual(const ScriptValue& left, const ScriptValue& right);
bool Less(const ScriptValue& left, const ScriptValue& right);
bool LessOrEqual(const ScriptValue& left, const ScriptValue& right);
// Unlike ScriptValue::Equals, the double 1 and the integer 1 are equal.
bool Equal(const ScriptValue& left, const ScriptValue& right);

inline bool IsFalse(const ScriptValue& value) { return value.IsNull() || value.IsFalse(); }

// object[key]. `instruction` names the asking one in the error for a key that is none.
ScriptValue Member(const ScriptValue& object, const ScriptValue& key, Script& script, const char* instruction);
void SetMember(const ScriptValue& object, const ScriptValue& key, const ScriptValue& value);

}  // namespace Quelba::Operators
