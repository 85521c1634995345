/*
 * Forwards keys, user ids, log lines and exceptions to the platform bridge, each as a JSON object
 * with one field. They all pass through Report, which drops them until GetIsInit holds and runs
 * the value through WithoutDeviceId.
 */
#include "sdk/CrashSdk.h"

#include "app/SystemLogic.h"
#include "hotfix/ForScripts.h"
#include "sdk/AnySdkManager.h"
#include "sdk/PushMessageSdk.h"

namespace {
// Log lines come here from the first moment of the app to its last.
void Report(const char* call, const char* name, const std::string& value) {
    // This has to come first: PlatformBridge::Get dereferences AnySdkManager::instance, which is
    // still null for early log lines.
    if (!CrashSdk::GetIsInit()) return;
    PlatformBridge::Get().Call(call, core::Json::Object({{name, SystemLogic::instance->WithoutDeviceId(value)}}));
}
}  // namespace

bool CrashSdk::GetIsInit() {
    return AnySdkManager::instance && PushMessageSdk::instance && PushMessageSdk::instance->isInit;
}

void CrashSdk::SetCustomKey(const std::string& key, const std::string& value) {
    Report("crash.setCustomKey", key.c_str(), value);
}

void CrashSdk::SetUserID(const std::string& id) {
    // An empty id sends nothing, so it does not clear one reported earlier.
    if (!id.empty()) Report("crash.setUserId", "id", id);
}

void CrashSdk::WriteCustomLog(const std::string& line) { Report("crash.log", "line", line); }
void CrashSdk::SetLogException(const std::exception& error) { Report("crash.exception", "message", error.what()); }

CLASS_MEMBERS(CrashSdk, HotFix::ScriptBase, PROPERTY(instance), Init, GetIsInit, SetCustomKey, SetUserID,
              WriteCustomLog, ADAPTED(SetLogException))
