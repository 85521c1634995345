/*
 * Shows the amounts of a reward, or a line about an achievement. CtrlChapterReward hands its
 * reward to ShowReward after the update, and each amount above zero gets a plate that pops up.
 * Claiming only closes the panel. UIAchievementTips moves itself frame by frame, and
 * AfterChapterReward asks UIManager in each late frame whether its children may be seen.
 */
#include "screens/library/ending/UIChapterReward.h"

#include <fmt/core.h>

#include <cmath>

#include "engine/anim/Tween.h"
#include "ui/UIManager.h"

void UIAchievementTips::Show(const std::string& text) {
    txt_tips->SetText(text);
    play = false;
    SetActive(true);
}

void UIAchievementTips::Show(const std::string& text, float fromX, float fromY, float toX, float toY, float pace) {
    // The short form clears play, so play must be set after it.
    Show(text);
    positionTemp = {fromX, fromY};
    positionTarget = {toX, toY};
    speed = pace;
    play = true;
}

void UIAchievementTips::OnFrame(float dt) {
    if (!play) return;
    const engine::Vec2 way = positionTarget - positionTemp;
    // At 300 units a second, a frame of 0.1 seconds moves 30 units. With only 20 left the step is
    // 20, so the target is not overshot.
    const float distance = std::hypot(way.x, way.y), step = std::min(speed * dt, distance);
    // At distance 0 the division would have no valid result.
    if (distance > 0) positionTemp = positionTemp + way * (step / distance);
    Transform().SetLocalPosition({positionTemp.x, positionTemp.y, 0});
    // The slide ends once less than one unit is left.
    play = distance - step >= 1;
}

void UIChapterReward::OnCreate() {
    UIBase::OnCreate();
    btn_watchAD->onClick.Add({this, &UIChapterReward::OnClickWatchAD});
    for (const auto& claim : {btn_claim, btn_claim_single})
        claim->onClick.Add({this, &UIChapterReward::OnClickClaimReward});
    btn_close->onClick.Add({this, &UIChapterReward::OnClickClose});
}

void UIChapterReward::ShowReward(const RewardInformation& reward) {
    SwitchView(0);
    const auto show = [this](int amount, engine::SceneObject& plate, engine::Label& text, engine::SceneObject& effect) {
        plate.SetActive(amount > 0);
        text.SetText(fmt::format("x{}", amount));
        effect.SetActive(false);  // so that it begins anew
        effect.SetActive(amount > 0);
        if (amount > 0) TweenAnimBegin(plate);
    };
    show(reward.diamond, *obj_diamond, *txt_diamond, *effect_diamond);
    show(reward.bookcoupons, *obj_coupons, *txt_coupons, *effect_coupons);
    // Hides a line left over from ShowRewardMore.
    achievementTips->SetActive(false);
}

void UIChapterReward::ShowRewardMore(const RewardInformation&) {
    SwitchView(1);
    achievementTips->Show("您有新成就");
}

void UIChapterReward::SwitchView(int type, bool) {
    // Another type leaves the present view as it is.
    if (type != 0 && type != 1) return;
    view_reward->SetActive(type == 0);
    view_reward_more->SetActive(type == 1);
    // In both views btn_claim is the one of these three buttons that stays visible.
    btn_watchAD->Owner().SetActive(false);
    btn_claim->Owner().SetActive(true);
    btn_claim_single->Owner().SetActive(false);
}

void UIChapterReward::TweenAnimBegin(engine::SceneObject& object) {
    // Grows from a tenth to 1.3 in 0.8 seconds, then settles at 1 in 0.12. The callback holds a
    // reference, so the object must outlive the first tween.
    object.Transform().SetLocalScale({0.1f, 0.1f, 0.1f});
    engine::ScaleTo(object, {1.3f, 1.3f, 1.3f}, 0.8f, engine::Ease::Out).OnEnd([&object] {
        engine::ScaleTo(object, {1, 1, 1}, 0.12f, engine::Ease::Out);
    });
}

void UIChapterReward::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIChapterReward); }

void CtrlChapterReward::ShowAfterUpdate() {
    if (view && reward) view->ShowReward(*reward);
}

void AfterChapterReward::OnLateFrame(float) {
    const bool open = UI::UIManager::instance->IsOpen(UI::EUIPanel::UIChapterReward);
    // The children are switched, not the owner, because an inactive owner would get no more frames
    // in which to show them again.
    for (const auto& child : Owner().Children()) child->SetActive(!open);
}

CLASS_MEMBERS(UIAchievementTips, engine::Component, positionTemp, positionTarget, speed, play,
              OVERLOAD(Show, void(const std::string&)),
              OVERLOAD(Show, void(const std::string&, float, float, float, float, float)), SetActive)
CLASS_MEMBERS(UIChapterReward, UIBase, ShowReward, ShowRewardMore, SwitchView, TweenAnimBegin, OnClickClaimReward,
              OnClickWatchAD)
CLASS_MEMBERS(CtrlChapterReward, UI::UICtrlBase, view, reward)
CLASS_MEMBERS(AfterChapterReward, engine::Component)
