/*
 * Drives the frame around a character's words: it sizes the name plate, hands the text to the
 * typewriter, plays the clips for coming and going, and applies the reader's font and the story's
 * frame style. Fonts change the measured width of a name, so ReplaceFont runs SetName again.
 */
#include "story/stage/frames/OviCharacterDialog.h"

#include "core/Log.h"
#include "engine/anim/Animator.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ui/ZelGameUILogic.h"

void OviCharacterDialog::OnCreate() {
    Owner().GetOrAdd<engine::Animator>().onEnd.Add(this, &OviCharacterDialog::AnimationCompleteEvent);
}

void OviCharacterDialog::Init() { dialogText->Init(); }

// The plate is the direct parent of the name label, and SetName relies on the same nesting.
engine::Image* OviCharacterDialog::nameImage() const { return nameText->Owner().Parent()->Get<engine::Image>(); }

void OviCharacterDialog::SetName(const std::string& name) {
    constexpr float kAroundName = 90, kNarrowest = 260, kWidest = 480, kAtItsEdges = 48, kSmallest = 0.6f;
    nameText->SetLiteral(name);
    const float width = nameText->PreferredWidth();
    engine::RectTransform& plate = nameText->Owner().Parent()->Transform();
    plate.Grow({std::clamp(width + kAroundName, kNarrowest, kWidest), plate.Height()});
    // The reader's font sets its size, so a long name is scaled.
    const float scale = std::clamp((kWidest - kAtItsEdges) / width, kSmallest, 1.f);
    nameText->Transform().SetLocalScale({scale, scale, 1});
    // The width is divided by the scale because the label is drawn scaled: 432 / 0.72 = 600, which
    // appears as 432 on the plate.
    nameText->Transform().SetSize(engine::Axis::Horizontal, (plate.Width() - kAtItsEdges) / scale);
    plate.Owner().SetActive(!name.empty());
}

void OviCharacterDialog::PlayDialog(const std::string& text, core::Delegate<void()> callback) {
    // Set before the typing starts, so a text that is finished at once still finds its callback.
    dialogText->complete = std::move(callback);
    dialogText->PlayText(text);
}

void OviCharacterDialog::RefreshUIFrame(const std::string& text) {
    // The frame takes its size from the whole text before the first character is typed. The
    // callback of an earlier PlayDialog is left in place.
    ForceUpdateFrameSize(text);
    dialogText->PlayText(text);
}

void OviCharacterDialog::CompleteCurrentDialog() { dialogText->CompleteCurrentText(); }

// --- Coming and going

void OviCharacterDialog::Play(std::string_view clip) { Owner().GetOrAdd<engine::Animator>().Play(clip); }

void OviCharacterDialog::SlideIn(std::string_view clip, const core::Delegate<void()>& callback) {
    Owner().SetActive(true);
    Play(clip);
    callback();
}

void OviCharacterDialog::ShowFromLeft(core::Delegate<void()> callback) { SlideIn("ShowFromLeft", callback); }
void OviCharacterDialog::ShowFromRight(core::Delegate<void()> callback) { SlideIn("ShowFromRight", callback); }
// Only plays the clip; the frame stays active until Hide is called.
void OviCharacterDialog::HideToLeft() { Play("HideToLeft"); }
void OviCharacterDialog::HideToRight() { Play("HideToRight"); }
void OviCharacterDialog::Hide() { Owner().SetActive(false); }
void OviCharacterDialog::AnimationCompleteEvent(const std::string& clipName) { core::Log::Info("{}", clipName); }

// --- Looks

void OviCharacterDialog::ReplaceFont() {
    // Has to come before the new font, or the shrunken size could be taken for the text's own.
    UndoShrinking();
    ZelGameFontLogic::SetFontsDataByPos(&dialogText->Text(), FontSettingPos::MainDialogText);
    ZelGameFontLogic::SetFontsDataByPos(nameText.Get(), FontSettingPos::MainDialogNameText);
    SetName(nameText->Text());
}

void OviCharacterDialog::ChangeFrameColor() {
    using Pos = UIFrameData::UIFramePos;
    const UIFrameData* const style = ZelGameUILogic::currentUIFrameData.get();
    if (!style) return;
    if (const engine::SceneObject* line = Owner().Child("Image"))
        style->Apply(Pos::CharacterLine, line->Get<engine::Image>());
    // Frame and name plate change only as a pair: if the style lacks either sprite, both keep
    // their look and the countdown its tint. The line above is styled regardless.
    if (!style->GetSpriteByPos(Pos::CharacterDialong) || !style->GetSpriteByPos(Pos::CharacterNameBg)) return;
    style->Apply(Pos::CharacterDialong, Get<engine::Image>());
    style->Apply(Pos::CharacterNameBg, nameImage());
    TintCountdown(style->color);
}

CLASS_MEMBERS(OviCharacterDialog, StoryFrame, isDialog, Init, SetName, PROPERTY(nameImage), PlayDialog,
              CompleteCurrentDialog, ShowFromLeft, ShowFromRight, HideToLeft, HideToRight, Hide, AnimationCompleteEvent,
              ReplaceFont, ChangeFrameColor)
