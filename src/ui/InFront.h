#pragma once

#include <string>

#include "ui/EUIPanel.h"

namespace engine {
class SceneObject;
}

namespace UI {

// The panel that the reader sees, apart from notices and boxes; empty when there is none. What comes late asks it,
// before it opens a screen over one that the reader has gone on to.
std::string InFront();

// A panel lies over the stage, or is on its way there, and is not part of the story. It takes the touches in the middle
// of the screen, which a badge leaves free.
bool CoversStory(const engine::SceneObject* stage);
void MakePartOfStory(EUIPanel panel);  // see Panels.h

}  // namespace UI
