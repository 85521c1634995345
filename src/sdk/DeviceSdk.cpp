#include "sdk/DeviceSdk.h"

#include "core/Random.h"

std::string DeviceSdk::GetDeviceIdNew() { return core::RandomId(); }

CLASS_MEMBERS(DeviceSdk, HotFix::ScriptBase, PROPERTY(instance), Init, GetDeviceIdNew)
