#include "services/ConditionLogic.h"

CLASS_MEMBERS(ConditionLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, Breathe)
