#include "services/RedDotLogic.h"

CLASS_MEMBERS(RedDotLogic, HotFix::ScriptBase, PROPERTY(Instance), Init)
