#pragma once

// The home screen.

#include "hotfix/ScriptComponentBase.h"

class UIMain : public HotFix::ScriptComponentBase {
    CLASS_TYPE(UIMain)

public:
    static inline int Index = 1;  // the tab that it shows next
};
