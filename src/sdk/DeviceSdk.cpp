/*
 * Asks the platform bridge for what the device knows, and falls back on the app's own means when
 * the bridge has no answer. Init tells the bridge which object to call back and keeps in isReady
 * whether that worked; GetDeviceId and GetGooglePlayStore run it first while isReady is false, so
 * a failed start is tried again on the next use. The store page is opened by a chain of attempts
 * that depends on the platform.
 */
#include "sdk/DeviceSdk.h"

#include <fmt/core.h>

#include "app/Config.h"
#include "app/Platform.h"
#include "core/Log.h"
#include "core/Random.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "sdk/AnySdkManager.h"

void DeviceSdk::Init() {
    if (ScriptCall("Init")) return;
    const core::Json with = core::Json::Object({{"callback", AnySdkManager::callObjectName}});
    isReady = PlatformBridge::Get().Call("device.init", with).ToBool();
    if (!isReady) core::Log::Error("DeviceSDK没有获取到aar信息!!");
}

// The system's id wins over a saved one. Without it, a random id is made once and saved in the
// settings, so later calls and later runs get the same one for as long as the settings last.
std::string DeviceSdk::GetDeviceIdNew() {
    std::string id = PlatformBridge::Get().Call("device.getUniqueId").GetText("deviceId");
    if (!id.empty()) return id;
    core::Settings& settings = engine::Engine::Get().settings;
    id = settings.GetText("deviceId");
    if (id.empty()) settings.SetText("deviceId", id = core::RandomId());
    return id;
}

std::string DeviceSdk::GetDeviceId() {
    if (!isReady) Init();
    const std::string id = PlatformBridge::Get().Call("device.GetID").GetText("deviceId");
    return id.empty() ? GetDeviceIdNew() : id;
}

std::string DeviceSdk::GetDeviceModel() const { return PlatformBridge::Get().Call("device.getDeviesModel").ToText(); }

bool DeviceSdk::OpenAppStrore(std::string downLoadUrl, bool isEvaluate) {
    const std::string platform = Platform::GetPlatFormPath();
    const std::string host = Config::Value(platform == Platform::iOS ? "store.iosHost" : "store.androidHost").ToText();
    if (platform == Platform::android) {
        // With no configured host the address stays empty, and the store app is asked with the
        // package name alone to go by.
        if (downLoadUrl.empty() && !host.empty())
            downLoadUrl = fmt::format("https://{}/store/apps/details?id={}", host, Config::packageAndroidName);
        // The browser is tried only after the store app answered false.
        return GetGooglePlayStore(downLoadUrl) || engine::Device::OpenUrl(downLoadUrl);
    }
    if (platform != Platform::iOS) return false;
    if (downLoadUrl.empty())
        downLoadUrl = fmt::format("itms-apps://{}/cn/app/id{}?mt=8{}", host, Config::iosAppId,
                                  isEvaluate ? "&action=write-review" : "");
    // Only the store's own scheme goes through the bridge. A caller's web address is opened like
    // any other.
    if (!downLoadUrl.starts_with("itms-apps:")) return engine::Device::OpenUrl(downLoadUrl);
    return PlatformBridge::Get().Call("device.openUrl", core::Json::Object({{"url", downLoadUrl}})).ToBool();
}

bool DeviceSdk::GetGooglePlayStore(const std::string& downUrl) {
    if (!isReady) Init();
    const core::Json with =
        core::Json::Object({{"store", "com.android.vending"}, {"app", Config::packageAndroidName}, {"url", downUrl}});
    return PlatformBridge::Get().Call("device.openStoreDownLoadApp", with).ToBool();
}

void DeviceSdk::ShareText(const std::string& text) const {
    PlatformBridge::Get().Call("device.shareText", core::Json::Object({{"text", text}}));
}

CLASS_MEMBERS(DeviceSdk, HotFix::ScriptBase, PROPERTY(instance), Init, GetDeviceIdNew, GetDeviceId, GetDeviceModel,
              Get_OnlyID_By_KeyChain, GetIsAllowLogin, OpenAppStrore, GetGooglePlayStore, ShareText, TestCrash,
              NAMED(appleId, &Config::iosAppId))
