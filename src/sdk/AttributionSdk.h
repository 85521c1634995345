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

protected:
    void OnStart() override;
};
