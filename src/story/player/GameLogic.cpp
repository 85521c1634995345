#include "story/player/GameLogic.h"

CLASS_MEMBERS(GameLogic, HotFix::ScriptBase, PROPERTY(instance), inGame, useLocalData, useLocalChapter, Init, Breathe)
