#pragma once

// What a reader presses: buttons, toggles, sliders.

#include "core/Delegate.h"
#include "engine/input/Pointers.h"
#include "engine/ui/Image.h"

namespace engine {

// Shows its states on a target graphic: by sprite, by tint, and by a small press movement. Without a touchable graphic
// of its own it gets one that shows nothing.
class Selectable : public Component, public PointerHandler {
    CLASS_TYPE(Selectable)

public:
    bool Interactable() const { return interactable; }
    void SetInteractable(bool value);

    Ref<Graphic> target;  // the object's own graphic when not set
    std::string pressedSprite, disabledSprite;
    Color pressedColor, disabledColor;  // factors
    bool pressMovement = true;          // scale 0.96 while held
    Ref<Graphic> caption;               // the child "Label" when not set
    Color disabledCaption{0, 0, 0, 0};  // its colour while not available; with alpha 0 it keeps its own

    void PointerDown(Pointer&) override;
    void PointerUp(Pointer&) override;

protected:
    void OnCreate() override;
    void OnDisable() override;
    void OnCopied(const Component& original) override;
    // `state` is the sprite of the present state, empty for the normal one.
    void Show(const std::string& state, Color factor);
    virtual void ShowState();
    Graphic* Target() const;
    void ShowCaption();

    bool interactable = true, pressed = false;

private:
    void SetPressed(bool value);
    void SetPressScale(float value);
    Routine FollowPress();

    // What the target looks like in the normal state, and what it was given last: a difference means that somebody else
    // gave it a new look.
    SpriteRef normalSprite, shownSprite;
    Color normalColor, shownColor, normalCaption;
    bool captionDimmed = false;
    float pressScale = 1;
    bool following = false;
};

class Button : public Selectable {
    CLASS_TYPE(Button)

public:
    core::Signal<> onClick{"Button.onClick"};
    void PointerClick(Pointer&) override;
    // What a finger does, without one.
    void Click();
    // A click costs something, and the button says what. See Pointers.h.
    void SetPriced(bool priced);
    std::optional<double> PricedSince() const override { return pricedSince; }

protected:
    void OnEnable() override;

private:
    std::optional<double> pricedSince;
};

class ToggleGroup : public Component {
    CLASS_TYPE(ToggleGroup)

public:
    bool allowNone = false;  // a click turns off the one that is on
    void TurnedOn(class Toggle& toggle);
    std::vector<Toggle*> Toggles() const;  // in the order of the tree, those that are switched off too
    Toggle* On() const;
};

class Toggle : public Selectable {
    CLASS_TYPE(Toggle)

public:
    bool On() const { return on; }
    void SetOn(bool value);  // tells onChange when it changes
    void SetOnSilently(bool value);
    Ref<SceneObject> mark, unmark;  // shown while on, while off
    Ref<ToggleGroup> group;         // at most one of a group is on; the one around it when not set
    ToggleGroup* Group() const;
    core::Signal<bool> onChange{"Toggle.onChange"};

    void PointerClick(Pointer&) override;

protected:
    void OnCreate() override;
    void ShowMark();
    bool on = false;
};

class Slider : public Selectable {
    CLASS_TYPE(Slider)

public:
    Slider() { pressMovement = false; }
    float Value() const { return value; }
    void SetValue(float value);
    void SetValueSilently(float value);
    float min = 0, max = 1;
    bool whole = false;             // whole numbers only
    Ref<RectTransform> fill, knob;  // as long as, and at, the value
    core::Signal<float> onChange{"Slider.onChange"};

    unsigned Handles() const override { return Press | Drag; }
    void PointerDown(Pointer&) override;
    void Dragged(Pointer&) override;

protected:
    void OnEnable() override;
    void ShowValue();
    void Follow(const Pointer& pointer);
    float value = 0;
};

}  // namespace engine
