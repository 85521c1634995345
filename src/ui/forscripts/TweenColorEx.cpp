#include "ui/forscripts/TweenColorEx.h"

#include "engine/ui/Image.h"
#include "engine/ui/Material.h"

namespace {
engine::Graphic* FirstGraphic(const engine::SceneObject& object) {
    const auto found = object.GetAll<engine::Graphic>(true);
    return found.empty() ? nullptr : found.front();
}
}  // namespace

void TweenColorEx::OnCreate() {
    mWidget = FirstGraphic(Owner());
    if (mWidget) src = mWidget->GetColor();
}

void TweenColorEx::OnEnable() {
    tween = engine::ValueTo(Owner(), 0, 1, duration, [self = engine::Ref<TweenColorEx>(this)](float part) {
        if (!self || !self->mWidget) return;
        const bool odd = static_cast<int>(part * static_cast<float>(self->repeat)) % 2 == 1;
        self->mWidget->SetColor(part >= 1 ? self->src : odd ? self->from : self->to);
    });
}

void TweenColorEx::Begin(engine::SceneObject* object, float duration, engine::Color color) {
    engine::Graphic* const graphic = object ? FirstGraphic(*object) : nullptr;
    if (!graphic) return;
    engine::TweenHandle change = engine::ColorTo(graphic->Owner(), color, duration);
    if (duration <= 0) change.Stop(true);
}

void TweenBlur::OnCreate() {
    _image = Get<engine::Image>();
    if (!_image || (_image->GetMaterial() && _image->GetMaterial()->name == blurMatName)) return;
    _image->SetMaterial(std::make_shared<engine::Material>("blur", blurMatName));
}

void TweenBlur::OnEnable() {
    tween = engine::ValueTo(Owner(), from, to, duration, [self = engine::Ref<TweenBlur>(this)](float blur) {
        if (self) self->SetValue(blur);
    });
}

TweenBlur* TweenBlur::Begin(engine::SceneObject* object, float duration, float to) {
    if (!object) return nullptr;
    TweenBlur& blur = object->GetOrAdd<TweenBlur>();
    blur.SetEnabled(false);
    blur.SetStartToCurrentValue();
    blur.to = to;
    blur.duration = duration;
    blur.SetEnabled(true);
    return &blur;
}

float TweenBlur::Value() const { return _image && _image->GetMaterial() ? _image->GetMaterial()->Number("_Blur") : 0; }

void TweenBlur::SetValue(float blur) {
    if (_image && _image->GetMaterial()) _image->GetMaterial()->Set("_Blur", blur);
}

CLASS_MEMBERS(TweenColorEx, engine::Component, src, from, to, repeat, duration, Begin)
CLASS_MEMBERS(TweenBlur, engine::Component, from, to, duration, Begin, SetStartToCurrentValue, SetEndToCurrentValue,
              SetCurrentValueToStart, SetCurrentValueToEnd, blurMatName, ACCESSOR(value, Value, SetValue))
