/*
 * Animates a button from the press until the release, by scale or by position. The first press
 * stores the resting value, and each release stops the tween and puts that value back.
 */
#include "ui/touch/ButtonAnim.h"

#include "engine/anim/Tween.h"
#include "engine/ui/Controls.h"

void ButtonAnim::OnCreate() {
    if (auto* button = Get<engine::Selectable>()) button->pressMovement = false;
}

void ButtonAnim::PointerDown(engine::Pointer&) {
    engine::RectTransform& place = Transform();
    constexpr float kSeconds = 0.1f;
    if (btnAnimType == ButtonAnimType::Scale) {
        // Stored once only: a later press could begin in the middle of a tween and take a passing
        // value for the resting one.
        if (!std::exchange(isInit, true)) initScale = place.LocalScale();
        place.SetLocalScale({0.9f, 0.9f, 0.9f});
        engine::ScaleTo(Owner(), {1.1f, 1.1f, 1.1f}, kSeconds, engine::Ease::Out);
    } else if (btnAnimType == ButtonAnimType::Positon) {
        if (!std::exchange(isInit, true)) initPos = place.LocalPosition();
        // A resting y of 50 starts at 40 and moves towards 60.
        place.SetLocalPosition(initPos - engine::Vec3{0, 10});
        engine::MoveTo(Owner(), initPos + engine::Vec3{0, 10}, kSeconds, engine::Ease::Out).Loop(true);
    }
}

void ButtonAnim::PointerUp(engine::Pointer&) {
    // Before the first press initPos is not yet known, and disabling would move the button there.
    if (!isInit) return;
    engine::StopTweens(Owner());
    if (btnAnimType == ButtonAnimType::Positon) Transform().SetLocalPosition(initPos);
    if (btnAnimType == ButtonAnimType::Scale) Transform().SetLocalScale(initScale);
}

// A panel that closes under the finger must not come back with a button half pressed.
void ButtonAnim::OnDisable() {
    engine::Pointer none;
    PointerUp(none);
}

CLASS_MEMBERS(ButtonAnim, engine::Component, btnAnimType, isInit, initPos, initScale)
