#pragma once

// Counts what the reader did, for conditions such as "read for ten minutes".

#include "hotfix/ScriptBase.h"

class ConditionLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ConditionLogic)

public:
    static inline ConditionLogic* Instance = nullptr;

    void Init() {}
    void Breathe() {}
};
