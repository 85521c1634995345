/*
 * Drives a task's routine from outside, one step at a time, so that it can be held between steps.
 * Start hands Monitor to the component, Monitor checks the state and calls Step, and Step resumes
 * the routine and waits as it asked. Pause and Finish only set the state, which takes effect
 * before the next step.
 */
#include "app/forscripts/RTaskManager.h"

#include "app/DL.h"
#include "hotfix/ForScripts.h"

using engine::Routine;

void RTaskState::Start() {
    state = EState::Running;
    // A second Start merely sets the state, since two monitors would step the same routine twice.
    // The task must be held by a shared_ptr, as CreateTask makes it; Monitor's own copy keeps it
    // alive.
    if (!std::exchange(monitored, true)) RTaskManager::instance()->Run(Monitor(shared_from_this()));
}

void RTaskState::Resume() {
    // A task that has ended is not revived.
    if (state == EState::Paused) state = EState::Running;
}

Routine RTaskState::Monitor(std::shared_ptr<RTaskState> task) {
    const engine::Condition goesOn = [&task] { return task->state != EState::Paused; };
    co_await engine::NextFrame{};
    while (!task->m_Coroutine.Done()) {
        if (!goesOn()) co_await engine::Until{goesOn};
        // Checked after the wait too, because Finish also ends a pause.
        if (task->state != EState::Running) break;
        co_await task->Step();
    }
    if (task->state != EState::Stopped) task->state = EState::Finished;
    // Cleared before the signal, so that a listener which calls Start gets a new monitor.
    task->monitored = false;
    task->Finished(true);
}

// Resumes the routine, or the one that it waits for, and then waits as that one asks.
Routine RTaskState::Step() {
    // Goes down to the innermost routine still running. Once that is done, the next step resumes
    // the one that waited for it.
    Routine* running = &m_Coroutine;
    while (running->State().inner && !running->State().inner->Done()) running = running->State().inner.get();
    running->Resume();
    const Routine::promise_type& asked = running->State();
    if (running->Done()) {
        try {
            // The error is logged here, so Monitor still goes on to raise Finished.
            if (running == &m_Coroutine && asked.error) std::rethrow_exception(asked.error);
        } catch (const std::exception& error) {
            DL::LogException(error);
        }
    } else if (asked.wait == Routine::Wait::NextFrame) {
        co_await engine::NextFrame{};
    } else if (asked.wait == Routine::Wait::EndOfFrame) {
        co_await engine::EndOfFrame{};
    } else if (asked.wait == Routine::Wait::Seconds) {
        co_await engine::Seconds{asked.seconds};
    } else if (asked.wait == Routine::Wait::RealSeconds) {
        co_await engine::RealSeconds{asked.seconds};
    } else if (asked.wait == Routine::Wait::Until) {
        co_await engine::Until{*asked.condition};
    }
}

RTaskManager* RTaskManager::instance() {
    static engine::Ref<RTaskManager> runner;
    if (!runner) runner = engine::SceneObject::Create("MyTaskManager").Add<RTaskManager>();
    return runner.Get();
}

std::shared_ptr<RTaskState> RTaskManager::CreateTask(Routine routine) {
    instance();
    return std::make_shared<RTaskState>(std::move(routine));
}

std::shared_ptr<RTaskState> RTaskManager::CreateTask(std::function<void()> step) {
    // The function is passed as a parameter, which the routine keeps for itself; a capture would
    // be gone with this temporary lambda before the first step.
    return CreateTask([](std::function<void()> once) -> Routine {
        if (once) once();
        co_return;
    }(std::move(step)));
}

CLASS_MEMBERS(RTaskState, core::Object, Start, Pause, Resume, Finish, state, Finished)
CLASS_MEMBERS(RTaskManager, engine::Component, PROPERTY(instance),
              OVERLOAD(CreateTask, std::shared_ptr<RTaskState>(std::function<void()>)),
              ADAPTED(CreateTask, std::shared_ptr<RTaskState>(engine::Routine)))
CLASS_MEMBERS(RTask, core::Object, CONSTRUCTOR())
CLASS_MEMBERS(RTaskData, core::Object, CONSTRUCTOR())
