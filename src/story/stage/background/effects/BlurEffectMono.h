#pragma once

// Softens the place: while this layer is shown, the place is drawn through a view and the layer shows what comes of it.
// Looks and weather stay sharp in front. The strength runs from 0 to 400, ten for each level that a chapter names.

#include <memory>
#include <vector>

#include "engine/anim/Tween.h"

namespace engine {
struct View;
}

class BlurEffectMono : public engine::Component {
    CLASS_TYPE(BlurEffectMono)

public:
    BlurEffectMono();
    ~BlurEffectMono() override;

    static float StrengthOf(float level) { return std::min(level * 10, 400.f); }

    engine::Ref<engine::SceneObject> m_SelfCamera;  // what is softened; it has this layer's rectangle
    engine::Ref<engine::SceneObject> showBGEffect;  // shown along with a ramp
    float _offset = 1;                              // factor of the distance between two samples
    float _blur = kUsual;
    float _intencity = 0;         // kept for scripts; changes nothing
    std::vector<float> _weights;  // the middle, then nine steps to each side
    float m_TargetBlur = 0;

    void Init() { UpdateWeights(); }
    void SetBlur(float strength);
    void BlurBg(float level, float seconds);  // while a ramp runs, only its target changes
    void FinishRamp() { ramp.Stop(true); }
    void StopBlur();
    void StopCoroutine() { ramp.Stop(); }
    void UpdateWeights();
    void Show() {}
    void Hide() {}

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnResize() override;

private:
    static constexpr float kUsual = 100;  // for whoever just switches the layer on

    void MakeView();
    std::unique_ptr<engine::View> view;
    engine::TweenHandle ramp;
};
