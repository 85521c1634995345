#pragma once

// Slides a picture behind a window that is smaller, from one of its ends to the other.

#include "ui/kel/KelBase.h"

class KelBillboard : public KelBase {
    CLASS_TYPE(KelBillboard)

public:
    Kel::Axis axis = Kel::Axis::None;  // None: both
    Kel::Circle circle = Kel::Circle::Once;
    engine::Ref<engine::RectTransform> viewPort;
    Vector2Interval position;  // measured whenever it begins

    void Compute() override;
    void Transition(float at) override;
    void Completed() override;
};
