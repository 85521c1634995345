/*
 * Lists `instance` and an `Init` that does nothing as members.
 */
#include "net/PlayerLogic.h"

CLASS_MEMBERS(PlayerLogic, HotFix::ScriptBase, PROPERTY(instance), Init)
