#pragma once

// Makes a rectangle grow or shrink.

#include "ui/kel/KelBase.h"

class KelSize : public KelBase {
    CLASS_TYPE(KelSize)

public:
    Kel::Axis axis = Kel::Axis::None;  // None: both
    Vector2Interval size;

    void Revise(Vector2Interval value) { size = value; }
    void Transition(float at) override;
};
