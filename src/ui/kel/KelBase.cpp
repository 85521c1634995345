/*
 * Runs one movement through its states. Begin sets the direction and calls Compute, which raises
 * onBegin and enters Transition; from then on Renovate adds to step and hands the place to the
 * subclass, until step reaches 1 and Completed runs. Frames move it only in the state Transition,
 * so Pause and Close merely change the status.
 */
#include "ui/kel/KelBase.h"

#include <algorithm>

#include "core/Log.h"
#include "engine/Engine.h"

void KelBase::OnCreate() {
    if (!target) target = Transform();
    if (useConfig) speed = Kel::Config::SPEED;
}

void KelBase::OnEnable() {
    if (enable) Begin(true);
}

void KelBase::Begin(bool forwards) {
    forward = forwards;
    Compute();
}

void KelBase::Compute() {
    step = 0;
    status = Kel::Status::Compute;
    // The status is still Compute here, so a listener that calls Pause gets only the warning.
    onBegin();
    status = Kel::Status::Transition;
}

void KelBase::Renovate() {
    if (status != Kel::Status::Transition) return;
    // At speed 6 a movement takes a sixth of a second.
    step += engine::Engine::Get().time.delta * speed;
    Transition(Format(forward, step));
    if (step >= 1) Completed();
}

// Backwards, a step of 0.25 gives 0.75. The limits make the last frame land on exactly 1 or 0 even
// when step has gone beyond 1.
float KelBase::Format(bool forwards, float at) const { return forwards ? std::min(at, 1.f) : std::max(1 - at, 0.f); }

void KelBase::Completed() {
    status = Kel::Status::Completed;
    step = 0;
    onCompleted();
    if (status == Kel::Status::Completed) status = Kel::Status::Idel;  // else a listener has begun it again
}

void KelBase::Pause(bool pause) {
    if (status != Kel::Status::Transition && status != Kel::Status::Pause)
        return core::Log::Warning("Current status : {} don't support pause!", core::EnumName(status));
    status = pause ? Kel::Status::Pause : Kel::Status::Transition;
}

// Goes to place 0 in either direction and leaves the status alone, so a running movement starts
// over.
void KelBase::Default() {
    step = 0;
    Transition(0);
}

CLASS_MEMBERS(KelBase, engine::Component, onBegin, onCompleted, target, curve, speed, useConfig, enable,
              NAMED(Enable, &KelBase::enable), step, progress, forward, vector, status, Begin, Pause, Close, Default,
              SetActive, Compute, Renovate, Transition, Completed, Format)
