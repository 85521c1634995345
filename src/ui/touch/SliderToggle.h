#pragma once

// Slides the knob of the toggle on its object from one side to the other, and takes no tap meanwhile.

#include "engine/anim/Tween.h"
#include "engine/ui/Controls.h"

class SliderToggle : public engine::Component {
    CLASS_TYPE(SliderToggle)

public:
    engine::Ref<engine::Toggle> toggle;
    engine::Ref<engine::RectTransform> slider;  // the knob; it goes half its width each way from the middle
    engine::Vec2 leftPos, rightPos;
    float sliderPos = 0;         // half the knob's width
    bool currentIsLeft = false;  // for scripts
    bool isInit = false;

    void Init();
    void SetOnAtOnce(bool on);  // tells no listener
    void PlaySlderAnim(bool on);
    void OnPlayFinish();

private:
    engine::TweenHandle sliding;
};
