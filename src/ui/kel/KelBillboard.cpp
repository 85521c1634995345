/*
 * Measures how far the picture stands out beyond the window and slides it between the two ends.
 * Unless it runs once, it begins the next round by itself.
 */
#include "ui/kel/KelBillboard.h"

void KelBillboard::Compute() {
    if (!target) target = Transform();
    engine::Vec2 way = viewPort ? (target->Size() - viewPort->Size()) * 0.5f : engine::Vec2{};
    if (axis == Kel::Axis::Horizontal) way.y = 0;
    if (axis == Kel::Axis::Vertical) way.x = 0;
    // A picture 1000 wide in a window of 600 moves from 200 to -200.
    position = {{way, -way}};
    // Places the picture before onBegin is raised, so that listeners find it at its start.
    Transition(Format(forward, 0));
    KelBase::Compute();
}

void KelBillboard::Transition(float at) {
    progress = curve(at);
    vector = position.Lerp(progress);
    if (target) target->SetLocalPosition(vector);
}

void KelBillboard::Completed() {
    // The other kinds stay in Transition and do not raise onCompleted.
    if (circle == Kel::Circle::Once) return KelBase::Completed();
    step = 0;
    if (circle == Kel::Circle::PingPong) forward = !forward;
}

CLASS_MEMBERS(KelBillboard, KelBase, axis, circle, viewPort, position)
