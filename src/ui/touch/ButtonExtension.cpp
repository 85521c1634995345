/*
 * Measures each press in app time and sends either long-press signals or a click.
 */
#include "ui/touch/ButtonExtension.h"

#include "engine/Engine.h"

void ButtonExtension::PointerDown(engine::Pointer&) {
    press = isPointerDown = true;
    longPressTriggered = false;
    timePressStarted = engine::Engine::Get().time.app;
}

void ButtonExtension::PointerClick(engine::Pointer&) {
    // The release of a long press is not a click as well.
    if (!longPressTriggered) onClick();
}

void ButtonExtension::OnFrame(float) {
    if (!isPointerDown || engine::Engine::Get().time.app - timePressStarted <= static_cast<double>(durationThreshold))
        return;
    longPressTriggered = true;
    if (!press) return;
    // With onlyOnce this stays false until the next PointerDown; otherwise the signal repeats
    // every frame.
    press = !onlyOnce;
    onLongPress();
}

CLASS_MEMBERS(ButtonExtension, engine::Component, durationThreshold, onlyOnce, onLongPress, onClick, isPointerDown,
              longPressTriggered, press)
