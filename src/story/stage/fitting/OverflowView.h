#pragma once

// A window on a text or a list that nearly always fits into it. Then it is not there: it cuts nothing off and lets
// touches through to the story. Only around more than it has room for does it become something to scroll, and
// its child "bar" tells how much more there is.

#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"

class OverflowView : public engine::ScrollView {
    CLASS_TYPE(OverflowView)

public:
    bool passesTaps = false;  // a tap on it still is one on the stage

    // Becomes as high as its content, or as the room, but cuts no line of a text; shows the beginning.
    void Fit(float contentHeight, float room);
    bool Overflows() const { return overflows; }
    bool HidesEnd() const;
    void PageOn();  // brings the lines below the view into it
    // Scrolls on until so much of the content, from its top, has been in view.
    void Reach(float depth);
    void Follow(const engine::Label& typed);  // brings the last word that is seen of it into view

    unsigned Handles() const override { return ScrollView::Handles() | (passesTaps ? Press | Click : 0u); }
    void PointerClick(engine::Pointer&) override;
    void BeginDrag(engine::Pointer&) override;

protected:
    void OnCreate() override;
    void MoveContent(engine::Vec2 position) override;

private:
    void ShowOverflow();
    bool overflows = false;
    float line = 1, page = 0;  // a line's height; where the view lies, or comes to lie, after the last PageOn
    float dragFrom = 0;        // where it lay when the finger began to move it
    int followed = 0;          // characters
};
