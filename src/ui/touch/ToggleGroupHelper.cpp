/*
 * Tells which tab went on and slides a marker to it. Each toggle's listener sends OnClick first
 * and then moves the marker to the tab's node, where OnFrame brings its remaining offset down to
 * zero.
 */
#include "ui/touch/ToggleGroupHelper.h"

#include <algorithm>

#include "app/helpers/Extensions.h"

void ToggleGroupHelper::OnCreate() {
    toggles.clear();
    for (engine::Toggle* each : Owner().GetAll<engine::Toggle>(true)) {
        // Captured before the toggle is added, so the count so far is its own index: 0 for the
        // first.
        each->onChange.Add(this, [this, tab = static_cast<int>(toggles.size())](bool on) {
            // The tab that goes off reports as well and is ignored.
            if (!on) return;
            OnClick(tab);
            OnValueChanged(tab, true);
        });
        toggles.push_back(each);
    }
}

void ToggleGroupHelper::DesignatedIndex(int tab) {
    index = tab;
    if (const auto toggle = Extensions::GetValueByIndex(toggles, tab)) toggle->SetOn(true);
}

void ToggleGroupHelper::OnValueChanged(int tab, bool animate) {
    const auto toggle = Extensions::GetValueByIndex(toggles, tab);
    const auto* const helper = toggle ? toggle->Get<ToggleHelper>() : nullptr;
    if (!cursor || !helper) return;
    cursor->Owner().SetParent(&helper->Node()->Owner(), true);
    position = {};
    if (!animate) return;
    // Measured under the new parent, this is the distance still to go.
    position = {cursor->LocalPosition().x, cursor->LocalPosition().y};
    step = 0;
    ing = true;
}

void ToggleGroupHelper::OnFrame(float dt) {
    if (!ing || !cursor) return;
    step += dt * speed;
    progress = curve(step);
    // From an offset of 40, a progress of 0.25 leaves 30. The clamp keeps a curve from
    // overshooting either end.
    const engine::Vec2 at = position * (1 - std::clamp(progress, 0.f, 1.f));
    cursor->SetLocalPosition({at.x, at.y, 0});
    // The slide lasts about 1 / speed seconds; the frame that passes 1 has already placed the
    // marker.
    ing = step <= 1;
}

void ToggleHelper::OnCreate() {
    auto* const toggle = Get<engine::Toggle>();
    if (!toggle) return;
    toggle->onChange.Add(this, [this](bool on) {
        for (const auto& animation : animations)
            if (animation) animation->Begin(on);
    });
}

CLASS_MEMBERS(ToggleGroupHelper, engine::ToggleGroup, OnClick, toggles, index, DesignatedIndex, cursor, curve, speed,
              step, progress, position, ing, OnValueChanged)
CLASS_MEMBERS(ToggleHelper, engine::Component, animations, cursorParent, PROPERTY(Node))
