#pragma once

#include "core/Delegate.h"
#include "engine/input/Pointers.h"
#include "engine/scene/SceneObject.h"

namespace engine {

// Moves its content under a finger, lets it glide on, and pulls it back at the ends.
class ScrollView : public Component, public PointerHandler {
    CLASS_TYPE(ScrollView)

public:
    Ref<RectTransform> content, viewport;  // the first child, and this object, when not set
    bool horizontal = false, vertical = true;
    bool elastic = true, inertia = true;
    float elasticity = 0.1f;     // seconds to come back
    float deceleration = 0.135f; // share of the speed that is left after a second

    // 0 to 1 on each axis: (0, 1) shows the left top. Outside while pulled over an end.
    Vec2 Normalized() const;
    void SetNormalized(Vec2 value);
    Vec2 Velocity() const { return velocity; }
    void StopMovement() { velocity = {}; }
    bool Dragging() const { return dragging; }
    // Brings a part of the content into view, with movement or at once.
    void Show(RectTransform& part, bool animated = true);

    core::Signal<Vec2> onChange;

    // A drag that goes the other way is handed to the scroll view around this one.
    unsigned Handles() const override { return Drag; }
    void BeginDrag(Pointer&) override;
    void Dragged(Pointer&) override;
    void EndDrag(Pointer&) override;

protected:
    void OnCreate() override;
    void OnDisable() override;
    void OnLateFrame(float dt) override;
    void OnResize() override;

    virtual void MoveContent(Vec2 position);
    Vec2 Overshoot() const;

    Vec2 velocity, dragStart, contentStart, last;
    bool dragging = false;
};

}  // namespace engine
