/*
 * Asks the system about the network through the bridge, but only once Init has succeeded. Until
 * then the check answers false and the permission request does nothing, so false can also mean
 * that the service never started.
 */
#include "sdk/ManifestSdk.h"

#include "core/Log.h"
#include "sdk/AnySdkManager.h"

void ManifestSdk::Init() {
    const core::Json with = core::Json::Object({{"callback", AnySdkManager::callObjectName}});
    isReady = PlatformBridge::Get().Call("manifest.init", with).ToBool();
    if (!isReady) core::Log::Error("ManifestInfo没有获取到aar信息!!");
}

bool ManifestSdk::CheckNetSystemUsable() const {
    return isReady && PlatformBridge::Get().Call("manifest.isNetSystemUsable").ToBool();
}

void ManifestSdk::CheckNetworkPermission() const {
    if (isReady) PlatformBridge::Get().Call("manifest.requestNetwork");
}

CLASS_MEMBERS(ManifestSdk, core::Object, PROPERTY(instance), Init, CheckNetSystemUsable, CheckNetworkPermission)
