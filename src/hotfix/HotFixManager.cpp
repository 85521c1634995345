#include "hotfix/HotFixManager.h"

namespace HotFix {

CLASS_MEMBERS(HotFixManager, core::Object, PROPERTY(instance), Init)

}  // namespace HotFix
