#pragma once

// The library and the reader's shelf.

#include "hotfix/ScriptBase.h"

class BookLogic : public HotFix::ScriptBase {
    CLASS_TYPE(BookLogic)

public:
    static inline BookLogic* Instance = nullptr;

    void Init() {}
};
