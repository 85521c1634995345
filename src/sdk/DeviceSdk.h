#pragma once

// What only the device itself knows.

#include <exception>
#include <string>

#include "hotfix/ScriptBase.h"

class DeviceSdk : public HotFix::ScriptBase {
    CLASS_TYPE(DeviceSdk)

public:
    static inline DeviceSdk* instance = nullptr;

    void Init() {}
    // A unique id of this device.
    std::string GetDeviceIdNew();
};
