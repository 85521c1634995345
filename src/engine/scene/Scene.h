#pragma once

// Runs the objects of a scene through the steps of a frame. Only the engine calls the steps.

#include <functional>
#include <memory>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace engine {

struct Time;

struct SceneState;

class Scene {
public:
    Scene();
    ~Scene();
    // Destroys all objects for good; the engine does it while everything that they may call is still there.
    void Close();

    // Top of the scene: its rectangle is the whole screen in design units.
    SceneObject& Root() { return *root; }

    // Root canvas scale: how many design units the screen has. The width is 996 by default; see CanvasScaler.
    void SetRootSize(Vec2 units);

    // Anything that ticks with the frame and is no component: tweens, timers of the app. Called in order of adding,
    // after the frame callbacks; `owner` gone = removed.
    void AddTicker(core::Handled& owner, std::function<void(float dt)> tick);

    // A message without values, for whoever knows its name: Message("thunder").Emit(), Message("thunder").Add(…).
    core::Signal<>& Message(const std::string& name);

    // --- Steps, in this order
    void FixedStep(float dt);
    void Frame(Time& time);       // first starts, frame callbacks, routines, tickers, late frame callbacks
    void Layout();                // resizes and layout groups, until nothing changes
    void EndOfFrame(Time& time);  // routines that wait for it
    void Free();                  // memory of what was destroyed
    void TellPause(bool paused);
    void TellFocus(bool focused);
    void TellQuit();

    std::size_t ObjectCount() const;  // for tests and the driver: what was left behind

private:
    std::unique_ptr<SceneState> state;
    std::unique_ptr<SceneObject> root;
};

}  // namespace engine
