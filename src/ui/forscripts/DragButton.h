#pragma once

// A button that is pressed by a swipe across it.

#include "engine/input/Pointers.h"

class DragButton : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(DragButton)

public:
    CLASS_ENUM(Axis, Horizontal = 0, Vertical = 1)

    Axis axis = Axis::Horizontal;
    bool reverse = false;  // either way counts, not only right or up
    float spring = 0;      // how far the finger must go
    engine::Vec2 vector;
    core::Signal<> onClick{"DragButton.onClick"};

    unsigned Handles() const override { return Drag; }
    void BeginDrag(engine::Pointer&) override { vector = {}; }
    void Dragged(engine::Pointer& pointer) override { vector = vector + pointer.delta; }
    void EndDrag(engine::Pointer&) override;
};
