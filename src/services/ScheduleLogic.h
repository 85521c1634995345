#pragma once

// Loads the reader's data after the login, one step after another.

#include "hotfix/ScriptBase.h"

ENUM_TYPE(Schedule, Shelf = 0, Recomment = 1, Mail = 2, Bag = 3, SignIn = 8, Reddot = 10, Config = 11, Language = 12,
          BlockedText = 13, Advertisement = 14, Appraise = 15, Count = 16)

class ScheduleLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ScheduleLogic)

public:
    static inline ScheduleLogic* Instance = nullptr;

    void Init() {}
    // A step reports back: 1 when it is done.
    void ScheduleUpdate(Schedule key, int value) {}
};
