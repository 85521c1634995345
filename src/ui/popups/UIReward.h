#pragma once

// What the reader was given, one thing after another.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"
#include "ui/items/ItemProp.h"
#include "ui/lists/PrefabAndParent.h"

class ItemData;
class RewardInformation;

namespace UI {

class UIReward : public UIBase {
    CLASS_TYPE(UIReward)
    CLASS_FIELDS((PrefabAndParent, prefab), (engine::Ref<engine::Label>, txt_title),
                 (engine::Ref<engine::Button>, btn_close))

public:
    Callback action;  // when the reader closes it
    int index = 0;    // of the thing shown last
    std::vector<engine::Ref<ItemProp>> items;

    void Refresh(const RewardInformation& reward);
    void Break();  // no more of them appear
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void Clear();
    void MakeRoom(std::size_t count);
    engine::Routine ShowItems(std::vector<std::shared_ptr<ItemData>> list);
    engine::RoutineId coroutine = 0;
};

}  // namespace UI

class CtrlReward : public UI::UICtrlBase {
    CLASS_TYPE(CtrlReward)

public:
    engine::Ref<UI::UIReward> view;
    std::shared_ptr<RewardInformation> reward;
    UI::Callback action;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowAfterUpdate() override;
    void HideAfter() override { action = {}; }
};
