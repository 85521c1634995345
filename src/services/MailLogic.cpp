/*
 * Lists Instance and Register as the registered members of MailLogic.
 */
#include "services/MailLogic.h"

CLASS_MEMBERS(MailLogic, HotFix::ScriptBase, PROPERTY(Instance), Register)
