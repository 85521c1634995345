#pragma once

// A row of tabs that tells which one was chosen.
//
//     <Use template="strip" name="toggle" with="ToggleGroupHelper">…</Use>
//     toggle->OnClick.Add(this, &UIMail::Switch);
//
// The shared blocks' thumbs slide by themselves (engine/ui/Slide.h); `cursor` is for a layout with a single marker.

#include "engine/ui/Controls.h"
#include "ui/kel/KelBase.h"

class ToggleGroupHelper : public engine::ToggleGroup {
    CLASS_TYPE(ToggleGroupHelper)

public:
    core::Signal<int> OnClick{"ToggleGroupHelper.OnClick"};  // the tab that went on
    std::vector<engine::Ref<engine::Toggle>> toggles;        // all below it, from its creation on
    int index = 0;                                           // that was designated last
    void DesignatedIndex(int index);                         // as a tap would; a tab that is on tells nobody

    // --- The marker, which slides to tabs that have a ToggleHelper
    engine::Ref<engine::RectTransform> cursor;
    engine::Curve curve;
    float speed = 1, step = 0, progress = 0;
    engine::Vec2 position;  // where its slide began
    bool ing = false;       // it slides
    void OnValueChanged(int index, bool animate);

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;
};

// On a tab: plays animations forwards when it goes on, and back when it goes off.
class ToggleHelper : public engine::Component {
    CLASS_TYPE(ToggleHelper)

public:
    std::vector<engine::Ref<KelBase>> animations;
    engine::Ref<engine::RectTransform> cursorParent;
    engine::RectTransform* Node() const { return cursorParent ? cursorParent.Get() : &Transform(); }

protected:
    void OnCreate() override;
};
