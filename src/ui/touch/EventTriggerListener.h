/*
 * Lets other code listen to one object's pointer, selection and long-press events without a
 * component of its own. Get finds or makes the listener, the caller sets the delegates, and each
 * is called with the object that owns the listener.
 */
#pragma once

// Hands what happens to an object to whoever wants to know.
//
//     EventTriggerListener::Get(&object)->onLongPress = {this, &UIRedeem::Paste};

#include "engine/input/Pointers.h"

class EventTriggerListener : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(EventTriggerListener)

public:
    using VoidDelegate = core::Delegate<void(engine::SceneObject*)>;
    using BoolDelegate = core::Delegate<void(engine::SceneObject*, bool)>;
    using FloatDelegate = core::Delegate<void(engine::SceneObject*, float)>;
    using VectorDelegate = core::Delegate<void(engine::SceneObject*, engine::Vec2)>;
    using ObjectDelegate = core::Delegate<void(engine::SceneObject*, engine::SceneObject*)>;
    using KeyCodeDelegate = core::Delegate<void(engine::SceneObject*, int key)>;

    // The object's listener, made when it has none.
    static EventTriggerListener* Get(engine::SceneObject* object);
    // Null in gives null out, so a caller that uses the result at once must know that the place
    // exists.
    static EventTriggerListener* Get(engine::RectTransform* place) { return place ? Get(&place->Owner()) : nullptr; }

    VoidDelegate onClick, onDown, onEnter, onExit, onUp, onSelect, onUpdateSelect, onLongPress;
    float durationThreshold = 1;  // seconds until a press is long
    bool isPointerDown = false, longPressTriggered = false;
    // App time of the last PointerDown; it means something only while isPointerDown is set.
    double timePressStarted = 0;

    unsigned Handles() const override { return Press | Click | Hover; }
    void PointerDown(engine::Pointer&) override;
    void PointerUp(engine::Pointer&) override;
    void PointerClick(engine::Pointer&) override;
    void PointerEnter(engine::Pointer&) override { onEnter(&Owner()); }
    // Leaving the object does not end the press: a long press can still come until the pointer
    // goes up.
    void PointerExit(engine::Pointer&) override { onExit(&Owner()); }

protected:
    // Otherwise a press cut short by hiding would count on after the object is enabled again.
    void OnDisable() override { isPointerDown = false; }
    void OnFrame(float dt) override;

private:
    bool selected = false;
};
