// What a frame costs on the main thread while a thousand comments fly by, from the first to the last: a screen every
// quarter of a second. Each text is another one, of up to 600 characters, and none has been laid out before.

#include <benchmark/benchmark.h>

#include <random>

#include "App.h"
#include "screens/user/comments/UIComment.h"
#include "services/books/BookLogic.h"
#include "services/comments/BookComment.h"

namespace UI {
namespace {

void StoreComments(int count) {
    constexpr const char* kWords[] = {"lantern", "the",    "ferryman", "I",   "never", "bridge",
                                      "chose",   "again!", "Teo",      "why", "🏮"};
    std::mt19937 random(7);
    for (int id = 1; id <= count; ++id) {
        std::string text;
        for (const std::size_t length = 20 + random() % (id % 10 == 0 ? 580 : 180); text.size() < length;)
            text.append(kWords[random() % std::size(kWords)]).append(" ");
        const auto row =
            core::Json::Object({{"id", id},
                                {"nickName", "Reader " + std::to_string(id)},
                                {"commentText", text},
                                {"likesCnt", random() % 1200},
                                {"cmntCnt", random() % 3},
                                {"createTime", std::int64_t{1'798'324'800'000} - std::int64_t{id} * 4'460'000}});
        BookLogic::Instance->bookComment->AddOrReplace(0, std::make_shared<CommentInformation>(row), -1);
    }
}

std::vector<double> FramesOfScrolling() {
    constexpr int kComments = 1000;
    constexpr float kUnitsAFrame = 2160 / 15.f;
    App app;
    StoreComments(kComments);
    UIManager::instance->OpenPanel(EUIPanel::UIComment);
    while (App::Shown().empty()) app.Frame();
    app.Frame();  // its first picture belongs to the opening
    VirtualRows& list = *UIManager::instance->GetPanel<UIComment>(EUIPanel::UIComment)->contents[0]->scroll;
    std::vector<double> frames;
    while (!list.RowOf(kComments - 1)) {
        frames.push_back(SecondsOfThisThread([&] {
            const float room = list.content->Height() - list.viewport->Height();
            list.SetNormalized({0, list.Normalized().y - kUnitsAFrame / room});
            app.Frame();
        }));
    }
    std::ranges::sort(frames);
    return frames;
}

// `share` of the frames are faster.
void Scrolling(benchmark::State& state, double share) {
    static const std::vector<double> frames = FramesOfScrolling();
    for (auto _ : state)
        state.SetIterationTime(frames[static_cast<std::size_t>(share * static_cast<double>(frames.size() - 1))]);
    state.counters["limit"] = 4;
}

const bool scrollingRegistered = [] {
    for (const auto& [title, share] :
         {std::pair{"median frame", 0.5}, {"99 of 100 frames", 0.99}, {"slowest frame", 1.0}})
        benchmark::RegisterBenchmark((std::string("1,000 comments scroll, ") + title).c_str(), Scrolling, share)
            ->Unit(benchmark::kMillisecond)
            ->UseManualTime()
            ->Iterations(1);
    return true;
}();

}  // namespace
}  // namespace UI
