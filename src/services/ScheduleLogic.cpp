#include "services/ScheduleLogic.h"

CLASS_MEMBERS(ScheduleLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, ScheduleUpdate)
