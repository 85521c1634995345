#pragma once

// Turns an object whenever it is switched on: once from one angle to another, or on and on.

#include "core/Delegate.h"
#include "engine/anim/Tween.h"

class KelRotate : public engine::Component {
    CLASS_TYPE(KelRotate)

public:
    CLASS_ENUM(RotationType, Once = 0, Loop = 1)

    engine::Ref<engine::RectTransform> target;  // its own when not set
    RotationType type = RotationType::Once;
    engine::Vec3 origin, destination;  // degrees, of Once
    engine::Vec3 eulers;               // of Loop: times `speed`, degrees a second
    engine::Curve curve;
    float speed = 0.1f;
    bool useConfig = true;  // the app's usual speed in its place
    float step = 0, progress = 0;
    engine::Vec3 current;
    bool play = false;
    core::Delegate<void()> callBack;  // at the next end, once

    void Show();
    void Default() { Transition(0); }
    void Stop();
    void Transition(float at);

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override { Default(); }
    void OnFrame(float dt) override;
};
