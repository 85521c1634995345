#pragma once

// Several rewards at once, in a list that scrolls when it grows long.

#include "engine/ui/Controls.h"
#include "engine/ui/LayoutGroup.h"
#include "ui/UIManager.h"
#include "ui/effects/UIEffectClip.h"
#include "ui/lists/PrefabAndParent.h"

class RewardInformation;

class UIMsgReward : public UIBase {
    CLASS_TYPE(UIMsgReward)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, tran_Scroll, rewardPanel),
                 (engine::Ref<engine::GridGroup>, parent), (engine::Ref<UIEffectClipAreaSetRepeatedly>, effectArea),
                 (engine::Ref<engine::Button>, btn_Close, btn_OK), (UI::PrefabAndParent, item))

public:
    float MaxHeight = 900, MinHeight = 240;  // of the list
    float itemHight = 230;                   // of each row after the first
    UI::Callback mAction;                    // when the reader closes it

    void Refresh(const std::vector<std::shared_ptr<RewardInformation>>& rewards, UI::Callback action);
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

namespace UI {

class CtrlMsgReward : public UICtrlBase {
    CLASS_TYPE(CtrlMsgReward)

public:
    engine::Ref<UIMsgReward> ui;
    std::vector<std::shared_ptr<RewardInformation>> rewardDatas;
    Callback action;

    void OnCreated(core::Object* view) override { KeepView(ui, view); }
    void ShowBeforeUpdate() override;
};

}  // namespace UI
