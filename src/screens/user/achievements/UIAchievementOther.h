/*
 * Declares a tab of deeds and the row for one deed, which in turn holds a cell for each reward.
 * Rows pass on just the ID of a deed, so the tab needs no row to send the claim.
 */
#pragma once

// The tab of deeds, which pay diamonds and tickets.

#include "services/books/records/BookAchievement.h"
#include "ui/UISubView.h"
#include "ui/effects/UIEffectClip.h"
#include "ui/items/ItemProp.h"
#include "ui/lists/PrefabAndParent.h"

using DeedRef = std::shared_ptr<AchievementInfomation>;

class ItemAchievement : public ItemBase {
    CLASS_TYPE(ItemAchievement)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::Label>, txt_content),
                 (engine::Ref<engine::Button>, btn_undone, btn_get, btn_completed))

public:
    core::Delegate<void(int)> callBack;  // it is claimed
    // Null before the first Refresh; a click is then ignored.
    DeedRef achievement;
    std::vector<engine::Ref<ItemPropAchievement>> items;

    void Refresh(const DeedRef& achievement);
    void OnClick();

protected:
    void OnCreate() override;
};

class UIAchievementOther : public UI::UISubView {
    CLASS_TYPE(UIAchievementOther)
    CLASS_FIELDS((UI::PrefabAndParent, pap_item), (engine::Ref<UIEffectClip>, clip),
                 (engine::Ref<engine::SceneObject>, empty))

public:
    std::vector<engine::Ref<ItemAchievement>> items;
    // A reference into the service's record, not a copy: Refresh reorders that same list.
    const std::vector<DeedRef>& list() const;

    void Init() override {}
    void Refresh() override;  // what can be claimed first, what was claimed last
    void OnClickAchievement(int ID);
};
