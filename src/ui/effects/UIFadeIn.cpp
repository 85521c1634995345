/*
 * Fades a graphic from the origin alpha to the destination alpha, frame by frame. The Fade with a
 * sprite first puts the old picture on a base image behind the graphic, then lets the new one
 * appear over it. Stop hides the base and calls callBack.
 */
#include "ui/effects/UIFadeIn.h"

#include <utility>

void UIFadeIn::OnCreate() {
    if (!graphic) graphic = Get<engine::Graphic>();
}

void UIFadeIn::Begin() {
    play = true;
    progress = 0;
}

void UIFadeIn::Fade(core::Delegate<void()> end) {
    callBack = std::move(end);
    Begin();
}

void UIFadeIn::Fade(engine::SpriteRef next, core::Delegate<void()> end) {
    if (!graphic) graphic = Get<engine::Graphic>();  // not shown yet
    auto* const image = core::As<engine::Image>(graphic.Get());
    // A graphic that is not an image stays as it is, and end is not called.
    if (!image) return;
    if (!graphic_base) {
        engine::SceneObject& behind = engine::SceneObject::Create("Base", Owner().Parent());
        // Taking the owner's index puts the base just behind it.
        behind.SetSiblingIndex(Owner().SiblingIndex());
        graphic_base = behind.Add<engine::Image>();
    }
    engine::RectTransform &base = graphic_base->Transform(), &own = Transform();
    // Copied for every fade, since the base is kept and the owner may have moved meanwhile.
    base.SetAnchors(own.AnchorMin(), own.AnchorMax());
    base.SetPivot(own.Pivot());
    base.SetSizeDelta(own.SizeDelta());
    base.SetAnchoredPosition(own.AnchoredPosition());
    // The old sprite has to be read before the next one replaces it below.
    graphic_base->SetSprite(image->GetSprite());
    graphic_base->SetMask(image->Mask());
    graphic_base->SetFit(image->Fit());
    graphic_base->SetAlpha(destination);
    graphic_base->Owner().SetActive(true);
    image->SetSprite(std::move(next));
    image->SetAlpha(origin);
    Fade(std::move(end));
}

void UIFadeIn::OnFrame(float dt) {
    if (!play || !graphic) return;
    progress += speed * dt;
    const float alpha = engine::Lerp(origin, destination, std::min(progress, 1.f));
    graphic->SetAlpha(alpha);
    // With FadeType::Fade the old picture goes as the new one comes: 0.25 against 0.75. Otherwise
    // it stays as it is underneath.
    if (graphic_base && type == FadeType::Fade) graphic_base->SetAlpha(1 - alpha);
    if (progress > 1) Stop();
}

void UIFadeIn::Stop() {
    play = false;
    if (graphic_base) graphic_base->Owner().SetActive(false);
    const core::Delegate<void()> end = callBack;  // it may set the next one
    end();
}

void UIFadeIn::Default() {
    // Back to the start, without a call of callBack.
    if (graphic) graphic->SetAlpha(origin);
    play = false;
}

CLASS_MEMBERS(UIFadeIn, engine::Component, callBack, graphic, type, origin, destination, speed, progress, graphic_base,
              play, OVERLOAD(Fade, void(core::Delegate<void()>)),
              OVERLOAD(Fade, void(engine::SpriteRef, core::Delegate<void()>)), Default, Begin, Stop)
