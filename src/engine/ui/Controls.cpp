/*
 * Turns touches into the states and values of buttons, toggles and sliders. Selectable holds what
 * they share: pointer events set `pressed`, ShowState chooses the look from that and
 * `interactable`, and FollowPress moves the scale over the next frames. Button, Toggle and Slider
 * add what a click or a drag does and report it through their events. The silent setters do the
 * real work, and the others call them and then emit. Toggles of one group switch each other off
 * through ToggleGroup.
 */
#include "engine/ui/Controls.h"

#include <algorithm>
#include <cmath>

#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/ui/TouchArea.h"

namespace engine {

CLASS_MEMBERS(TouchArea, Graphic)
CLASS_MEMBERS(Selectable, Component, target, pressedSprite, disabledSprite, pressedColor, disabledColor, pressMovement,
              caption, disabledCaption, ACCESSOR(interactable, Interactable, SetInteractable))
CLASS_MEMBERS(Button, Selectable, onClick, Click)
CLASS_MEMBERS(ToggleGroup, Component, allowNone, PROPERTY(On))
CLASS_MEMBERS(Toggle, Selectable, mark, unmark, group, onChange, SetOnSilently, ACCESSOR(on, On, SetOn))
CLASS_MEMBERS(Slider, Selectable, min, max, whole, fill, knob, onChange, SetValueSilently,
              ACCESSOR(value, Value, SetValue))

// --- Selectable

Graphic* Selectable::Target() const { return target ? target.Get() : Owner().Has().graphic; }

// Canvas::At finds only graphics with `touch` set, so an object without a graphic gets a TouchArea
// to be hit at all.
void Selectable::OnCreate() {
    if (Graphic* own = Owner().Has().graphic) {
        own->touch = true;
    } else {
        Owner().Add<TouchArea>();
    }
    ShowState();
}

// Puts the scale back at once instead of easing it. `following` has to be cleared too, or the next
// press would start no FollowPress.
void Selectable::OnDisable() {
    SetPressed(false);
    SetPressScale(1);
    following = false;
}

// The copy's pictures show the original's present state, so it has to know what the normal one is.
void Selectable::OnCopied(const Component& original) {
    const auto& from = static_cast<const Selectable&>(original);
    interactable = from.interactable;
    normalSprite = from.normalSprite;
    shownSprite = from.shownSprite;
    normalColor = from.normalColor;
    shownColor = from.shownColor;
    normalCaption = from.normalCaption;
    captionDimmed = from.captionDimmed;
    pressScale = from.pressScale;
    // The copied transform still contains the original's press scale. Taking over that factor
    // first lets this divide it out: 0.96 becomes 1. `pressed` is not copied.
    SetPressScale(1);
}

void Selectable::SetInteractable(bool value) {
    if (interactable == value) return;
    interactable = value;
    // Comes after `interactable` is set, so that letting go already shows the disabled look.
    // SetPressed does nothing when not pressed, hence the ShowState below.
    if (!value) SetPressed(false);
    ShowState();
}

void Selectable::PointerDown(Pointer&) { SetPressed(interactable); }
void Selectable::PointerUp(Pointer&) { SetPressed(false); }

void Selectable::SetPressed(bool value) {
    if (pressed == value) return;
    pressed = value;
    ShowState();
    // One routine serves both press and release. While it runs it reads `pressed` each frame, so a
    // second one would only scale against it.
    if (pressMovement && !following && Owner().Active()) Run(FollowPress());
}

void Selectable::ShowCaption() {
    // A disabledCaption with alpha 0 leaves the caption as it is.
    const bool dim = !interactable && disabledCaption.a > 0;
    if (dim == captionDimmed) return;
    const SceneObject* const child = caption ? &caption->Owner() : Owner().FindDeep("Label");
    Graphic* const shown = child ? child->Has().graphic : nullptr;
    if (!shown) return;
    // Set only once a caption was found; without one, the next ShowState tries again. The normal
    // colour is taken at the moment of dimming and put back later.
    captionDimmed = dim;
    if (dim) normalCaption = shown->GetColor();
    shown->SetColor(dim ? disabledCaption : normalCaption);
}

void Selectable::ShowState() {
    ShowCaption();
    if (!interactable) {
        Show(disabledSprite, disabledColor);
    } else if (pressed) {
        Show(pressedSprite, pressedColor);
    } else {
        Show({}, {});
    }
}

void Selectable::Show(const std::string& state, Color factor) {
    Graphic* const graphic = Target();
    if (!graphic) return;
    // A colour other than the one set here last came from elsewhere and becomes the new normal.
    // Factors therefore never pile up: with 0.8 for pressed, a 1 turns to 0.8 and back to 1, and
    // the next press gives 0.8 again, not 0.64.
    if (graphic->GetColor() != shownColor) normalColor = graphic->GetColor();
    shownColor = normalColor * factor;
    graphic->SetColor(shownColor);

    auto* const image = core::As<Image>(graphic);
    if (!image) return;
    // The same for the sprite: one changed from outside while pressed or disabled is kept as the
    // normal one. An empty name brings the normal one back.
    if (image->GetSprite() != shownSprite) normalSprite = image->GetSprite();
    shownSprite = state.empty() ? normalSprite : Assets::Get().GetSprite(state);
    image->SetSprite(shownSprite);
}

// Multiplies, so that it goes together with whatever else scales the object.
void Selectable::SetPressScale(float value) {
    if (pressScale == value) return;
    RectTransform& place = Transform();
    // New factor over old one: a scale of 2 goes to 1.92 at 0.96, and back to 2 at 1. `value` must
    // not be 0, since the next call divides by it.
    const float factor = value / std::exchange(pressScale, value);
    place.SetLocalScale({place.LocalScale().x * factor, place.LocalScale().y * factor, place.LocalScale().z});
}

Routine Selectable::FollowPress() {
    constexpr float kHeldScale = 0.96f, kPressSeconds = 0.08f, kReleaseSeconds = 0.12f;
    following = true;
    // The opposite of the present state, so that the first pass sets the starting point below.
    bool down = !pressed;
    float from = pressScale, passed = 0;
    // Also waits while held at the goal, and ends only when released and back at exactly 1.
    while (pressed || pressScale != 1) {
        if (down != pressed) {
            down = pressed;
            // Starts from the scale reached so far, so a release halfway through a press does not
            // jump.
            from = pressScale;
            passed = 0;
        }
        const float goal = down ? kHeldScale : 1;
        if (pressScale != goal) {
            passed += Engine::Get().time.delta / (down ? kPressSeconds : kReleaseSeconds);
            const float rest = passed < 1 ? (1 - passed) * (1 - passed) : 0;  // ease-out
            // `rest` is the share still to go. A press from 1 with 0.02 s passed: 0.25 of the
            // time, rest 0.5625, scale 0.9825. The end is set to `goal` itself, as the comparisons
            // above need the exact number.
            SetPressScale(rest > 0 ? Lerp(goal, from, rest) : goal);
        }
        co_await NextFrame{};
    }
    following = false;
}

// --- Button

void Button::Click() {
    // Checked here and not in PointerClick, so a click made by code is ignored as well while the
    // button is off.
    if (interactable) onClick.Emit();
}

void Button::PointerClick(Pointer&) { Click(); }

// Keeps the time at which the button became priced; saying so again does not restart it, but
// enabling the button does.
void Button::SetPriced(bool priced) {
    if (priced != pricedSince.has_value()) pricedSince = priced ? std::optional(Engine::Get().time.app) : std::nullopt;
}

void Button::OnEnable() {
    if (pricedSince) pricedSince = Engine::Get().time.app;
}

// --- Toggles

std::vector<Toggle*> ToggleGroup::Toggles() const {
    // Searches the whole scene because a toggle may name a group that it does not stand in.
    // Nothing is stored, so toggles can come, go or change groups without telling the group.
    std::vector<Toggle*> toggles = Engine::Get().scene.Root().GetAll<Toggle>(true);
    std::erase_if(toggles, [this](Toggle* each) { return each->Group() != this; });
    return toggles;
}

Toggle* ToggleGroup::On() const {
    for (Toggle* each : Toggles()) {
        if (each->On()) return each;
    }
    return nullptr;
}

void ToggleGroup::TurnedOn(Toggle& toggle) {
    for (Toggle* each : Toggles()) {
        // The others emit onChange even if `toggle` was turned on silently. Turning off does not
        // call back into the group, so this ends after one round.
        if (each != &toggle) each->SetOn(false);
    }
}

ToggleGroup* Toggle::Group() const { return group ? group.Get() : Owner().GetInParents<ToggleGroup>(); }

void Toggle::OnCreate() {
    Selectable::OnCreate();
    ShowMark();
}

void Toggle::ShowMark() {
    if (mark) mark->SetActive(on);
    if (unmark) unmark->SetActive(!on);
}

void Toggle::SetOn(bool value) {
    if (on == value) return;
    SetOnSilently(value);
    // Comes last: listeners of the toggles switched off by the group hear of it before those of
    // this one.
    onChange.Emit(value);
}

void Toggle::SetOnSilently(bool value) {
    if (on == value) return;
    // Set before the group is told, so that listeners of the others already find this one on.
    on = value;
    ShowMark();
    ToggleGroup* const around = Group();
    if (on && around) around->TurnedOn(*this);
}

void Toggle::PointerClick(Pointer&) {
    if (!interactable) return;
    const ToggleGroup* const around = Group();
    // A tap cannot turn off the chosen toggle of a group that needs one. SetOn(false) from code
    // still can.
    if (on && around && !around->allowNone) return;
    SetOn(!on);
}

// --- Slider

void Slider::OnEnable() { ShowValue(); }

void Slider::SetValue(float wanted) {
    const float before = value;
    SetValueSilently(wanted);
    // Compares what was really stored: with `whole`, dragging from 3.2 to 3.4 stays at 3 and emits
    // nothing.
    if (value != before) onChange.Emit(value);
}

void Slider::SetValueSilently(float wanted) {
    // NaN would pass through std::clamp and stay as the value.
    if (std::isnan(wanted)) return;
    if (whole) wanted = std::round(wanted);
    // Clamped after rounding, so the value stays in range even where a limit is not whole.
    // std::clamp needs an upper limit no lower than the lower one; with max below min the value is
    // min.
    value = std::clamp(wanted, min, std::max(min, max));
    ShowValue();
}

void Slider::ShowValue() {
    // 3 between 0 and 10 gives 0.3. An empty range gives 0 instead of dividing by zero.
    const float share = max > min ? (value - min) / (max - min) : 0;
    if (fill) {
        fill->SetAnchors({0, fill->AnchorMin().y}, {share, fill->AnchorMax().y});
        // With no extra size the width comes from the anchors alone, here `share` of the parent's.
        // The vertical values stay as they were laid out.
        fill->SetSizeDelta({0, fill->SizeDelta().y});
        fill->SetAnchoredPosition({0, fill->AnchoredPosition().y});
    }
    if (knob) {
        knob->SetAnchors({share, knob->AnchorMin().y}, {share, knob->AnchorMax().y});
        knob->SetAnchoredPosition({0, knob->AnchoredPosition().y});
    }
}

void Slider::Follow(const Pointer& pointer) {
    if (!interactable) return;
    // The knob's way may be shorter than what can be touched.
    const SceneObject* const around = knob ? knob->Owner().Parent() : nullptr;
    // The knob's anchors are shares of its parent, so the touch is measured along that same
    // rectangle; without a knob, along the slider itself.
    const RectTransform& track = around ? around->Transform() : Transform();
    const Rect area = track.LocalRect();
    if (area.width <= 0) return;
    // For an area from -100 with width 200, a touch at 50 is 0.75 of the way, 7.5 between 0 and
    // 10. Touches beyond the ends are clamped by SetValue.
    SetValue(Lerp(min, max, (track.ToLocal(pointer.position).x - area.x) / area.width));
}

void Slider::PointerDown(Pointer& pointer) {
    Selectable::PointerDown(pointer);
    // The value jumps to the finger at once, without waiting for a drag.
    Follow(pointer);
}

void Slider::Dragged(Pointer& pointer) { Follow(pointer); }

}  // namespace engine
