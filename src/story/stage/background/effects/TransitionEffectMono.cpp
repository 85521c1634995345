/*
 * Fades a dark image in or out and then runs the caller's action. Init puts the image on its own
 * canvas at order -1 and hides it. Both directions go through Fade, which settles a running fade
 * before starting its own.
 */
#include "story/stage/background/effects/TransitionEffectMono.h"

#include "core/Log.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"

void TransitionEffectMono::Init() {
    auto& canvas = Owner().GetOrAdd<engine::Canvas>();
    canvas.ownOrder = true;
    canvas.SetOrder(-1);
    m_Image = Get<engine::Image>();
    if (!m_Image) {
        m_Image = Owner().Add<engine::Image>();
        m_Image->SetColor({0, 0, 0, 1});
    }
    fade.Stop();
    Owner().SetActive(false);
}

void TransitionEffectMono::Cover() {
    fade.Stop();
    if (m_Image) m_Image->SetAlpha(1);
    Owner().SetActive(true);
}

void TransitionEffectMono::Fade(float from, float to, float seconds, core::Delegate<void()> action) {
    if (fade.Running()) core::Log::Error("过渡场景还没有执行完成!!!");
    // The end of a cover starts its uncovering.
    for (int ends = 0; ends < 2; ++ends) fade.Stop(true);
    fade.Stop();

    const auto end = [self = engine::Ref(this), action] {
        // Hiding comes before the action, so a fade that the action starts can show the object
        // again.
        if (self) self->Owner().SetActive(false);
        action();
    };
    if (!(seconds > 0) || !m_Image) return end();
    Owner().SetActive(true);
    m_Image->SetAlpha(from);
    fade = engine::ValueTo(Owner(), from, to, seconds, [image = m_Image](float alpha) { image->SetAlpha(alpha); });
    fade.OnEnd(end);
}

CLASS_MEMBERS(TransitionEffectMono, engine::Component, m_Image, Init, FadeInAction, FadeOutAction)
