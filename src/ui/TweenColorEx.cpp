/*
 * Two tween components, which start their run whenever they are enabled. TweenColorEx switches a
 * graphic between two colours and gives it back its own at the end; TweenBlur drives the "_Blur"
 * number of an image's material. Their callbacks hold a Ref, since the component may be gone
 * before the tween ends.
 */
#include "ui/TweenColorEx.h"

#include <cmath>

#include "engine/ui/Image.h"
#include "engine/ui/Material.h"

void TweenColorEx::OnCreate() {
    const auto found = Owner().GetAll<engine::Graphic>(true);
    if (found.empty()) return;
    mWidget = found.front();
    src = mWidget->GetColor();
}

void TweenColorEx::OnEnable() {
    engine::ValueTo(Owner(), 0, 1, duration, [self = engine::Ref<TweenColorEx>(this)](float part) {
        if (!self || !self->mWidget) return;
        // With repeat 4, part 0.1 gives 0, which is even and shows to; part 0.3 gives 1, which is
        // odd and shows from. At part 1 the colour kept in OnCreate returns, whatever repeat is.
        const bool odd = static_cast<int>(part * static_cast<float>(self->repeat)) % 2 == 1;
        self->mWidget->SetColor(part >= 1 ? self->src : odd ? self->from : self->to);
    });
}

void TweenColorEx::Begin(engine::SceneObject* object, float duration, engine::Color color) {
    if (object) engine::ColorTo(*object, color, duration);
}

void TweenBlur::OnCreate() {
    _image = Get<engine::Image>();
    if (!_image || (_image->GetMaterial() && _image->GetMaterial()->name == blurMatName)) return;
    _image->SetMaterial(std::make_shared<engine::Material>("blur", blurMatName));
}

void TweenBlur::OnEnable() {
    engine::ValueTo(Owner(), from, to, duration, [self = engine::Ref<TweenBlur>(this)](float blur) {
        if (self) self->SetValue(blur);
    });
}

TweenBlur* TweenBlur::Begin(engine::SceneObject* object, float duration, float to) {
    if (!object) return nullptr;
    TweenBlur& tween = object->GetOrAdd<TweenBlur>();
    // OnEnable reads from, to and duration, so they are set while the component is off. Switching
    // it off first also makes the enabling below a real change when an earlier blur has left it
    // on.
    tween.SetEnabled(false);
    tween.SetStartToCurrentValue();
    tween.to = to;
    tween.duration = duration;
    tween.SetEnabled(true);
    return &tween;
}

float TweenBlur::Value() const { return _image && _image->GetMaterial() ? _image->GetMaterial()->Number("_Blur") : 0; }

void TweenBlur::SetValue(float blur) {
    if (!_image || !_image->GetMaterial()) return;
    _image->GetMaterial()->Set("_Blur", blur);
    _image->SetMaterial(_image->GetMaterial());  // shows it
}

CLASS_MEMBERS(TweenColorEx, engine::Component, src, from, to, repeat, duration, Begin)
CLASS_MEMBERS(TweenBlur, engine::Component, from, to, duration, Begin, SetStartToCurrentValue, SetEndToCurrentValue,
              SetCurrentValueToStart, SetCurrentValueToEnd)
