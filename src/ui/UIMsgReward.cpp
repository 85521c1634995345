/*
 * Shows a list of rewards in a panel that grows with the list up to a maximum height and scrolls
 * beyond it. The controller passes its rewards and callback to Refresh before the panel is shown;
 * either button then runs the callback and closes the panel.
 */
#include "ui/UIMsgReward.h"

#include <algorithm>

#include "app/Extensions.h"
#include "app/TimerManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ScrollView.h"
#include "ui/ButtonAnim.h"
#include "ui/ItemOfficalMsgReward.h"

void UIMsgReward::OnCreate() {
    UIBase::OnCreate();
    itemHight = parent->cell.y;
    btn_Close->onClick.Add(this, [this] { OnClickClose(); });
    Extensions::AddButtonAnim(*btn_OK, ButtonAnimType::Scale);
    btn_OK->onClick.Add(this, [this] { OnClickClose(); });
}

void UIMsgReward::Refresh(const std::vector<RewardRef>& rewards, UI::Callback action) {
    mAction = std::move(action);
    if (rewards.empty()) return UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMsgReward);

    // MinHeight includes the first row: if it were 300 with rows of 100, four rewards would want
    // 600. The return above for an empty list keeps size() - 1 from wrapping round.
    const float wanted = MinHeight + itemHight * static_cast<float>(rewards.size() - 1);
    const bool scrolls = wanted > MaxHeight;
    if (!tran_Scroll->Owner().Children().empty())
        if (auto* mask = tran_Scroll->Owner().Children().front()->Get<engine::ClipMask>()) mask->SetEnabled(scrolls);
    if (auto* scroll = tran_Scroll->Get<engine::ScrollView>()) scroll->SetEnabled(scrolls);
    tran_Scroll->SetSize(engine::Axis::Vertical, std::min(wanted, MaxHeight));
    const auto rebuild = [](const engine::RectTransform& place) {
        if (auto* group = place.Get<engine::LayoutGroup>()) group->RebuildNow();
    };
    rebuild(*rewardPanel);

    // Collected first, because destroying and creating rows may change the list of children.
    std::vector<engine::Ref<engine::SceneObject>> rows;
    for (const auto& child : parent->Owner().Children()) rows.emplace_back(child.get());
    for (std::size_t i = rewards.size(); i < rows.size(); ++i) rows[i]->Destroy();
    for (std::size_t i = 0; i < rewards.size(); ++i) {
        engine::SceneObject* row = i < rows.size() ? rows[i].Get() : item.Create();
        if (auto* filled = row ? row->Get<ItemOfficalMsgReward>() : nullptr) filled->Refresh(*rewards[i]);
    }
    parent->RebuildNow();
    TimerManager::AddRealTimer(0.5f, {this, [this](Timer&, const TimerArgs&) {
                                          // The area may be gone when the timer fires.
                                          if (effectArea) effectArea->Compute();
                                      }});
}

void UIMsgReward::OnClickClose() {
    // A copy, since the callback may lead to a Refresh that replaces mAction while it runs.
    const UI::Callback call = mAction;
    call();
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMsgReward);
}

CLASS_MEMBERS(UIMsgReward, UIBase, MaxHeight, MinHeight, itemHight, mAction, Refresh)

namespace UI {

void CtrlMsgReward::ShowBeforeUpdate() {
    if (ui) ui->Refresh(rewardDatas, action);
}

CLASS_MEMBERS(CtrlMsgReward, UICtrlBase, ui, rewardDatas, action)

}  // namespace UI
