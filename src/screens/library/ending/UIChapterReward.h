#pragma once

// What the end of a chapter or a book has brought. The server has credited it already.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/items/RewardInformation.h"
#include "ui/UICtrlBase.h"

// A line that tells of an achievement, and may slide to its place.
class UIAchievementTips : public engine::Component {
    CLASS_TYPE(UIAchievementTips)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, view), (engine::Ref<engine::Label>, txt_tips))

public:
    engine::Vec2 positionTemp, positionTarget;
    float speed = 0;  // units a second
    bool play = false;

    void Show(const std::string& text);
    void Show(const std::string& text, float fromX, float fromY, float toX, float toY, float speed);
    void SetActive(bool active) { view->SetActive(active); }

protected:
    void OnFrame(float dt) override;
};

class UIChapterReward : public UIBase {
    CLASS_TYPE(UIChapterReward)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, view_reward, view_reward_more, effect_reward, effect_diamond,
                  effect_coupons, obj_diamond, obj_coupons, poster),
                 (engine::Ref<UIAchievementTips>, achievementTips),
                 (engine::Ref<engine::Label>, txt_diamond, txt_coupons),
                 (engine::Ref<engine::Button>, btn_watchAD, btn_claim, btn_claim_single, btn_close))

public:
    void ShowReward(const RewardInformation& reward);
    void ShowRewardMore(const RewardInformation& reward);
    void SwitchView(int type, bool advert = false);  // 0: the amounts, 1: an achievement
    void TweenAnimBegin(engine::SceneObject& object);
    void OnClickClaimReward() { OnClickClose(); }
    void OnClickWatchAD() { SwitchView(0); }
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlChapterReward : public UI::UICtrlBase {
    CLASS_TYPE(CtrlChapterReward)

public:
    engine::Ref<UIChapterReward> view;
    RewardRef reward;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
};

// The reward opens together with the panel of an end. This keeps its children out of sight until it is claimed.
class AfterChapterReward : public engine::Component {
    CLASS_TYPE(AfterChapterReward)

protected:
    void OnEnable() override { OnLateFrame(0); }
    void OnLateFrame(float dt) override;
};
