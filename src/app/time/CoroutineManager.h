#pragma once

// Routines and delayed calls for code that is no component itself. They run on the start-up component, which lives as
// long as the app.

#include <functional>

#include "core/Type.h"
#include "engine/scene/Routine.h"
#include "engine/scene/SceneObject.h"

using YieldCallback = std::function<void()>;

class CoroutineManager : public core::Object {
    CLASS_TYPE(CoroutineManager)

public:
    static void Init(engine::Component& main) { s_Main = main; }

    // Its first step runs inside the call.
    static engine::RoutineId StartCoroutine(engine::Routine routine);
    static void StopCoroutine(engine::RoutineId routine);
    // At the end of this frame, after it was drawn.
    static void NextFrameExec(std::function<void()> action);
    // After so many seconds of app time, never inside the call.
    static engine::RoutineId WaitForSecondsExec(float seconds, std::function<void()> action);
    // Once the condition holds.
    static engine::RoutineId StartCoroutine(engine::Condition condition, YieldCallback call);

private:
    static engine::Component& Main();
    static inline engine::Ref<engine::Component> s_Main;
};
