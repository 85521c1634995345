#include "story/player/GameLogic.h"

CLASS_MEMBERS(ChapterNum, core::Object, chapterIndex, chapterSubIndex, version, time)
CLASS_MEMBERS(GameLogic, HotFix::ScriptBase, PROPERTY(instance), inGame, useLocalData, useLocalChapter, Init, Breathe)
