#pragma once

// The install-attribution service behind StatisticsSDK; it starts with the first frame of its component.

#include <string>

#include "core/Json.h"
#include "engine/scene/SceneObject.h"

class AttributionSdk : public engine::Component {
    CLASS_TYPE(AttributionSdk)

public:
    void SetCustomerUserId(const std::string& userId);
    void SendEvent(const std::string& eventName, const core::Json& values);

    // --- What the service answers; it is only logged
    void onConversionDataSuccess(const std::string& conversionData);
    void onConversionDataFail(const std::string& error);
    void onAppOpenAttribution(const std::string& attributionData);
    void onAppOpenAttributionFailure(const std::string& error);

    bool isDebug = false, getConversionData = false;
    std::string appID() const;

protected:
    void OnStart() override;
};
