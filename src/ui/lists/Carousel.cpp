/*
 * Turns the finger's movement into distances in the carousel's own coordinates and does the
 * arithmetic on its axis. Subclasses receive the drag through OnBeginDrag, OnDrag and OnEndDrag,
 * and use Wrap to let cells that leave at one end come back at the other.
 */
#include "ui/lists/Carousel.h"

#include <cmath>

#include "engine/ui/TouchArea.h"

void Carousel::OnCreate() {
    // A finger may start between the cells as well.
    if (!Owner().Has().graphic) Owner().Add<engine::TouchArea>();
}

void Carousel::BeginDrag(engine::Pointer& pointer) {
    finger = Transform().ToLocal(pointer.position);
    // Hands over the whole way since the press, in the pointer's coordinates; Dragged sends local
    // distances.
    OnBeginDrag(pointer.position - pointer.pressPosition);
}

void Carousel::Dragged(engine::Pointer& pointer) {
    // finger takes the new place while before keeps the old one, so the difference is the movement
    // since the last call.
    const engine::Vec2 before = std::exchange(finger, Transform().ToLocal(pointer.position));
    OnDrag(finger - before);
}

engine::Vec2 Carousel::OnAxis(engine::Vec2 value) const {
    return {direction == Direction::Vertical ? 0 : value.x, direction == Direction::Horizontal ? 0 : value.y};
}

bool Carousel::RunsAlong(engine::Vec2 delta) const {
    if (direction == Direction::None) return true;
    return direction == Direction::Horizontal ? ScrollUtils::Horizontal(delta) : ScrollUtils::Vertical(delta);
}

int Carousel::Wrap(engine::Vec2& position) const {
    const float length = space.y - space.x;
    // Without an axis or a length there is nothing to go round, and the division below needs a
    // length above 0.
    if (direction == Direction::None || !(length > 0)) return 0;
    float& place = direction == Direction::Vertical ? position.y : position.x;
    // With space from -300 to 300, a place of 350 gives 1 round and becomes -250; -350 gives -1
    // and becomes 250. A place exactly on a limit stays.
    const float rounds = place > space.y   ? std::ceil((place - space.y) / length)
                         : place < space.x ? std::floor((place - space.x) / length)
                                           : 0;
    place -= rounds * length;
    // A float too large for an int must not be cast, so so many rounds count as 0, though the
    // place has been moved.
    return std::abs(rounds) < 1e6f ? static_cast<int>(rounds) : 0;
}

CLASS_MEMBERS(Carousel, engine::Component, direction, center, spring, multi, Lock, cell, space, OnBeginDrag, OnDrag,
              OnEndDrag)
