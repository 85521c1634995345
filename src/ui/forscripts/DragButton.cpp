/*
 * Clicks when the summed moves of a drag go far enough along one axis.
 */
#include "ui/forscripts/DragButton.h"

#include <cmath>

void DragButton::EndDrag(engine::Pointer&) {
    const float way = axis == Axis::Horizontal ? vector.x : vector.y;
    // With spring 50, a way of -60 clicks only if reverse is set; exactly 50 does not.
    if ((reverse ? std::abs(way) : way) > spring) onClick();
}

CLASS_MEMBERS(DragButton, engine::Component, axis, reverse, spring, vector, onClick)
