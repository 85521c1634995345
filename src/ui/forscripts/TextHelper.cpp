/*
 * Writes a text to one or both of its labels, or runs a number towards a target. SetNumber
 * prepares the run and OnFrame advances it until number_ratio reaches 1. Each step shows its
 * number through the one-argument SetText, so value already holds the final number during the run.
 */
#include "ui/forscripts/TextHelper.h"

#include <cmath>

void TextHelper::OnCreate() {
    if (!m_text) m_text = Get<engine::Label>();
}

void TextHelper::SetText(const std::string& text, bool isKey) {
    (isKey ? key : value) = text;
    SetText(value);
}

void TextHelper::SetText(const std::string& text) {
    if (m_text) m_text->SetText(text);
    if (m_richText) m_richText->SetText(text);
}

void TextHelper::SetNumber(int number, bool scroll, float speed) {
    m_scroll = scroll;
    if (!scroll) return SetText(std::to_string(number));
    // The run starts from the number that value holds, so it must be read before value is
    // overwritten.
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
    // It blends from the number last reached, not from the first, so it runs ahead of an even
    // pace. From 0 to 100 at speed 1 and 0.25 seconds a frame, it passes 25, 62.5 and 90.625, then
    // lands exactly on 100.
    number_current = m_scroll ? engine::Lerp(number_current, number_target, number_ratio) : number_target;
    SetText(std::to_string(std::lrint(number_current)));
}

void TextHelper::SetColor(engine::Color color) {
    if (m_text) m_text->SetColor(color);
    if (m_richText) m_richText->SetColor(color);
}

CLASS_MEMBERS(TextHelper, engine::Component, key, value, m_scroll, OVERLOAD(SetText, void(const std::string&, bool)),
              OVERLOAD(SetText, void(const std::string&)), SetNumber, Refresh, SetColor, number_current, number_target,
              number_speed, number_ratio)
