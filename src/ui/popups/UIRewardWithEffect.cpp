/*
 * Shows an amount of diamonds, of book coupons or of both, and keeps the panel open until the
 * amounts have grown into view. Refresh picks the single or the double layout and hands each
 * positive amount to CountIn. That locks closing through allowClickBg, and the end of the
 * animation starts the short wait that unlocks it.
 */
#include "ui/popups/UIRewardWithEffect.h"

#include <fmt/core.h>

#include "engine/anim/Tween.h"
#include "services/items/RewardInformation.h"

namespace UI {

void UIRewardWithEffect::OnCreate() {
    UIBase::OnCreate();
    if (btn_bg) btn_bg->onClick.Add(this, [this] { OnClickBg(); });
    btn_close->onClick.Add(this, [this] { OnClickClose(); });
}

void UIRewardWithEffect::Refresh(const RewardInformation& reward) {
    // 5 diamonds and 0 coupons use the single layout with the coupon entry hidden; 5 and 2 use the
    // double one.
    const bool both = reward.diamond > 0 && reward.bookcoupons > 0;
    obj_single->SetActive(!both);
    obj_double->SetActive(both);
    struct Entry {
        int number;
        engine::Ref<engine::SceneObject> single, together, effect;
        engine::Ref<engine::Label> textSingle, textTogether;
    };
    for (const Entry& each : {Entry{reward.diamond, obj_diamond_single, obj_diamond_double, obj_effect_diamond,
                                    txt_diamond_single, txt_diamond_double},
                              Entry{reward.bookcoupons, obj_ticket_single, obj_ticket_double, obj_effect_ticket,
                                    txt_ticket_single, txt_ticket_double}}) {
        (both ? each.textTogether : each.textSingle)->SetText(fmt::format("x{}", each.number));
        if (both) {
            // Off and on again, so that the effect is enabled anew even if it was still active
            // from the last reward.
            each.effect->SetActive(false);
            each.effect->SetActive(true);
        } else {
            each.single->SetActive(each.number > 0);
        }
        if (each.number > 0) CountIn(both ? *each.together : *each.single);
    }
}

void UIRewardWithEffect::CountIn(engine::SceneObject& entry) {
    allowClickBg = false;
    Stop(waiting);
    entry.Transform().SetLocalScale({0.1f, 0.1f, 0.1f});
    engine::ScaleTo(entry, {1.3f, 1.3f, 1.3f}, 0.8f, engine::Ease::Out)
        .OnEnd([self = engine::Ref<UIRewardWithEffect>(this), entry = engine::Ref<engine::SceneObject>(entry)] {
            if (entry) entry->Transform().SetLocalScale({1, 1, 1});
            if (!self) return;
            // With two entries both endings come here; the later one replaces the wait of the
            // earlier, so a single unlock remains.
            self->Stop(self->waiting);
            self->waiting = self->After(0.5, [self] { self->allowClickBg = true; });
        });
}

void UIRewardWithEffect::OnClickClose() {
    if (!allowClickBg) return;
    // Copied before closing, so that the call does not depend on what closing does to the panel.
    const Callback call = action;
    UIManager::instance->ClosePanel(EUIPanel::UIRewardWithEffect);
    call();
}

CLASS_MEMBERS(UIRewardWithEffect, UIBase, allowClickBg, action, Refresh, OnClickBg)

}  // namespace UI

void CtrlRewardWithEffect::ShowAfterUpdate() {
    if (!view || !reward) return;
    view->action = action;
    view->Refresh(*reward);
}

CLASS_MEMBERS(CtrlRewardWithEffect, UI::UICtrlBase, view, reward, action)
