/*
 * Defines the calls of the frame in which a character's line stands and registers it as a
 * StoryFrame. The bodies here leave all state alone: callbacks given to PlayDialog, ShowFromLeft
 * or ShowFromRight are not run, and nameImage returns null, so callers must test it.
 */
#include "story/stage/OviCharacterDialog.h"

void OviCharacterDialog::Init() {}
void OviCharacterDialog::SetName(const std::string& name) {}
engine::Image* OviCharacterDialog::nameImage() const { return {}; }
void OviCharacterDialog::PlayDialog(const std::string& text, core::Delegate<void()> callback) {}
void OviCharacterDialog::CompleteCurrentDialog() {}
void OviCharacterDialog::ShowFromLeft(core::Delegate<void()> callback) {}
void OviCharacterDialog::ShowFromRight(core::Delegate<void()> callback) {}
void OviCharacterDialog::HideToLeft() {}
void OviCharacterDialog::HideToRight() {}
void OviCharacterDialog::Hide() {}
void OviCharacterDialog::AnimationCompleteEvent(const std::string& clipName) {}
void OviCharacterDialog::ReplaceFont() {}
void OviCharacterDialog::ChangeFrameColor() {}
void OviCharacterDialog::OnCreate() {}
void OviCharacterDialog::OnDisable() {}
void OviCharacterDialog::Play(std::string_view clip) {}
CLASS_MEMBERS(OviCharacterDialog, StoryFrame)
