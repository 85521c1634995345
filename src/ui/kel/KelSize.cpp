#include "ui/kel/KelSize.h"

#include <algorithm>

engine::Vec2 Vector2Interval::Lerp(float t) const { return origin + (destination - origin) * std::clamp(t, 0.f, 1.f); }

void KelSize::Transition(float at) {
    progress = curve(at);
    const engine::Vec2 now = size.Lerp(progress);
    vector = {now.x, now.y, 0};
    if (!target) return;
    if (axis != Kel::Axis::Vertical) target->SetSize(engine::Axis::Horizontal, now.x);
    if (axis != Kel::Axis::Horizontal) target->SetSize(engine::Axis::Vertical, now.y);
}

CLASS_MEMBERS(Vector2Interval, void, origin, destination, Lerp)
CLASS_MEMBERS(KelSize, KelBase, axis, size, Revise)
