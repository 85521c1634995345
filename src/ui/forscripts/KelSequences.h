#pragma once

// Animations one after the other.

#include <vector>

#include "engine/ui/Graphic.h"
#include "ui/forscripts/KelValues.h"
#include "ui/kel/KelBase.h"

// Plays Kel animations in turn. It takes over their onCompleted.
class KelController : public engine::Component {
    CLASS_TYPE(KelController)

public:
    bool enable = false;  // it begins whenever it is switched on
    std::vector<engine::Ref<KelBase>> sams;
    core::Signal<> onCompleted{"KelController.onCompleted"};
    engine::Ref<KelBase> current;
    int index = 0;

    void Begin();
    void Next();
    void Break();

protected:
    void OnEnable() override;
};

// A pose.
struct KelInformation {
    STRUCT_TYPE(KelInformation)

    engine::Vec3 position, rotation, scale;
    engine::Color color;
    float alpha = 1;
};

// Moves one object from a pose to another.
struct SegmentAnimation {
    STRUCT_TYPE(SegmentAnimation)

    engine::Ref<engine::RectTransform> target;
    engine::Ref<engine::Graphic> graphic;
    KelInformation origin, destination;
    engine::Curve curve;
    float speed = 0, progress = 0;
    bool graphicChanged = false;  // the poses differ in colour or alpha
    engine::Color color;          // the one that it set last

    SegmentAnimation& Init();
    void Transition(float step);
    void SetTarget(engine::RectTransform* transform);
};

class KelSegment : public engine::Component {
    CLASS_TYPE(KelSegment)

public:
    core::Delegate<void()> onCompleted;
    std::vector<SegmentAnimation> animations;
    bool enable = false;  // it begins whenever it is switched on
    int index = 0;
    float step = 0;
    SegmentAnimation* current();  // null before the first and after the last

    KelStatus Status() const { return _status; }
    void SetStatus(KelStatus status);

    void StartUp();
    void Next();
    void Stop() { _status = KelStatus::Idel; }
    void Relevance();  // each animation takes the child of its number

protected:
    void OnEnable() override;
    void OnFrame(float dt) override;

private:
    KelStatus _status = KelStatus::Idel;
};
