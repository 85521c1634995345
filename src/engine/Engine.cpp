/*
 * Runs the program frame by frame: the constructor completes the setup and builds the services,
 * Tick drives them in a fixed order, and the destructor takes them down. Post fills a locked inbox
 * that RunPosted empties near the start of a frame; AtFrameEnd fills a plain list that RunFrameEnd
 * empties after the draw. Both lists are swapped into the shared buffer `running` before their
 * calls are made, so what a call adds to its own list waits for the next frame. Tick draws only
 * when drawRequested is set.
 */
#include "engine/Engine.h"

#include <atomic>
#include <mutex>
#include <stdexcept>

#include "core/Log.h"
#include "engine/audio/Audio.h"
#include "engine/input/Pointers.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/render/Renderer.h"
#include "engine/text/Font.h"
#include "engine/ui/Canvas.h"

namespace engine {

namespace {
Engine* current = nullptr;

template <class Call>
void RunLogged(const char* what, const Call& call) {
    // A call that throws is logged and dropped, so the calls after it and the rest of the frame
    // still run.
    try {
        call();
    } catch (const std::exception& error) {
        core::Log::Error("{}: {}", what, error.what());
    } catch (...) {
        core::Log::Error("{}: unknown error", what);
    }
}

EngineSetup WithDefaults(EngineSetup setup) {
    if (!setup.clock) setup.clock = std::make_shared<core::SystemClock>();
    if (!setup.seed) setup.seed = core::Random()();
    return setup;
}
}  // namespace

// `filled` lets RunPosted skip the lock in frames without posts. It is written only under the
// mutex, together with the list, so the two agree whenever the mutex is free.
struct Engine::Inbox {
    std::mutex mutex;
    std::vector<std::function<void()>> calls;
    std::atomic<bool> filled = false;
};

Engine& Engine::Get() { return *current; }
bool Engine::Exists() { return current; }

// `setup` is the first member of the class and so is initialised first; the members after it read
// the completed copy, because the parameter has been moved from.
Engine::Engine(EngineSetup given)
    : setup(WithDefaults(std::move(given))),
      settings(setup.dataFolder.empty() ? std::string() : setup.dataFolder + "/settings.json"),
      random(setup.seed),
      clock(*setup.clock),
      inbox(std::make_unique<Inbox>()) {
    // Thrown before `current` changes. A constructor that throws runs no destructor, so the first
    // engine stays registered.
    if (current) throw std::logic_error("There is an engine already");
    current = this;
    realStart = clock.Real();
    if (!setup.dataFolder.empty()) core::Log::Open(setup.dataFolder);
    if (!setup.assetFolder.empty()) Fonts::Load(setup.assetFolder + "/fonts");
    painter = std::make_unique<Painter>();
    workers = std::make_unique<Workers>(3);
    assets = std::make_unique<Assets>(setup.assetFolder);
    pointers = std::make_unique<Pointers>();
    audio = std::make_unique<AudioSystem>(setup.sound);
    Resize(setup.screen);
}

Engine::~Engine() {
    // Objects say goodbye while sound, settings and assets are still there.
    scene.Close();
    // Left to the members' own order, the inbox would be destroyed before the workers. Here they
    // go while Post and Engine::Get() still work.
    workers.reset();
    current = nullptr;
}

void Engine::Tick(float dt) {
    ++time.frame;
    time.delta = dt;
    time.app += dt;
    time.real = clock.Real() - realStart;

    if (drawing && renderer) renderer->Prepare();
    pointers->Handle(time.app);
    RunPosted();

    // Time that fills no whole step is carried over: a frame of 0.05 s runs two steps of 0.02 and
    // leaves 0.01 for the next.
    fixedRest += dt;
    time.delta = Time::kFixedStep;
    // The slack keeps a frame of exactly one step from missing it by a rounding error.
    for (; fixedRest + 1e-6 >= Time::kFixedStep; fixedRest -= Time::kFixedStep) scene.FixedStep(Time::kFixedStep);
    time.delta = dt;

    scene.Frame(time);
    audio->Advance(dt);
    scene.Layout();
    if (drawing && drawRequested) Draw();
    RunFrameEnd();
    scene.EndOfFrame(time);
    scene.Free();
    workers->Tick(time.real);
    RunLogged("Settings", [this] { settings.Save(); });
}

// --- Screen

void Engine::Resize(Vec2 pixels) {
    setup.screen = pixels;
    scene.SetRootSize(CanvasScaler::UnitsFor(scene.Root(), pixels));
    if (renderer) renderer->Resize(static_cast<int>(pixels.x), static_cast<int>(pixels.y));
    RequestDraw();
}

void Engine::SetRenderer(std::unique_ptr<Renderer> value) {
    renderer = std::move(value);
    RequestDraw();
}

void Engine::Draw() {
    if (!renderer) return;
    // Cleared before painting, so that a request made while painting is kept for another draw.
    drawRequested = false;
    ++framesDrawn;
    const Rect world = scene.Root().Transform().WorldRect();
    painter->Begin(world, setup.screen);
    Canvas::PaintTree(scene.Root(), *painter);
    renderer->Draw(*painter, views);
    if (painter->AnotherAsked()) RequestDraw();
}

void Engine::DrawNow() {
    scene.Layout();
    Draw();
    // Painting may have asked for another draw. One repeat is the limit, or a graphic that asks
    // each time would never let this return.
    if (drawRequested) Draw();
}

// --- The app as a whole

void Engine::Pause(bool paused) {
    if (paused) pointers->Cancel();
    scene.TellPause(paused);
    if (paused) settings.SaveAll();  // the system may end an app that is put away
}

void Engine::Focus(bool focused) {
    if (!focused) pointers->Cancel();
    scene.TellFocus(focused);
}

void Engine::Quit() {
    if (std::exchange(quitAsked, true)) return;
    scene.TellQuit();
}

// --- Calls

void Engine::AtFrameEnd(std::function<void()> action) { frameEnd.push_back(std::move(action)); }

void Engine::RunFrameEnd() {
    if (frameEnd.empty()) return;
    running.swap(frameEnd);
    for (auto& each : running) RunLogged("End-of-frame call", each);
    running.clear();
}

void Engine::Post(std::function<void()> action) {
    std::lock_guard lock(inbox->mutex);
    inbox->calls.push_back(std::move(action));
    inbox->filled = true;
}

void Engine::RunPosted() {
    if (!inbox->filled) return;
    {
        // The lock covers the swap alone: a call may Post again without locking the mutex twice,
        // and other threads need not wait for the calls.
        std::lock_guard lock(inbox->mutex);
        running.swap(inbox->calls);
        inbox->filled = false;
    }
    for (auto& each : running) RunLogged("Call from another thread", each);
    running.clear();
}

}  // namespace engine
