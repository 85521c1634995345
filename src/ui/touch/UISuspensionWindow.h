#pragma once

// A button that floats over a screen, can be dragged about, and goes to an edge when it is let go.

#include "engine/input/Pointers.h"

class UISuspensionWindow : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(UISuspensionWindow)

public:
    CLASS_ENUM(Anchors, None = 0, Horzontal = 1, Vertical = 2, Auto = 3, Right = 4)

    Anchors anchor = Anchors::None;             // the edges that it goes to
    engine::Ref<engine::RectTransform> root;    // the parent when not set
    engine::Ref<engine::RectTransform> target;  // its own when not set
    engine::Edges boundary;                     // distances that its pivot keeps from the edges
    bool drag = true;
    engine::Vec2 shift, position;
    core::Signal<> onClick{"UISuspensionWindow.onClick"}, onHoming{"UISuspensionWindow.onHoming"};

    // From the lower left corner of the root.
    engine::Rect Space() const;  // where its place may lie
    engine::Vec2 Center() const { return root ? root->Size() * 0.5f : engine::Vec2{}; }
    void Homing(float x, float y);
    void SetPosition(float x, float y);

    unsigned Handles() const override { return Press | Click | Drag; }
    void PointerDown(engine::Pointer&) override { shift = {}; }
    void PointerClick(engine::Pointer&) override;
    void Dragged(engine::Pointer& pointer) override;
    void EndDrag(engine::Pointer& pointer) override;

protected:
    void OnCreate() override;

private:
    engine::Vec2 InRoot(const engine::Pointer& pointer) const;
};
