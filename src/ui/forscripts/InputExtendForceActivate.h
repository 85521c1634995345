#pragma once

#include "engine/ui/InputField.h"

// On a phone, a tap on the field that is being edited opens it afresh, which brings back a keyboard that was put away.
class InputExtendForceActivate : public engine::Component {
    CLASS_TYPE(InputExtendForceActivate)

public:
    engine::Ref<engine::InputField> input, richInput;

protected:
    void OnStart() override;
    void OnFrame(float dt) override;
};
