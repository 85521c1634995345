/*
 * Turns drags, wheel steps and calls such as Show into new anchored positions of the content.
 * Measure brings content and view into the viewport's units, and Overshoot derives from that the
 * way back to a valid place, which the movers add to their own step. Dragged and Wheeled move at
 * once; an animated Show and a released drag leave a distance or a velocity, which Glide uses up
 * in OnLateFrame. That method also measures the speed of a drag, so it renews `last` after the
 * movement.
 */
#include "engine/ui/ScrollView.h"

#include <algorithm>
#include <cmath>

#include "engine/Engine.h"
#include "engine/ui/LayoutGroup.h"
#include "engine/ui/TouchArea.h"

namespace engine {

CLASS_MEMBERS(ScrollView, Component, content, viewport, horizontal, vertical, elastic, inertia, elasticity,
              deceleration, onChange, StopMovement, ACCESSOR(normalized, Normalized, SetNormalized))

namespace {
constexpr float kWheelUnits = 120;
constexpr float kSlowest = 10;  // units a second; slower is standing still
constexpr float kShowSeconds = 0.15f;

// Pulled over an end, the content follows the finger less and less, up to the size of the view.
float Rubber(float over, float size) {
    if (size <= 0) return 0;
    // The factor nears 1 but does not pass it, so the size is the limit: 100 over in a view of 400
    // gives 1 - 1 / 1.1375, about 0.12, or 48 units.
    return (1 - 1 / (std::abs(over) * 0.55f / size + 1)) * size * (over < 0 ? -1.f : 1.f);
}

bool IsSideways(Vec2 way) { return std::abs(way.x) > std::abs(way.y); }
}  // namespace

// Uses the exact solution for the time dt, so the result hardly depends on the frame rate. From
// rest 100 at speed 0, with 0.1 seconds and dt 0.05, omega is 20 and decay 0.37: about 74 remain,
// 26 are returned and the speed becomes 736.
float ScrollView::Spring(float& rest, float& speed, float seconds, float dt) {
    const float omega = 2 / std::max(0.0001f, seconds), decay = std::exp(-omega * dt);
    const float before = rest, pull = (speed - omega * rest) * dt;  // `speed` counts towards the goal
    rest = (before - pull) * decay;
    speed = (speed - omega * pull) * decay;
    return before - rest;
}

void ScrollView::OnCreate() {
    if (!viewport) viewport = Transform();
    if (!content && !viewport->Owner().Children().empty()) {
        content = viewport->Owner().Children().front()->Transform();
    }
    // A finger may start between the rows as well.
    if (Graphic* own = Owner().Has().graphic) {
        own->touch = true;
    } else {
        Owner().Add<TouchArea>();
    }
    if (content) last = told = content->AnchoredPosition();
}

void ScrollView::OnDisable() {
    dragging = false;
    StopMovement();
}

void ScrollView::StopMovement() {
    velocity = {};
    showing = false;
}

// --- Places

ScrollView::Areas ScrollView::Measure() const {
    Areas areas;
    areas.view = viewport->LocalRect();
    const bool direct = content->Owner().Parent() == &viewport->Owner();
    const Affine place = direct ? content->ToParent() : viewport->ToWorld().Inverse() * content->ToWorld();
    areas.content = Around(place, content->LocalRect());
    areas.room = areas.content.Size() - areas.view.Size();
    const Vec2 point = content->GrowthPoint();
    // A smaller content is enlarged to the view about its growth point, so Overshoot needs no case
    // for it. With a view of 400, a content of 300 and a point of 1 in height, y drops by 100 and
    // the top edge stays.
    if (areas.room.x < 0) {
        areas.content.x += areas.room.x * point.x;
        areas.content.width = areas.view.width;
    }
    if (areas.room.y < 0) {
        areas.content.y += areas.room.y * point.y;
        areas.content.height = areas.view.height;
    }
    areas.room = {std::max(0.f, areas.room.x), std::max(0.f, areas.room.y)};
    return areas;
}

Vec2 ScrollView::Overshoot(Vec2 moved) const {
    const Areas areas = Measure();
    // At most one end can gape, since Measure makes the content no smaller than the view. A view
    // from 0 to 400 and a content from 50 to 650 give -50.
    auto along = [](float viewMin, float viewMax, float min, float max) {
        if (min > viewMin) return viewMin - min;
        return max < viewMax ? viewMax - max : 0;
    };
    const Rect &view = areas.view, &at = areas.content;
    return OnAxes({along(view.x, view.Right(), at.x + moved.x, at.Right() + moved.x),
                   along(view.y, view.Top(), at.y + moved.y, at.Top() + moved.y)});
}

Vec2 ScrollView::Normalized() const {
    if (!content || !viewport) return {0, 1};
    const Areas areas = Measure();
    auto share = [](float distance, float room, float view) {
        // Without room the view's size is the measure, so a pull still shows as a share; the
        // minimum of 1 prevents a division by zero. With 600 of room and the content's top 150
        // above the view's, y is 0.75.
        return distance / std::max(1.f, room > 0 ? room : view);
    };
    return {share(areas.view.x - areas.content.x, areas.room.x, areas.view.width),
            1 - share(areas.content.Top() - areas.view.Top(), areas.room.y, areas.view.height)};
}

void ScrollView::SetNormalized(Vec2 value) {
    if (!content || !viewport) return;
    // Pending layout changes come first, because they may alter the content's size, from which the
    // room is taken.
    if (LayoutGroup* group = content->Owner().Has().layout) group->Settle();
    StopMovement();
    const Areas areas = Measure();
    const Vec2 wanted{areas.view.x - value.x * areas.room.x, areas.view.Top() + (1 - value.y) * areas.room.y};
    MoveContent(content->AnchoredPosition() + OnAxes(wanted - Vec2{areas.content.x, areas.content.Top()}));
}

void ScrollView::MoveContent(Vec2 position) { content->SetAnchoredPosition(position); }

void ScrollView::Show(RectTransform& part, bool animated) {
    if (!content || !viewport) return;
    if (LayoutGroup* group = content->Owner().Has().layout) group->Settle();
    const Rect view = viewport->LocalRect();
    const Rect at = Around(viewport->ToWorld().Inverse() * part.ToWorld(), part.LocalRect());
    // The nearest place at which all of it is seen, or its beginning when it is too large.
    auto along = [](float before, float behind) {
        // A part from 350 to 450 in a view from 0 to 400 moves by -50; one from 100 to 600 moves
        // by -100 rather than -200, so its beginning stays in view.
        return before > 0 ? before : std::max(before, std::min(0.f, behind));
    };
    Vec2 way{along(view.x - at.x, view.Right() - at.Right()), -along(at.Top() - view.Top(), at.y - view.y)};
    way = OnAxes(way);
    way = way + Overshoot(way);
    if (animated) return GlideBy(way);
    StopMovement();
    MoveContent(content->AnchoredPosition() + way);
}

void ScrollView::GlideBy(Vec2 way) {
    StopMovement();
    showing = way != Vec2{};
    toGo = way;
}

// --- Fingers

ScrollView* ScrollView::Outer(bool sideways) const {
    for (SceneObject* each = Owner().Parent(); each; each = each->Parent()) {
        auto* view = each->Get<ScrollView>();
        if (view && view->ActiveAndEnabled() && (sideways ? view->horizontal : view->vertical)) return view;
    }
    return nullptr;
}

bool ScrollView::HasRoom(bool sideways) const {
    if (!(sideways ? horizontal : vertical) || !content || !viewport) return false;
    const Vec2 room = Measure().room;
    return (sideways ? room.x : room.y) > 0;
}

void ScrollView::BeginDrag(Pointer& pointer) {
    const bool sideways = IsSideways(pointer.position - pointer.pressPosition);
    // Decided before any state is set, so a drag that is handed on leaves this view as it was.
    // When no outer view is found, the drag stays here even without room.
    if (ScrollView* outer = HasRoom(sideways) ? nullptr : Outer(sideways)) {
        return Engine::Get().pointers->HandOver(outer->Owner());
    }
    if (!content || !viewport) return;
    StopMovement();
    dragging = true;
    dragStart = viewport->ToLocal(pointer.position);
    contentStart = last = content->AnchoredPosition();
}

void ScrollView::Dragged(Pointer& pointer) {
    if (!dragging || !content || !viewport) return;
    const Vec2 now = content->AnchoredPosition();
    Vec2 position = contentStart + OnAxes(viewport->ToLocal(pointer.position) - dragStart);
    // The position is worked out from the start of the drag, while Overshoot counts from the
    // present place, hence the difference. Adding `over` puts the content at its end; subtracting
    // Rubber lets part of the pull through.
    const Vec2 over = Overshoot(position - now);
    position = position + over;
    if (elastic) {
        const Vec2 size = viewport->Size();
        position = position - Vec2{Rubber(over.x, size.x), Rubber(over.y, size.y)};
    }
    MoveContent(position);
}

void ScrollView::EndDrag(Pointer&) {
    dragging = false;
    if (!inertia) velocity = {};
}

void ScrollView::Wheeled(Pointer& pointer, Vec2 steps) {
    const bool sideways = IsSideways(steps);
    if (ScrollView* outer = HasRoom(sideways) ? nullptr : Outer(sideways)) return outer->Wheeled(pointer, steps);
    if (!content || !viewport) return;
    // A row that stands alone also takes the steps of an ordinary wheel.
    const Vec2 way = OnAxes({vertical ? -steps.x : steps.y - steps.x, -steps.y}) * kWheelUnits;
    StopMovement();
    MoveContent(content->AnchoredPosition() + way + Overshoot(way));
}

// --- On its own

void ScrollView::Glide(float dt) {
    Vec2 way;
    if (showing) {
        way = {Spring(toGo.x, velocity.x, kShowSeconds, dt), Spring(toGo.y, velocity.y, kShowSeconds, dt)};
        // The spring only nears its goal, so the last bit is added whole and the movement ends
        // there.
        if (toGo.Length() < 0.5f) {
            way = way + toGo;
            StopMovement();
        }
        return MoveContent(content->AnchoredPosition() + way);
    }
    const Vec2 over = Overshoot();
    if (over == Vec2{} && velocity == Vec2{}) return;
    auto along = [&](float rest, float& speed) {
        if (rest != 0 && elastic) {
            const float step = Spring(rest, speed, elasticity, dt);
            if (std::abs(rest) >= 0.5f) return step;
            speed = 0;
            return step + rest;
        }
        // The power of dt ties the loss to time, not to frames: with the default, 1000 units a
        // second fall to 135 after one second and end after about 2.3.
        speed *= std::pow(deceleration, dt);
        if (std::abs(speed) < kSlowest) speed = 0;
        return speed * dt;
    };
    way = {along(over.x, velocity.x), along(over.y, velocity.y)};
    if (!elastic) way = way + Overshoot(way);
    MoveContent(content->AnchoredPosition() + way);
}

void ScrollView::OnLateFrame(float dt) {
    if (!content || !viewport || dt <= 0) return;
    const Pointers& pointers = *Engine::Get().pointers;
    if (dragging) {
        // The speed of the last few frames, so that one uneven frame does not throw the list.
        const Vec2 now = (content->AnchoredPosition() - last) * (1 / dt);
        velocity = Lerp(velocity, now, std::min(1.f, dt * 10));
    } else {
        const bool held = (velocity != Vec2{} || showing) && pointers.PressedNow();
        // A touch ends the glide, but Glide still runs and brings back what lies past an end.
        if (held && viewport->WorldRect().Contains(pointers.First().position)) StopMovement();
        Glide(dt);
    }
    last = content->AnchoredPosition();
    if (last == told) return;
    told = last;
    onChange.Emit(Normalized());
}

}  // namespace engine
