#pragma once

// Numbers and texts that change before the reader's eyes.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"

// A number in short: 1.5K, 2M.
class NumberText : public engine::Component {
    CLASS_TYPE(NumberText)
    CLASS_FIELDS((engine::Ref<engine::Label>, m_text, m_richText))

public:
    CLASS_ENUM(Digits, None = 0, One = 1, Two = 2, Three = 3, All = 4)
    static constexpr int Million = 1000000, Thousand = 1000;

    Digits m_digits = Digits::None;
    float m_speed = 1;  // of counting
    float current = 0, origin = 0, destination = 0, step = 0;
    bool scroll = false;

    void SetNumber(float value) { SetText(Format(value)); }
    void SetText(const std::string& text);
    void SetScrollNumber(float value);  // counts up to it
    std::string Format(float value) const;

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;
};

// Moves a slider.
class SliderHelper : public engine::Component {
    CLASS_TYPE(SliderHelper)

public:
    core::Delegate<void(float)> OnValueChanged;
    engine::Ref<engine::Slider> slider;  // the one beside it when not set
    float speed = 1, origin = 0, destination = 0, step = 0;
    bool play = false;

    void SetValue(float value);
    void Play(float from, float to);

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;
};
