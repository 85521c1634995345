/*
 * Moves a toggle's knob between two mirrored places. Init must run first, as it finds the toggle
 * and works out both places.
 */
#include "ui/touch/SliderToggle.h"

void SliderToggle::Init() {
    if (isInit) return;
    toggle = Get<engine::Toggle>();
    // A knob 80 wide rests at 40 and at -40.
    sliderPos = slider->Width() / 2;
    rightPos = {sliderPos, slider->AnchoredPosition().y};
    leftPos = {-rightPos.x, rightPos.y};
    // Placed before the listener is added, so the first state shows without a slide.
    SetOnAtOnce(toggle->On());
    toggle->onChange.Add(this, &SliderToggle::PlaySlderAnim);
    isInit = true;
}

void SliderToggle::SetOnAtOnce(bool on) {
    // A slide still running would pull the knob away from its new place.
    sliding.Stop();
    toggle->SetOnSilently(on);
    slider->SetAnchoredPosition(on ? rightPos : leftPos);
    OnPlayFinish();
}

void SliderToggle::PlaySlderAnim(bool on) {
    constexpr float kSlideSeconds = 0.2f;
    toggle->SetInteractable(false);
    sliding = engine::AnchorTo(slider->Owner(), on ? rightPos : leftPos, kSlideSeconds, engine::Ease::Out);
    sliding.OnEnd(core::Delegate<void()>(this, &SliderToggle::OnPlayFinish));
}

void SliderToggle::OnPlayFinish() { toggle->SetInteractable(true); }

CLASS_MEMBERS(SliderToggle, engine::Component, toggle, slider, leftPos, rightPos, sliderPos, currentIsLeft, isInit,
              Init, PlaySlderAnim, OnPlayFinish)
