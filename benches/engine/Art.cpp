// From the files of a book's art to pictures on the card: processor time of all threads.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include "core/Files.h"
#include "engine/Engine.h"
#include "engine/render/Renderer.h"
#include "engine/ui/Image.h"

namespace engine {
namespace {

void DecodeAndUpload(benchmark::State& state, const std::vector<std::string>& names) {
    std::vector<std::string> files;
    for (const std::string& name : names) {
        const auto file = core::Files::Read(SOURCE_DIR "/build/content/preview/lantern-quarter/" + name);
        if (!file) return state.SkipWithError("the books are not packed: start ./run once");
        files.push_back(*file);
    }
    // As the app does: the heap keeps large blocks for the next picture.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 192 << 20);
    mallopt(M_ARENA_MAX, 1);
    Engine engine({.assetFolder = BINARY_DIR "/assets"});
    engine.SetRenderer(Renderer::Create(nullptr, 1, 1));
    engine.Resize({498, 1080});
    // Each is drawn at its own size and mostly off the screen, which brings it to the card and costs little else.
    const auto show = [&] {
        for (const std::string& file : files) {
            Image& image = SceneObject::Create("art").Add<Image>();
            image.SetSprite(Sprite::Whole(Texture::Decode(file, "art")));
            image.SetNativeSize();
            image.Transform().SetPivot({0, 0});
            image.Transform().SetAnchoredPosition(engine.scene.Root().Transform().Size() * 0.49f);
        }
        engine.DrawNow();
        benchmark::DoNotOptimize(engine.GetRenderer()->Screenshot());
        engine.scene.Root().DestroyChildren();
        engine.Tick(0);
    };
    for (int i = 0; i < 4; ++i) show();  // the shaders, and the memory that the heap has from then on
    for (auto _ : state) show();
}

void BM_decode_and_upload_a_background(benchmark::State& state) {
    DecodeAndUpload(state, {"background/market_evening.jpg"});
    state.counters["limit"] = 25;
}
BENCHMARK(BM_decode_and_upload_a_background)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

void BM_decode_and_upload_a_character(benchmark::State& state) {
    std::vector<std::string> layers;
    for (const char* layer :
         {"Part_Hair_long_back", "Body_base", "Part_Clothes_teal_coat", "Face_base_calm", "Part_Hair_long"})
        layers.push_back(std::string("character/textures/mira/") + layer + ".png");
    DecodeAndUpload(state, layers);
    state.counters["limit"] = 35;
}
BENCHMARK(BM_decode_and_upload_a_character)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}  // namespace
}  // namespace engine
