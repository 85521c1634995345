#pragma once

// A component gives a scene object a behaviour: a picture, a button, a screen's view.
//
// The engine calls the On… methods. When a subtree becomes active for the first time, OnCreate runs for all of its
// components, then OnEnable for all; OnStart comes before a component's first frame. Layout fields are filled before
// OnCreate. OnDestroy comes only to those that had their OnCreate; every Ref is still good in it. An error in one
// callback is logged with the component's name, and the others still run.

#include <functional>
#include <string>

#include "core/Type.h"
#include "engine/scene/Math.h"
#include "engine/scene/Routine.h"

namespace engine {

using core::Ref;
class SceneObject;
class RectTransform;
class Painter;

class Component : public core::Object {
    CLASS_TYPE(Component)

public:
    SceneObject& Owner() const { return *object; }
    RectTransform& Transform() const;
    const std::string& Name() const;  // the object's

    bool Enabled() const { return enabled; }
    void SetEnabled(bool on);
    bool ActiveAndEnabled() const;

    // Another component of the same object; null when there is none.
    template <class T>
    T* Get() const;

    // Takes this component off its object at once; its memory is freed at the end of the frame.
    void Destroy();

    // Runs a routine until it ends, or this object is switched off or destroyed. Its first step runs inside this call.
    // On an object that is switched off it does not start: that is logged, and 0 comes back.
    RoutineId Run(Routine routine);
    void Stop(RoutineId id);  // a routine or a delayed call
    void StopAll();           // every routine and delayed call of this component
    // Calls once after so many seconds of app time. Goes on while the object is switched off; ends only with Destroy.
    RoutineId After(double seconds, std::function<void()> action);

protected:
    virtual void OnCreate() {}
    virtual void OnEnable() {}
    virtual void OnStart() {}
    virtual void OnDisable() {}
    virtual void OnDestroy() {}
    // The bodies of these three take the component off the list of those that want the call.
    virtual void OnFrame(float dt);
    virtual void OnLateFrame(float dt);
    virtual void OnFixedStep(float dt);

    // This is a new copy of a component of the same class: takes over what the registered members do not hold.
    virtual void OnCopied(const Component& original) {}

    // The app as a whole.
    virtual void OnPause(bool paused) {}
    virtual void OnFocus(bool focused) {}
    virtual void OnQuit() {}

    // The rectangle of this object changed, by whatever cause. Called in the layout step, parents first.
    virtual void OnResize() {}

    // What this component would like to measure; negative: no opinion. Used by layout groups, also while inactive.
    virtual float PreferredWidth() { return -1; }
    virtual float PreferredHeight(float width) { return -1; }

    // What a picture may draw on, in this object's units: shadows and long words go beyond the rectangle.
    virtual Rect DrawnArea() const;

private:
    friend class SceneObject;
    friend class Scene;
    friend struct SceneState;
    friend class LayoutGroup;
    friend class RectTransform;

    void Bury();  // makes every Ref to it null

    SceneObject* object = nullptr;
    bool enabled = true;
    bool created = false, running = false, started = false, destroyed = false;
    bool hasRoutines = false, hasDelayed = false;
    std::uint8_t phases = 7;                    // the calls that it wants: frame, late frame, fixed step
    std::int32_t places[4] = {-1, -1, -1, -1};  // in the scene's lists of those calls, and of first starts
};

}  // namespace engine

#include "engine/scene/SceneObject.h"
