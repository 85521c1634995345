#pragma once

// What scripts do with a group of toggles, each of which they know by its place in the group.

#include "engine/ui/Controls.h"

class MyToggleGroup : public core::Object {
    CLASS_TYPE(MyToggleGroup)

public:
    using SetSelectEventDelegate = core::Delegate<void(int index)>;

    static void ReSet(engine::ToggleGroup& group) { SetSelectIndex(group, 0); }
    static void SetSelectIndex(engine::ToggleGroup& group, int index);
    static int GetSelectIndex(engine::ToggleGroup& group);  // the last one when none is on; -1 without any
    static void SetSelect(engine::ToggleGroup& group, int index, bool on);
    static void SetVisible(engine::ToggleGroup& group, int count);  // its first children
    static void SetText(engine::ToggleGroup& group, int index, const std::string& text);
    // From now on `selected` hears of each toggle that goes on.
    static void ModifyToggleGroup(engine::ToggleGroup& group, SetSelectEventDelegate selected);
};

class MyToggle : public core::Object {
    CLASS_TYPE(MyToggle)

public:
    static void SetText(engine::Toggle& toggle, const std::string& text);  // of its child "Label"
};
