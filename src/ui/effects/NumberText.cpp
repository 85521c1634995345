#include "ui/effects/NumberText.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace {

void SetBoth(const engine::Ref<engine::Label>& plain, const engine::Ref<engine::Label>& rich, const std::string& text) {
    if (plain) plain->SetText(text);
    if (rich) rich->SetText(text);
}

}  // namespace

// --- NumberText

void NumberText::OnCreate() {
    if (m_text || m_richText) return;
    const auto labels = Owner().GetAll<engine::Label>(true);
    if (!labels.empty()) m_text = labels.front();
}

std::string NumberText::Format(float value) const {
    const char* unit = "";
    double number = static_cast<double>(value);
    if (number >= Million) {
        number /= Million;
        unit = "M";
    } else if (number >= Thousand) {
        number /= Thousand;
        unit = "K";
    }
    if (m_digits == Digits::None) number = std::trunc(number);
    // To the even digit when it lies in the middle, which is how the processor rounds.
    if (m_digits > Digits::None && m_digits < Digits::All) {
        const double factor = std::pow(10, static_cast<int>(m_digits));
        number = std::nearbyint(number * factor) / factor;
    }
    return fmt::format("{}{}", static_cast<float>(number), unit);
}

void NumberText::SetText(const std::string& text) { SetBoth(m_text, m_richText, text); }

void NumberText::SetScrollNumber(float value) {
    origin = step = 0;
    destination = value;
    scroll = true;
}

void NumberText::OnFrame(float dt) {
    if (!scroll) return;
    step += m_speed * dt;
    current = engine::Lerp(origin, destination, std::min(step, 1.f));
    if (step > 1) {
        scroll = false;
        step = 0;
    }
    SetNumber(current);
}

// --- TextHelper

void TextHelper::OnCreate() {
    if (!m_text) m_text = Get<engine::Label>();
}

void TextHelper::SetText(const std::string& text, bool isKey) {
    (isKey ? key : value) = text;
    SetText(value);
}

void TextHelper::SetText(const std::string& text) { SetBoth(m_text, m_richText, text); }

void TextHelper::SetNumber(int number, bool scroll, float speed) {
    m_scroll = scroll;
    if (!scroll) return SetText(std::to_string(number));
    int before = 0;
    core::TypeOf<int>().FromText(&before, value);
    number_current = static_cast<float>(before);
    value = std::to_string(number);
    number_target = static_cast<float>(number);
    number_speed = speed;
    number_ratio = 0;
}

void TextHelper::OnFrame(float dt) {
    if (!m_scroll) return;
    number_ratio += dt * number_speed;
    m_scroll = number_ratio < 1;
    number_current = m_scroll ? engine::Lerp(number_current, number_target, number_ratio) : number_target;
    SetText(std::to_string(std::lrint(number_current)));
}

void TextHelper::SetColor(engine::Color color) {
    if (m_text) m_text->SetColor(color);
    if (m_richText) m_richText->SetColor(color);
}

// --- SliderHelper

void SliderHelper::OnCreate() {
    if (!slider) slider = Get<engine::Slider>();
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
CLASS_MEMBERS(TextHelper, engine::Component, key, value, m_scroll, OVERLOAD(SetText, void(const std::string&, bool)),
              OVERLOAD(SetText, void(const std::string&)), SetNumber, Refresh, SetColor, number_current, number_target,
              number_speed, number_ratio)
CLASS_MEMBERS(SliderHelper, engine::Component, OnValueChanged, slider, speed, origin, destination, step, play, SetValue,
              Play)
