/*
 * Sets up the shared scene object, then starts the outside services in a fixed order, and
 * remembers the window handle that the platform bridge reports.
 */
#include "sdk/AnySdkManager.h"

#include "sdk/Adsdk.h"
#include "sdk/CrashSdk.h"
#include "sdk/DeviceSdk.h"
#include "sdk/ManifestSdk.h"
#include "sdk/PushNoticeSdk.h"
#include "sdk/ShareSdk.h"
#include "sdk/StatisticsSDK.h"
#include "sdk/UserSdk.h"

void AnySdkManager::Init() {
    // When this returns true, nothing below runs: no object is set up and no service is started.
    if (ScriptCall("Init")) return;
    callObjectName = "Sdk";
    if (!gameObject) gameObject = engine::SceneObject::Find(callObjectName);
    if (!gameObject) gameObject = engine::SceneObject::Create(callObjectName);

    ManifestSdk::instance->Init();
    UserSdk::instance->Init();
    PushNoticeSdk::instance->Init();
    CrashSdk::instance->Init();
    StatisticsSDK::Instance->Init();
    DeviceSdk::instance->Init();
    Adsdk::instance->Init();
    gameObject->GetOrAdd<ShareSdk>();
}

core::Json AnySdkManager::GetCurrentActivity() {
    // A null answer is not remembered, so the next call asks the bridge again.
    if (content.IsNull()) content = bridge->Call("device.currentActivity");
    return content;
}

CLASS_MEMBERS(AnySdkManager, HotFix::ScriptBase, PROPERTY(instance), gameObject, callObjectName, content, Init,
              GetCurrentActivity)
