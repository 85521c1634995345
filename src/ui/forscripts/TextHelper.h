#pragma once

// A text, or a number that runs from its old value to the new one.

#include "engine/ui/Label.h"

class TextHelper : public engine::Component {
    CLASS_TYPE(TextHelper)
    CLASS_FIELDS((engine::Ref<engine::Label>, m_text, m_richText))

public:
    std::string key, value;
    bool m_scroll = false;
    float number_current = 0, number_target = 0, number_speed = 0, number_ratio = 0;

    void SetText(const std::string& text, bool isKey);
    void SetText(const std::string& text);  // shown, not kept
    void SetNumber(int number, bool scroll, float speed);
    void Refresh() { SetText(value); }
    void SetColor(engine::Color color);

protected:
    void OnCreate() override;
    void OnStart() override { Refresh(); }
    void OnFrame(float dt) override;
};
