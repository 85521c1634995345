#pragma once

// A button that tells a long press from a click.

#include "engine/input/Pointers.h"

class ButtonExtension : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(ButtonExtension)

public:
    float durationThreshold = 1;  // seconds until a press is long
    bool onlyOnce = false;        // without, onLongPress comes in every further frame of the press
    core::Signal<> onLongPress{"ButtonExtension.onLongPress"}, onClick{"ButtonExtension.onClick"};
    bool isPointerDown = false, longPressTriggered = false, press = true;
    double timePressStarted = 0;

    unsigned Handles() const override { return Press | Click | Hover; }
    void PointerDown(engine::Pointer&) override;
    void PointerUp(engine::Pointer&) override { isPointerDown = false; }
    void PointerExit(engine::Pointer&) override { isPointerDown = false; }
    void PointerClick(engine::Pointer&) override;

protected:
    void OnEnable() override { isPointerDown = longPressTriggered = false; }
    void OnDisable() override { isPointerDown = longPressTriggered = false; }
    void OnFrame(float dt) override;
};
