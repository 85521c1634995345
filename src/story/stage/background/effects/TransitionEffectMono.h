#pragma once

// The dark that one place fades into and the next one out of. Hidden between fades, but for a new chapter's beginning.

#include "core/Delegate.h"
#include "engine/anim/Tween.h"

namespace engine {
class Image;
}

class TransitionEffectMono : public engine::Component {
    CLASS_TYPE(TransitionEffectMono)

public:
    engine::Ref<engine::Image> m_Image;

    void Init();  // drops a fade that runs, with its action
    void Cover();
    // Each first brings a fade that still runs to its end, because the story waits for its action.
    void FadeInAction(core::Delegate<void()> action, float seconds) { Fade(0, 1, seconds, std::move(action)); }
    void FadeOutAction(core::Delegate<void()> action, float seconds) { Fade(1, 0, seconds, std::move(action)); }

private:
    void Fade(float from, float to, float seconds, core::Delegate<void()> action);
    engine::TweenHandle fade;
};
