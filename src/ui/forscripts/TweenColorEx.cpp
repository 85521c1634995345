/*
 * Changes a picture's colour or blur over time. PictureTween counts part from 0 to 1 and hands it
 * to Show, which the subclasses turn into a colour or a blur value. Enabling resets part, so
 * switching a tween off and on replays it. TweenColorEx::Begin stands apart: it uses an engine
 * tween and adds no component of this family.
 */
#include "ui/forscripts/TweenColorEx.h"

#include <algorithm>

#include "engine/anim/Tween.h"
#include "engine/ui/Image.h"
#include "engine/ui/Material.h"

namespace {
engine::Graphic* FirstGraphic(const engine::SceneObject& object) {
    const auto found = object.GetAll<engine::Graphic>(true);
    return found.empty() ? nullptr : found.front();
}
}  // namespace

void PictureTween::OnFrame(float dt) {
    if (part >= 1) return;
    // A duration of 0 goes straight to 1, which also avoids the division. The final 1 is shown
    // once, then frames do nothing until the next enabling.
    part = duration > 0 ? std::min(part + dt / duration, 1.f) : 1;
    Show(part);
}

void TweenColorEx::OnCreate() {
    mWidget = FirstGraphic(Owner());
    if (mWidget) src = mWidget->GetColor();
}

void TweenColorEx::Show(float at) {
    if (!mWidget) return;
    // With repeat 3 the product truncates to 0, 1 and 2, giving to, from, to in equal thirds; at 1
    // the colour saved in OnCreate returns.
    const bool odd = static_cast<int>(at * static_cast<float>(repeat)) % 2 == 1;
    mWidget->SetColor(at >= 1 ? src : odd ? from : to);
}

void TweenColorEx::Begin(engine::SceneObject* object, float duration, engine::Color color) {
    engine::Graphic* const graphic = object ? FirstGraphic(*object) : nullptr;
    if (!graphic) return;
    engine::TweenHandle change = engine::ColorTo(graphic->Owner(), color, duration);
    if (duration <= 0) change.Stop(true);
}

void TweenBlur::OnCreate() {
    _image = Get<engine::Image>();
    // A material that already has this name is kept, along with the blur set on it.
    if (!_image || (_image->GetMaterial() && _image->GetMaterial()->name == blurMatName)) return;
    _image->SetMaterial(std::make_shared<engine::Material>("blur", blurMatName));
}

TweenBlur* TweenBlur::Begin(engine::SceneObject* object, float duration, float to) {
    if (!object) return nullptr;
    TweenBlur& blur = object->GetOrAdd<TweenBlur>();
    // Off and on again runs OnEnable, which restarts part even if a blur was under way. The start
    // is taken from the current value, so the picture does not jump.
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

CLASS_MEMBERS(PictureTween, engine::Component, duration)
CLASS_MEMBERS(TweenColorEx, PictureTween, src, from, to, repeat, Begin)
CLASS_MEMBERS(TweenBlur, PictureTween, from, to, Begin, SetStartToCurrentValue, SetEndToCurrentValue,
              SetCurrentValueToStart, SetCurrentValueToEnd, blurMatName, ACCESSOR(value, Value, SetValue))
