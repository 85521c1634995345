/*
 * Declares three layers through which a claim climbs. The status part turns a click on its
 * available button into a signal, the task answers it by calling its delegate with its own ID, and
 * the list emits that ID to its screen. Data runs the other way, from the list's Refresh down to
 * the status.
 */
#pragma once

// A task with its gifts, and a list of them.

#include "services/activities/ActivityInformation.h"
#include "ui/UISubView.h"
#include "ui/items/ItemProp.h"
#include "ui/lists/PrefabAndParent.h"

// Not yet, ready, done.
class ItemStatus : public ItemBase {
    CLASS_TYPE(ItemStatus)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_undone),
                 (engine::Ref<engine::Button>, btn_available, btn_received))

public:
    core::Signal<> onClickAvailable{"ItemStatus.onClickAvailable"}, onClickReceived{"ItemStatus.onClickReceived"};

    void Refresh(TaskStatus status);
    void OnClickAvailable() { onClickAvailable(); }
    void OnClickReceived() { onClickReceived(); }

protected:
    void OnCreate() override { btn_available->onClick.Add(this, &ItemStatus::OnClickAvailable); }
};

class ItemTask : public ItemBase {
    CLASS_TYPE(ItemTask)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_icon),
                 (engine::Ref<engine::Label>, txt_title, txt_description, txt_progress),
                 (engine::Ref<engine::Slider>, slider_progress), (engine::Ref<ItemStatus>, item_status),
                 (std::vector<engine::Ref<ItemProp>>, item_props))

public:
    int display = 0;                     // of its gifts: 0 in full, 1 their numbers alone
    bool progress = false;               // it has a bar, whatever its kind
    core::Delegate<void(int)> callback;  // it is claimed
    // Set by each Refresh, so a reused row claims the task that it shows now.
    int taskID = 0;

    // A subclass that replaces this as a whole must set taskID itself, or OnClick will report an
    // old one.
    virtual void Refresh(const TaskInformation& task);
    virtual void RefreshProgress(const TaskInformation& task);
    virtual void RefreshProps(const PropList& rewards);
    // Unlike the icon and the labels, item_status is not checked for null: each task row must have
    // one.
    virtual void RefreshStatus(TaskStatus status) { item_status->Refresh(status); }
    void OnClick() { callback(taskID); }

protected:
    void OnCreate() override { item_status->onClickAvailable.Add(this, &ItemTask::OnClick); }
};

class UITaskContent : public UI::UISubView {
    CLASS_TYPE(UITaskContent)
    CLASS_FIELDS((UI::PrefabAndParent, prefab))

public:
    core::Signal<int> callback{"UITaskContent.callback"};  // a task is claimed
    std::vector<engine::Ref<ItemTask>> items;

    void Init() override {}
    // Does nothing, as the tasks are not kept here; rows change only when a list of tasks is
    // passed in.
    void Refresh() override {}
    void Refresh(const InviteTasks& tasks);
    void OnClickTask(int id) { callback.Emit(id); }
};
