/*
 * Holds small components that each drive one visual effect from the frame loop. Those that move or
 * turn something keep their progress in a field and add speed times dt, so the pace does not
 * depend on the frame rate. Showing and hiding goes through Switch where repeated calls are
 * expected. TypewriterEffect has no frame step and writes its whole text when OverDelay is called.
 */
#include "ui/forscripts/SmallEffects.h"

#include <algorithm>

#include "engine/Engine.h"
#include "engine/input/Pointers.h"

namespace {
void Switch(engine::SceneObject& object, bool on) {
    if (object.ActiveSelf() != on) object.SetActive(on);
}
}  // namespace

void FoamingEffect::OnStart() {
    if (!target) target = Transform();
    target->SetLocalPosition(positionOrigin);
}

void FoamingEffect::OnFrame(float dt) {
    // step is the share of the way covered: at speed 0.5 the destination is reached after two
    // seconds, and the first frame past 1 destroys the owner.
    step += speed * dt;
    if (target) {
        const engine::Vec3 way = positionDestination - positionOrigin;
        target->SetLocalPosition(positionOrigin + way * std::clamp(step, 0.f, 1.f));
    }
    if (step > 1) Owner().Destroy();
}

// Being disabled ends the effect for good, since the owner is destroyed and not kept for another
// run.
void FoamingEffect::OnDisable() { Owner().Destroy(); }

void Cursor::OnStart() {
    for (const auto& each : cursors)
        if (each) each->SetActive(false);
    if (!cursors.empty()) cursor = cursors.front();
}

void Cursor::OnFrame(float) {
    if (engine::Engine::Get().pointers->PressedNow()) Play();
}

void Cursor::Play() {
    if (!cursor) return;
    cursor->Transform().SetWorldPosition(engine::Engine::Get().pointers->First().position);
    // Switching off first makes the object become active anew, even when it is still showing from
    // the tap before.
    cursor->SetActive(false);
    cursor->SetActive(true);
}

void Rotate::OnFrame(float dt) {
    angle.y += 100 * dt;
    Transform().SetLocalEuler(angle);
}

void Alive::OnFrame(float dt) {
    timer += dt;
    if (timer <= interval) return;
    // The timer starts over because this component keeps running when target is another object;
    // that one is then hidden again after each further interval.
    timer = 0;
    SetActive(false);
}

void Alive::SetActive(bool active) { Switch(target ? *target : Owner(), active); }

void TypewriterEffect::OverDelay() {
    if (!m_Label) m_Label = Get<engine::Label>();
    if (m_Label) m_Label->SetText(m_Text);
}

void GradientImage::OnFrame(float) {
    // Set in every frame, so a change to the colours or the axis shows without a call.
    if (auto* graphic = Get<engine::Graphic>()) graphic->SetGradient(engine::Gradient{startColor, endColor, axis == 0});
}

void GradientImage::OnDisable() {
    if (auto* graphic = Get<engine::Graphic>()) graphic->SetGradient(std::nullopt);
}

CLASS_MEMBERS(FoamingEffect, engine::Component, target, positionOrigin, positionDestination, speed, step)
CLASS_MEMBERS(Cursor, engine::Component, Play)
CLASS_MEMBERS(Rotate, engine::Component, angle)
CLASS_MEMBERS(Alive, engine::Component, target, interval, timer, SetActive)
CLASS_MEMBERS(TypewriterEffect, engine::Component, charsPerSecond, m_Label, m_Text, OverDelay)
CLASS_MEMBERS(GradientImage, engine::Component, startColor, endColor, axis)

namespace Game::UI {

void UIWaiting::OnStart() {
    // A vector set beforehand wins. Otherwise it turns about z only: angle 90 without forward
    // gives -90 degrees a second.
    if (vector == engine::Vec3{}) vector = {0, 0, forward ? angle : -angle};
}

void UIWaiting::OnFrame(float dt) {
    if (icon) icon->SetLocalEuler(icon->LocalEuler() + vector * dt);
}

void UIWaiting::SetActive(bool active) { Switch(Owner(), active); }

CLASS_MEMBERS(UIWaiting, engine::Component, angle, forward, vector, SetActive)

}  // namespace Game::UI
