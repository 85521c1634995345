/*
 * Times processor work behind a frame: laying out text, painting part of a finished layout, and
 * collecting quads. No renderer is created here, so a Painter gathers the drawing and nothing goes
 * to a card. Fonts, texts and the texture are prepared before the timed loops, and each painting
 * pass opens with Begin.
 */
#include <benchmark/benchmark.h>

#include "engine/render/Painter.h"
#include "engine/text/TextLayout.h"

namespace engine {
namespace {

// Loads the fonts before it asks for a style by name, so callers need no set-up of their own. Call
// it outside a timed loop, since it loads on each call.
TextFormat Format(const char* style) {
    Fonts::Load(BINARY_DIR "/assets/fonts");
    TextFormat format;
    format.style = Fonts::Style(style);
    return format;
}

void BM_lay_out_5000_characters_of_mixed_script(benchmark::State& state) {
    constexpr const char* sentences[] = {"The canal keeps every light it is given. ",
                                         "Канал хранит каждый огонь. ",
                                         "运河保留着它得到的每一盏灯。",
                                         "もらった灯りをすべて。",
                                         "القناة تحتفظ بكل ضوء. ",
                                         "🏮 "};
    std::string text;
    int characters = 0;
    for (int i = 0; characters < 5000; ++i) {
        const std::string_view sentence = sentences[i % 6];
        text += sentence;
        // Counts characters, not bytes: in UTF-8 the following bytes of a character have the form
        // 10xxxxxx and are skipped. The lantern with its space is 5 bytes but counts as 2.
        // Sentences are added whole, so the text may end a little above 5000.
        for (char c : sentence) characters += (c & 0xc0) != 0x80;
    }
    const TextFormat format = Format("body");
    for (auto _ : state) benchmark::DoNotOptimize(TextLayout({text, {}}, format, 800).LineCount());
    state.counters["limit"] = 15;
}
BENCHMARK(BM_lay_out_5000_characters_of_mixed_script)->Unit(benchmark::kMillisecond);

void BM_reveal_one_more_word(benchmark::State& state) {
    const std::string text =
        "You lit this one, didn’t you? Nobody else folds the corners like that. Nobody who is still here.";
    const TextLayout layout({text, {}}, Format("story"), 746);
    Painter painter;
    std::size_t shown = 0;
    for (auto _ : state) {
        // Steps to the next space: first 3, after "You", then 7, after "lit". Past the last space
        // find gives npos, which the min below turns into the whole text; then the walk starts
        // again from 0.
        shown = text.find(' ', shown + 1);
        painter.Begin({-498, -1080, 996, 2160});
        layout.Paint(painter, {-373, 0}, Color{}, static_cast<std::uint32_t>(std::min(shown, text.size())));
        if (shown == std::string::npos) shown = 0;
    }
    state.counters["limit"] = 50;
}
BENCHMARK(BM_reveal_one_more_word)->Unit(benchmark::kMicrosecond);

void BM_collect_a_frame_of_1000_quads(benchmark::State& state) {
    Texture page(256, 256, std::vector<std::uint8_t>(256 * 256 * 4), "page");
    Painter painter;
    for (auto _ : state) {
        painter.Begin({-498, -1080, 996, 2160});
        for (int i = 0; i < 1000; ++i) {
            painter.Push();
            // A grid of 30 columns with steps of 30 units: quad 31 lies in column 1, row 1, at
            // -420, -470. The last, 999, lies in row 33.
            painter.Move({1, 0, 0, 1, static_cast<float>(i % 30 * 30 - 450), static_cast<float>(i / 30 * 30 - 500)});
            painter.Quad(page, {0, 0, 64, 64}, {0, 0, 28, 28}, {});
            painter.Pop();
        }
        benchmark::DoNotOptimize(painter.Vertices().data());
    }
    state.counters["limit"] = 1000;
}
BENCHMARK(BM_collect_a_frame_of_1000_quads)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine
