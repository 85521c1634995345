/*
 * Shows the tap hint after a time of idleness, and passes the timing on to the reading bar. The
 * view counts through IdlePanel and ends the count when the hint appears. The controller can be
 * asked before its view exists: it then remembers the start, and ShowAfterUpdate carries it out
 * once.
 */
#include "story/stage/hud/UIClick.h"

#include "story/stage/hud/UIFrameFront.h"
#include "ui/UIManager.h"

void UIClick::ResetTiming() {
    IdlePanel::ResetTiming();
    effect_tips->SetActive(false);
}

void UIClick::ReStart() {
    ResetTiming();
    StartTiming();
}

bool UIClick::IsDue() const { return tips_state || effect_tips->ActiveSelf(); }

void UIClick::ShowTips() {
    UI::UICtrlBase* const loading = UI::UIManager::instance->GetController(UI::EUIPanel::UIGameLoading);
    // While the loading panel is shown the count stays on, so the hint is tried again in the next
    // frame.
    if (!tips_state || (loading && loading->IsShow())) return;
    DisplaySort();
    effect_tips->SetActive(true);
    tips_state = false;
}

CLASS_MEMBERS(UIClick, IdlePanel, ReStart, ShowTips)

namespace UI {

void CtrlClick::OnCreated(core::Object* made) {
    frameFront = UIManager::instance->GetController<CtrlFrameFront>();
    KeepView(view, made);
}

void CtrlClick::ShowAfterUpdate() {
    // The view is tested first, so without one the request is kept.
    if (view && std::exchange(startTiming, false)) view->ReStart();
}

void CtrlClick::ResetTiming() {
    startTiming = false;
    if (!view) return;
    if (frameFront) frameFront->ResetTiming();
    view->ResetTiming();
}

void CtrlClick::StartTiming() {
    startTiming = !view;
    // Without a view the bar is not started either; the remembered start later reaches the hint
    // alone.
    if (!view) return;
    if (frameFront) frameFront->StartTiming();
    view->StartTiming();
}

void CtrlClick::ReStart() {
    startTiming = !view;
    if (view) view->ReStart();
}
void CtrlClick::OnShow() {
    if (view) view->ShowTips();
}
void CtrlClick::OnHide() {
    if (view) view->ResetTiming();
}
void CtrlClick::SetPause(bool pause) {
    if (view) view->tips_pause = pause;
}

CLASS_MEMBERS(CtrlClick, UICtrlBase, view, frameFront, startTiming, ResetTiming, StartTiming, ReStart, OnShow, OnHide,
              ACCESSOR(Pause, Pause, SetPause))

}  // namespace UI
