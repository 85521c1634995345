#pragma once

// The first thing a reader sees: the logo, and how far the start has come.

#include "engine/scene/SceneObject.h"

class UIInitDownLoad : public engine::Component {
    CLASS_TYPE(UIInitDownLoad)

public:
    void Show() {}
    void Hide() {}
};
