#pragma once

namespace UI {

// Lets a driven run name panels, and open pop-ups in prepared states: `show reward`.
void AddSituations();

}  // namespace UI
