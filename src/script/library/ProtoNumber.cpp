#include "script/library/ProtoNumber.h"

namespace Quelba {

// Scripts may add members to the type; it has none of its own.
void ProtoNumber::Load(Script&, ScriptType&) {}

}  // namespace Quelba
