#pragma once

// Keeps the particles below an object inside a rectangle.

#include "engine/ui/Graphic.h"

class UIEffectClip : public engine::Component {
    CLASS_TYPE(UIEffectClip)

public:
    engine::Ref<engine::RectTransform> m_rect;  // its own when not set
    engine::Vec2 offset;
    engine::Color area;  // left, bottom, right, top

    void Compute();

protected:
    void OnCreate() override { Compute(); }
};

// The same for a rectangle that changes: computed whenever the screen asks for it.
class UIEffectClipAreaSetRepeatedly : public UIEffectClip {
    CLASS_TYPE(UIEffectClipAreaSetRepeatedly)

public:
    bool allowInitRepeatedly = true;

protected:
    void OnCreate() override {}
};
