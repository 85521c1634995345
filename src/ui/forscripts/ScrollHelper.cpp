/*
 * Watches a scroll view and signals when its content is held past an end. OnValueChanged sets
 * status at each scroll change, and OnFrame adds up time while status is not Idle. Once timer
 * exceeds duration it fires onTop or onBottom. Coming back within the ends clears timer, so only
 * an unbroken hold counts.
 */
#include "ui/forscripts/ScrollHelper.h"

#include <utility>

#include "ui/UIManager.h"

void ScrollHelper::OnStart() {
    if (!scroll) scroll = Get<engine::ScrollView>();
    if (UI::UIManager::instance) resolution = UI::UIManager::instance->Resolution();
    if (scroll) scroll->onChange.Add(this, &ScrollHelper::OnValueChanged);
}

void ScrollHelper::OnValueChanged(engine::Vec2 position) {
    using enum ScrollStatus;
    if (scroll->vertical)
        status = position.y > 1 && OverTop() ? Top : position.y < 0 && OverBottom() ? Bottom : Idle;
    else
        status = position.x > 1 && OverLeft() ? Left : position.x < 0 && OverRight() ? Right : Idle;
    if (status == Idle) timer = 0;
}

void ScrollHelper::OnFrame(float dt) {
    if (status == ScrollStatus::Idle) return;
    timer += dt;
    if (timer <= duration) return;
    // Idle is set before the signal goes out, so a hold fires once until another scroll change
    // sets status again. Left shares onTop, and Right shares onBottom.
    const ScrollStatus end = std::exchange(status, ScrollStatus::Idle);
    timer = 0;
    end == ScrollStatus::Top || end == ScrollStatus::Left ? onTop() : onBottom();
}

CLASS_MEMBERS(ScrollHelper, engine::Component, scroll, space, duration, onTop, onBottom, resolution, timer, status,
              OnValueChanged, PROPERTY(OverTop), PROPERTY(OverBottom), PROPERTY(OverLeft), PROPERTY(OverRight))
