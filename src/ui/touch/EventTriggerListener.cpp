/*
 * Passes pointer events on to delegates, and finds selection and long presses by looking each
 * frame. PointerDown starts the clock that OnFrame reads, and PointerUp ends the press.
 */
#include "ui/touch/EventTriggerListener.h"

#include "engine/Engine.h"

EventTriggerListener* EventTriggerListener::Get(engine::SceneObject* object) {
    return object ? &object->GetOrAdd<EventTriggerListener>() : nullptr;
}

void EventTriggerListener::PointerDown(engine::Pointer&) {
    timePressStarted = engine::Engine::Get().time.app;
    isPointerDown = true;
    longPressTriggered = false;
    onDown(&Owner());
}

void EventTriggerListener::PointerUp(engine::Pointer&) {
    isPointerDown = false;
    onUp(&Owner());
}

void EventTriggerListener::PointerClick(engine::Pointer&) { onClick(&Owner()); }

void EventTriggerListener::OnFrame(float) {
    const engine::Engine& app = engine::Engine::Get();
    const bool now = app.pointers->SelectedObject() == &Owner();
    // The exchange stores this frame's state and returns the last one, so onSelect comes only when
    // the selection arrives, while onUpdateSelect comes in every frame that it lasts.
    if (!std::exchange(selected, now) && now) onSelect(&Owner());
    if (now) onUpdateSelect(&Owner());
    if (!isPointerDown || longPressTriggered ||
        app.time.app - timePressStarted <= static_cast<double>(durationThreshold))
        return;
    // Set before the call, so one press gives one long press. PointerClick does not look at it.
    longPressTriggered = true;
    onLongPress(&Owner());
}

CLASS_MEMBERS(EventTriggerListener, engine::Component, onClick, onDown, onEnter, onExit, onUp, onSelect, onUpdateSelect,
              onLongPress, durationThreshold, isPointerDown, longPressTriggered,
              OVERLOAD(Get, EventTriggerListener*(engine::SceneObject*)),
              OVERLOAD(Get, EventTriggerListener*(engine::RectTransform*)))
