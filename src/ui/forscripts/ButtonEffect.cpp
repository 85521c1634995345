/*
 * Moves a target's scale a little each frame towards the goal that the last state has set.
 */
#include "ui/forscripts/ButtonEffect.h"

void ButtonEffect::OnCreate() {
    if (!m_target) m_target = Transform();
    // The scale found here is the goal only until the first state comes in; from then on it is 1.5
    // or 1.
    m_current = m_destination = m_target->LocalScale().x;
}

void ButtonEffect::OnEnable() {
    m_current = m_destination;
    Show();
}

void ButtonEffect::SetState(ButtonState state) {
    m_state = state;
    m_destination = state == ButtonState::Down ? 1.5f : 1.f;
}

void ButtonEffect::OnFrame(float dt) {
    if (m_current == m_destination) return;
    const float way = speed * dt;
    // The clamp cuts the last step to what is left, so the scale does not swing past its goal and
    // the test above ends the motion.
    m_current += std::clamp(m_destination - m_current, -way, way);
    Show();
}

void ButtonEffect::Show() {
    if (m_target) m_target->SetLocalScale({m_current, m_current, m_current});
}

CLASS_MEMBERS(ButtonEffect, engine::Component, speed, m_target, m_current, m_destination,
              ACCESSOR(State, State, SetState))
