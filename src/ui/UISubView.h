#pragma once

// One of the tabs inside a screen.

#include "engine/scene/SceneObject.h"

namespace UI {

class UISubView : public engine::Component {
    CLASS_TYPE(UISubView)

public:
    bool IgnoreRefresh = false;  // for subclasses
    virtual void Init() = 0;
    virtual void Refresh() = 0;
    virtual void Default() {}
    virtual bool Show() { return true; }
    void SetActive(bool active);
};

}  // namespace UI
