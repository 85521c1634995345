/*
 * Turns pointer events into states, and states into a scale that follows frame by frame. The four
 * handlers go through SetState, which picks the goal. Only Down has a goal other than 1, so
 * leaving the button while it is held shrinks it just as a release does.
 */
#pragma once

// Grows while it is held, and comes back.

#include "engine/input/Pointers.h"

class ButtonEffect : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(ButtonEffect)

public:
    CLASS_ENUM(ButtonState, None = 0, Enter = 1, Down = 2, Up = 3, Exit = 4)

    float speed = 1;                              // of the scale, in a second
    engine::Ref<engine::RectTransform> m_target;  // its own when not set
    // OnEnable makes the two equal, so a motion that was cut short does not go on.
    float m_current = 1, m_destination = 1;
    ButtonState State() const { return m_state; }
    void SetState(ButtonState state);

    unsigned Handles() const override { return Press | Hover; }
    void PointerEnter(engine::Pointer&) override { SetState(ButtonState::Enter); }
    void PointerDown(engine::Pointer&) override { SetState(ButtonState::Down); }
    void PointerUp(engine::Pointer&) override { SetState(ButtonState::Up); }
    void PointerExit(engine::Pointer&) override { SetState(ButtonState::Exit); }

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnFrame(float dt) override;

private:
    void Show();
    ButtonState m_state = ButtonState::None;
};
