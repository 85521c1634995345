/*
 * Shows a reward's things one by one in a scrolling grid. Refresh hides what the last reward left,
 * fits the list's height to the new count and starts a routine that fills one item every tenth of
 * a second. Items are kept and reused between rewards, so the routine must be stopped before they
 * are hidden or filled again.
 */
#include "ui/popups/UIReward.h"

#include <algorithm>
#include <utility>

#include "engine/ui/LayoutGroup.h"
#include "engine/ui/ScrollView.h"
#include "services/items/RewardInformation.h"

namespace UI {

void UIReward::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add(this, [this] { OnClickClose(); });
}

void UIReward::Refresh(const RewardInformation& reward) {
    txt_title->SetLiteral(reward.title.empty() ? "REWARD" : reward.title);
    Clear();
    std::vector<ItemRef> list = reward.PropWithCurrency();
    MakeRoom(list.size());
    coroutine = Run(ShowItems(std::move(list)));
}

// As high as the list will be, so that nothing moves while it fills; a long one scrolls.
void UIReward::MakeRoom(std::size_t count) {
    const auto* grid = prefab.parent ? prefab.parent->Get<engine::GridGroup>() : nullptr;
    auto* const list = grid ? grid->Owner().GetInParents<engine::ScrollView>() : nullptr;
    auto* const room = list ? list->Get<engine::LayoutItem>() : nullptr;
    if (!room || grid->columns < 1) return;
    // The cut row tells that there is more.
    const float mostRows = UIManager::instance->Resolution().y < 2100 ? 2.5f : 3.5f;
    const auto columns = static_cast<std::size_t>(grid->columns);
    // Rounds up to whole rows: 7 things in 3 columns make (7 + 2) / 3 = 3 rows, which a screen
    // under 2100 high cuts to 2.5.
    const float rows =
        std::min(static_cast<float>(std::max<std::size_t>(1, (count + columns - 1) / columns)), mostRows);
    // The last row has no gap after it: 2 rows of 100 with gaps of 20 need 2 * 120 - 20 = 220.
    room->height = rows * (grid->cell.y + grid->Gap().y) - grid->Gap().y;
    engine::LayoutGroup::MarkDirty(list->Owner());
    list->SetNormalized({0, 1});
}

// Takes the list by value, because the routine outlives the Refresh that started it.
engine::Routine UIReward::ShowItems(std::vector<ItemRef> list) {
    for (std::size_t i = 0; i < list.size(); ++i) {
        co_await engine::Seconds{0.1};
        index = static_cast<int>(i);
        // Grows only when this reward has more things than any before it.
        if (i >= items.size()) items.push_back(prefab.Create<ItemProp>());
        items[i]->Refresh(*list[i]);
    }
}

void UIReward::Break() { Stop(coroutine); }

void UIReward::Clear() {
    Break();
    for (const auto& item : items)
        if (item) item->SetActive(false);
}

void UIReward::OnClickClose() {
    Clear();
    UIManager::instance->CallThenClose(EUIPanel::UIReward, action);
}

CLASS_MEMBERS(UIReward, UIBase, action, index, items, Refresh, Break)

}  // namespace UI

void CtrlReward::ShowAfterUpdate() {
    if (!view || !reward) return;
    view->action = action;
    view->Refresh(*reward);
}

CLASS_MEMBERS(CtrlReward, UI::UICtrlBase, view, reward, action)
