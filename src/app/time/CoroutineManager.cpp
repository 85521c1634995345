/*
 * Starts, delays and stops routines on behalf of code that has no component. Init must come first:
 * it remembers the start-up component and puts a CoroutineBehaviour beside it on the same object.
 * Plain routines and timed calls run on the former, calls that wait for a condition on the latter,
 * and routines that may end early on a separate object made at first need.
 */
#include "app/time/CoroutineManager.h"

#include <fmt/core.h>

#include <stdexcept>

#include "core/Any.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"

engine::Component& CoroutineManager::Main() {
    // Also reached through StartCoroutine and WaitForSecondsExec, which therefore throw before
    // Init.
    if (!s_Main) throw std::logic_error("no routine can run before the app has started");
    return *s_Main;
}

void CoroutineManager::Init(engine::Component& main) {
    s_Main = main;
    s_MainCoroutine = main.Owner().GetOrAdd<CoroutineBehaviour>();
}

engine::RoutineId CoroutineManager::StartCoroutine(engine::Routine routine, bool bDestroyWhenLoadLevel) {
    if (!bDestroyWhenLoadLevel) return Main().Run(std::move(routine));
    // The reference turns empty when its object is destroyed, so the next such routine gets a new
    // object.
    if (!s_Private) s_Private = engine::SceneObject::Create("CoroutineManager").Add<CoroutineBehaviour>();
    return s_Private->Run(std::move(routine));
}

// An id of 0 stands for no routine. The id does not tell which of the two components runs it, so
// both are asked.
void CoroutineManager::StopCoroutine(engine::RoutineId routine) {
    if (!routine) return;
    if (s_Main) s_Main->Stop(routine);
    if (s_MainCoroutine) s_MainCoroutine->Stop(routine);
}

void CoroutineManager::NextFrameExec(std::function<void()> action) {
    if (action) engine::Engine::Get().AtFrameEnd(std::move(action));
}

engine::RoutineId CoroutineManager::WaitForSecondsExec(float seconds, std::function<void()> action) {
    // An empty action still waits and still yields an id; it is checked only when the time is up.
    return Main().After(seconds, [action = std::move(action)] {
        if (action) action();
    });
}

// Both parameters are taken by value, so they live in the routine's own frame. References could
// dangle once it has paused and the caller has returned.
static engine::Routine WaitAndCall(engine::Condition condition, YieldCallback call) {
    if (condition)
        co_await engine::Until{condition};
    else
        co_await engine::NextFrame{};
    if (call) call();
}

engine::RoutineId CoroutineBehaviour::StartYield(engine::Condition condition, YieldCallback back) {
    return Run(WaitAndCall(std::move(condition), std::move(back)));
}

// Before Init this returns 0 and the callback does not run, where the overloads for routines
// throw.
engine::RoutineId CoroutineManager::StartCoroutine(engine::Condition condition, YieldCallback call) {
    return s_MainCoroutine ? s_MainCoroutine->StartYield(std::move(condition), std::move(call)) : 0;
}

// --- For developers

void CoroutineManager::MiniszieRoutineList() {
    std::erase_if(s_Routines, [](const CoroutineInfo& each) { return !each.obj; });
}

// Owners that are gone are left out of the list and of its count, but DebugGetCoroutineCount
// includes them until MiniszieRoutineList runs: three entries with one gone give 2 here and 3
// there.
std::string CoroutineManager::DumpCoroutines() {
    std::string text = "DumpCoroutines\n";
    int alive = 0;
    for (const CoroutineInfo& each : s_Routines) {
        if (!each.obj) continue;
        text += fmt::format(" {}: {}\n", each.obj->GetType().fullName, each.desc);
        ++alive;
    }
    return text + fmt::format("  count: {}\n", alive);
}

// Scripts have nothing of the engine's to wait for: whatever they name means one frame.
namespace {
engine::RoutineId YieldOn(CoroutineBehaviour& runner, const core::Any&, YieldCallback call) {
    // The empty condition makes WaitAndCall wait one frame.
    return runner.StartYield({}, std::move(call));
}
engine::RoutineId YieldOnMain(const core::Any&, YieldCallback call) {
    return CoroutineManager::StartCoroutine(engine::Condition(), std::move(call));
}
void StopNone(core::Object*) {}
}  // namespace

CLASS_MEMBERS(CoroutineBehaviour, engine::Component, EXTENSION(StartYield, &YieldOn))
CLASS_MEMBERS(CoroutineManager, core::Object, Init, NextFrameExec, WaitForSecondsExec,
              ADAPTED(StartCoroutine, engine::RoutineId(engine::Routine)),
              ADAPTED(StartCoroutine, engine::RoutineId(engine::Routine, bool)), NAMED(StartCoroutine, &YieldOnMain),
              StopCoroutine, NAMED(StopCoroutine, &StopNone), MiniszieRoutineList, DebugGetCoroutineCount,
              DumpCoroutines, s_Routines)
CLASS_MEMBERS(CoroutineManager::CoroutineInfo, void, CONSTRUCTOR(), desc, obj)
