/*
 * Declares a script class with a shared instance and an empty Init.
 */
#pragma once

// The reader's account.

#include "hotfix/ScriptBase.h"

class UserLogic : public HotFix::ScriptBase {
    CLASS_TYPE(UserLogic)

public:
    static inline UserLogic* instance = nullptr;

    void Init() {}
};
