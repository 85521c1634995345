/*
 * Decides from the angle of a drag whether a scroll view keeps it or gives it to the one around
 * it. The carousels use the same HandOver.
 */
#include "ui/lists/ScrollRectPro.h"

#include <cmath>
#include <numbers>

#include "engine/Engine.h"

// --- ScrollUtils

float ScrollUtils::Measure(engine::Vec2 delta) {
    // The angle runs from 0 (up) to 180 (down), with left and right alike: {10, 0} gives 90, {10,
    // 10} gives 45.
    const double radians = std::atan2(std::abs(static_cast<double>(delta.x)), static_cast<double>(delta.y));
    return angle = static_cast<float>(radians * 180 / std::numbers::pi);
}

// Measure has to come first, as it sets the angle that the second half reads.
bool ScrollUtils::Horizontal(engine::Vec2 delta) { return Measure(delta) > Min && angle < Max; }
bool ScrollUtils::Vertical(engine::Vec2 delta) { return Measure(delta) < Min || angle > Max; }

bool ScrollUtils::HandOver(const engine::Ref<engine::ScrollView>& outer) {
    if (outer) engine::Engine::Get().pointers->HandOver(outer->Owner());
    return bool(outer);
}

// --- ScrollRectPro

void ScrollRectPro::OnStart() {
    if (!multiScroll) multiScroll = GetMultiScroll();
}

engine::ScrollView* ScrollRectPro::GetMultiScroll() const {
    // Starts at the parent, so that it can't find this view itself.
    return Owner().Parent() ? Owner().Parent()->GetInParents<engine::ScrollView>() : nullptr;
}

void ScrollRectPro::BeginDrag(engine::Pointer& pointer) {
    const engine::Vec2 way = pointer.position - pointer.pressPosition;
    if (horizontal || vertical)
        ctrl = (horizontal ? ScrollUtils::Horizontal(way) : ScrollUtils::Vertical(way)) ? ScrollCtrl::Single
                                                                                        : ScrollCtrl::Multi;
    // Without an outer view the drag stays here, whatever its way.
    if (ctrl == ScrollCtrl::Single || !ScrollUtils::HandOver(multiScroll)) ScrollView::BeginDrag(pointer);
}

CLASS_MEMBERS(ScrollUtils, core::Object, Min, Max, angle, Horizontal, Vertical)
CLASS_MEMBERS(ScrollRectPro, engine::ScrollView, multiScroll, ctrl, GetMultiScroll)
