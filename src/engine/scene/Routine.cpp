/*
 * Runs the routines and delayed calls of components, step by step on the engine's clocks. Run
 * takes a routine's first step at once; ResumeRoutines takes the later ones, in one pass among the
 * frame callbacks and one at the end of the frame. Stopping a routine only clears its entry's
 * owner; SweepRoutines removes such entries once `resuming` is back at 0, because the loops go by
 * index and hold references until then. Delayed calls wait in a list sorted by due time. Both
 * kinds take their ids from lastId, so one id names either.
 */
#include "engine/scene/Routine.h"

#include <algorithm>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/scene/SceneState.h"

namespace engine {

namespace {
// A sum of frame lengths may fall short of a round number by its rounding errors.
constexpr double kTimeSlack = 1e-5;

// The one that is to go on: the innermost that is not done.
Routine& Innermost(Routine& outer) {
    // A finished inner routine is not entered: the one around it is resumed instead and collects
    // its end or its error in await_resume.
    Routine* at = &outer;
    while (at->State().inner && !at->State().inner->Done()) at = at->State().inner.get();
    return *at;
}
}  // namespace

RoutineId SceneState::Run(Component& owner, Routine routine) {
    if (owner.destroyed || !owner.object->active) {
        core::Log::Warning("{} of {} is switched off and cannot run a routine", owner.GetType().name,
                           owner.Owner().Path());
        return 0;
    }
    if (routine.Done()) return 0;
    auto made = std::make_unique<Running>();
    Running& running = *made;
    running.id = ++lastId;
    running.owner = &owner;
    running.routine = std::move(routine);
    owner.hasRoutines = true;
    routines.push_back(std::move(made));
    // Returned even if the first step already ends the routine; Stop then finds nothing under this
    // id.
    const RoutineId id = running.id;

    ++resuming;  // keeps `running` alive whatever the first step does
    Step(running);
    --resuming;
    SweepRoutines();
    return id;
}

void SceneState::Step(Running& running) {
    running.stepping = true;
    for (;;) {
        Routine& step = Innermost(running.routine);
        step.Resume();
        if (!running.owner) break;  // stopped itself
        if (running.routine.Done()) {
            if (std::exception_ptr error = running.routine.State().error) {
                // Rethrown inside Guard, so that it takes the same way as an error thrown by a
                // callback.
                Guard(*running.owner, "routine", [&] { std::rethrow_exception(error); });
            }
            running.owner = nullptr;
            break;
        }
        if (step.Done()) continue;  // the one around it goes on at once
        Routine::promise_type& state = step.State();
        // It has just begun to wait for an inner routine that has not run yet; the next round
        // starts that one without losing a frame.
        if (state.wait == Routine::Wait::Other) continue;

        const Time& time = Engine::Get().time;
        running.wait = state.wait;
        running.condition = state.condition;
        // Remembers the frame or end pass in which the wait began, so that ResumeRoutines does not
        // end it in the same one.
        running.since = state.wait == Routine::Wait::EndOfFrame ? endPass : time.frame;
        // Seconds{0.5} begun at app time 2.0 is due at 2.5; with kTimeSlack a clock at 2.499995
        // already counts as there.
        running.due = state.seconds + (state.wait == Routine::Wait::RealSeconds ? time.real : time.app);
        break;
    }
    running.stepping = false;
    if (!running.owner) routinesStopped = true;
}

void SceneState::ResumeRoutines(bool endOfFrame) {
    // Counted up before the comparison below: a wait begun after pass 7 goes on in pass 8, one
    // begun during pass 8 has to wait for pass 9.
    if (endOfFrame) ++endPass;
    if (routines.empty()) return;
    const Time& time = Engine::Get().time;
    ++resuming;
    // Routines started by a step lie beyond this count; Run has already given them their first
    // step.
    const std::size_t count = routines.size();
    for (std::size_t i = 0; i < count; ++i) {
        Running& each = *routines[i];
        if (!each.owner || each.stepping || (each.wait == Routine::Wait::EndOfFrame) != endOfFrame) continue;
        if (each.since == (endOfFrame ? endPass : time.frame)) continue;
        if (each.wait == Routine::Wait::Seconds && time.app + kTimeSlack < each.due) continue;
        if (each.wait == Routine::Wait::RealSeconds && time.real + kTimeSlack < each.due) continue;
        if (each.wait == Routine::Wait::Until) {
            bool holds = false, failed = true;
            each.stepping = true;  // the condition lies in its frame, and may end its owner
            Guard(*each.owner, "routine", [&] {
                holds = (*each.condition)();
                failed = false;
            });
            each.stepping = false;
            // `stepping` is off again, so the frame is freed right here; `holds` is still false
            // and the loop moves on.
            if (failed) StopRoutine(each);
            if (!holds || !each.owner) continue;
        }
        Step(each);
    }
    --resuming;
    SweepRoutines();
}

// Its frame goes now, and with it what it holds; only one that is in the middle of a step has to wait for its end.
void SceneState::StopRoutine(Running& running) {
    running.owner = nullptr;
    routinesStopped = true;
    // Moved out first, so that `running` is already empty when the destructors of the frame's
    // locals run.
    if (!running.stepping) Routine ended = std::move(running.routine);
}

void SceneState::SweepRoutines() {
    if (resuming > 0 || !routinesStopped) return;
    routinesStopped = false;
    auto firstEnded = std::stable_partition(routines.begin(), routines.end(), [](auto& each) { return each->owner; });
    // The ended ones move to a local list and die at the closing brace, when `routines` is whole
    // again for whatever their destructors call.
    std::vector<std::unique_ptr<Running>> ended(std::make_move_iterator(firstEnded),
                                                std::make_move_iterator(routines.end()));
    routines.erase(firstEnded, routines.end());
}

void SceneState::StopRoutines(Component& owner) {
    // The flag spares a search for components that never ran a routine; it may still be set when
    // all of them have ended.
    if (!owner.hasRoutines) return;
    owner.hasRoutines = false;
    ++resuming;
    for (std::size_t i = 0; i < routines.size(); ++i) {
        if (routines[i]->owner == &owner) StopRoutine(*routines[i]);
    }
    --resuming;
    SweepRoutines();
}

// --- Delayed calls

RoutineId SceneState::After(Component& owner, double seconds, std::function<void()> action) {
    if (owner.destroyed) return 0;
    owner.hasDelayed = true;
    Delayed made{++lastId, &owner, Engine::Get().time.app + seconds, std::move(action)};
    // upper_bound places a call behind those due at the same moment, so equal times run in the
    // order they were asked for.
    auto place = std::upper_bound(delayed.begin(), delayed.end(), made.due,
                                  [](double due, const Delayed& each) { return due < each.due; });
    delayed.insert(place, std::move(made));
    return lastId;
}

void SceneState::RunDelayed() {
    const double now = Engine::Get().time.app + kTimeSlack;
    if (delayed.empty() || delayed.front().due > now) return;
    auto end = std::find_if(delayed.begin(), delayed.end(), [now](const Delayed& each) { return each.due > now; });
    // Taken out before the first one runs, so an action may call After freely; even with a delay
    // of 0 its new call waits for the next RunDelayed.
    dueNow.assign(std::make_move_iterator(delayed.begin()), std::make_move_iterator(end));
    delayed.erase(delayed.begin(), end);
    for (Delayed& each : dueNow) {
        if (each.owner) Guard(*each.owner, "delayed call", each.action);
    }
    dueNow.clear();
}

void SceneState::StopDelayed(Component& owner) {
    if (!owner.hasDelayed) return;
    owner.hasDelayed = false;
    std::erase_if(delayed, [&](const Delayed& each) { return each.owner == &owner; });
    for (Delayed& each : dueNow) {
        // Only emptied, not erased, because RunDelayed may be looping over dueNow at this moment.
        if (each.owner == &owner) each.owner = nullptr;
    }
}

void SceneState::Stop(const Component& owner, RoutineId id) {
    if (!id) return;
    for (std::size_t i = 0; i < routines.size(); ++i) {
        // The owner has to match too: a component cannot stop what another one runs, and ended
        // entries have no owner.
        if (routines[i]->id != id || routines[i]->owner != &owner) continue;
        StopRoutine(*routines[i]);
        return SweepRoutines();
    }
    std::erase_if(delayed, [&](const Delayed& each) { return each.id == id && each.owner == &owner; });
    for (Delayed& each : dueNow) {
        if (each.id == id && each.owner == &owner) each.owner = nullptr;
    }
}

}  // namespace engine
