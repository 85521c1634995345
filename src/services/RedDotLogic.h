#pragma once

// The badges that tell of something new.

#include "hotfix/ScriptBase.h"

class RedDotLogic : public HotFix::ScriptBase {
    CLASS_TYPE(RedDotLogic)

public:
    static inline RedDotLogic* Instance = nullptr;

    void Init();
    void RequestReddot();
};
