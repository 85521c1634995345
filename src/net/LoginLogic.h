#pragma once

// From an open connection to a reader who is logged in, and stays so.

#include "hotfix/ScriptBase.h"

class LoginLogic : public HotFix::ScriptBase {
    CLASS_TYPE(LoginLogic)

public:
    static inline LoginLogic* instance = nullptr;

    bool isResourcesReady = false;  // what the start downloads is in place

    void Init() {}
    void Breathe() {}
    void QuitGame();
};
