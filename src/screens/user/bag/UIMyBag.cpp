/*
 * Shows the bag as a grid of cells, one for each group in ItemLogic::itemDataWithCountDic.
 * UIMyBag::Refresh runs when the controller shows the screen and on two events, and gives each
 * cell its group. A cell then counts down by itself in OnFrame, and a tap opens CtrlItemInfo with
 * the same group. The tap also records in the engine settings that the item was seen.
 */
#include "screens/user/bag/UIMyBag.h"

#include "app/time/TimeUtils.h"
#include "engine/Engine.h"
#include "screens/user/ServiceViews.h"
#include "screens/user/bag/UIItemInfo.h"
#include "services/items/ItemLogic.h"
#include "ui/UIManager.h"

// --- A cell

void ItemBagItem::Refresh(const std::vector<ItemRef>& group) {
    itemDatas = group;
    const ItemData* const item = First();
    if (!item) return Owner().SetActive(false);
    txt_value->SetText(std::to_string(itemDatas.size()));
    txt_name->SetLiteral(item->propName);
    needRefreshTime = item->limitMinute != 0;
    txt_downTime->Owner().SetActive(needRefreshTime);
    if (needRefreshTime) ShowTimeLeft();
    img_icon->SetSprite(ItemData::OrParcel(item->icon()));
    tipKey = ItemLogic::SeenKey(*item);
    // The mark stays until OnClick stores 1 under this key.
    img_tip->Owner().SetActive(engine::Engine::Get().settings.GetInt(tipKey) != 1);
}

int ItemBagItem::ShowTimeLeft() {
    const int seconds = First() ? std::max(0, First()->realDownSeconds()) : 0;
    txt_downTime->SetText(Common::TimeUtils::FormatBy_HHMMSS(seconds, true));
    return seconds;
}

void ItemBagItem::OnFrame(float dt) {
    // The time left is rewritten about once a second, not in each frame. A cell without a
    // countdown does not even advance its timer.
    if (!needRefreshTime || (timer += dt) <= 1) return;
    timer = 0;
    // Reaching 0 ends the countdown until the next Refresh.
    needRefreshTime = ShowTimeLeft() > 0;
}

void ItemBagItem::OnClick() {
    const ItemData* const item = First();
    if (!item) return;
    img_tip->Owner().SetActive(false);
    engine::Engine::Get().settings.SetInt(tipKey, 1);
    UI::UIManager& ui = *UI::UIManager::instance;
    // A limitMinute of 0 means no time limit. For an item that has run out, the event makes
    // UIMyBag refresh, which calls CheckIsOverTime.
    if (item->limitMinute != 0 && item->realDownSeconds() < 1) {
        ui.OpenPanel_Notice("Notice_BagItemTimeOver", UI::NoticeType::Fade);
        return EventManager::SendEvent(EEvent::RefreshUserBag);
    }
    ui.Open<CtrlItemInfo>([this](CtrlItemInfo& info) { info.itemDatas = itemDatas; });
}

// --- The screen

void UIMyBag::OnCreate() {
    UIBase::OnCreate();
    closeBtn->onClick.Add(this, &UIMyBag::OnClickClose);
    for (const EEvent event : {EEvent::RefreshUserItem, EEvent::RefreshUserBag})
        ServiceViews::WhileShown(*this, event, [this] { Refresh(); });
}

void UIMyBag::Refresh() {
    // Comes before the loop, which keeps pointers to the dictionary's groups; these must stay in
    // place until ShowRows has used them.
    ItemLogic::CheckIsOverTime();
    std::vector<const std::vector<ItemRef>*> groups;
    for (const auto& [key, group] : ItemLogic::itemDataWithCountDic) groups.push_back(&group);
    empty->SetActive(groups.empty());
    if (groups.empty()) content->Owner().DestroyChildren();
    ServiceViews::ShowRows(prefab, items, groups, [](ItemBagItem& cell, const auto* group) { cell.Refresh(*group); });
}

void UIMyBag::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMyBag); }

void CtrlMyBag::ShowBeforeUpdate() {
    if (view) view->Refresh();
}

CLASS_MEMBERS(ItemBagItem, engine::Component, itemDatas, tipKey, needRefreshTime, timer, Refresh, OnClick)
CLASS_MEMBERS(UIMyBag, UIBase, items, Refresh)
CLASS_MEMBERS(CtrlMyBag, UI::UICtrlBase, view)
