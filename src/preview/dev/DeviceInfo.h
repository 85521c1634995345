#pragma once

// Makes the button beside it show and hide what a developer wants to know of the device.

#include <string>
#include <vector>

#include "engine/scene/SceneObject.h"

class DeviceInfo : public engine::Component {
    CLASS_TYPE(DeviceInfo)

public:
    bool isShow = false;
    void OnClickShowMore() { isShow = !isShow; }

    static std::vector<std::string> Lines();

protected:
    void OnStart() override;
    void OnLateFrame(float) override;
    void OnDisable() override;

private:
    engine::Ref<engine::SceneObject> overlay;  // above all panels, while it is shown
};
