#pragma once

// What the frames of speech, thought and narration share: a typed text, a list of choices below it, and their place.
//
// A frame hangs at its usual height over the foot of the stage and grows downwards. When that would come too low it
// rises, but never over a face. What does not fit even then is set smaller, and at last scrolls.

#include <string>

#include "engine/anim/Tween.h"
#include "story/stage/choices/SelectBranchMono.h"
#include "story/stage/fitting/OverflowView.h"
#include "story/stage/frames/OviTypewriterWidget.h"

class StoryFrame : public engine::Component {
    CLASS_TYPE(StoryFrame)
    CLASS_FIELDS((engine::Ref<OverflowView>, textWindow, choiceWindow), (engine::Ref<TextSelectBranchMono>, branch))

public:
    // Of its upper rim and of the last choice, over the foot of the stage; a long list may come lower.
    float usualTop = 650, highestTop = 1130, choicesFoot = 156, lowestChoicesFoot = 112;

    // Takes the size and place for this text, and shows none of it yet.
    void ForceUpdateFrameSize(const std::string& text);
    // Its list has choices of this height to show; 0: none any more.
    void MakeRoomForChoices(float height);
    bool playing() const { return Typewriter().playing; }
    float Top() const { return top; }  // which it has, or rises to

protected:
    virtual OviTypewriterWidget& Typewriter() const = 0;
    virtual float MarginAround(float textHeight) const = 0;
    virtual bool HasBox() const { return true; }  // else there are only its choices
    // Gives the text its own size again; before another font is put on it.
    void UndoShrinking();
    void TintCountdown(engine::Color color);
    void OnLateFrame(float dt) override;

private:
    void Arrange();
    float FitText(float room);
    void Rise();

    float choicesHeight = 0, top = 0;
    std::optional<engine::TextStyle> unshrunk;
    engine::TweenHandle rising;
};
