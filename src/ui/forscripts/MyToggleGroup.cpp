/*
 * Works on the toggles of a group by their place below it. Each call gathers them afresh and keeps
 * no list, so an index means the place at the time of that call. SetVisible counts the direct
 * children instead, and the two numberings agree only while each child holds exactly one toggle.
 */
#include "ui/forscripts/MyToggleGroup.h"

#include "app/helpers/Extensions.h"
#include "engine/ui/Label.h"

namespace {
// Listeners may destroy some of them on the way.
std::vector<engine::Ref<engine::Toggle>> TogglesBelow(const engine::ToggleGroup& group) {
    const std::vector<engine::Toggle*> all = group.Owner().GetAll<engine::Toggle>(true);
    return {all.begin(), all.end()};
}
}  // namespace

void MyToggleGroup::SetSelectIndex(engine::ToggleGroup& group, int index) {
    // The old toggle may go off before the chosen one comes on, so for a moment none is on. An
    // index out of range leaves them all off.
    group.allowNone = true;
    int place = 0;
    // The place also counts toggles that a listener has destroyed on the way, so those after them
    // keep their index.
    for (const auto& toggle : TogglesBelow(group))
        if (const bool chosen = place++ == index; toggle) toggle->SetOn(chosen);
    group.allowNone = false;
}

int MyToggleGroup::GetSelectIndex(engine::ToggleGroup& group) {
    int place = -1;
    for (const auto& toggle : TogglesBelow(group)) {
        // Counts before the test, so with off, on, off the result is 1.
        ++place;
        if (toggle->On()) break;
    }
    return place;
}

void MyToggleGroup::SetSelect(engine::ToggleGroup& group, int index, bool on) {
    if (const auto toggle = Extensions::GetValueByIndex(TogglesBelow(group), index)) toggle->SetOn(on);
}

void MyToggleGroup::SetVisible(engine::ToggleGroup& group, int count) {
    const auto& children = group.Owner().Children();
    // A count above the number of children shows them all; zero or less hides them all.
    for (int i = 0; i < std::ssize(children); ++i) children[i]->SetActive(i < count);
}

void MyToggleGroup::SetText(engine::ToggleGroup& group, int index, const std::string& text) {
    if (const auto toggle = Extensions::GetValueByIndex(TogglesBelow(group), index)) MyToggle::SetText(*toggle, text);
}

void MyToggleGroup::ModifyToggleGroup(engine::ToggleGroup& group, SetSelectEventDelegate selected) {
    int place = 0;
    // Each listener keeps the index its toggle has now, and does not follow later changes of
    // order.
    for (const auto& toggle : TogglesBelow(group))
        toggle->onChange.Add(&group, [selected, index = place++](bool on) {
            if (on) selected(index);
        });
}

void MyToggle::SetText(engine::Toggle& toggle, const std::string& text) {
    const engine::SceneObject* const child = toggle.Owner().Child("Label");
    // Without such a child, or without a label on it, nothing happens.
    if (auto* const label = child ? child->Get<engine::Label>() : nullptr) label->SetText(text);
}

CLASS_MEMBERS(MyToggleGroup, core::Object, ReSet, SetSelectIndex, GetSelectIndex, SetSelect, SetVisible, SetText,
              ModifyToggleGroup)
CLASS_MEMBERS(MyToggle, core::Object, SetText)
