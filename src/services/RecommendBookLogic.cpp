/*
 * Lists instance, Init and Breathe as the registered members of RecommendBookLogic.
 */
#include "services/RecommendBookLogic.h"

CLASS_MEMBERS(RecommendBookLogic, HotFix::ScriptBase, PROPERTY(instance), Init, Breathe)
