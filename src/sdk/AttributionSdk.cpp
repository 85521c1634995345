/*
 * Turns the component's start, the user id and events into named calls on the platform bridge, and
 * writes the service's answers to the log. The calls go through PlatformBridge::Get, which reads
 * AnySdkManager::instance, so that manager has to exist before the component starts.
 */
#include "sdk/AttributionSdk.h"

#include "app/Config.h"
#include "core/Log.h"
#include "sdk/PlatformBridge.h"

std::string AttributionSdk::appID() const { return std::to_string(Config::iosAppId); }

void AttributionSdk::OnStart() {
    getConversionData = true;
    // Set before the call, because the request carries it; the configuration overwrites whatever
    // isDebug held earlier.
    isDebug = Config::printLog;
    PlatformBridge::Get().Call(
        "attribution.start",
        core::Json::Object({{"key", Config::Value("attribution.key")}, {"appId", appID()}, {"debug", isDebug}}));
}
void AttributionSdk::SetCustomerUserId(const std::string& userId) {
    PlatformBridge::Get().Call("attribution.setCustomerUserId", core::Json::Object({{"userId", userId}}));
}
// The values are nested whole under their own key, so an entry called "event" among them cannot
// replace the event name.
void AttributionSdk::SendEvent(const std::string& eventName, const core::Json& values) {
    PlatformBridge::Get().Call("attribution.sendEvent", core::Json::Object({{"event", eventName}, {"values", values}}));
}

void AttributionSdk::onConversionDataSuccess(const std::string& conversionData) {
    core::Log::Info("onConversionDataSuccess: {}", conversionData);
}
void AttributionSdk::onConversionDataFail(const std::string& error) {
    core::Log::Info("onConversionDataFail: {}", error);
}
void AttributionSdk::onAppOpenAttribution(const std::string& attributionData) {
    core::Log::Info("onAppOpenAttribution: {}", attributionData);
}
void AttributionSdk::onAppOpenAttributionFailure(const std::string& error) {
    core::Log::Info("onAppOpenAttributionFailure: {}", error);
}

CLASS_MEMBERS(AttributionSdk, engine::Component, SetCustomerUserId, SendEvent, isDebug, getConversionData,
              PROPERTY(appID), onConversionDataSuccess, onConversionDataFail, onAppOpenAttribution,
              onAppOpenAttributionFailure)
