#pragma once

// A blur of one picture by its material, for layouts and scripts. The blur of the place is ::BlurEffectMono.

#include <memory>

#include "engine/anim/Tween.h"
#include "engine/ui/Material.h"

namespace Game::Effect {

class BlurEffectMono : public engine::Component {
    CLASS_TYPE(BlurEffectMono)

public:
    float m_Blur = 0;  // what a ramp leads to
    std::shared_ptr<engine::Material> m_Material;

    void Init();
    void SetBlur(float value);
    void BlurBg(float target, float seconds);  // from sharp; while one runs, only its target changes
    void StopBlur();
    void StopCoroutine() { ramp.Stop(); }

private:
    void Draw(float blur);
    engine::TweenHandle ramp;
};

}  // namespace Game::Effect
