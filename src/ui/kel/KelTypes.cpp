/*
 * Draws the random share behind Interval::Rndom and registers the members of the Kel constants and
 * of Vector2Interval.
 */
#include "ui/kel/KelTypes.h"

#include "engine/Engine.h"

float Kel::RandomShare() { return static_cast<float>(engine::Engine::Get().random.Share()); }

CLASS_MEMBERS(KelConfig, void, ZERO, ONE, Ninety, HALF)
CLASS_MEMBERS(Kel::Config, KelConfig, SPEED)
CLASS_MEMBERS(Vector2Interval, void, CONSTRUCTOR(), origin, destination, Lerp, Rndom, PROPERTY(Zero), PROPERTY(One))
