#pragma once

// Kel animations that change what is seen of an object, and not its place.

#include <vector>

#include "engine/ui/Graphic.h"
#include "ui/forscripts/KelValues.h"
#include "ui/kel/KelBase.h"

// Switches objects on and off as it begins: forwards as their lists say, backwards the other way round.
class KelActive : public KelBase {
    CLASS_TYPE(KelActive)

public:
    std::vector<engine::Ref<engine::SceneObject>> show, hide;

    void Begin(bool forward) override;
    void Transition(float) override {}
};

class KelGraphic : public KelBase {
    CLASS_TYPE(KelGraphic)

public:
    ColorInterval color;
    engine::Ref<engine::Graphic> graphic;  // the target's when not set

    void Transition(float at) override;

protected:
    void OnCreate() override;
};
