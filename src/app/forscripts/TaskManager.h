#pragma once

// Tasks that are ticked until they say that they are done. Of each type one runs at a time and one more may wait.
// Whoever uses the manager calls its ticks.

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "core/Type.h"

class ITask;
using TaskRef = std::shared_ptr<ITask>;

class ITask : public core::Object {
    CLASS_TYPE(ITask)

public:
    static constexpr int kTypes = 100;
    int type = 0;

    virtual void OnPut() {}
    virtual void Enter() {}
    virtual void Exit() {}
    // False when the task is done.
    virtual bool RenderTick(float dt) { return true; }
    virtual bool LogicTick() { return true; }
    virtual bool LateTick() { return true; }
    virtual void OnDrawGizmos() {}

    TaskRef Next() const { return next; }

private:
    friend struct TaskChain;
    TaskRef next;
    bool linked = false;  // a task stands in one list at a time
};

class IStateTask : public ITask {
    CLASS_TYPE(IStateTask)

public:
    explicit IStateTask(int taskType = 0) { type = taskType; }
};

class IEnityTask : public ITask {
    CLASS_TYPE(IEnityTask)

public:
    explicit IEnityTask(int taskType = 0) { type = taskType; }
};

class ITaskEvent : public core::Object {
    CLASS_TYPE(ITaskEvent)
};

// Keeps tasks that are done, to be used again.
class TaskList : public core::Object {
    CLASS_TYPE(TaskList)

public:
    int limit = 10;
    int Count() const;
    TaskRef Data() const { return data; }

    void Put(TaskRef task);  // dropped when the list is full
    TaskRef Get();           // null when it is empty

private:
    TaskRef data;
};

class TaskManager : public core::Object {
    CLASS_TYPE(TaskManager)

public:
    static TaskManager* instance();
    void Init() {}

    // --- Typed tasks. Both throw for a type of 100 or more; a task that stands in a list already stays where it is.
    // It runs from now on, in the order of the types; while one of its type does, it waits.
    void AddTask(TaskRef newTask);
    // It begins at the first late tick at which none of its type runs, and takes the place of one that waits.
    void AddWait(TaskRef newTask);
    bool HasTask(int type) const { return GetTask(type) != nullptr; }
    TaskRef GetTask(int type) const;

    void LogicTick();
    void RenderTick(float dt);
    void LateTick();
    void OnDrawGizmos();

    // The lists are named by their heads.
    TaskRef WorkHead() const { return m_WorkHead; }
    TaskRef WaitHead() const { return m_WaitHead; }
    void DelTask(TaskRef head, int type);
    void ClearTask(TaskRef head);
    void Clear();

    // --- Actions by key, which are only kept
    struct TTask {
        STRUCT_TYPE(TTask)
        std::string key{};
        core::Delegate<void()> action{};
        int state = 0;  // 1 filed, 2 started
        bool isCompletedRemove = true;
    };
    void Run(const std::string& key, core::Delegate<void()> action, bool start);
    int GetTaskState(const std::string& key) const;  // 0: unknown
    void Remove(const std::string& key) { taskDict.erase(key); }

private:
    template <class Tick>
    void TickAll(Tick tick);
    TaskRef* ListOf(const TaskRef& head);

    TaskRef m_WorkHead, m_WaitHead;
    std::map<std::string, TTask> taskDict;
};
