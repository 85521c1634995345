#pragma once

// The frame in which a character speaks or thinks: the blocks `stage-dialog` and `stage-think`.

#include "engine/ui/Image.h"
#include "story/stage/frames/StoryFrame.h"

class OviCharacterDialog : public StoryFrame {
    CLASS_TYPE(OviCharacterDialog)
    CLASS_FIELDS((engine::Ref<engine::Label>, nameText), (engine::Ref<OviTypewriterWidget>, dialogText))

public:
    bool isDialog = true;  // else it holds thoughts

    void Init();
    void SetName(const std::string& name);  // no tag in it is obeyed
    engine::Image* nameImage() const;       // the plate

    void PlayDialog(const std::string& text, core::Delegate<void()> callback);  // when it has been typed
    void CompleteCurrentDialog();
    void RefreshUIFrame(const std::string& text);  // fits the frame to it and types it anew

    // The callbacks run at once: nobody waits for a frame to slide.
    void ShowFromLeft(core::Delegate<void()> callback);
    void ShowFromRight(core::Delegate<void()> callback);
    void HideToLeft();
    void HideToRight();
    void Hide();  // at once
    void AnimationCompleteEvent(const std::string& clipName);

    void ReplaceFont();
    void ChangeFrameColor();

protected:
    OviTypewriterWidget& Typewriter() const override { return *dialogText; }
    float MarginAround(float) const override { return isDialog ? 110 : 150; }
    void OnCreate() override;

private:
    void Play(std::string_view clip);
    void SlideIn(std::string_view clip, const core::Delegate<void()>& callback);
};
