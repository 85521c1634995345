/*
 * Runs tasks from two linked lists, one in the order of types for those at work and one for those
 * that wait. AddTask enters a task or hands it to AddWait, a tick that returns false removes it,
 * and LateTick moves waiting tasks up. TaskChain makes the changes through references to links, so
 * the head needs no case of its own. Tasks may call back into the manager, so walks go over copies
 * of a list.
 */
#include "app/forscripts/TaskManager.h"

#include <stdexcept>
#include <utility>

#include "app/DL.h"
#include "app/helpers/Singleton.h"

// A list is its head, or any task's link to the next one.
struct TaskChain {
    // The first link whose task fits, or the empty one at the end.
    template <class Fits>
    static TaskRef& Find(TaskRef& head, Fits fits) {
        TaskRef* link = &head;
        while (*link && !fits(**link)) link = &(*link)->next;
        // The link and not the task, so that a caller can insert or take out there. With types 1
        // and 3, a search for a type above 2 gives the `next` of task 1.
        return *link;
    }
    static TaskRef& OfType(TaskRef& head, int type) {
        return Find(head, [type](const ITask& task) { return task.type == type; });
    }
    static TaskRef& Holding(TaskRef& head, const TaskRef& wanted) {
        return Find(head, [&wanted](const ITask& task) { return &task == wanted.get(); });
    }
    // Ticks may change the list while it is walked.
    static std::vector<TaskRef> All(TaskRef task) {
        std::vector<TaskRef> all;
        for (; task; task = task->next) all.push_back(task);
        return all;
    }

    // A task has one `next`, so joining a second list would cut off the rest of the first.
    static bool CanJoin(const TaskRef& task) {
        if (task && (task->type < 0 || task->type >= ITask::kTypes))
            throw std::out_of_range("The type of a task is 0 to 99, not " + std::to_string(task->type));
        return task && !task->linked;
    }
    static void Insert(TaskRef& link, TaskRef task) {
        task->linked = true;
        task->next = std::move(link);
        link = std::move(task);
    }
    static TaskRef Take(TaskRef& link) {
        TaskRef task = std::move(link);
        if (!task) return nullptr;
        // This empties the task's `next`, so a walk along the links would end at a task that is
        // taken out on the way.
        link = std::move(task->next);
        task->linked = false;
        return task;
    }
    static void Dismiss(const TaskRef& task) {
        // A failed Exit is logged, so that the tasks after it still get theirs.
        try {
            if (task) task->Exit();
        } catch (const std::exception& error) {
            DL::LogException(error);
        }
    }
};

int TaskList::Count() const { return static_cast<int>(TaskChain::All(data).size()); }

void TaskList::Put(TaskRef task) {
    // OnPut is only for a task that gets in: with a limit of 10, the eleventh is dropped without
    // it.
    if (Count() >= limit || !TaskChain::CanJoin(task)) return;
    task->OnPut();
    TaskChain::Insert(data, std::move(task));
}

TaskRef TaskList::Get() { return TaskChain::Take(data); }

TaskManager* TaskManager::instance() { return Singleton<TaskManager>::Instance(); }

void TaskManager::AddTask(TaskRef newTask) {
    if (!TaskChain::CanJoin(newTask)) return;
    if (HasTask(newTask->type)) return AddWait(std::move(newTask));
    // Goes in front of the first higher type: 2 lands between 1 and 3. The task is copied and not
    // moved, as the search and Enter still need it.
    TaskChain::Insert(TaskChain::Find(m_WorkHead, [&](const ITask& task) { return task.type > newTask->type; }),
                      newTask);
    newTask->Enter();
}

void TaskManager::AddWait(TaskRef newTask) {
    if (!TaskChain::CanJoin(newTask)) return;
    // A newcomer takes the link of the task it replaces, else the front: with 5 and 3 waiting,
    // another 3 keeps the order and a 7 goes before the 5. Exit comes last, because it may change
    // the list that `place` points into.
    TaskRef& place = TaskChain::OfType(m_WaitHead, newTask->type);
    const TaskRef replaced = TaskChain::Take(place);
    TaskChain::Insert(replaced ? place : m_WaitHead, std::move(newTask));
    TaskChain::Dismiss(replaced);
}

TaskRef TaskManager::GetTask(int type) const {
    // The search wants a link that could be changed, so this const method gives it a copy of the
    // head.
    TaskRef head = m_WorkHead;
    return TaskChain::OfType(head, type);
}

template <class Tick>
void TaskManager::TickAll(Tick tick) {
    // A task that an earlier one removed is skipped, and one added now waits for the next tick.
    // Its link is looked up again after the tick, which may have changed the list. The task is out
    // before its Exit, which can therefore start another of the same type at once.
    for (const TaskRef& task : TaskChain::All(m_WorkHead))
        if (TaskChain::Holding(m_WorkHead, task) && !tick(*task))
            TaskChain::Dismiss(TaskChain::Take(TaskChain::Holding(m_WorkHead, task)));
}

void TaskManager::LogicTick() {
    TickAll([](ITask& task) { return task.LogicTick(); });
}

void TaskManager::RenderTick(float dt) {
    TickAll([dt](ITask& task) { return task.RenderTick(dt); });
}

void TaskManager::LateTick() {
    TickAll([](ITask& task) { return task.LateTick(); });
    // Comes after the late ticks, so a type that they freed starts its waiting task in the same
    // call. The task is taken out first, since AddTask refuses one that is still linked.
    for (const TaskRef& task : TaskChain::All(m_WaitHead))
        if (!HasTask(task->type)) AddTask(TaskChain::Take(TaskChain::Holding(m_WaitHead, task)));
}

void TaskManager::OnDrawGizmos() {
    for (const TaskRef& task : TaskChain::All(m_WorkHead)) task->OnDrawGizmos();
}

TaskRef* TaskManager::ListOf(const TaskRef& head) {
    // A head that is no longer the first of its list matches neither, and the callers then do
    // nothing.
    return head == m_WorkHead ? &m_WorkHead : head == m_WaitHead ? &m_WaitHead : nullptr;
}

void TaskManager::DelTask(TaskRef head, int type) {
    if (TaskRef* const list = ListOf(head)) TaskChain::Dismiss(TaskChain::Take(TaskChain::OfType(*list, type)));
}

void TaskManager::ClearTask(TaskRef head) {
    TaskRef* const list = ListOf(head);
    if (!list) return;
    // Tasks that an Exit adds are not in the copy and stay.
    for (const TaskRef& task : TaskChain::All(head))
        TaskChain::Dismiss(TaskChain::Take(TaskChain::Holding(*list, task)));
}

void TaskManager::Clear() {
    ClearTask(m_WorkHead);
    ClearTask(m_WaitHead);
}

void TaskManager::Run(const std::string& key, core::Delegate<void()> action, bool start) {
    // A known key keeps its state and only gets the new action: one filed as 1 stays 1 even if
    // `start` is true now.
    taskDict.try_emplace(key, TTask{key, {}, start ? 2 : 1}).first->second.action = std::move(action);
}

int TaskManager::GetTaskState(const std::string& key) const {
    const auto found = taskDict.find(key);
    return found == taskDict.end() ? 0 : found->second.state;
}

CLASS_MEMBERS(ITask, core::Object, CONSTRUCTOR(), type, ACCESSOR(next, Next), OnPut, Enter, Exit, RenderTick, LogicTick,
              LateTick, OnDrawGizmos)
CLASS_MEMBERS(IStateTask, ITask, CONSTRUCTOR(), CONSTRUCTOR(int))
CLASS_MEMBERS(IEnityTask, ITask, CONSTRUCTOR(), CONSTRUCTOR(int))
CLASS_MEMBERS(ITaskEvent, core::Object, CONSTRUCTOR())
CLASS_MEMBERS(TaskList, core::Object, CONSTRUCTOR(), limit, ACCESSOR(count, Count), ACCESSOR(data, Data), Put, Get)
CLASS_MEMBERS(TaskManager::TTask, void, CONSTRUCTOR(), key, action, state, isCompletedRemove)
CLASS_MEMBERS(TaskManager, core::Object, PROPERTY(instance), Init, AddTask, AddWait, HasTask, GetTask, LogicTick,
              RenderTick, LateTick, OnDrawGizmos, ACCESSOR(m_WorkHead, WorkHead), ACCESSOR(m_WaitHead, WaitHead),
              DelTask, ClearTask, Clear, Run, GetTaskState, Remove, taskDict)
