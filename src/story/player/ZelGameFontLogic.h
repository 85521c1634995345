#pragma once

// How a reader wants story text to look.

#include <string>

#include "hotfix/ScriptBase.h"

class ZelGameFontLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ZelGameFontLogic)

public:
    // The reader's choice on another device.
    static void SetDataByServer(const std::string& fontName, int lineSpace, int fontSpeed) {}
};
