#include "app/time/CoroutineManager.h"

#include <stdexcept>

#include "core/Any.h"
#include "engine/Engine.h"

engine::Component& CoroutineManager::Main() {
    if (!s_Main) throw std::logic_error("no routine can run before the app has started");
    return *s_Main;
}

engine::RoutineId CoroutineManager::StartCoroutine(engine::Routine routine) { return Main().Run(std::move(routine)); }

void CoroutineManager::StopCoroutine(engine::RoutineId routine) {
    if (s_Main && routine) s_Main->Stop(routine);
}

void CoroutineManager::NextFrameExec(std::function<void()> action) {
    if (action) engine::Engine::Get().AtFrameEnd(std::move(action));
}

engine::RoutineId CoroutineManager::WaitForSecondsExec(float seconds, std::function<void()> action) {
    return Main().After(seconds, [action = std::move(action)] {
        if (action) action();
    });
}

namespace {
engine::Routine WaitOneFrame(YieldCallback call) {
    co_await engine::NextFrame{};
    if (call) call();
}
engine::Routine WaitAndCall(engine::Condition condition, YieldCallback call) {
    co_await engine::Until{condition};
    if (call) call();
}

// Scripts have nothing of the engine's to wait for: whatever they name means one frame.
engine::RoutineId CallNextFrame(const core::Any&, YieldCallback call) {
    return CoroutineManager::StartCoroutine(WaitOneFrame(std::move(call)));
}
}  // namespace

engine::RoutineId CoroutineManager::StartCoroutine(engine::Condition condition, YieldCallback call) {
    return Main().Run(WaitAndCall(std::move(condition), std::move(call)));
}

CLASS_MEMBERS(CoroutineManager, core::Object, NextFrameExec, WaitForSecondsExec, NAMED(StartCoroutine, &CallNextFrame),
              OVERLOAD(StopCoroutine, void(engine::RoutineId)))
