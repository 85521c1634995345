// What a frame costs on the main thread, without the graphics card.

#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <new>

#include "engine/Engine.h"
#include "engine/render/Renderer.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "engine/ui/LayoutGroup.h"
#include "engine/ui/ScrollView.h"

namespace {
std::atomic<std::size_t> allocations = 0;
}
// Not inlined, or the compiler takes malloc and delete for a mismatch.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* room = std::malloc(size)) return room;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* room) noexcept { std::free(room); }
[[gnu::noinline]] void operator delete(void* room, std::size_t) noexcept { std::free(room); }

namespace engine {
namespace {

constexpr float kFrame = 1 / 60.f;

// Paints like the engine does, and leaves the list where a renderer would take it.
class NoCard : public Renderer {
public:
    void Resize(int, int) override {}
    void Draw(const Painter& list, const Rect&, const std::vector<View*>&) override {
        quads = list.Vertices().size() / 4;
    }
    static inline std::size_t quads = 0;  // of the last frame drawn
    std::vector<std::uint8_t> Screenshot() override { return {}; }
};

struct World {
    World() { engine.SetRenderer(std::make_unique<NoCard>()); }
    Engine engine{{.assetFolder = BINARY_DIR "/assets"}};
};

SceneObject& MakeRow(SceneObject& list, int number) {
    SceneObject& row = SceneObject::Create("row", &list);
    row.SetActive(false);
    row.Transform().SetSizeDelta({900, 132});
    row.Add<Image>().SetSpriteName("card");
    SceneObject& title = SceneObject::Create("txt_title", &row);
    title.Transform().Place(180, 20, 500, 46);
    title.Add<Label>().SetText("Lantern Quarter, chapter " + std::to_string(number));
    SceneObject& note = SceneObject::Create("txt_note", &row);
    note.Transform().Place(180, 70, 500, 42);
    note.Add<Label>().SetText("Read " + std::to_string(number * 7) + " times");
    SceneObject& button = SceneObject::Create("btn_read", &row);
    button.Transform().Place(720, 30, 148, 72);
    button.Add<Image>().SetSpriteName("pill-72");
    button.Add<Button>();
    row.SetActive(true);
    return row;
}

ScrollView& MakeList(int rows) {
    SceneObject& view = SceneObject::Create("view");
    view.Transform().SetSizeDelta({900, 1800});
    view.Add<ClipMask>();
    SceneObject& content = SceneObject::Create("content", &view);
    content.Transform().Place(0, 0, 900, 100);
    auto& column = content.Add<ColumnGroup>();
    column.SetFitHeight(true);
    column.SetGap({0, 24});
    for (int i = 0; i < rows; ++i) MakeRow(content, i);
    return view.Add<ScrollView>();
}

void FrameAtRest(benchmark::State& state) {
    World world;
    MakeList(125);  // four objects each
    for (int i = 0; i < 10; ++i) world.engine.Tick(kFrame);
    const std::size_t before = allocations;
    for (auto _ : state) world.engine.Tick(kFrame);
    state.counters["allocations"] = benchmark::Counter(static_cast<double>(allocations - before));
    state.counters["objects"] = static_cast<double>(world.engine.scene.ObjectCount());
    state.counters["limit"] = 0.2;
}
BENCHMARK(FrameAtRest)->Unit(benchmark::kMillisecond);

void ScrollingRows(benchmark::State& state) {
    World world;
    ScrollView& view = MakeList(static_cast<int>(state.range(0)));
    for (int i = 0; i < 10; ++i) world.engine.Tick(kFrame);
    float place = 1, step = -0.0002f;
    auto scroll = [&] {
        if (place + step < 0 || place + step > 1) step = -step;
        view.SetNormalized({0, place += step});
        world.engine.Tick(kFrame);
    };
    for (int i = 0; i < 10000; ++i) scroll();  // every text has been seen once
    const std::size_t before = allocations;
    for (auto _ : state) scroll();
    state.counters["allocations"] =
        benchmark::Counter(static_cast<double>(allocations - before), benchmark::Counter::kAvgIterations);
    state.counters["quads"] = static_cast<double>(NoCard::quads);
    state.counters["drawn"] =
        static_cast<double>(world.engine.FramesDrawn()) / static_cast<double>(world.engine.time.frame);
    state.counters["limit"] = 3;
}
BENCHMARK(ScrollingRows)->Arg(1000)->Unit(benchmark::kMillisecond);

void MakingAndDestroyingRows(benchmark::State& state) {
    World world;
    for (auto _ : state) {
        ScrollView& view = MakeList(100);
        world.engine.Tick(kFrame);
        view.Owner().Destroy();
        world.engine.Tick(kFrame);
    }
}
BENCHMARK(MakingAndDestroyingRows)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
