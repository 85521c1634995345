#include "services/BookLogic.h"

CLASS_MEMBERS(BookLogic, HotFix::ScriptBase, PROPERTY(Instance), Init)
