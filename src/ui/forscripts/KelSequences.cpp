/*
 * Two ways to play a sequence. KelController starts KelBase animations, each from the onCompleted
 * signal of the one before, while KelSegment holds its own poses and moves them in OnFrame. Both
 * keep their place in index, start at -1 and go on through Next, which also reports the end.
 */
#include "ui/forscripts/KelSequences.h"

#include <algorithm>

#include "hotfix/ForScripts.h"

void KelController::OnEnable() {
    if (enable) Begin();
}

void KelController::Begin() {
    index = -1;
    Next();
}

void KelController::Next() {
    // With two entries the third call makes index 2 and reports the end; an empty list reports it
    // at once.
    if (index < -1 || ++index >= std::ssize(sams)) return onCompleted();
    // A listener left on an entry from an earlier round would call Next a second time and skip an
    // animation.
    for (const auto& each : sams)
        if (each) each->onCompleted.ClearCode();
    current = sams[static_cast<std::size_t>(index)];
    // An empty entry is passed over at once, as no signal would ever come from it.
    if (!current) return Next();
    current->onCompleted.Add(this, &KelController::Next);
    current->Begin(true);
}

void KelController::Break() {
    if (current) current->Close();
}

SegmentAnimation& SegmentAnimation::Init() {
    // Compared ahead of the run, so that Transition leaves the graphic's colour alone when both
    // poses agree. It has to run again after a pose is changed.
    graphicChanged = origin.alpha != destination.alpha || origin.color != destination.color;
    return *this;
}

void SegmentAnimation::Transition(float step) {
    progress = curve(step);
    // A curve that overshoots to 1.1 still gives the destination; progress keeps the uncut value.
    const float at = std::clamp(progress, 0.f, 1.f);
    if (target) {
        target->SetLocalPosition(engine::Lerp(origin.position, destination.position, at));
        target->SetLocalEuler(engine::Lerp(origin.rotation, destination.rotation, at));
        target->SetLocalScale(engine::Lerp(origin.scale, destination.scale, at));
    }
    if (!graphic || !graphicChanged) return;
    // The alpha comes from the pose's own field and replaces that of the colour.
    color =
        engine::Lerp(origin.color, destination.color, at).WithAlpha(engine::Lerp(origin.alpha, destination.alpha, at));
    graphic->SetColor(color);
}

void SegmentAnimation::SetTarget(engine::RectTransform* transform) {
    target = transform;
    // A null target clears the graphic too, so the former object is no longer coloured.
    graphic = transform ? transform->Get<engine::Graphic>() : nullptr;
}

SegmentAnimation* KelSegment::current() {
    return index >= 0 && index < std::ssize(animations) ? &animations[static_cast<std::size_t>(index)] : nullptr;
}

void KelSegment::SetStatus(KelStatus status) {
    _status = status;
    if (status == KelStatus::Compute) step = 0;
    // The listener runs inside this call and may start the sequence anew, so the status can be
    // another one on return.
    if (status == KelStatus::Completed) onCompleted();
}

void KelSegment::OnEnable() {
    if (enable) StartUp();
}

void KelSegment::StartUp() {
    index = -1;
    Next();
}

void KelSegment::Next() {
    SetStatus(KelStatus::Compute);
    // The cap keeps index at the size plus one at most, however often Next is called: with 3
    // animations it stops at 4.
    index = std::min(index, static_cast<int>(animations.size())) + 1;
    if (SegmentAnimation* const next = current()) {
        next->Init();
        return SetStatus(KelStatus::Transition);
    }
    SetStatus(KelStatus::Completed);
    if (_status == KelStatus::Completed) Stop();  // else the listener has begun it again
}

void KelSegment::OnFrame(float dt) {
    SegmentAnimation* const running = current();
    if (_status != KelStatus::Transition || !running) return;
    // A speed of 0, which is the default, holds the sequence at this animation.
    step += dt * running->speed;
    // Comes before the test, so the segment still gets its step past 1 before the next one takes
    // over.
    running->Transition(step);
    if (step > 1) Next();
}

void KelSegment::Relevance() {
    const auto& children = Owner().Children();
    // Stops at the shorter of the two lists; animations without a child keep the target they had.
    for (std::size_t i = 0; i < std::min(animations.size(), children.size()); ++i)
        animations[i].SetTarget(&children[i]->Transform());
}

// Scripts get a copy, as of every plain record.
static core::Any RunningAnimation(KelSegment& segment) {
    return segment.current() ? core::Any(*segment.current()) : core::Any();
}

CLASS_MEMBERS(KelController, engine::Component, enable, sams, onCompleted, current, index, Begin, Next, Break)
CLASS_MEMBERS(KelInformation, void, CONSTRUCTOR(), position, rotation, scale, color, alpha)
CLASS_MEMBERS(SegmentAnimation, void, CONSTRUCTOR(), target, graphic, origin, destination, curve, speed, progress,
              graphicChanged, color, Init, Transition, SetTarget)
CLASS_MEMBERS(KelSegment, engine::Component, onCompleted, animations, enable, index, step,
              EXTENSION_PROPERTY(current, &RunningAnimation), ACCESSOR(Status, Status, SetStatus), StartUp, Next, Stop,
              Relevance)
