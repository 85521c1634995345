#pragma once

// The reader's bag.

#include "hotfix/ScriptBase.h"

class ItemLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ItemLogic)

public:
    static inline ItemLogic* instance = nullptr;

    void Init();
    void SendGetUserItemsData();
};
