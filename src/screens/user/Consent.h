#pragma once

// The box without whose tick nobody can sign in (the layout block "consent"), when it has to be pointed to.

#include "engine/ui/Controls.h"

namespace Consent {

// Its text takes the colour, `mark` appears around it, and it shakes. `end` runs when it is still again.
void Warn(const engine::Toggle& consent, engine::SceneObject& mark, engine::Color color, core::Delegate<void()> end);
void Calm(const engine::Toggle& consent, engine::SceneObject& mark);

}  // namespace Consent
