#pragma once

// The box in which the story itself speaks: the block `stage-narration`. Its stage switches it on before Show and off
// after Hide.

#include "story/stage/frames/StoryFrame.h"

class OviNarrative : public StoryFrame {
    CLASS_TYPE(OviNarrative)
    CLASS_FIELDS((engine::Ref<OviTypewriterWidget>, narrativeText))

public:
    void Init();

    // The callback runs when the box has faded in or out, or at once when it has nothing to do.
    void Show(core::Delegate<void()> callback);
    void Hide(core::Delegate<void()> callback);
    void AnimationCompleteEvent(const std::string& clipName);

    void ShowNarrative(const std::string& text, core::Delegate<void()> callback);  // when it has been typed
    void CompleteCurrentNarrative();

    void RefreshUIFrame() {}
    void RefreshUIFrame(const std::string& text, bool replay);
    void ReplaceFont();
    void ChangeFrameColor();

protected:
    OviTypewriterWidget& Typewriter() const override { return *narrativeText; }
    float MarginAround(float textHeight) const override { return textHeight < 60 ? 100 : 60; }
    bool HasBox() const override { return !narrativeText->Text().Text().empty(); }
    void OnCreate() override;

private:
    void Fade(float alpha, std::string_view clip, core::Delegate<void()> callback);
    core::Delegate<void()> _callback;
};
