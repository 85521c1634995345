/*
 * Small value types for animations: pairs of an origin and a destination, and the enums for states
 * and directions. The float, vector and colour pairs build on Kel::Interval, while the bool pair
 * has its own rules.
 */
#pragma once

// What scripts alone use beside ui/kel/KelTypes.h. "Idel" and "Balck" are spelled as they spell them.

#include "ui/kel/KelTypes.h"

namespace Kel {
ENUM_TYPE(Relevance, Self = 0, Children = 1)
}  // namespace Kel

// KelSegment goes through Compute and Transition for each animation, then through Compute and
// Completed to Idel.
ENUM_TYPE(KelStatus, Idel = 0, Ready = 1, Transition = 2, Compute = 3, Completed = 4)
ENUM_TYPE(KelDirection, Forward = 0, Back = 1)

struct BoolInterval {
    STRUCT_TYPE(BoolInterval)

    bool origin = false, destination = false;
    // A bool has no middle: 0 gives the origin, and 0.01 already gives the destination.
    bool Lerp(float t) const { return t == 0 ? origin : destination; }
    bool Rndom() const { return Kel::RandomShare() < 0.5f ? origin : destination; }
};

struct FloatInterval : Kel::Interval<float> {
    STRUCT_TYPE(FloatInterval)

    static FloatInterval Zero() { return {}; }
    // Both ends are 1, so this is a constant and not a way from 0 to 1.
    static FloatInterval One() { return {{1, 1}}; }
};

struct Vector3Interval : Kel::Interval<engine::Vec3> {
    STRUCT_TYPE(Vector3Interval)

    static Vector3Interval Zero() { return {}; }
    static Vector3Interval One() { return {{{1, 1, 1}, {1, 1, 1}}}; }
};

struct ColorInterval : Kel::Interval<engine::Color> {
    STRUCT_TYPE(ColorInterval)

    static ColorInterval White() { return {}; }
    static ColorInterval Balck() { return {{engine::Color::Hex(0), engine::Color::Hex(0)}}; }
};
