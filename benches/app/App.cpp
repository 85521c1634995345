// What the app costs while nothing happens, and what its bus costs.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <new>
#include <thread>

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "engine/Engine.h"
#include "resource/ResourceManager.h"

namespace {
thread_local std::size_t allocations = 0;  // other threads may still decode what the start asked for
}
// Not inlined, or the compiler takes malloc and delete for a mismatch.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace {

// All services run, and the start-up screen waits for the reader, whom it has told that no server answers.
void IdleFrame(benchmark::State& state) {
    std::ranges::fill(Config::ports, 1);  // nobody answers there
    engine::Engine engine({.assetFolder = BINARY_DIR "/assets"});
    Services services;
    StartAppMono::Start(engine.scene.Root());
    const auto pass = [&engine](double seconds) {
        for (; seconds > 0; seconds -= 1 / 60.) engine.Tick(1 / 60.f);
    };
    pass(1);
    // A frame is idle once the outside has answered, which takes real time.
    while (engine::Outstanding::Count() > 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        pass(1 / 60.);
    }
    // Else the screen tells every ten seconds that the download stands still, which is no idle frame.
    Resource::ResourceManager::process = 1;
    pass(15);
    const std::size_t before = allocations;
    for (auto _ : state) engine.Tick(1 / 60.f);
    // Minutes are counted too, and a second after the last work the heap is given back: that is now and then.
    if (allocations - before > static_cast<std::size_t>(state.iterations()) / 100)
        state.SkipWithError("an idle frame allocates memory");
    state.counters["limit"] = 100;
}
BENCHMARK(IdleFrame)->Unit(benchmark::kMicrosecond);

void SendEvent(benchmark::State& state) {
    int heard = 0;
    for (int i = 0; i < state.range(0); ++i)
        EventManager::AddStaticHandler([&heard](int, const EventArgs&) { ++heard; }, {EEvent::Stage_RunNode});
    for (auto _ : state) EventManager::SendEvent(EEvent::Stage_RunNode);
    benchmark::DoNotOptimize(heard);
    EventManager::ClearStaticHandler(EEvent::Stage_RunNode);
}
BENCHMARK(SendEvent)->Arg(0)->Arg(1)->Arg(10);

}  // namespace
