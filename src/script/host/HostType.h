#pragma once

#include "core/Type.h"
#include "script/values/Value.h"

// Members of registered classes may be script values.
template <>
inline constexpr core::Kind core::KindOf<Quelba::ScriptValue> = core::Kind::ScriptValue;

namespace Quelba {

// Host types travel through the language as plain pointers.
inline const core::Type& TypeOf(HostType type) { return *static_cast<const core::Type*>(type); }

}  // namespace Quelba
