#pragma once

#include "engine/scene/SceneObject.h"

// Nothing in this subtree catches touches.
class RemoveUIRaycast : public engine::Component {
    CLASS_TYPE(RemoveUIRaycast)

protected:
    void OnCreate() override;
};
