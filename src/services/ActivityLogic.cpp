/*
 * Lists Instance and Init as the registered members of ActivityLogic.
 */
#include "services/ActivityLogic.h"

CLASS_MEMBERS(ActivityLogic, HotFix::ScriptBase, PROPERTY(Instance), Init)
