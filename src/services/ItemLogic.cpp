/*
 * Lists instance and Init as the registered members of ItemLogic.
 */
#include "services/ItemLogic.h"

CLASS_MEMBERS(ItemLogic, HotFix::ScriptBase, PROPERTY(instance), Init)
