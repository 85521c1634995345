#include "sdk/AttributionSdk.h"

#include "app/Config.h"
#include "sdk/PlatformBridge.h"

void AttributionSdk::OnStart() {
    PlatformBridge::Get().Call("attribution.start", core::Json::Object({{"key", Config::Value("attribution.key")},
                                                                        {"appId", std::to_string(Config::iosAppId)},
                                                                        {"debug", Config::printLog}}));
}
void AttributionSdk::SetCustomerUserId(const std::string& userId) {
    PlatformBridge::Get().Call("attribution.setCustomerUserId", core::Json::Object({{"userId", userId}}));
}
void AttributionSdk::SendEvent(const std::string& eventName, const core::Json& values) {
    PlatformBridge::Get().Call("attribution.sendEvent", core::Json::Object({{"event", eventName}, {"values", values}}));
}

CLASS_MEMBERS(AttributionSdk, engine::Component, SetCustomerUserId)
