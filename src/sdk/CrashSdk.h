#pragma once

// Reports of crashes and errors.

#include <exception>
#include <string>

#include "hotfix/ScriptBase.h"

class CrashSdk : public HotFix::ScriptBase {
    CLASS_TYPE(CrashSdk)

public:
    static inline CrashSdk* instance = nullptr;

    void Init() {}
    static void WriteCustomLog(const std::string& line) {}
    static void SetLogException(const std::exception& error) {}
};
