/*
 * The controller keeps the reward and the callback, and passes both to the view whenever it is
 * shown. The view then refuses to close until its animation has finished.
 */
#pragma once

// Diamonds and book tickets, given with a flourish that cannot be tapped away.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"

class RewardInformation;

namespace UI {

class UIRewardWithEffect : public UIBase {
    CLASS_TYPE(UIRewardWithEffect)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_diamond_single, txt_ticket_single, txt_diamond_double,
                  txt_ticket_double),
                 (engine::Ref<engine::SceneObject>, obj_single, obj_double, obj_diamond_single, obj_ticket_single,
                  obj_diamond_double, obj_ticket_double, obj_effect_single, obj_effect_diamond, obj_effect_ticket),
                 (engine::Ref<engine::Button>, btn_close, btn_bg))

public:
    // Goes off when an amount starts to grow, and on half a second after the growth ends.
    bool allowClickBg = false;  // it may be closed
    Callback action;

    void Refresh(const RewardInformation& reward);
    // A tap beside the window obeys the same lock as the close button.
    void OnClickBg() { OnClickClose(); }
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void CountIn(engine::SceneObject& entry);
    // Kept so that a new animation can stop an unlock that is still pending.
    engine::RoutineId waiting = 0;  // until it may be closed
};

}  // namespace UI

class CtrlRewardWithEffect : public UI::UICtrlBase {
    CLASS_TYPE(CtrlRewardWithEffect)

public:
    engine::Ref<UI::UIRewardWithEffect> view;
    std::shared_ptr<RewardInformation> reward;
    UI::Callback action;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
    // Drops the callback, so that a later show cannot run it by mistake.
    void HideAfter() override { action = {}; }
};
