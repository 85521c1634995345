#pragma once

#include "engine/ui/Graphic.h"

namespace engine {

// Catches touches and shows nothing: around controls that are drawn smaller than a finger, and behind lists.
class TouchArea : public Graphic {
    CLASS_TYPE(TouchArea)

public:
    TouchArea() { touch = true; }
    void Paint(Painter&) override {}
};

}  // namespace engine
