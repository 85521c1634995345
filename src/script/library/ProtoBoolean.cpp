#include "script/library/ProtoBoolean.h"

namespace Quelba {

// Scripts may add members to the type; it has none of its own.
void ProtoBoolean::Load(Script&, ScriptType&) {}

}  // namespace Quelba
