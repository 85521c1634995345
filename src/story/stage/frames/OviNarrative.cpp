/*
 * Fades the narration box in and out and hands its text to the typewriter. Show and Hide both go
 * through Fade, which keeps a single callback and either plays a clip or sets the alpha at once;
 * both ways end in AnimationCompleteEvent. RefreshUIFrame gives the box its size for a text, and
 * ShowNarrative types it, with a callback that the typewriter keeps apart from that of the fade.
 */
#include "story/stage/frames/OviNarrative.h"

#include "engine/anim/Animator.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ui/ZelGameUILogic.h"

void OviNarrative::OnCreate() {
    // An end that was still owed for an earlier clip is not that of the running one.
    Owner().GetOrAdd<engine::Animator>().onEnd.Add(this, [this](const std::string& clip) {
        if (!Owner().GetOrAdd<engine::Animator>().Playing()) AnimationCompleteEvent(clip);
    });
}

void OviNarrative::Init() {
    _callback = {};
    Owner().GetOrAdd<engine::Animator>().Stop();
    Owner().SetActive(false);
    engine::SetAlphaOf(Owner(), 0);
    branch->Init();
    narrativeText->Init();
}

void OviNarrative::Fade(float alpha, std::string_view clip, core::Delegate<void()> callback) {
    auto& animator = Owner().GetOrAdd<engine::Animator>();
    _callback = std::move(callback);
    // The clip is not started again. The new callback has already replaced the earlier one, which
    // is dropped without a call.
    if (animator.Current() == clip) return;
    if (engine::AlphaOf(Owner()) != alpha && Owner().Active()) {
        animator.Play(clip);
        return;
    }
    // The alpha is right already, or the box is switched off. A clip still running the other way
    // would go on changing the alpha, so it is stopped first.
    animator.Stop();
    engine::SetAlphaOf(Owner(), alpha);
    AnimationCompleteEvent(std::string(clip));
}

void OviNarrative::Show(core::Delegate<void()> callback) { Fade(1, "Show", std::move(callback)); }
void OviNarrative::Hide(core::Delegate<void()> callback) { Fade(0, "Hide", std::move(callback)); }
// The member is emptied before the call, so a callback that starts the next fade can store its own
// there.
void OviNarrative::AnimationCompleteEvent(const std::string&) { std::exchange(_callback, {})(); }

void OviNarrative::ShowNarrative(const std::string& text, core::Delegate<void()> callback) {
    narrativeText->complete = std::move(callback);
    narrativeText->PlayText(text);
}

void OviNarrative::CompleteCurrentNarrative() { narrativeText->CompleteCurrentText(); }

void OviNarrative::RefreshUIFrame(const std::string& text, bool replay) {
    ForceUpdateFrameSize(text);
    if (replay) narrativeText->PlayText(text);
}

void OviNarrative::ReplaceFont() {
    // This comes before the new font: otherwise the size kept from the old one would be put over
    // it at the next fitting.
    UndoShrinking();
    ZelGameFontLogic::SetFontsDataByPos(&narrativeText->Text(), FontSettingPos::MainNarrativeText);
}

void OviNarrative::ChangeFrameColor() {
    const UIFrameData* const style = ZelGameUILogic::currentUIFrameData.get();
    if (!style || !style->GetSpriteByPos(UIFrameData::UIFramePos::Narrative)) return;
    style->Apply(UIFrameData::UIFramePos::Narrative, Get<engine::Image>());
    TintCountdown(style->color);
}

CLASS_MEMBERS(OviNarrative, StoryFrame, Init, Show, Hide, AnimationCompleteEvent, ShowNarrative,
              CompleteCurrentNarrative, OVERLOAD(RefreshUIFrame, void()),
              OVERLOAD(RefreshUIFrame, void(const std::string&, bool)), ReplaceFont, ChangeFrameColor)
