/*
 * Defines the calls of the narration frame and registers it as a StoryFrame; the bodies here
 * change nothing and do not run the callbacks given to Show, Hide, ShowNarrative or Fade.
 */
#include "story/stage/OviNarrative.h"

void OviNarrative::Init() {}
void OviNarrative::Show(core::Delegate<void()> callback) {}
void OviNarrative::Hide(core::Delegate<void()> callback) {}
void OviNarrative::AnimationCompleteEvent(const std::string& clipName) {}
void OviNarrative::ShowNarrative(const std::string& text, core::Delegate<void()> callback) {}
void OviNarrative::CompleteCurrentNarrative() {}
void OviNarrative::RefreshUIFrame(const std::string& text, bool replay) {}
void OviNarrative::ReplaceFont() {}
void OviNarrative::ChangeFrameColor() {}
void OviNarrative::OnCreate() {}
void OviNarrative::Fade(float alpha, std::string_view clip, core::Delegate<void()> callback) {}
CLASS_MEMBERS(OviNarrative, StoryFrame)
