// What opening a layout costs: read from its file, and made again.

#include <benchmark/benchmark.h>
#include <fmt/core.h>

#include "World.h"
#include "core/Files.h"
#include "engine/layout/Layout.h"

namespace engine {
namespace {

// 150 objects, most of them from blocks, as the files of large screens have them.
std::string LargeLayout() {
    const auto around = [](const std::string& parts) { return "<Image color='paper'>" + parts + "</Image>"; };
    std::string parts;
    for (int i = 0; i < 12; ++i) {
        parts += fmt::format(
            R"(<Use template="row" title="Thank you for {} chapters" text="The Vorelle team" at="48 {} 900 204">
                                  <Use template="btn-small" text="Open" right="28" width="148"/></Use>)",
            i, 228 * i);
    }
    for (int count = LayoutFile::Parse(around(parts), "Large")->ObjectCount(); count < 150; ++count) {
        parts += fmt::format(R"(<Label text="Chapter {}" style="caption" at="10 {} 300 42"/>)", count, 10 * count);
    }
    return around(parts);
}

// `open` makes the objects; placing them counts too, taking them away again does not.
template <class Open>
void Measure(benchmark::State& state, World& world, Open open) {
    for (auto _ : state) {
        open();
        world.engine.scene.Layout();
        state.PauseTiming();
        world.engine.scene.Root().DestroyChildren();
        world.Frame();
        state.ResumeTiming();
    }
}

void Opening_150_objects_from_their_file(benchmark::State& state) {
    World world;
    const std::string path = BINARY_DIR "/Large.xml";
    core::Files::Write(path, LargeLayout());
    Measure(state, world, [&] { LayoutFile::Parse(*core::Files::Read(path), "Large")->Make(nullptr); });
    core::Files::Remove(path);
    state.counters["limit"] = 4;
}
BENCHMARK(Opening_150_objects_from_their_file)->Unit(benchmark::kMillisecond);

void A_second_copy(benchmark::State& state) {
    World world;
    const auto file = LayoutFile::Parse(LargeLayout(), "Large");
    Measure(state, world, [&] { file->Make(nullptr); });
    state.counters["limit"] = 1;
}
BENCHMARK(A_second_copy)->Unit(benchmark::kMillisecond);

// Texts are laid out when they are first painted.
void A_second_copy_and_its_first_frame(benchmark::State& state) {
    World world;
    const auto file = LayoutFile::Parse(LargeLayout(), "Large");
    Measure(state, world, [&] {
        file->Make(nullptr);
        world.Frame();
    });
    state.counters["limit"] = 16;
}
BENCHMARK(A_second_copy_and_its_first_frame)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
