/*
 * Draws a task from its information: icon, texts, progress, gifts and status, each by a step of
 * its own that a subclass can replace. The list above it makes a row for each task and points the
 * row's callback back at itself. Icon, texts, bar and gift cells are optional and skipped when
 * unbound.
 */
#include "screens/user/invite/ItemTask.h"

#include <fmt/core.h>

#include "app/helpers/Extensions.h"
#include "screens/user/ServiceViews.h"

void ItemStatus::Refresh(TaskStatus status) {
    // The status serves as an index, so the objects must stand in the order of TaskStatus.
    ServiceViews::ShowOnly({obj_undone.Get(), &btn_available->Owner(), &btn_received->Owner()}, status);
}

void ItemTask::Refresh(const TaskInformation& task) {
    taskID = task.ID;
    if (img_icon) img_icon->SetSprite(TaskResources::Instance()->GetTaskIcon(task.kind));
    if (txt_title) txt_title->SetLiteral(task.name);
    if (txt_description) txt_description->SetLiteral(task.description);
    RefreshProgress(task);
    RefreshProps(task.rewards);
    RefreshStatus(task.status);
    SetActive(true);
}

void ItemTask::RefreshProgress(const TaskInformation& task) {
    // Progress counts from min, not from zero: min 10, max 30 and step 15 show 5/20 and a bar at
    // 0.25. The 64-bit type keeps the differences from overflowing, and a span of zero or less
    // hides the progress, so nothing is divided by zero.
    const std::int64_t done = std::int64_t{task.step} - task.min, all = std::int64_t{task.max} - task.min;
    const bool counted = all > 0 && (progress || task.kind == TaskKind::None || task.kind == TaskKind::CumulativeLogin);
    if (txt_progress) txt_progress->SetText(counted ? fmt::format("{}/{}", done, all) : "");
    if (!slider_progress) return;
    slider_progress->SetValue(counted ? static_cast<float>(done) / static_cast<float>(all) : 0);
    slider_progress->Owner().SetActive(counted);
}

void ItemTask::RefreshProps(const PropList& rewards) {
    // Goes by the cells, not the gifts: cells left over are hidden, and gifts beyond the last cell
    // are not shown.
    for (int i = 0; i < std::ssize(item_props); ++i) {
        const engine::Ref<ItemProp> cell = item_props[i];
        if (!cell) continue;
        const auto reward = Extensions::GetValueByIndex(rewards, i);
        cell->SetActive(reward != nullptr);
        if (reward && display == 0) cell->Refresh(*reward);
        if (reward && display == 1) cell->RefreshNumber(reward->count);
    }
}

void UITaskContent::Refresh(const InviteTasks& tasks) {
    ServiceViews::ShowRows(prefab, items, tasks, [this](ItemTask& row, const auto& task) {
        row.callback = {this, &UITaskContent::OnClickTask};
        row.Refresh(*task);
    });
}

CLASS_MEMBERS(ItemStatus, ItemBase, onClickAvailable, onClickReceived, Refresh, OnClickAvailable, OnClickReceived)
CLASS_MEMBERS(ItemTask, ItemBase, display, progress, callback, taskID, Refresh, RefreshProgress, RefreshProps,
              RefreshStatus, OnClick)
CLASS_MEMBERS(UITaskContent, UI::UISubView, callback, items, OVERLOAD(Refresh, void()),
              OVERLOAD(Refresh, void(const InviteTasks&)), OnClickTask)
