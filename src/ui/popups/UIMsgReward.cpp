/*
 * Shows a list of rewards whose height follows their number up to a limit, beyond which it
 * scrolls. The controller hands its rewards and callback to Refresh before the panel updates;
 * Refresh sizes the list, reuses, adds or destroys rows, and lays them out. Both buttons close the
 * panel and run the callback.
 */
#include "ui/popups/UIMsgReward.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "app/time/TimerManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScrollView.h"
#include "services/items/RewardInformation.h"
#include "ui/items/ItemOfficalMsgReward.h"
#include "ui/touch/ButtonAnim.h"

void UIMsgReward::OnCreate() {
    UIBase::OnCreate();
    // The cell of the grid decides, in place of the header's value.
    itemHight = parent->cell.y;
    btn_Close->onClick.Add(this, [this] { OnClickClose(); });
    Extensions::AddButtonAnim(*btn_OK, ButtonAnimType::Scale);
    btn_OK->onClick.Add(this, [this] { OnClickClose(); });
}

void UIMsgReward::Refresh(const std::vector<RewardRef>& rewards, UI::Callback action) {
    mAction = std::move(action);
    // Nothing to show: the panel closes without running the callback.
    if (rewards.empty()) return UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMsgReward);

    // With rows of 230, three rewards want 240 + 2 * 230 = 700 and fit; four want 930, so the list
    // stays at 900 and scrolls.
    const float wanted = MinHeight + itemHight * static_cast<float>(rewards.size() - 1);
    const bool scrolls = wanted > MaxHeight;
    if (!tran_Scroll->Owner().Children().empty())
        if (auto* mask = tran_Scroll->Owner().Children().front()->Get<engine::ClipMask>()) mask->SetEnabled(scrolls);
    tran_Scroll->SetSize(engine::Axis::Vertical, std::min(wanted, MaxHeight));
    if (auto* group = rewardPanel->Get<engine::LayoutGroup>()) group->RebuildNow();

    // References of their own, so that destroying rows does not disturb the walk over the
    // children.
    std::vector<engine::Ref<engine::SceneObject>> rows;
    for (const auto& child : parent->Owner().Children()) rows.emplace_back(child.get());
    for (std::size_t i = rewards.size(); i < rows.size(); ++i) rows[i]->Destroy();
    for (std::size_t i = 0; i < rewards.size(); ++i) {
        engine::SceneObject* row = i < rows.size() ? rows[i].Get() : item.Create();
        if (auto* filled = row ? row->Get<ItemOfficalMsgReward>() : nullptr) filled->Refresh(*rewards[i]);
    }
    // Laid out before the scroll position is set, which depends on the new height.
    parent->RebuildNow();
    if (auto* scroll = tran_Scroll->Get<engine::ScrollView>()) {
        scroll->SetNormalized({0, 1});  // wherever the list before it was left
        scroll->SetEnabled(scrolls);
    }
    const auto spread = [this](Timer&, const TimerArgs&) {
        // Checked when the timer fires, as the area may be gone by then.
        if (effectArea) effectArea->Compute();
    };
    TimerManager::AddRealTimer(0.5f, {this, spread});
}

void UIMsgReward::OnClickClose() { UI::UIManager::instance->CallThenClose(UI::EUIPanel::UIMsgReward, mAction); }

CLASS_MEMBERS(UIMsgReward, UIBase, MaxHeight, MinHeight, itemHight, mAction, Refresh)

namespace UI {

void CtrlMsgReward::ShowBeforeUpdate() {
    if (ui) ui->Refresh(rewardDatas, action);
}

CLASS_MEMBERS(CtrlMsgReward, UICtrlBase, ui, rewardDatas, action)

}  // namespace UI
