#pragma once

// The reader's profile and currencies.

#include "hotfix/ScriptBase.h"

class PlayerLogic : public HotFix::ScriptBase {
    CLASS_TYPE(PlayerLogic)

public:
    static inline PlayerLogic* instance = nullptr;

    void Init() {}
};
