/*
 * Fills a panel with reward rows one after another, a tenth of a second apart, and keeps the rows
 * in items for the next list. CtrlReward hands over its action before it asks for the refresh.
 */
#include "ui/UIReward.h"

#include <utility>

namespace UI {

void UIReward::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add(this, [this] { OnClickClose(); });
}

void UIReward::Refresh(const RewardInformation& reward) {
    txt_title->SetLiteral(reward.title.empty() ? "REWARD" : reward.title);
    // A list still being shown would go on filling the same rows.
    Break();
    coroutine = Run(ShowItems(reward.PropWithCurrency()));
}

engine::Routine UIReward::ShowItems(std::vector<ItemRef> list) {
    for (std::size_t i = 0; i < list.size(); ++i) {
        co_await engine::Seconds{0.1};
        index = static_cast<int>(i);
        if (i >= items.size()) items.push_back(prefab.Create<ItemProp>());
        items[i]->Refresh(*list[i]);
    }
    coroutine = 0;
}

void UIReward::Break() {
    if (coroutine) Stop(std::exchange(coroutine, 0));
}

void UIReward::OnClickClose() {
    // The copy stays whole even if the callback puts another one into action.
    const Callback call = action;
    call();
    for (const auto& item : items)
        if (item) item->SetActive(false);
    Break();
    UIManager::instance->ClosePanel(EUIPanel::UIReward);
}

CLASS_MEMBERS(UIReward, UIBase, action, index, items, Refresh, Break)

}  // namespace UI

void CtrlReward::ShowAfterUpdate() {
    if (!view || !reward) return;
    view->action = action;
    view->Refresh(*reward);
}

CLASS_MEMBERS(CtrlReward, UI::UICtrlBase, view, reward, action)
