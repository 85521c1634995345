#pragma once

// Links in a text: "1" and "2" open the legal texts, "3" is a web address.

#include "engine/input/Pointers.h"
#include "engine/ui/Label.h"

class LinkText : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(LinkText)

public:
    engine::Ref<engine::Label> txt_rich;  // the label beside it when not set
    unsigned Handles() const override { return Click; }
    void PointerClick(engine::Pointer& pointer) override;

protected:
    void OnCreate() override;
};
