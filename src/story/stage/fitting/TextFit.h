#pragma once

// A story may put any text anywhere. These two keep it in its place: they set it smaller until it fits, whenever the
// text or its font has changed.

#include <string>

#include "engine/ui/Label.h"

class OverflowView;

// For a name or a title, on the label itself. What is too long even at the smallest size ends with "…".
class TextFit : public engine::Component {
    CLASS_TYPE(TextFit)

public:
    float smallest = 34;

    void Fit();       // now, for one who has to measure it
    void Unshrink();  // gives the text its own size again; before another font is put on it
    static TextFit* Of(const engine::Label& label);  // on it or around it

protected:
    virtual engine::Label& Text() const;
    virtual float Room() const { return Transform().Height(); }
    virtual void Settle(float textHeight);
    void OnLateFrame(float dt) override;

private:
    std::string fitted;
    engine::TextStyle own, shown;
};

// For the story's own words, of which none may be lost: at the smallest size they scroll, and follow a typewriter. It
// is the block `story-text`, around a label.
class StoryText : public TextFit {
    CLASS_TYPE(StoryText)

public:
    float upTo = 0;  // it is as high as its text, up to this; 0: it keeps its rectangle

protected:
    engine::Label& Text() const override;
    float Room() const override { return upTo > 0 ? upTo : Transform().Height(); }
    void Settle(float textHeight) override;
    void OnLateFrame(float dt) override;

private:
    OverflowView& Window() const;
};
