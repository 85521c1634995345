/*
 * Hides, unlocks and removes a set of option buttons, passing over those that are gone.
 */
#include "story/forscripts/OviBranch.h"

void OviBranch::HideOptions(int index) {
    for (std::size_t i = 0; i < options.size(); ++i)
        if (options[i] && static_cast<int>(i) != index) options[i]->PlayAnimation("Hide_Nomal");
}

void OviBranch::UnLock() {
    for (const auto& button : options)
        if (button) button->touchLock = false;
}

void OviBranch::ClearOptions(float time) {
    // A clearing that still waits is dropped first, so the latest call alone decides when the
    // buttons go; 0 means at once.
    Stop(clearing);
    if (time != 0) {
        clearing = After(time, [this] { ClearOptions(0); });
        return;
    }
    for (const auto& button : std::exchange(options, {}))
        if (button) button->Owner().Destroy();
}

CLASS_MEMBERS(OviBranch, engine::Component, parents, optionTemplate, select, options, HideOptions, UnLock, ClearOptions)
