/*
 * Drives a target's local angles, either along a curve from origin to destination or by adding a
 * turn each frame. Enabling it sets the starting pose and begins to play. Once ends itself through
 * Stop when step passes 1; Loop goes on until Stop is called from outside.
 */
#include "ui/forscripts/KelRotate.h"

#include <cmath>
#include <utility>

#include "ui/forscripts/KelValues.h"

void KelRotate::OnCreate() {
    if (!target) target = Transform();
    if (useConfig) speed = Kel::Config::SPEED;
}

void KelRotate::OnEnable() {
    Default();
    Show();
}

void KelRotate::Show() {
    play = true;
    step = 0;
}

// The callback comes last, so that it may begin the next turn.
void KelRotate::Stop() {
    play = false;
    step = 0;
    std::exchange(callBack, nullptr)();
}

void KelRotate::OnFrame(float dt) {
    if (!play || !target) return;
    if (type == RotationType::Loop) {
        // With eulers.z at 360 and speed 0.1 this makes 36 degrees a second; fmod keeps the angles
        // from growing without end.
        const engine::Vec3 now = target->LocalEuler() + eulers * (speed * dt);
        return target->SetLocalEuler({std::fmod(now.x, 360.f), std::fmod(now.y, 360.f), std::fmod(now.z, 360.f)});
    }
    Transition(step += speed * dt);
    // Stop rewinds step but leaves the angles as the last Transition set them.
    if (step > 1) Stop();
}

void KelRotate::Transition(float at) {
    progress = curve(at);
    current = Vector3Interval{{origin, destination}}.Lerp(progress);
    if (target) target->SetLocalEuler(current);
}

CLASS_MEMBERS(KelRotate, engine::Component, target, type, origin, destination, eulers, curve, speed, useConfig, step,
              progress, current, play, callBack, Show, Default, Stop, Transition)
