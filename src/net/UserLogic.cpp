/*
 * Names the instance and Init in UserLogic's member list.
 */
#include "net/UserLogic.h"

CLASS_MEMBERS(UserLogic, HotFix::ScriptBase, PROPERTY(instance), Init)
