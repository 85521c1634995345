#pragma once

// Keeps the particles below an object inside a rectangle. That must lie in the middle of its parent, because its own
// place counts twice; scripts and layouts make up for it with `offset`.

#include "engine/ui/Graphic.h"

class UIEffectClip : public engine::Component {
    CLASS_TYPE(UIEffectClip)

public:
    engine::Ref<engine::RectTransform> m_rect;  // its own when not set
    engine::Vec2 offset;
    bool autoOffset = true;  // `offset` is yet to be computed; scripts and layouts know it as `auto`
    bool once = true;        // `area` is yet to be computed
    engine::Color area;      // left, bottom, right, top, from the middle of the canvas

    void Compute();  // gives the area to the effects
    void Init();     // measures it
    void ComputeOffset();

protected:
    void OnStart() override { Compute(); }
    virtual bool NeedsInit() const { return once; }

private:
    const engine::RectTransform& Place() const { return m_rect ? *m_rect : Transform(); }
};

// The same for a rectangle that changes: computed whenever the screen asks for it.
class UIEffectClipAreaSetRepeatedly : public UIEffectClip {
    CLASS_TYPE(UIEffectClipAreaSetRepeatedly)

public:
    bool allowInitRepeatedly = true;

protected:
    void OnStart() override {}
    bool NeedsInit() const override { return allowInitRepeatedly || once; }
};
