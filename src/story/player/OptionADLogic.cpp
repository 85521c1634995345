#include "story/player/OptionADLogic.h"

CLASS_MEMBERS(OptionADLogic, HotFix::ScriptBase, PROPERTY(instance), Init, Breathe)
