/*
 * Plays the opening movement of a panel and reports its end through a delegate. Jelly and
 * right-to-left go to a UIAnimationMono on the view, which works on the child "Content"; scale,
 * shift and fade go to a SimpleAnimation, which is made on first use and then kept. SetPos and
 * MovePos place a view directly while it fades in, and report nothing.
 */
#include "ui/UIAnimationManager.h"

#include <utility>

#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Canvas.h"
#include "ui/effects/SimpleAnimation.h"

namespace UI {

void UIAnimationManager::ShowUIAction(UIBase* view, UIShowType type, core::Delegate<void()> onEnd) {
    if (!view) return;
    switch (type) {
        case UIShowType::JellyElasticity:
        case UIShowType::RightToLeft: {
            auto& mover = view->Owner().GetOrAdd<Animation::UIAnimationMono>();
            mover.callback = std::move(onEnd);
            if (type == UIShowType::JellyElasticity)
                mover.PlayJellyElasticityAnimation();
            else
                mover.PlayRightToLeftAnimation();
            return;
        }
        case UIShowType::AnimationScale:
        case UIShowType::AnimationShift:
        case UIShowType::AnimationFade: {
            SimpleAnimation* mover = view->Get<SimpleAnimation>();
            if (!mover) mover = SimpleAnimation::AddCompontent(&view->Owner(), view->animationContent.Get());
            if (type == UIShowType::AnimationScale) mover->ScaleAnimation(0, 1);
            if (type == UIShowType::AnimationShift) {
                // After the first time, the animation alone knows the place that the layout gave.
                const bool hasMoved = mover->positionOrigin != mover->positionDestination;
                // Were the place read from the target each time, a panel that is opened again in
                // the middle of its shift would take a point on the way for its home. With its
                // home at x 0, it starts at 1500 and ends at 0.
                const engine::Vec3 place = hasMoved ? mover->positionDestination : mover->target->AnchoredPosition();
                mover->ShiftAnimation(place + engine::Vec3{1500, 0, 0}, place);
            }
            if (type == UIShowType::AnimationFade) mover->FadeAnimation(0, 1);
            mover->callBack = std::move(onEnd);
            return;
        }
        default:
            return;
    }
}

void UIAnimationManager::SetPos(UIBase* view, engine::Vec3 position) {
    if (!view) return;
    view->Transform().SetLocalPosition(position);
    view->Owner().GetOrAdd<engine::CanvasGroup>().SetAlpha(0);
    engine::FadeTo(view->Owner(), 1, 0.15f);
}

void UIAnimationManager::MovePos(UIBase* view, engine::Vec3 from, engine::Vec3 to) {
    if (!view) return;
    view->Transform().SetLocalPosition(from);
    engine::MoveTo(view->Owner(), to, 0.2f);
    // The fade outlasts the move: the view arrives after 0.2 seconds and is fully opaque after
    // 0.3.
    view->Owner().GetOrAdd<engine::CanvasGroup>().SetAlpha(0);
    engine::FadeTo(view->Owner(), 1, 0.3f);
}

CLASS_MEMBERS(UIAnimationManager, HotFix::ScriptBase, ShowUIAction, SetPos, MovePos)

namespace Animation {

// Switches the component back on, which EndAnimation had switched off, and looks for the content
// anew. Without a "Content" it ends the animation at once, so that callback still runs and whoever
// waits for the end is not left waiting.
bool UIAnimationMono::FindContent() {
    SetEnabled(true);
    Owner().SetActive(true);
    m_Content = Owner().FindDeep("Content");
    if (m_Content) return true;
    core::Log::Warning("没有找到该UI的Content节点: {}", Name());
    EndAnimation();
    return false;
}

void UIAnimationMono::PlayJellyElasticityAnimation() {
    if (!FindContent()) return;
    m_Content->Transform().SetLocalScale({0.4f, 0.4f, 0.4f});
    // The content is already small in this frame, and the growth begins in the next. The panel may
    // be destroyed in between, hence the Ref and the second look at m_Content.
    CoroutineManager::NextFrameExec([self = engine::Ref<UIAnimationMono>(this)] {
        if (!self || !self->m_Content) return;
        // Grows from 0.4 to a little over full size in 0.14 seconds; ScaleEndAnimation then
        // settles it at 1 in another 0.03.
        engine::ScaleTo(*self->m_Content, {1.03f, 1.03f, 1.03f}, 0.14f).OnEnd([self] {
            if (self) self->ScaleEndAnimation();
        });
    });
}

void UIAnimationMono::ScaleEndAnimation() {
    if (!m_Content) return;
    engine::ScaleTo(*m_Content, {1, 1, 1}, 0.03f).OnEnd([self = engine::Ref<UIAnimationMono>(this)] {
        if (self) self->EndAnimation();
    });
}

void UIAnimationMono::PlayRightToLeftAnimation() {
    if (!FindContent()) return;
    // Its way is less than a unit long: nobody sees more of it than the time that it takes.
    engine::ValueTo(*m_Content, 0, 1, 0.2f, [](float) {}).OnEnd([self = engine::Ref<UIAnimationMono>(this)] {
        if (self) self->EndAnimation();
    });
}

void UIAnimationMono::EndAnimation() {
    SetEnabled(false);
    // The callback is taken out before it runs, so one that starts a new animation can set its own
    // without losing it when this call returns.
    std::exchange(callback, {})();
}

CLASS_MEMBERS(UIAnimationMono, engine::Component, m_Content, PlayJellyElasticityAnimation, PlayRightToLeftAnimation,
              ScaleEndAnimation, EndAnimation, callback, Init)

}  // namespace Animation
}  // namespace UI
