#pragma once

// A button for several quick taps. It can also press itself when nobody does.

#include "engine/input/Pointers.h"

class DoubleButton : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(DoubleButton)

public:
    int count = 1;           // taps
    float interval = 0;      // seconds from one to the next, at most
    bool countdown = false;  // presses itself after `duration` seconds
    float duration = 0;
    double timer_double = 0;  // app time until which the next tap counts
    float timer_duration = 0;
    bool can = true;
    int hit = 0;
    core::Signal<> onClick{"DoubleButton.onClick"};

    void Execute();
    void SetActive(bool active);

    unsigned Handles() const override { return Click; }
    void PointerClick(engine::Pointer&) override;

protected:
    void OnEnable() override;
    void OnFrame(float dt) override;
};
