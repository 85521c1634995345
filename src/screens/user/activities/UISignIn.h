/*
 * Declares the sign-in screen as three nested levels and its controller. CtrlSignIn holds the view
 * and refreshes it, UISignIn hands one record to each ItemDay, and ItemDay spreads the amounts
 * over its ItemReward parts. The lower two keep no data of their own, so a new Refresh from above
 * is enough to bring them up to date.
 */
#pragma once

// The gifts for coming back, day by day.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/activities/ActivityInformation.h"
#include "ui/UICtrlBase.h"

// An amount of one currency.
class ItemReward : public engine::Component {
    CLASS_TYPE(ItemReward)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, target), (engine::Ref<engine::Image>, img_coin),
                 (engine::Ref<engine::Label>, txt_number))

public:
    void SetNumber(int number);
    void SetActive(bool active);
};

class ItemDay : public engine::Component {
    CLASS_TYPE(ItemDay)
    CLASS_FIELDS((std::vector<engine::Ref<ItemReward>>, rwd_diamond, rwd_bookcoupons),
                 (std::vector<engine::Ref<engine::SceneObject>>, status))  // by TaskStatus

public:
    // A null day leaves the cell as it was.
    void Refresh(const std::shared_ptr<ActivitySignInDayInformation>& day);
};

class UISignIn : public UIBase {
    CLASS_TYPE(UISignIn)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_help, txt_completed),
                 (engine::Ref<engine::Button>, btn_award, btn_completed, btn_close),
                 (std::vector<engine::Ref<ItemDay>>, items), (engine::Ref<engine::SceneObject>, obj_waiting))

public:
    void Refresh();
    void OnClickAward();
    void OnClickRetry();
    void OnClickCompleted();
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlSignIn : public UI::UICtrlBase {
    CLASS_TYPE(CtrlSignIn)

public:
    engine::Ref<UISignIn> view;

    // The parameter hides the field of the same name, hence this->view.
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};
