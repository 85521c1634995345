#pragma once

// What the Kel animations share: their constants, their states, and pairs of values to move between.

#include "core/Type.h"
#include "engine/scene/Math.h"

struct KelConfig {
    STRUCT_TYPE(KelConfig)

    static constexpr int ZERO = 0, ONE = 1, Ninety = 90;
    static constexpr float HALF = 0.5f;
};

namespace Kel {

struct Config : KelConfig {
    STRUCT_TYPE(Config)

    static constexpr float SPEED = 6;  // the app's usual one, in whole movements a second
};

// "Idel" and "Rndom" below are spelled as layouts and scripts spell them.
ENUM_TYPE(Status, Idel = 0, Ready = 1, Transition = 2, Pause = 3, Compute = 4, Completed = 5)
ENUM_TYPE(Axis, None = 0, Horizontal = 1, Vertical = 2)
ENUM_TYPE(Circle, Once = 0, Loop = 1, PingPong = 2)

float RandomShare();  // from 0 to 1

template <class T>
struct Interval {
    T origin{}, destination{};

    T Lerp(float t) const { return engine::Lerp(origin, destination, t < 0 ? 0 : t > 1 ? 1 : t); }
    T Rndom() const { return Lerp(RandomShare()); }
};

}  // namespace Kel

struct Vector2Interval : Kel::Interval<engine::Vec2> {
    STRUCT_TYPE(Vector2Interval)

    static Vector2Interval Zero() { return {}; }
    static Vector2Interval One() { return {{{1, 1}, {1, 1}}}; }
};
