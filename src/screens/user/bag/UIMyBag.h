/*
 * Declares the bag screen, its cell and its controller. UIMyBag reads the groups and fills the
 * cells, while each ItemBagItem keeps a copy of its own group for the countdown and the tap. The
 * controller refreshes the view before it is shown.
 */
#pragma once

// The bag: a cell for each group of equal items.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/items/ItemData.h"
#include "ui/UICtrlBase.h"
#include "ui/lists/PrefabAndParent.h"

class ItemBagItem : public engine::Component {
    CLASS_TYPE(ItemBagItem)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_click), (engine::Ref<engine::Image>, img_icon, img_tip),
                 (engine::Ref<engine::Label>, txt_value, txt_downTime, txt_name))

public:
    std::vector<ItemRef> itemDatas;
    std::string tipKey;            // the setting that tells whether it is still new
    bool needRefreshTime = false;  // it counts down
    float timer = 0;               // since its time was written

    // Hides the cell if the group is empty or starts with null.
    void Refresh(const std::vector<ItemRef>& group);
    void OnClick();

protected:
    void OnCreate() override { btn_click->onClick.Add(this, &ItemBagItem::OnClick); }
    void OnFrame(float dt) override;

private:
    // The first item stands for the whole group. The pointer is borrowed from itemDatas and must
    // not outlive a change to it.
    const ItemData* First() const { return itemDatas.empty() ? nullptr : itemDatas.front().get(); }
    // Returns the seconds it has written, not below 0, by which OnFrame knows when to stop.
    int ShowTimeLeft();
};

class UIMyBag : public UIBase {
    CLASS_TYPE(UIMyBag)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, content), (UI::PrefabAndParent, prefab),
                 (engine::Ref<engine::SceneObject>, empty), (engine::Ref<engine::Button>, closeBtn))

public:
    std::vector<engine::Ref<ItemBagItem>> items;

    void Refresh();
    void OnClickClose() override;

protected:
    void OnCreate() override;
};

class CtrlMyBag : public UI::UICtrlBase {
    CLASS_TYPE(CtrlMyBag)

public:
    engine::Ref<UIMyBag> view;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowBeforeUpdate() override;
};
