/*
 * Runs two small animations by frame time. Each has a step that grows by speed times dt, and the
 * value shown lies that share of the way from origin to destination. NumberText sends it through
 * Format to its labels, SliderHelper to its slider.
 */
#include "ui/effects/NumberText.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

// --- NumberText

void NumberText::OnCreate() {
    if (m_text || m_richText) return;
    const auto labels = Owner().GetAll<engine::Label>(true);
    if (!labels.empty()) m_text = labels.front();
}

std::string NumberText::Format(float value) const {
    const double amount = value;
    const int unit = amount >= Million ? Million : amount >= Thousand ? Thousand : 1;
    // What has no room is cut off: nobody is shown more than they have.
    const double factor = std::pow(10, static_cast<int>(m_digits));
    const double number = m_digits == Digits::All ? amount / unit : std::trunc(amount * factor / unit) / factor;
    return fmt::format("{}{}", static_cast<float>(number), unit == Million ? "M" : unit == Thousand ? "K" : "");
}

void NumberText::SetText(const std::string& text) {
    if (m_text) m_text->SetText(text);
    if (m_richText) m_richText->SetText(text);
}

void NumberText::SetScrollNumber(float value) {
    // Counting starts at 0, not at the number shown before.
    origin = step = 0;
    destination = value;
    scroll = true;
}

void NumberText::OnFrame(float dt) {
    if (!scroll) return;
    step += m_speed * dt;
    // The step is held at 1 so that the last frame shows the destination itself, however long that
    // frame was.
    current = engine::Lerp(origin, destination, std::min(step, 1.f));
    if (step > 1) {
        scroll = false;
        step = 0;
    }
    SetNumber(current);
}

// --- SliderHelper

void SliderHelper::OnCreate() {
    if (!slider) slider = Get<engine::Slider>();
    // Listening to the slider reports changes that did not come through SetValue too.
    if (slider) slider->onChange.Add(this, [this](float value) { OnValueChanged(value); });
}

void SliderHelper::SetValue(float value) {
    if (slider) slider->SetValue(value);
}

void SliderHelper::Play(float from, float to) {
    origin = from;
    destination = to;
    step = 0;
    play = true;
}

void SliderHelper::OnFrame(float dt) {
    if (!play) return;
    step += dt * speed;
    SetValue(engine::Lerp(origin, destination, std::min(step, 1.f)));
    if (step > 1) play = false;
}

CLASS_MEMBERS(NumberText, engine::Component, m_digits, m_speed, current, origin, destination, step, scroll, SetNumber,
              SetText, SetScrollNumber, Format, Million, Thousand)
CLASS_MEMBERS(SliderHelper, engine::Component, OnValueChanged, slider, speed, origin, destination, step, play, SetValue,
              Play)
