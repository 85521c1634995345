#pragma once

// Screens in prepared states, for driven runs (`show reward`) and for the check that nothing is cut off.

#include <span>

namespace UI {

struct Situation {
    const char* name;
    void (*show)();
};
std::span<const Situation> Situations();

// Makes the texts that are shown a third longer, as other languages will; not those around which code sizes a panel.
void LengthenTexts();

// Lets a driven run name panels and situations.
void AddSituations();

}  // namespace UI
