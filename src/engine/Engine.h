#pragma once

// The engine: one scene, one frame loop, and all that comes from outside, injected. An app, a test and the art preview
// each make one; there is one at a time, reached as Engine::Get().
//
//     Engine engine({.dataFolder = folder, .assetFolder = "assets"});
//     engine.Tick(1 / 60.f);
//
// Tick is the whole frame: input, finished I/O, fixed steps, frame callbacks, routines, tweens and animators, layout,
// draw, end-of-frame calls, frees.

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/Clock.h"
#include "core/Random.h"
#include "core/Settings.h"
#include "engine/scene/Math.h"
#include "engine/scene/Scene.h"

namespace engine {

class Assets;
class AudioSystem;
class Painter;
class Pointers;
class Renderer;
class Workers;
struct View;

struct EngineSetup {
    std::string dataFolder{};              // what the app writes; empty: nothing is kept (tests)
    std::string assetFolder{};             // what shipped with the app
    Vec2 screen{996, 2160};                // pixels
    std::shared_ptr<core::Clock> clock{};  // the system's by default
    std::uint64_t seed = 0;                // of the random numbers; 0: from the clock
    bool sound = false;                    // without: a silent device whose sounds still end in time
};

struct Time {
    static constexpr float kFixedStep = 0.02f;
    double app = 0;   // seconds of app time since the start
    double real = 0;  // seconds of real time since the start
    float delta = 0;  // length of this frame; inside a fixed step, of that step
    std::uint64_t frame = 0;
};

class Engine {
    EngineSetup setup;

public:
    explicit Engine(EngineSetup setup);
    ~Engine();
    static Engine& Get();
    static bool Exists();

    void Tick(float dt);

    // --- Screen
    Vec2 ScreenPixels() const { return setup.screen; }
    void Resize(Vec2 pixels);
    // Something that can be seen changed: the next frame is drawn. Graphics call it themselves.
    void RequestDraw() { drawRequested = true; }
    // Lays out and draws whether or not anything asked for it, without letting a frame pass: for pictures.
    void DrawNow();
    std::uint64_t FramesDrawn() const { return framesDrawn; }
    // Null until a window or a picture is asked for; logic never needs it.
    void SetRenderer(std::unique_ptr<Renderer> renderer);
    Renderer* GetRenderer() const { return renderer.get(); }
    // While off, frames run without drawing (driven runs).
    bool drawing = true;
    // Subtrees that are drawn into targets of their own, and only there.
    std::vector<View*> views;

    // --- The app as a whole
    void Pause(bool paused);
    void Focus(bool focused);
    void Quit();
    bool QuitAsked() const { return quitAsked; }

    // --- Calls
    // At the end of this frame, after the draw; a call made there runs in the next frame.
    void AtFrameEnd(std::function<void()> action);
    // From any thread: runs on the main thread at the start of a frame, in arrival order.
    void Post(std::function<void()> action);

    const EngineSetup& Setup() const { return setup; }

    Time time;
    core::Settings settings;
    core::Random random;
    core::Clock& clock;
    Scene scene;
    std::unique_ptr<Assets> assets;
    std::unique_ptr<Pointers> pointers;
    std::unique_ptr<AudioSystem> audio;
    std::unique_ptr<Workers> workers;

private:
    struct Inbox;
    void RunPosted();
    void Draw();
    void RunFrameEnd();

    std::unique_ptr<Inbox> inbox;
    std::vector<std::function<void()>> frameEnd, running;
    std::unique_ptr<Painter> painter;
    std::unique_ptr<Renderer> renderer;
    bool drawRequested = true, quitAsked = false;
    std::uint64_t framesDrawn = 0;
    double fixedRest = 0, realStart = 0;
};

// Held by whatever waits for the outside: a request, a transfer, a worker's job. While one exists, a driven run lets
// app time pass no faster than real time.
class Outstanding {
public:
    Outstanding() { ++count; }
    Outstanding(const Outstanding&) { ++count; }
    ~Outstanding() { --count; }
    Outstanding& operator=(const Outstanding&) = default;
    static int Count() { return count; }

private:
    static inline int count = 0;  // main thread
};

}  // namespace engine
