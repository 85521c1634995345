// What the app costs while nothing happens, and what its bus costs.

#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "app/EventManager.h"
#include "app/Services.h"
#include "app/StartAppMono.h"
#include "engine/Engine.h"

namespace {
std::atomic<std::size_t> allocations = 0;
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

// All services run, the start-up screen is there, no server answers.
void IdleFrame(benchmark::State& state) {
    engine::Engine engine({.assetFolder = BINARY_DIR "/assets"});
    Services services;
    StartAppMono::Start(engine.scene.Root());
    for (int i = 0; i < 600; ++i) engine.Tick(1 / 60.f);
    const std::size_t before = allocations;
    for (auto _ : state) engine.Tick(1 / 60.f);
    state.counters["allocations"] =
        benchmark::Counter(static_cast<double>(allocations - before), benchmark::Counter::kAvgIterations);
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
