#pragma once

// Adverts that pay for a choice.

#include "hotfix/ScriptBase.h"

class OptionADLogic : public HotFix::ScriptBase {
    CLASS_TYPE(OptionADLogic)

public:
    static inline OptionADLogic* instance = nullptr;

    void Init() {}
    void Breathe() {}
};
