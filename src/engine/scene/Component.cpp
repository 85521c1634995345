/*
 * Switches a component on and off, takes it off its object for good, and passes its routines and
 * delayed calls on to SceneState. Callbacks are reached through SceneState, and only while the
 * object is active. Once destroyed is set, SetEnabled still stores its flag but tells nobody.
 */
#include "engine/scene/Component.h"

#include <algorithm>

#include "engine/Engine.h"
#include "engine/scene/SceneState.h"

namespace engine {

CLASS_MEMBERS(Component, core::Object, PROPERTY(Owner), PROPERTY(Transform), PROPERTY(Name), Destroy,
              ACCESSOR(enabled, Enabled, SetEnabled))

const std::string& Component::Name() const { return object->name; }

bool Component::ActiveAndEnabled() const { return enabled && !destroyed && object && object->active; }

void Component::SetEnabled(bool on) {
    if (enabled == on) return;
    enabled = on;
    if (destroyed || !object || !object->active) return;
    if (on) {
        SceneState::Get().CreateAndEnable(*this);
    } else {
        SceneState::Get().Disable(*this);
    }
}

void Component::Destroy() {
    if (destroyed || !object || object->destroyed || object->transform == this) return;
    SceneState& scene = SceneState::Get();
    // Set before the scene is told, so that a Destroy or SetEnabled called from within the steps
    // below comes back early.
    destroyed = true;
    scene.Disable(*this);
    scene.TellDestroyed(*this);
    Bury();
    auto& all = object->components;
    auto at = std::find_if(all.begin(), all.end(), [this](auto& each) { return each.get() == this; });
    // The owner moves to deadComponents before the entry is erased, so this object outlives its
    // own running method.
    scene.deadComponents.push_back(std::move(*at));
    all.erase(at);
    object->FindRoles();
}

void Component::Bury() {
    SceneState& scene = SceneState::Get();
    scene.StopRoutines(*this);
    scene.StopDelayed(*this);
    ReleaseHandle();
}

RoutineId Component::Run(Routine routine) { return SceneState::Get().Run(*this, std::move(routine)); }
void Component::Stop(RoutineId id) { SceneState::Get().Stop(*this, id); }
void Component::StopAll() {
    SceneState::Get().StopRoutines(*this);
    SceneState::Get().StopDelayed(*this);
}
RoutineId Component::After(double seconds, std::function<void()> action) {
    return SceneState::Get().After(*this, seconds, std::move(action));
}

Rect Component::DrawnArea() const { return Transform().LocalRect().Grown(160); }

// An override that does not call this body keeps its bit in phases, and with it the call on later
// frames.
void Component::OnFrame(float) { phases &= ~(1 << static_cast<int>(Phase::Frame)); }
void Component::OnLateFrame(float) { phases &= ~(1 << static_cast<int>(Phase::Late)); }
void Component::OnFixedStep(float) { phases &= ~(1 << static_cast<int>(Phase::Fixed)); }

}  // namespace engine
