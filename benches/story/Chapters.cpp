// What opening a chapter costs the main thread: from its text to its nodes and the table of what they need. The long
// chapters are the nodes of Lantern Quarter's second one, over and over, on a device that has none of the book's files.

#include <benchmark/benchmark.h>

#include <ctime>

#include "../../tests/core/TemporaryFolder.h"
#include "app/start/Services.h"
#include "engine/Engine.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"

namespace {

core::Json OfLanternQuarter(const std::string& file) {
    return core::Json::Parse(*core::Files::Read(SOURCE_DIR "/books/lantern-quarter/" + file));
}

// Repeats the sample nodes in turn and numbers them anew, so that each one leads to the next: for
// i = 40 the key is "41" and "ne" is "42". Every 40th node also brings a download unit, here "40"
// with the range 40 to 80.
std::string LongChapter(int nodes) {
    core::Json chapter = OfLanternQuarter("chapters/2.json"), content = core::Json::Array(),
               units = core::Json::Array();
    const auto sampleNodes = chapter["content"].Items(), sampleUnits = chapter["download"].Items();
    for (int i = 0; i < nodes; ++i) {
        // A copy, since Set changes the node it is called on and the samples are used again.
        core::Json node = sampleNodes[i % sampleNodes.size()];
        content.Add(node.Set("k", std::to_string(i + 1)).Set("li", i).Set("ne", std::to_string(i + 2)));
        if (i % 40 != 0) continue;
        // Units take turns by their own count and not by the node's: i = 80 is the third unit and
        // takes sample 2, or wraps round when there are fewer.
        core::Json unit = sampleUnits[i / 40 % sampleUnits.size()];
        units.Add(unit.Set("n", std::to_string(i)).Set("l", core::Json::Array({i, i + 40})));
    }
    return chapter.Set("content", content).Set("download", units).ToJson();
}

// The order of the members matters: the engine is given the path of the folder, so the folder is
// made before it and goes after it.
struct OpenBook {
    TemporaryFolder folder;
    engine::Engine engine{{.dataFolder = folder.path}};
    Services services;

    OpenBook() {
        GameLogic::currentBookId = "lantern-quarter";
        ZelBookManager::Init();
        ZelGameDownLogic::Init();
        ZelGameDownLogic::LoadInit();
        ZelResourceManager::bookInfoObject = std::make_shared<BookInfoObject>(OfLanternQuarter("info.json"));
    }

    static double SecondsToParse(benchmark::State& state, const std::string& text) {
        // What the last parse left is cleared before the clock starts, so each round parses into
        // empty tables and the clearing is not timed.
        ZelDataManager::Reset();
        ZelDataManager::data->m_JsonData = {};
        ZelGameDownLogic::Reset(false);
        const std::clock_t start = std::clock();
        const bool parsed = ZelDataManager::ParseJson(text);
        const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        // Guards against a parse that is fast because it skipped the table: with 5000 nodes in
        // jdataDict, fewer than 1250 names in the map are an error.
        if (!parsed || ZelGameDownLogic::downloadKeyNameMap.size() < ZelDataManager::data->jdataDict.size() / 4)
            state.SkipWithError("the chapter was not parsed with its table");
        return seconds;
    }
};

void ChapterOf5000Nodes(benchmark::State& state) {
    const OpenBook book;
    const std::string text = LongChapter(5000);
    for (auto _ : state) state.SetIterationTime(book.SecondsToParse(state, text));
    state.counters["limit"] = 30;
}
BENCHMARK(ChapterOf5000Nodes)->Name("Parsing_5000_nodes")->UseManualTime()->Unit(benchmark::kMillisecond);

void ChapterOf50000Nodes(benchmark::State& state) {
    const OpenBook book;
    const std::string tenth = LongChapter(5000), text = LongChapter(50'000);
    double ofTenth = 0;
    for (auto _ : state) {
        // The short chapter is timed in the same rounds as the long one, so the limit follows the
        // speed of the machine.
        ofTenth += book.SecondsToParse(state, tenth);
        state.SetIterationTime(book.SecondsToParse(state, text));
    }
    // Ten times the nodes may take 12 times as long, which leaves a fifth of slack over linear
    // growth. The 1000 turns seconds into milliseconds: 0.3 s over 15 rounds are 0.02 s each, and
    // the limit is 240.
    state.counters["limit"] = 12 * 1000 * ofTenth / static_cast<double>(state.iterations());
    state.SetLabel("that is 12 times as long as 5000 take");
}
BENCHMARK(ChapterOf50000Nodes)
    ->Name("Parsing_50000_nodes")
    ->UseManualTime()
    ->Iterations(15)
    ->Unit(benchmark::kMillisecond);

}  // namespace
