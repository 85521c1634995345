#pragma once

// One reading session: opens a book at the reader's place, plays its chapters, and leaves it.

#include <string>

#include "hotfix/ScriptBase.h"

class ChapterNum : public core::Object {
    CLASS_TYPE(ChapterNum)

public:
    int chapterIndex = 0, chapterSubIndex = 0;
    std::string version, time;
};

class GameLogic : public HotFix::ScriptBase {
    CLASS_TYPE(GameLogic)

public:
    static inline GameLogic* instance = nullptr;

    static inline std::string currentBookId;
    static inline ChapterNum m_CurrentChapter;
    static inline int loadBookCount = 0;  // in this run
    static inline bool inGame = false;    // a chapter is on the stage
    // Developers play a story from their own files; nothing is sent to the server then.
    static inline bool useLocalData = false, useLocalChapter = false;

    void Init() {}
    static void Breathe() {}
};
