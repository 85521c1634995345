/*
 * Keeps a floating window inside its root while it is dragged, and sends it to an edge when it is
 * let go. Positions are counted from the root's lower left corner. Dragged and Homing both end in
 * SetPosition, which clamps to the space within the boundary.
 */
#include "ui/touch/UISuspensionWindow.h"

#include <algorithm>

void UISuspensionWindow::OnCreate() {
    if (!target) target = Transform();
    if (!root && target->Owner().Parent()) root = target->Owner().Parent()->Transform();
}

engine::Rect UISuspensionWindow::Space() const {
    const engine::Vec2 size = root ? root->Size() : engine::Vec2{};
    // A root 1080 wide with margins of 20 and 30 leaves x from 20 to 1050. Margins wider than the
    // root give a width of 0, because the clamp needs a lower limit that is not above the upper.
    return {boundary.left, boundary.bottom, std::max(0.f, size.x - boundary.left - boundary.right),
            std::max(0.f, size.y - boundary.bottom - boundary.top)};
}

engine::Vec2 UISuspensionWindow::InRoot(const engine::Pointer& pointer) const {
    const engine::Rect area = root->LocalRect();
    // Local points are not counted from the corner, so the corner of the area is taken off.
    return root->ToLocal(pointer.position) - engine::Vec2{area.x, area.y};
}

void UISuspensionWindow::PointerClick(engine::Pointer&) {
    // A pointer that has dragged the window does not count as a click.
    if (shift.x * shift.x + shift.y * shift.y < 1e-10f) onClick();
}

void UISuspensionWindow::Dragged(engine::Pointer& pointer) {
    if (!drag || !root) return;
    shift = shift + pointer.delta;
    position = InRoot(pointer);
    SetPosition(position.x, position.y);
}

void UISuspensionWindow::EndDrag(engine::Pointer& pointer) {
    if (!drag || !root) return;
    const engine::Vec2 at = InRoot(pointer);
    Homing(at.x, at.y);
}

void UISuspensionWindow::Homing(float x, float y) {
    if (!root) return;
    const engine::Rect space = Space();
    const float nearX = x <= Center().x ? space.x : space.Right();
    const float nearY = y <= Center().y ? space.y : space.Top();
    switch (anchor) {
        case Anchors::None:
            // Stays where it was dropped, though still clamped, and onHoming is sent all the same.
            break;
        case Anchors::Horzontal:
            x = nearX;
            break;
        case Anchors::Vertical:
            y = nearY;
            break;
        case Anchors::Auto:
            // Goes to the closest edge: 30 from a side and 50 from the top moves x alone. A tie
            // moves x.
            if (std::abs(x - nearX) <= std::abs(y - nearY))
                x = nearX;
            else
                y = nearY;
            break;
        case Anchors::Right:
            x = space.Right();
            break;
    }
    SetPosition(x, y);
    onHoming();
}

void UISuspensionWindow::SetPosition(float x, float y) {
    if (!root || !target) return;
    const engine::Rect space = Space();
    // Both anchors in the corner make the anchored position count from there.
    target->SetAnchors({0, 0}, {0, 0});
    target->SetAnchoredPosition({std::clamp(x, space.x, space.Right()), std::clamp(y, space.y, space.Top())});
}

CLASS_MEMBERS(UISuspensionWindow, engine::Component, anchor, root, target, boundary, drag, shift, position, onClick,
              onHoming, Homing, SetPosition, ACCESSOR(space, Space), ACCESSOR(center, Center))
