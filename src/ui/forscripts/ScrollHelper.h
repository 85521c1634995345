#pragma once

#include "engine/ui/ScrollView.h"

// Tells when a list is pulled over one of its ends and held there.
class ScrollHelper : public engine::Component {
    CLASS_TYPE(ScrollHelper)

public:
    CLASS_ENUM(ScrollStatus, Idle = 0, Top = 1, Bottom = 2, Left = 3, Right = 4)

    engine::Ref<engine::ScrollView> scroll;  // the one beside it when not set
    float space = 0, duration = 0;           // how far, and for how many seconds
    core::Signal<> onTop{"ScrollHelper.onTop"}, onBottom{"ScrollHelper.onBottom"};
    engine::Vec2 resolution;
    float timer = 0;
    ScrollStatus status = ScrollStatus::Idle;

    void OnValueChanged(engine::Vec2 position);
    bool OverTop() const { return Moved().y < -space; }
    bool OverBottom() const { return Moved().y > scroll->content->Height() - resolution.y + space; }
    bool OverLeft() const { return Moved().x < -space; }
    bool OverRight() const { return Moved().x > scroll->content->Width() - resolution.x + space; }

protected:
    void OnStart() override;
    void OnFrame(float dt) override;

private:
    engine::Vec2 Moved() const { return scroll->content->AnchoredPosition(); }
};
