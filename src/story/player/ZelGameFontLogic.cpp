#include "story/player/ZelGameFontLogic.h"

CLASS_MEMBERS(ZelGameFontLogic, HotFix::ScriptBase, SetDataByServer)
