#pragma once

// Starts everything that speaks to outside services.

#include "hotfix/ScriptBase.h"

class AnySdkManager : public HotFix::ScriptBase {
    CLASS_TYPE(AnySdkManager)

public:
    static inline AnySdkManager* instance = nullptr;

    void Init() {}
};
