#pragma once

// Moves, turns, scales and colours something while it is touched, and back.

#include "engine/input/Pointers.h"
#include "engine/ui/Graphic.h"

class TouchUIAnimation : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(TouchUIAnimation)

public:
    // What starts it. Press and Drag go back when the finger lifts, Through when it leaves, Click by itself.
    CLASS_ENUM(TouchType, None = 0, Click = 1, Press = 2, Drag = 3, Through = 4)

    engine::Ref<engine::RectTransform> target;  // its own when not set
    engine::Ref<engine::Graphic> graphic;       // its own when not set
    TouchType touchType = TouchType::None;
    engine::Vec3 positionOrigin, positionDestination, rotationOrigin, rotationDestination;
    float scaleOrigin = 1, scaleDestination = 1;
    engine::Color colorOrigin, colorDestination;
    float speed = 0.1f;  // of the whole movement, in a second
    float time = 1;      // where a click turns back
    float interval = 0;  // seconds that a press must last
    float step = 0, timer = 0;
    bool forward = true, play = false;

    void Default() { Transition(0); }
    void Transition(float at);
    void Stop();

    unsigned Handles() const override;
    void PointerDown(engine::Pointer&) override;
    void PointerUp(engine::Pointer&) override;
    void PointerClick(engine::Pointer&) override { Begin(TouchType::Click); }
    void PointerEnter(engine::Pointer&) override { Begin(TouchType::Through); }
    void PointerExit(engine::Pointer&) override;

protected:
    void OnCreate() override;
    void OnEnable() override { Default(); }
    void OnStart() override { Default(); }  // a script has set it up by now
    void OnFrame(float dt) override;

private:
    void Begin(TouchType type);
};
