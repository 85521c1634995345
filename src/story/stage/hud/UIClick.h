#pragma once

// The hint that a tap goes on, for a reader who waits at a line. Its controller also keeps the reading bar's time.

#include "story/stage/hud/IdlePanel.h"
#include "ui/UICtrlBase.h"

class UIClick : public IdlePanel {
    CLASS_TYPE(UIClick)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, effect_tips))

public:
    void ResetTiming() override;
    void ReStart();
    void ShowTips();     // only while the time is counted
    bool IsDue() const;  // it is shown, or will be

protected:
    void OnIdle() override { ShowTips(); }
};

namespace UI {

class CtrlFrameFront;

class CtrlClick : public UICtrlBase {
    CLASS_TYPE(CtrlClick)

public:
    engine::Ref<UIClick> view;
    engine::Ref<CtrlFrameFront> frameFront;
    bool startTiming = false;  // asked for before there was a view

    void OnCreated(core::Object* made) override;
    void ShowAfterUpdate() override;

    void ResetTiming();
    void StartTiming();
    void ReStart();
    void OnShow();
    void OnHide();
    bool Pause() const { return view && view->tips_pause; }
    void SetPause(bool pause);
};

}  // namespace UI
