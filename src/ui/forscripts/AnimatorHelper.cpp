/*
 * Runs one named clip on the animators of the owner's children, one child after another, and calls
 * back at the end. Show and Hide first collect the animators in the order they need, then stop the
 * running routine before they start a new one, so two sequences do not overlap.
 */
#include "ui/forscripts/AnimatorHelper.h"

#include <algorithm>

#include "story/stage/OviAnimationSettings.h"

void AnimatorHelper::Show() {
    Collect(true);
    StopAll();
    Run(Play(Clip_Show));
}

void AnimatorHelper::Hide() {
    Collect(false);
    StopAll();
    Run(Play(Clip_Hide));
}

void AnimatorHelper::Collect(bool order) {
    m_clips.clear();
    for (const auto& child : Owner().Children())
        if (auto* animator = child->Get<engine::Animator>()) m_clips.emplace_back(animator);
    if (!order) std::reverse(m_clips.begin(), m_clips.end());
}

engine::Routine AnimatorHelper::Play(std::string clip) {
    // A copy, since Collect may refill m_clips while this routine waits.
    const std::vector<engine::Ref<engine::Animator>> animators = m_clips;
    for (const auto& animator : animators) {
        const engine::Clip* const found = animator ? animator->Find(clip) : nullptr;
        // A child without the clip costs no waiting time.
        if (!found) continue;
        const float multiple = OviAnimationSettings::instance().multiple;
        // A clip of 0.45 s with Interval 0.05 and a multiple of 2 holds the next child back for
        // 0.25 s.
        const float wait = (found->length + Interval) / (multiple > 0 ? multiple : 1);
        animator->Play(clip);
        co_await engine::Seconds{static_cast<double>(wait)};
    }
    callBack();
}

CLASS_MEMBERS(AnimatorHelper, engine::Component, Interval, Clip_Show, Clip_Hide, callBack, Show, Hide, Collect)
