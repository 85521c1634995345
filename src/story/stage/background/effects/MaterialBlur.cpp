/*
 * Drives the "_Blur" value of an image's material, at once through SetBlur or over time through
 * BlurBg. Init must come first: until there is a material, Draw does nothing. m_Blur holds the
 * target, and StopBlur draws 0 without changing it.
 */
#include "story/stage/background/effects/MaterialBlur.h"

#include "core/Log.h"
#include "engine/ui/Image.h"

namespace Game::Effect {

void BlurEffectMono::Init() {
    constexpr const char* kMaterial = "ImageBlurMat";
    auto& image = Owner().GetOrAdd<engine::Image>();
    m_Material = image.GetMaterial();
    if (!m_Material || m_Material->name != kMaterial) {
        m_Material = std::make_shared<engine::Material>("blur", kMaterial);
        image.SetMaterial(m_Material);
    }
    StopBlur();
}

void BlurEffectMono::SetBlur(float value) {
    m_Blur = value;
    Draw(value);
}

void BlurEffectMono::BlurBg(float target, float seconds) {
    m_Blur = target;
    // The target is stored before this return, and the ramp reads it at each step: changing 4 to 8
    // halfway turns a drawn 2 into 4. The new duration is ignored.
    if (ramp.Running()) return core::Log::Warning("过渡场景还没有执行完成!!!");
    Owner().SetActive(true);
    const engine::Ref self(this);
    ramp = engine::ValueTo(Owner(), 0, 1, seconds, [self](float share) { self->Draw(self->m_Blur * share); });
    // A ramp to 0 hides the object at its end.
    ramp.OnEnd([self] { self->Owner().SetActive(self->m_Blur != 0); });
}

void BlurEffectMono::StopBlur() {
    ramp.Stop();
    Draw(0);
    Owner().SetActive(false);
}

void BlurEffectMono::Draw(float blur) {
    if (m_Material) m_Material->Set("_Blur", blur);
}

CLASS_MEMBERS(BlurEffectMono, engine::Component, m_Blur, m_Material, Init, SetBlur, BlurBg, StopBlur, StopCoroutine)

}  // namespace Game::Effect
