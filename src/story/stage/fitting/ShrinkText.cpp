/*
 * Shrinks a label's font in steps of 2, and its line height in proportion, until the text fits or
 * another step would pass the smallest size.
 */
#include "story/stage/fitting/ShrinkText.h"

#include "engine/ui/Label.h"

void ShrinkText(engine::Label& label, float height, float smallest) {
    constexpr float kStep = 2;
    // Size 40 with lines of 50 gives 1.25, so size 38 gets 47.5.
    const float leading = label.LineHeight() / label.FontSize();
    while (label.FontSize() - kStep >= smallest && label.PreferredHeight() > height) {
        label.SetFontSize(label.FontSize() - kStep);
        label.SetLineHeight(label.FontSize() * leading);
    }
}

void ShrinkTextIntoPlace(engine::Label& label, float smallest) {
    const float height = label.Transform().Height();
    label.SetStyleName(label.StyleName());  // its own size again
    // An old line limit would distort the height measured next.
    label.SetMaxLines(0);
    ShrinkText(label, height, smallest);
    label.SetMaxLines(std::max(1, static_cast<int>(height / label.LineHeight())));
}
