#pragma once

#include "engine/scene/SceneObject.h"

namespace engine {

// The base of components that run a typed text as a script. A layout that was downloaded does not place them: it would
// bring the text, too, and somebody who touches Run.
class ScriptConsole : public Component {
    CLASS_TYPE(ScriptConsole)
};

}  // namespace engine
