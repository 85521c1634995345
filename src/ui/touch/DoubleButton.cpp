/*
 * Fires onClick after enough quick taps, or by itself when a countdown runs out.
 */
#include "ui/touch/DoubleButton.h"

#include "engine/Engine.h"

void DoubleButton::OnEnable() {
    hit = 0;
    timer_duration = 0;
    can = true;
}

void DoubleButton::PointerClick(engine::Pointer&) {
    const double now = engine::Engine::Get().time.app;
    // With an interval of 0.3, taps at 1.0 and 1.2 count as 2; one at 1.6 starts again at 1.
    hit = timer_double > now ? hit + 1 : 1;
    timer_double = now + static_cast<double>(interval);
    if (hit >= count) Execute();
}

void DoubleButton::OnFrame(float dt) {
    if (!countdown || !can) return;
    timer_duration += dt;
    if (timer_duration > duration) Execute();
}

void DoubleButton::Execute() {
    // Ends the countdown until the next enabling; taps do not ask for it.
    can = false;
    onClick();
}

void DoubleButton::SetActive(bool active) {
    if (Owner().ActiveSelf() != active) Owner().SetActive(active);
}

CLASS_MEMBERS(DoubleButton, engine::Component, count, interval, duration, countdown, timer_duration, can, hit, onClick,
              Execute, SetActive)
