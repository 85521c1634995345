#include "preview/dev/GMToolLogic.h"

CLASS_MEMBERS(GMToolLogic, HotFix::ScriptBase, PROPERTY(Instance), Init)
