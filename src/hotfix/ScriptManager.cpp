#include "hotfix/ScriptManager.h"

namespace Quelba {

CLASS_MEMBERS(ScriptManager, core::Object, PROPERTY(instance), Init)

}  // namespace Quelba
