#pragma once

// A routine that can be paused, goes on where it was, and tells when it has ended.
//
//     const auto task = RTaskManager::CreateTask(Count());
//     task->Finished.AddListener([](bool) { ... });
//     task->Start();

#include <functional>
#include <memory>

#include "core/Delegate.h"
#include "engine/scene/Routine.h"
#include "engine/scene/SceneObject.h"

class RTaskState : public core::Object, public std::enable_shared_from_this<RTaskState> {
    CLASS_TYPE(RTaskState)
    CLASS_ENUM(EState, Running = 0, Paused = 1, Stopped = 2, Finished = 3)

public:
    explicit RTaskState(engine::Routine routine) : m_Coroutine(std::move(routine)) {}

    void Start();  // its first step runs in the next frame
    // A wait that has begun runs on meanwhile.
    void Pause() { state = EState::Paused; }
    void Resume();
    void Finish() { state = EState::Finished; }

    EState state = EState::Running;
    core::Signal<bool> Finished{"RTaskState.Finished"};

private:
    static engine::Routine Monitor(std::shared_ptr<RTaskState> task);
    engine::Routine Step();

    engine::Routine m_Coroutine;
    bool monitored = false;
};

class RTaskManager : public engine::Component {
    CLASS_TYPE(RTaskManager)

public:
    static RTaskManager* instance();  // on the object "MyTaskManager", which is made when there is none
    static std::shared_ptr<RTaskState> CreateTask(engine::Routine routine);
    // Scripts have no routines: theirs is a function, and its one step.
    static std::shared_ptr<RTaskState> CreateTask(std::function<void()> step);
};

class RTask : public core::Object {
    CLASS_TYPE(RTask)
};

class RTaskData : public core::Object {
    CLASS_TYPE(RTaskData)
};
