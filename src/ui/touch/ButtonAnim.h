#pragma once

// Moves a button while it is held. Extensions::AddButtonAnim puts it on one.

#include "engine/input/Pointers.h"

ENUM_TYPE(ButtonAnimType, Scale = 0, Positon = 1, Color = 2)

class ButtonAnim : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(ButtonAnim)

public:
    ButtonAnimType btnAnimType = ButtonAnimType::Scale;
    bool isInit = false;
    engine::Vec3 initPos, initScale{1, 1, 1};

    unsigned Handles() const override { return Press; }
    void PointerDown(engine::Pointer&) override;
    void PointerUp(engine::Pointer&) override;

protected:
    void OnCreate() override;
    void OnDisable() override;
};
