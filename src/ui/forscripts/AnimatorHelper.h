#pragma once

// Plays a clip on each child in turn: the rows of a list come in one after the other.

#include <vector>

#include "core/Delegate.h"
#include "engine/anim/Animator.h"

class AnimatorHelper : public engine::Component {
    CLASS_TYPE(AnimatorHelper)

public:
    float Interval = 0.05f;  // seconds between two of them
    std::string Clip_Show = "Show", Clip_Hide = "Hide";
    core::Delegate<void()> callBack;  // after the last

    void Show();
    void Hide();  // from the last to the first
    void Collect(bool order);

protected:
    void OnDisable() override { StopAll(); }

private:
    engine::Routine Play(std::string clip);
    std::vector<engine::Ref<engine::Animator>> m_clips;
};
