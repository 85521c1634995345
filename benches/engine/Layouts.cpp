// What opening a layout costs: read from its file, and made again.

#include <benchmark/benchmark.h>

#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"

namespace engine {
namespace {

// 150 objects, with blocks, as the files of large screens have them.
std::string LargeLayout() {
    std::string xml = "<Image color=\"paper\">\n";
    for (int i = 0; i < 12; ++i)
        xml +=
            "<Use template=\"row\" name=\"row\" title=\"Thank you for nine chapters\" text=\"The Vorelle team\" "
            "at=\"48 " +
            std::to_string(228 * i) +
            " 900 204\"><Use template=\"btn-small\" text=\"Open\" right=\"28\" width=\"148\"/></Use>\n";
    for (int i = 0; i < 29; ++i) xml += "<Label text=\"Chapter\" style=\"caption\" at=\"10 10 300 42\"/>\n";
    return xml + "</Image>";
}

void ReadAndOpenLayout(benchmark::State& state) {
    Engine engine{{.assetFolder = BINARY_DIR "/assets"}};
    const std::string xml = LargeLayout();
    int objects = 0;
    for (auto _ : state) {
        const auto file = LayoutFile::Parse(xml, "Large");
        file->Make(nullptr);
        objects = file->ObjectCount();
        state.PauseTiming();
        engine.scene.Root().DestroyChildren();
        engine.Tick(0.01f);
        state.ResumeTiming();
    }
    state.counters["objects"] = objects;
    state.counters["limit"] = 4;
}
BENCHMARK(ReadAndOpenLayout)->Unit(benchmark::kMillisecond);

void OpenLayoutAgain(benchmark::State& state) {
    Engine engine{{.assetFolder = BINARY_DIR "/assets"}};
    const auto file = LayoutFile::Parse(LargeLayout(), "Large");
    for (auto _ : state) {
        file->Make(nullptr);
        state.PauseTiming();
        engine.scene.Root().DestroyChildren();
        engine.Tick(0.01f);
        state.ResumeTiming();
    }
    state.counters["limit"] = 1;
}
BENCHMARK(OpenLayoutAgain)->Unit(benchmark::kMillisecond);

// The whole interface on one page, nothing moving.
void GalleryAtRest(benchmark::State& state) {
    Engine engine{{.assetFolder = BINARY_DIR "/assets"}};
    SceneObject& gallery = engine.assets->GetLayout("Gallery")->Make(nullptr);
    if (SceneObject* spinner = gallery.FindDeep("spinner")) spinner->SetActive(false);
    for (int i = 0; i < 60; ++i) engine.Tick(1 / 60.f);
    const std::uint64_t drawn = engine.FramesDrawn();
    for (auto _ : state) engine.Tick(1 / 60.f);
    state.counters["frames drawn"] = static_cast<double>(engine.FramesDrawn() - drawn);
    state.counters["limit"] = 0.2;
}
BENCHMARK(GalleryAtRest)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
