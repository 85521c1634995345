#pragma once

#include "core/Delegate.h"
#include "engine/input/Pointers.h"
#include "engine/scene/SceneObject.h"

namespace engine {

// Moves its content under a finger, lets it glide on, and pulls it back at the ends. A content smaller than the view
// lies at its growth point (see RectTransform): a short list at the top.
class ScrollView : public Component, public PointerHandler {
    CLASS_TYPE(ScrollView)

public:
    Ref<RectTransform> content, viewport;  // the first child, and this object, when not set
    bool horizontal = false, vertical = true;
    bool elastic = true, inertia = true;
    float elasticity = 0.1f;      // seconds to come back
    float deceleration = 0.135f;  // share of the speed that is left after a second

    // 0 to 1 on each axis: (0, 1) shows the left top. Outside while pulled over an end.
    Vec2 Normalized() const;
    void SetNormalized(Vec2 value);
    Vec2 Velocity() const { return velocity; }
    void StopMovement();
    bool Dragging() const { return dragging; }
    // Brings a part of the content into view, with movement or at once.
    void Show(RectTransform& part, bool animated = true);

    core::Signal<Vec2> onChange{"ScrollView.onChange"};  // the normalized place, once a frame while it moves

    // What goes the other way, or has nothing to move here, is handed to the scroll view around this one: drags, and
    // the steps of a wheel.
    unsigned Handles() const override { return Drag | Wheel; }
    void BeginDrag(Pointer&) override;
    void Dragged(Pointer&) override;
    void EndDrag(Pointer&) override;
    void Wheeled(Pointer&, Vec2 steps) override;

protected:
    void OnCreate() override;
    void OnDisable() override;
    void OnLateFrame(float dt) override;

    // Every movement goes through here: the content's new anchoredPosition.
    virtual void MoveContent(Vec2 position);
    // The same with movement, which a finger, StopMovement and the next one end.
    void GlideBy(Vec2 way);
    // How far the content would have to move to lie where it belongs, after having moved by `moved`.
    Vec2 Overshoot(Vec2 moved = {}) const;
    // Moves `rest` towards 0 as a critically damped spring does; returns the step.
    static float Spring(float& rest, float& speed, float seconds, float dt);

private:
    struct Areas {
        Rect view, content;  // in the viewport's units; the content at least as large as the view
        Vec2 room;           // by which it is larger
    };
    Areas Measure() const;
    Vec2 OnAxes(Vec2 value) const { return {horizontal ? value.x : 0, vertical ? value.y : 0}; }
    bool HasRoom(bool sideways) const;
    ScrollView* Outer(bool sideways) const;
    void Glide(float dt);

    Vec2 velocity, dragStart, contentStart, last, told;
    Vec2 toGo;  // of the movement that Show asked for
    bool dragging = false, showing = false;
};

}  // namespace engine
