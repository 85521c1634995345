/*
 * Sets the width, the height or both to a place between the two ends of size.
 */
#include "ui/kel/KelSize.h"

void KelSize::Transition(float at) {
    progress = curve(at);
    // Lerp limits progress to 0 to 1, so a curve that overshoots cannot take the size past its
    // ends.
    const engine::Vec2 now = size.Lerp(progress);
    vector = {now.x, now.y, 0};
    if (!target) return;
    if (axis != Kel::Axis::Vertical) target->SetSize(engine::Axis::Horizontal, now.x);
    if (axis != Kel::Axis::Horizontal) target->SetSize(engine::Axis::Vertical, now.y);
}

CLASS_MEMBERS(KelSize, KelBase, axis, size, Revise)
