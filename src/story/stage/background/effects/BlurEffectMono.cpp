/*
 * Blurs the place by drawing its camera into a smaller view that this layer's image shows. The
 * view lives while the layer is enabled and is made again when its pixel size changes. SetBlur
 * sets a strength at once and BlurBg ramps to one; both reach UpdateWeights, which turns the
 * strength into sample weights for the view.
 */
#include "story/stage/background/effects/BlurEffectMono.h"

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/render/View.h"
#include "engine/ui/Image.h"

namespace {
constexpr float kBlurPixelsPerUnit = 0.5f;
constexpr float kBlurStep = 5;  // units of the place between two samples
}  // namespace

BlurEffectMono::BlurEffectMono() = default;
BlurEffectMono::~BlurEffectMono() = default;

void BlurEffectMono::OnEnable() {
    // A layer that is simply switched on gets the usual strength, while one that a ramp has just
    // started from 0 keeps its 0.
    if (_blur <= 0 && !ramp.Running()) _blur = kUsual;
    MakeView();
}

void BlurEffectMono::OnDisable() {
    view.reset();
    if (auto* const image = Get<engine::Image>()) image->SetTarget(nullptr);
}

void BlurEffectMono::OnResize() {
    if (view) MakeView();
}

void BlurEffectMono::MakeView() {
    auto* const image = Get<engine::Image>();
    if (!m_SelfCamera || !image) return;
    const auto pixels = [](float units) {
        // Half a pixel per unit: 3840 units give 1920 pixels, and the sides stay between 2 and
        // 4096.
        return static_cast<int>(std::clamp(units * kBlurPixelsPerUnit, 2.f, 4096.f));
    };
    const int width = pixels(Transform().Width()), height = pixels(Transform().Height());
    if (view && view->target->width == width && view->target->height == height) return;
    view = std::make_unique<engine::View>(*m_SelfCamera, width, height);
    // Views are drawn in their order, and that of a video call shows this one's picture.
    std::vector<engine::View*>& views = engine::Engine::Get().views;
    // Moves the newest view from the end of the list to its front.
    std::rotate(views.begin(), views.end() - 1, views.end());
    image->SetTarget(view->target);
    UpdateWeights();
}

void BlurEffectMono::SetBlur(float strength) {
    _blur = strength;
    UpdateWeights();
    // Comes after _blur is set, because OnEnable would take a strength of 0 for a layer without
    // one.
    Owner().SetActive(strength > 0);
}

void BlurEffectMono::BlurBg(float level, float seconds) {
    m_TargetBlur = std::max(0.f, StrengthOf(level));
    if (ramp.Running()) return core::Log::Warning("过渡场景还没有执行完成!!!");
    // A hidden layer was sharp, so the ramp starts at 0 and not at a strength left from before.
    if (!Owner().ActiveSelf()) _blur = 0;
    const engine::Ref self(this);
    ramp = engine::ValueTo(Owner(), 0, 1, seconds, [self, start = _blur](float share) {
        self->_blur = engine::Lerp(start, self->m_TargetBlur, share);
        self->UpdateWeights();
    });
    // Ends exactly on the latest target, and switches the layer off if that is 0.
    ramp.OnEnd([self] { self->SetBlur(self->m_TargetBlur); });
    // Must follow the start of the ramp, which OnEnable checks before it puts in the usual
    // strength.
    Owner().SetActive(true);
    if (showBGEffect) showBGEffect->SetActive(true);
}

void BlurEffectMono::StopBlur() {
    ramp.Stop();
    SetBlur(0);
}

void BlurEffectMono::UpdateWeights() {
    engine::Softening softening{.step = kBlurStep * _offset * Transform().ToWorld().d};
    // Measured from the middle's own weight, which is far too small for any number while the blur is weak.
    const double spread = std::max(0.002 * _blur * _blur, 1e-9);
    double sum = 0;
    for (std::size_t i = 0; i < softening.weights.size(); ++i) {
        const double x = 2.0 * static_cast<double>(i) + 1;
        softening.weights[i] = static_cast<float>(std::exp((1 - x * x) / spread));
        // Weights beside the middle count twice, once for each side, so that the total becomes 1
        // and the brightness stays.
        sum += softening.weights[i] * (i ? 2.0 : 1.0);
    }
    for (float& each : softening.weights) each /= static_cast<float>(sum);
    _weights.assign(softening.weights.begin(), softening.weights.end());
    if (view) view->SetSoftening(softening);
}

CLASS_MEMBERS(BlurEffectMono, engine::Component, m_SelfCamera, showBGEffect, _offset, _blur, _intencity,
              NAMED(Intencity, &BlurEffectMono::_intencity), _weights, m_TargetBlur, Init, SetBlur, BlurBg, StopBlur,
              StopCoroutine, UpdateWeights, Show, Hide)
