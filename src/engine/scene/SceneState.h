#pragma once

// What the scene keeps beside its tree. Private to the files of this folder and to the layout groups.

#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace engine {

// The calls that come again and again have one list each, with only those components that are active and override it.
// A component knows its places in the lists; a place that became empty stays as null until the list is next run, so
// that lists may change while they run.
enum class Phase { Frame = 0, Late = 1, Fixed = 2, Start = 3 };

struct SceneState {
    static SceneState& Get() { return *current; }
    static inline SceneState* current = nullptr;

    SceneState();
    ~SceneState();

    // --- Callbacks
    // Runs one callback; an error is logged with the component's name and the callback's.
    template <class Call>
    static void Guard(const Component& component, const char* callback, Call&& call) {
        ++nesting;
        try {
            if (nesting > kMaxNesting) throw std::runtime_error("callbacks set each other off without end");
            call();
        } catch (...) {
            ReportError(component, callback);
        }
        --nesting;
    }
    static constexpr int kMaxNesting = 64;
    static inline int nesting = 0;
    static void ReportError(const Component& component, const char* callback);

    void Activate(SceneObject& top);
    void Deactivate(SceneObject& top);
    void CreateAndEnable(Component& component);
    void Disable(Component& component);
    void TellDestroyed(Component& component);

    void List(Component& component, Phase phase);
    void Unlist(Component& component, Phase phase);
    void Tidy(Phase phase);
    template <class Call>
    void RunList(Phase phase, const char* name, Call call);
    void Starts();
    void RunTickers(float dt);
    template <class Call>
    void TellAll(const char* name, Call call);  // the app's pause, focus and end

    // --- Routines and delayed calls
    struct Running {
        RoutineId id = 0;
        Component* owner = nullptr;  // null: stopped
        Routine routine;
        Routine::Wait wait = Routine::Wait::None;
        double due = 0;
        const Condition* condition = nullptr;
        std::uint64_t since = 0;  // frame, or end-of-frame pass, in which the wait began
        bool stepping = false;
    };
    struct Delayed {
        RoutineId id = 0;
        Component* owner = nullptr;
        double due = 0;
        std::function<void()> action;
    };
    RoutineId Run(Component& owner, Routine routine);
    RoutineId After(Component& owner, double seconds, std::function<void()> action);
    void Stop(const Component& owner, RoutineId id);
    void StopRoutine(Running& running);
    void StopRoutines(Component& owner);
    void StopDelayed(Component& owner);
    void Step(Running& running);
    void ResumeRoutines(bool endOfFrame);
    void RunDelayed();
    void SweepRoutines();

    // --- Layout
    void MarkResized(RectTransform& transform);
    void MarkGroup(LayoutGroup& group);
    void ArrangeGroups();
    void TellResized();

    std::vector<Component*> lists[4];
    bool holes[4] = {};

    std::vector<std::unique_ptr<Running>> routines;
    std::vector<Delayed> delayed, dueNow;  // the first by time
    RoutineId lastId = 0;
    std::uint64_t endPass = 0;
    bool routinesStopped = false;
    int resuming = 0;

    struct Ticker {
        Ref<core::Handled> owner;
        std::function<void(float)> tick;
    };
    std::vector<std::shared_ptr<Ticker>> tickers;
    std::map<std::string, core::Signal<>> messages;

    std::vector<RectTransform*> resized;
    std::vector<LayoutGroup*> dirtyGroups;
    std::vector<Canvas*> canvases;  // active ones with an order of their own

    // Destroyed in this frame.
    std::vector<std::unique_ptr<SceneObject>> deadObjects;
    std::vector<std::unique_ptr<Component>> deadComponents;
    std::size_t objectCount = 0;
};

}  // namespace engine
