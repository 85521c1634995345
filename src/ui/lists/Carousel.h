#pragma once

// What both carousels share: their axis, and the finger.

#include "ui/lists/ScrollRectPro.h"

class Carousel : public engine::Component, public engine::PointerHandler {
    CLASS_TYPE(Carousel)

public:
    CLASS_ENUM(Direction, None = 0, Horizontal = 1, Vertical = 2)

    Direction direction = Direction::None;
    engine::Vec2 center;  // where the current cell rests
    float spring = 30;    // a shorter drag turns no page
    bool multi = false;   // a drag across its axis is for the scroll view around it
    bool Lock = false;    // against drags
    engine::Vec2 cell;    // from one cell to the next
    engine::Vec2 space;   // the least and the greatest place of a cell; beyond one it comes back at the other

    unsigned Handles() const override { return PointerHandler::Drag; }
    void BeginDrag(engine::Pointer& pointer) override;
    void Dragged(engine::Pointer& pointer) override;
    void EndDrag(engine::Pointer&) override { OnEndDrag(); }

    // The same without a finger; `delta` is how far it has moved.
    virtual void OnBeginDrag(engine::Vec2 delta) = 0;
    virtual void OnDrag(engine::Vec2 delta) = 0;
    virtual void OnEndDrag() = 0;

protected:
    void OnCreate() override;

    float Along(engine::Vec2 value) const { return direction == Direction::Vertical ? value.y : value.x; }
    engine::Vec2 OnAxis(engine::Vec2 value) const;
    bool RunsAlong(engine::Vec2 delta) const;
    // Brings a place back into `space`. Returns how often it went round: above 0 when it had passed the greatest place.
    int Wrap(engine::Vec2& position) const;

private:
    engine::Vec2 finger;
};
