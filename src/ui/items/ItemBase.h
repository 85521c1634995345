#pragma once

#include "engine/scene/SceneObject.h"

// A cell of a list that can be shown and hidden.
class ItemBase : public engine::Component {
    CLASS_TYPE(ItemBase)

public:
    virtual void SetActive(bool active) {
        if (Owner().ActiveSelf() != active) Owner().SetActive(active);
    }
};
