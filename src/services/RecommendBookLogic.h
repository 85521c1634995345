#pragma once

// Books to suggest, and when to suggest them.

#include "hotfix/ScriptBase.h"

class RecommendBookLogic : public HotFix::ScriptBase {
    CLASS_TYPE(RecommendBookLogic)

public:
    static inline RecommendBookLogic* instance = nullptr;

    void Init() {}
    void Breathe() {}
};
