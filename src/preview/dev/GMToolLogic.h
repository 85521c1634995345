#pragma once

// The developer's story debugger.

#include "hotfix/ScriptBase.h"

class GMToolLogic : public HotFix::ScriptBase {
    CLASS_TYPE(GMToolLogic)

public:
    static inline GMToolLogic* Instance = nullptr;

    void Init() {}
    void OpenDebugerView() {}
};
