/*
 * Fills the title and the strip of gifts. Cells that already stand under giftContent are used
 * again, more are made from the template when they run short, and the surplus is hidden.
 */
#include "ui/items/ItemOfficalMsgReward.h"

#include "engine/ui/LayoutGroup.h"
#include "services/items/RewardInformation.h"

void ItemOfficalMsgGiftItem::Refresh(const ItemData& item) {
    img_Reward->SetSprite(item.icon());
    text_Count->SetText(std::to_string(item.number));
}

void ItemOfficalMsgReward::Refresh(const RewardInformation& reward) {
    if (!giftContent) return;
    txt_MsgTitle->SetLiteral(reward.title);
    const std::vector<ItemRef> items = reward.PropWithCurrency();
    const auto& cells = giftContent->Children();
    for (std::size_t i = 0; i < items.size(); ++i) {
        auto* const cell =
            i < cells.size() ? cells[i]->Get<ItemOfficalMsgGiftItem>() : &gift.Make<ItemOfficalMsgGiftItem>();
        if (!cell) continue;
        cell->Refresh(*items[i]);
        // An earlier reward with fewer items may have hidden this cell.
        cell->Owner().SetActive(true);
    }
    // With 2 items and 5 children, children 2 to 4 are hidden.
    for (std::size_t i = items.size(); i < cells.size(); ++i) cells[i]->SetActive(false);
    // Comes last, when it is settled which cells are active.
    if (auto* group = giftContent->Get<engine::LayoutGroup>()) group->RebuildNow();
}

CLASS_MEMBERS(ItemOfficalMsgGiftItem, engine::Component, Refresh)
CLASS_MEMBERS(ItemOfficalMsgReward, engine::Component, Refresh)
