/*
 * Moves a target between an origin and a destination state in fixed steps. Show runs step upwards
 * through Transition, Hide runs the same way backwards, and Stop ends either: it leaves the object
 * on after Show, switches it off after Hide, and then calls callBack. Being switched on starts
 * Show by itself, from the origin state.
 */
#include "ui/effects/SimpleAnimation.h"

#include <algorithm>
#include <utility>

#include "engine/ui/Canvas.h"

SimpleAnimation* SimpleAnimation::AddCompontent(engine::SceneObject* object, engine::RectTransform* target) {
    if (!object) return nullptr;
    SimpleAnimation& animation = object->GetOrAdd<SimpleAnimation>();
    if (!target) {
        engine::SceneObject* content = object->FindDeep("Content");
        target = content ? &content->Transform() : &object->Transform();
    }
    // An animation that the object had already gets the new target as well.
    animation.target = target;
    return &animation;
}

void SimpleAnimation::NeedCanvas() {
    if (!canvas && target) canvas = target->Owner().GetOrAdd<engine::CanvasGroup>();
}

void SimpleAnimation::OnCreate() {
    if (!target) target = Transform();
    // At 6 a movement takes a sixth of a second; this overwrites a speed that was set before.
    if (useConfig) speed = ANIMATION_SPEED;
}

void SimpleAnimation::OnEnable() {
    Transition(0);
    Show();
}

void SimpleAnimation::Show() {
    SetActive(true);
    step = 0;
    forward = play = true;
}

void SimpleAnimation::Hide(core::Delegate<void()> end) {
    callBack = std::move(end);
    step = 0;
    forward = false;
    play = true;
}

void SimpleAnimation::OnFixedStep(float dt) {
    if (!play) return;
    step += speed * dt;
    // Hiding mirrors the time: a step of 0.25 asks the curve for 0.75.
    Transition(forward ? step : 1 - step);
    if (step > 1) Stop();
}

void SimpleAnimation::Stop() {
    play = false;
    step = 0;
    SetActive(forward);
    // The callback is taken out before it runs, so it is called once and may itself hand a new one
    // to Hide.
    std::exchange(callBack, {})();
}

void SimpleAnimation::Transition(float at) {
    progress = curve(at);
    if (!target) return;
    // The last step can pass 1 and a curve can leave the range, so the share is clamped, while
    // progress keeps the curve's own value.
    const float part = std::clamp(progress, 0.f, 1.f);
    // Only a movement that changes alpha adds a CanvasGroup.
    if (alphaOrigin != alphaDestination) NeedCanvas();
    const auto between = [&](engine::Vec3 from, engine::Vec3 to) { return from + (to - from) * part; };
    // What does not move keeps the place that the layout gave it.
    engine::Vec2 place = target->AnchoredPosition();
    const engine::Vec3 moved = between(positionOrigin, positionDestination);
    if (positionOrigin.x != positionDestination.x) place.x = moved.x;
    if (positionOrigin.y != positionDestination.y) place.y = moved.y;
    if (place != target->AnchoredPosition()) target->SetAnchoredPosition(place);
    if (rotationOrigin != rotationDestination) target->SetLocalEuler(between(rotationOrigin, rotationDestination));
    const float scale = engine::Lerp(scaleOrigin, scaleDestination, part);
    if (scaleOrigin != scaleDestination) target->SetLocalScale({scale, scale, scale});
    if (canvas) canvas->SetAlpha(engine::Lerp(alphaOrigin, alphaDestination, part));
}

void SimpleAnimation::SetActive(bool active) {
    if (Owner().ActiveSelf() != active) Owner().SetActive(active);
}

// The picture of this frame shows the new values already.
void SimpleAnimation::Changed() {
    // At rest the new values wait for the next Transition.
    if (play) Transition(forward ? step : 1 - step);
}

void SimpleAnimation::ScaleAnimation(float origin, float destination) {
    scaleOrigin = origin;
    scaleDestination = destination;
    Changed();
}

void SimpleAnimation::ShiftAnimation(engine::Vec3 origin, engine::Vec3 destination) {
    positionOrigin = origin;
    positionDestination = destination;
    Changed();
}

void SimpleAnimation::FadeAnimation(float origin, float destination) {
    alphaOrigin = origin;
    alphaDestination = destination;
    Changed();
}

CLASS_MEMBERS(SimpleAnimation, engine::Component, target, canvas, positionOrigin, positionDestination, rotationOrigin,
              rotationDestination, scaleOrigin, scaleDestination, alphaOrigin, alphaDestination, curve, speed,
              useConfig, callBack, step, progress, forward, play, AddCompontent, Show, Hide, Default, Stop, Transition,
              SetActive, ScaleAnimation, ShiftAnimation, FadeAnimation, ANIMATION_SPEED)
