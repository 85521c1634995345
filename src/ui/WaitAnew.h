#pragma once

#include "engine/scene/SceneObject.h"

namespace UI {

// The spinner of a "waiting" block gives up after a while; from now on it turns again.
inline void WaitAnew(engine::SceneObject& waiting) {
    waiting.SetActive(false);
    waiting.SetActive(true);
}

}  // namespace UI
