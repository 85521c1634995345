/*
 * Fits a page into the space it gets and plays a decorative clip in coarse time steps, for as long
 * as effects are on.
 */
#include "story/stage/props/PropParts.h"

#include "app/SetConfig.h"
#include "engine/anim/Animator.h"

void DesignPage::OnResize() {
    if (Owner().Children().empty()) return;
    engine::RectTransform& page = Owner().Children().front()->Transform();
    if (page.Width() <= 0 || page.Height() <= 0) return;
    // The 1 in the list prevents enlarging: a page of 1000 by 800 in a space of 800 by 800 gets
    // 0.8, in a larger space 1.
    const float scale = std::min({1.f, Transform().Width() / page.Width(), Transform().Height() / page.Height()});
    page.SetLocalScale({scale, scale, 1});
}

void IdleMotion::OnEnable() {
    EventManager::AddStaticHandler({this, &IdleMotion::OnEffectsChanged}, {EEvent::Notice_Effect});
    Move(SetConfig::EffectsOn());
}

void IdleMotion::OnDisable() {
    EventManager::DelStaticHandler(EEvent::Notice_Effect, {this, &IdleMotion::OnEffectsChanged});
}

void IdleMotion::OnFrame(float dt) {
    auto* const animator = Get<engine::Animator>();
    // The clip stands still until enough time has gathered, then one frame makes up for all of it.
    // With every = 0.1 and frames of 0.04, the third gets speed 0.12 / 0.04 = 3.
    if (animator && dt > 0) animator->speed = (waited += dt) < every ? 0 : std::exchange(waited, 0.f) / dt;
}

void IdleMotion::OnEffectsChanged(int, const EventArgs& args) {
    // An argument of 0 means that the clip may move.
    if (!args.empty()) Move(args[0].Get<int>() == 0);
}

void IdleMotion::Move(bool on) {
    auto* const animator = Get<engine::Animator>();
    if (!animator) return;
    animator->Play(clip);  // its first moment is the one of rest
    if (!on) animator->Stop();
}

CLASS_MEMBERS(DesignPage, engine::Component)
CLASS_MEMBERS(IdleMotion, engine::Component, clip, every)
