#pragma once

// Reports of crashes and errors. Before push messages are on there is no reporter, and everything is dropped.
// Reports leave the device, so the device id becomes its short mark in all of them.

#include <exception>
#include <string>

#include "hotfix/ScriptBase.h"

class CrashSdk : public HotFix::ScriptBase {
    CLASS_TYPE(CrashSdk)

public:
    static inline CrashSdk* instance = nullptr;

    void Init() { ScriptCall("Init"); }
    static bool GetIsInit();

    static void SetCustomKey(const std::string& key, const std::string& value);
    static void SetUserID(const std::string& id);
    static void WriteCustomLog(const std::string& line);
    static void SetLogException(const std::exception& error);
};
