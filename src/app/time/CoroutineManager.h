#pragma once

// Routines and delayed calls for code that is no component itself. They run on the start-up component, which lives as
// long as the app.

#include <functional>
#include <string>
#include <vector>

#include "core/Type.h"
#include "engine/scene/Routine.h"
#include "engine/scene/SceneObject.h"

using YieldCallback = std::function<void()>;

class CoroutineBehaviour : public engine::Component {
    CLASS_TYPE(CoroutineBehaviour)

public:
    // Calls back once the condition holds; without one, in the next frame.
    engine::RoutineId StartYield(engine::Condition condition, YieldCallback back);
};

class CoroutineManager : public core::Object {
    CLASS_TYPE(CoroutineManager)

public:
    static void Init(engine::Component& main);

    // Its first step runs inside the call.
    static engine::RoutineId StartCoroutine(engine::Routine routine) {
        return StartCoroutine(std::move(routine), false);
    }
    // True: on an object of its own, "CoroutineManager", with which the routine ends. StopCoroutine does not reach it.
    static engine::RoutineId StartCoroutine(engine::Routine routine, bool bDestroyWhenLoadLevel);
    static void StopCoroutine(engine::RoutineId routine);
    // At the end of this frame, after it was drawn.
    static void NextFrameExec(std::function<void()> action);
    // After so many seconds of app time, never inside the call.
    static engine::RoutineId WaitForSecondsExec(float seconds, std::function<void()> action);
    // Once the condition holds.
    static engine::RoutineId StartCoroutine(engine::Condition condition, YieldCallback call);

    // --- For developers: owners of routines that somebody wants to watch
    struct CoroutineInfo {
        STRUCT_TYPE(CoroutineInfo)
        std::string desc;
        core::Ref<core::Object> obj;
    };
    static inline std::vector<CoroutineInfo> s_Routines;
    static void MiniszieRoutineList();  // forgets those that are gone
    static int DebugGetCoroutineCount() { return static_cast<int>(s_Routines.size()); }
    static std::string DumpCoroutines();

private:
    static engine::Component& Main();
    static inline engine::Ref<engine::Component> s_Main;
    static inline engine::Ref<CoroutineBehaviour> s_MainCoroutine, s_Private;
};
