/*
 * Plays a movement between an origin and a destination state in answer to one kind of touch. The
 * pointer methods only set flags: Begin starts the way out, and clearing forward starts the way
 * back. OnFrame moves step accordingly and passes it to Transition, which applies it to the target
 * and graphic. When step falls below 0 on the way back, Stop restores the origin and ends the
 * play.
 */
#include "ui/forscripts/TouchUIAnimation.h"

#include <algorithm>

#include "engine/Engine.h"

void TouchUIAnimation::OnCreate() {
    if (!target) target = Transform();
    if (!graphic) graphic = Get<engine::Graphic>();
}

unsigned TouchUIAnimation::Handles() const {
    switch (touchType) {
        case TouchType::None:
            return 0;
        case TouchType::Click:
            return engine::PointerHandler::Click;
        case TouchType::Through:
            return Hover;
        default:
            return engine::PointerHandler::Press;
    }
}

void TouchUIAnimation::Begin(TouchType type) {
    // Handlers may call this for several types, as only the configured one takes effect. A new
    // touch during the way back starts again from the origin.
    if (touchType != type) return;
    forward = play = true;
    step = 0;
}

void TouchUIAnimation::PointerDown(engine::Pointer&) {
    Begin(TouchType::Press);
    Begin(TouchType::Drag);
}
void TouchUIAnimation::PointerUp(engine::Pointer&) {
    if (touchType == TouchType::Press) forward = false;
}
void TouchUIAnimation::PointerExit(engine::Pointer&) {
    if (touchType == TouchType::Through) forward = false;
}

void TouchUIAnimation::OnFrame(float dt) {
    const engine::Pointers& pointers = *engine::Engine::Get().pointers;
    if (pointers.PressedNow()) timer = 0;
    // A drag turns back on any release the pointers report, while a press relies on PointerUp.
    if (touchType == TouchType::Drag && pointers.ReleasedNow()) forward = false;
    if (!play) return;
    if (touchType == TouchType::Press || touchType == TouchType::Drag) {
        timer += dt;
        // Only the way out waits for interval. With interval 0.5 and a finger lifted after 0.2
        // seconds, step is still 0, so the first step back goes below 0 and stops without a
        // visible movement.
        if (forward && timer < interval) return;
    }
    step += dt * speed * (forward ? 1.f : -1.f);
    // A click turns back by itself once step passes time. With time 1.5, step runs on beyond 1 and
    // Transition clamps it, so the destination is held for a while.
    if (touchType == TouchType::Click)
        forward = forward && step <= time;
    else
        step = std::min(step, 1.f);
    if (!forward && step < 0) return Stop();
    Transition(step);
}

void TouchUIAnimation::Stop() {
    step = 0;
    play = false;
    Transition(0);
}

void TouchUIAnimation::Transition(float at) {
    const float part = std::clamp(at, 0.f, 1.f);
    const auto between = [&](engine::Vec3 from, engine::Vec3 to) { return from + (to - from) * part; };
    if (graphic && colorOrigin != colorDestination)
        graphic->SetColor(engine::Lerp(colorOrigin, colorDestination, part));
    if (!target) return;
    // What does not move keeps the place that the layout gave it.
    if (positionOrigin != positionDestination) target->SetLocalPosition(between(positionOrigin, positionDestination));
    if (rotationOrigin != rotationDestination) target->SetLocalEuler(between(rotationOrigin, rotationDestination));
    if (scaleOrigin == scaleDestination) return;
    const float scale = engine::Lerp(scaleOrigin, scaleDestination, part);
    target->SetLocalScale({scale, scale, scale});
}

CLASS_MEMBERS(TouchUIAnimation, engine::Component, target, graphic, touchType, positionOrigin, positionDestination,
              rotationOrigin, rotationDestination, scaleOrigin, scaleDestination, colorOrigin, colorDestination, speed,
              time, interval, step, forward, timer, play, Default, Transition, Stop)
