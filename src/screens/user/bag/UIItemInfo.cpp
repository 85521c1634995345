/*
 * Shows one group of equal items and lets the reader choose how many to use. CtrlItemInfo passes
 * its itemDatas to Refresh, which sets the limit, the texts and the gifts. The buttons, the long
 * presses and the input field all change the amount through SetAmount, which keeps it within the
 * limit and writes it back to the field. OnClickUse sends the ids of that many items and closes
 * the panel.
 */
#include "screens/user/bag/UIItemInfo.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "screens/user/ServiceViews.h"
#include "services/items/ItemLogic.h"
#include "ui/UIManager.h"
#include "ui/touch/ButtonAnim.h"

void UIItemInfo::OnCreate() {
    UIBase::OnCreate();
    closeBtn->onClick.Add(this, &UIItemInfo::OnClickClose);
    addBtn->onClick.Add(this, &UIItemInfo::OnClickAdd);
    addBtn->onLongPress.Add(this, &UIItemInfo::OnAddBtnPress);
    subtractBtn->onClick.Add(this, &UIItemInfo::OnClickSubtract);
    subtractBtn->onLongPress.Add(this, &UIItemInfo::OnSubtractBtnPress);
    useBtn->onClick.Add(this, &UIItemInfo::OnClickUse);
    Extensions::AddButtonAnim(*useBtn, ButtonAnimType::Scale);
    valueInput->onEndEdit.Add(this, &UIItemInfo::OnEndEdit);
    ServiceViews::WhileShown(*this, EEvent::RefreshUserItem, [this] {
        const auto isHeld = [](const ItemRef& item) {
            return std::ranges::count(ItemLogic::itemDataList, item->id, &ItemData::id) > 0;
        };
        // Closes once none of the shown items is held any more. That is also so for an empty
        // group, since none_of is true for it.
        if (std::ranges::none_of(itemDatas, isHeld)) OnClickClose();
    });
}

void UIItemInfo::Refresh(const std::vector<ItemRef>& group) {
    itemDatas = group;
    // Nulls go before the count is taken, so limitCount covers real items and front() can be read
    // below.
    std::erase(itemDatas, nullptr);
    limitCount = static_cast<int>(itemDatas.size());
    // Needs limitCount from the line above. For an empty group the amount becomes 0, not 1.
    SetAmount(1);
    if (itemDatas.empty()) return;
    const ItemData& item = *itemDatas.front();
    nameText->SetLiteral(item.name());
    countText->SetText("Own:" + std::to_string(limitCount));
    introText->SetLiteral(item.brief);
    img_icon->SetSprite(ItemData::OrParcel(item.icon()));
    if (showGiftImg) ShowGifts(item.itemGroupList);

    // Without a use the panel is shorter and its use part is hidden.
    const bool usable = item.txtAttr1 != "0";
    content->SetSize(engine::Axis::Vertical, usable ? useHight : noUseHight);
    obj_use->SetActive(usable);
}

void UIItemInfo::ShowGifts(const std::vector<ItemRef>& gifts) {
    // A reference, so that the loop below sees the children grow with each copy; a copied list
    // would keep its size and the loop would not end.
    const auto& cells = giftObj->Children();
    giftObj->SetActive(!gifts.empty());
    while (!cells.empty() && cells.size() < gifts.size()) cells.front()->Copy(giftObj.Get());
    for (int i = 0; i < std::ssize(cells); ++i) {
        const ItemRef gift = Extensions::GetValueByIndex(gifts, i);
        // Cells beyond the last gift, left from an item with more of them, are hidden and not
        // destroyed.
        cells[i]->SetActive(gift != nullptr);
        if (!gift) continue;
        // Its last picture is the icon; one before that is its plate.
        if (auto* const icon = Extensions::End(cells[i]->GetAll<engine::Image>(true)))
            icon->SetSprite(ItemData::OrParcel(gift->icon()));
        for (engine::Label* number : cells[i]->GetAll<engine::Label>(true))
            number->SetText(std::to_string(gift->number));
    }
}

// Limits the amount to 0 up to limitCount. It takes 64 bits so that callers can add a step to an
// int without overflow.
void UIItemInfo::SetAmount(std::int64_t amount) {
    currentCount = static_cast<int>(std::max<std::int64_t>(0, std::min<std::int64_t>(amount, limitCount)));
    valueInput->SetValue(std::to_string(currentCount));
}

// Called repeatedly during a long press, it adds up frame times and steps once more than a second
// has gathered. With changeCount 10, an amount of 5 and a limit of 12, the step gives 12.
void UIItemInfo::PressChangeValue(bool isAdd) {
    pressTime += engine::Engine::Get().time.delta;
    if (pressTime <= 1) return;
    pressTime = 0;
    SetAmount(currentCount + std::int64_t{isAdd ? 1 : -1} * changeCount);
}

// After what is no number, the field shows again what would be used.
void UIItemInfo::OnEndEdit(const std::string& text) {
    SetAmount(core::TryParseInteger<int>(text).value_or(currentCount));
}

// Takes the first currentCount items of the group; three with ids 11, 12 and 13 become "11,12,13".
// At an amount of 0 nothing is sent and the panel stays open.
void UIItemInfo::OnClickUse() {
    std::string ids;
    for (int i = 0; i < currentCount && i < std::ssize(itemDatas); ++i)
        if (itemDatas[i]) ids += (ids.empty() ? "" : ",") + std::to_string(itemDatas[i]->id);
    if (ids.empty()) return;
    ItemLogic::UseMultipleItem(ids);
    OnClickClose();
}

void UIItemInfo::OnClickClose() { UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIItemInfo); }

void CtrlItemInfo::ShowBeforeUpdate() {
    if (view) view->Refresh(itemDatas);
}

CLASS_MEMBERS(UIItemInfo, UIBase, itemDatas, showGiftImg, useHight, noUseHight, Refresh, OnClickUse, limitCount,
              currentCount, pressTime, changeCount, OnClickAdd, OnClickSubtract, OnAddBtnPress, OnSubtractBtnPress,
              PressChangeValue, OnEndEdit)
CLASS_MEMBERS(CtrlItemInfo, UI::UICtrlBase, view, itemDatas)
