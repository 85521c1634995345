// What a frame costs on the main thread.

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>
#include <fmt/core.h>
#include <malloc.h>

#include "World.h"
#include "engine/anim/Animator.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/render/Card.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/InputField.h"
#include "engine/ui/LayoutGroup.h"
#include "engine/ui/ScrollView.h"
#include "ui/effects/TimerText.h"

namespace engine {
namespace {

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

// The whole interface on one page; spinners, clocks and carets are stopped.
void GalleryAtRest(benchmark::State& state) {
    World world;
    SceneObject& gallery = world.engine.assets->GetLayout("Gallery")->Make(nullptr);
    for (int i = 0; i < 120; ++i) world.Frame();
    for (Animator* each : gallery.GetAll<Animator>()) each->Stop();
    for (TimerText* each : gallery.GetAll<TimerText>()) each->Stop();
    for (InputField* each : gallery.GetAll<InputField>()) each->StopEditing();
    for (int i = 0; i < 10; ++i) world.Frame();

    const std::uint64_t drawn = world.engine.FramesDrawn();
    for (auto _ : state) world.Frame();
    if (drawn == 0 || world.engine.FramesDrawn() != drawn) return state.SkipWithError("it is redrawn, or never drawn");
    state.SetLabel(fmt::format("{} objects, nothing redrawn", world.engine.scene.ObjectCount()));
    state.counters["limit"] = 0.2;
}
BENCHMARK(GalleryAtRest)->Unit(benchmark::kMillisecond);

double MegabytesInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / (1 << 20);
}

// One iteration is a frame of one way through the list, so every row comes into view for the first time.
void Scroll(
    benchmark::State& state, World& world, void (*afterFrame)() = [] {}) {
    // Waits for the pages of the atlas, which are decoded in the background.
    const core::Json index = core::Json::Parse(*world.engine.assets->Read("sprites.json"));
    for (const auto& [name, sprite] : index["sprites"].Members()) {
        if (sprite.Find("page")) world.engine.assets->GetSprite(name);
    }
    ScrollView& view = MakeList(1000);
    for (int i = 0; i < 10; ++i) world.Frame();
    afterFrame();
    const double before = MegabytesInUse();
    float place = 1;
    for (auto _ : state) {
        view.SetNormalized({0, place -= 1 / static_cast<float>(state.max_iterations)});
        world.Frame();
        afterFrame();
    }
    const double grown = MegabytesInUse() - before;
    state.SetLabel(fmt::format("{}memory {:+.2f} MB", grown < 1 ? "" : "MISSED, should be flat: ", grown));
    state.counters["limit"] = 3;
}

void Scrolling_1000_rows(benchmark::State& state) {
    World world;
    Scroll(state, world);
}
BENCHMARK(Scrolling_1000_rows)->Iterations(3000)->Unit(benchmark::kMillisecond);

// Without a graphics card the pixels are made by other threads, and real time tells how slowly.
void Scrolling_1000_rows_with_drawing(benchmark::State& state) {
    World world;
    world.engine.SetRenderer(Renderer::Create(nullptr, 996, 2160));
    // As showing a frame does: off the screen they would pile up in the driver.
    Scroll(state, world, [] {
        CardThread& card = Card::Current()->thread;
        card.Do(glFinish);
        card.Finish();
    });
}
BENCHMARK(Scrolling_1000_rows_with_drawing)->Iterations(300)->Unit(benchmark::kMillisecond);

void Making_and_destroying_100_rows(benchmark::State& state) {
    World world;
    for (auto _ : state) {
        ScrollView& view = MakeList(100);
        world.Frame();
        view.Owner().Destroy();
        world.Frame();
    }
}
BENCHMARK(Making_and_destroying_100_rows)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
