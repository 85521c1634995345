#pragma once

// An animation that a layout sets up: one movement from 0 to 1 along a curve, forwards or back.

#include "core/Delegate.h"
#include "engine/anim/Tween.h"
#include "ui/kel/KelTypes.h"

class KelBase : public engine::Component {
    CLASS_TYPE(KelBase)

public:
    core::Signal<> onBegin{"KelBase.onBegin"}, onCompleted{"KelBase.onCompleted"};
    engine::Ref<engine::RectTransform> target;  // its own when not set
    engine::Curve curve;
    float speed = 1;         // whole movements in a second
    bool useConfig = false;  // the app's usual speed in its place
    bool enable = false;     // it begins whenever it is switched on
    float step = 0, progress = 0;
    bool forward = true;
    engine::Vec3 vector;  // the value that it set last
    Kel::Status status = Kel::Status::Idel;

    virtual void Begin(bool forward);
    virtual void Pause(bool pause);
    virtual void Close() { status = Kel::Status::Idel; }
    virtual void Default();  // back at its start
    virtual void SetActive(bool active) { Owner().SetActive(active); }

    // --- Its steps
    virtual void Compute();
    virtual void Renovate();
    virtual void Transition(float at) = 0;
    virtual void Completed();
    virtual float Format(bool forward, float step) const;

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnFrame(float) override { Renovate(); }
};
