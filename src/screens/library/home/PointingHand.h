#pragma once

#include "engine/scene/SceneObject.h"

// The hint for a reader who idles: it points at what comes next, the Play of a book that is begun, else the first
// cover. Where neither can be tapped it stays away.
class PointingHand : public engine::Component {
    CLASS_TYPE(PointingHand)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, hand))

protected:
    void OnEnable() override;
};
