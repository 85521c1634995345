// What opening a panel costs on the main thread: the call and all frames up to the first picture of it together, or the
// slowest frame of the second after that, whichever is more. What workers and the graphics card do is not counted.
//
// Each sample is a process of its own that has shown nothing but the start screen, so a first opening pays for its
// bundle, its layout, its blocks, its pictures, and for every font and glyph that the start screen does not have.

#include <benchmark/benchmark.h>
#include <sys/wait.h>
#include <unistd.h>

#include "App.h"

namespace UI {
namespace {

std::optional<double> InANewProcess(const Situation& situation, bool first) {
    DataFolder();  // made once, here
    int ends[2];
    if (pipe(ends) != 0) return std::nullopt;
    double seconds = 0;
    const pid_t child = fork();
    if (child == 0) {
        App app;
        seconds = app.Open(situation);
        if (!first) seconds = app.Open(situation);
        std::_Exit(write(ends[1], &seconds, sizeof seconds) != sizeof seconds);
    }
    close(ends[1]);
    const bool told = read(ends[0], &seconds, sizeof seconds) == sizeof seconds;
    close(ends[0]);
    if (child > 0) waitpid(child, nullptr, 0);
    return told ? std::optional(seconds) : std::nullopt;
}

void Opening(benchmark::State& state, std::string_view name, bool first) {
    const Situation& situation = *std::ranges::find(Situations::All(), name, &Situation::name);
    for (auto _ : state) {
        const std::optional<double> seconds = InANewProcess(situation, first);
        if (!seconds) return state.SkipWithError("the app did not get that far");
        state.SetIterationTime(*seconds);
    }
    state.counters["limit"] = first ? 16 : 2;
}

const bool registered = [] {
    static constexpr std::pair<const char*, const char*> kPanels[] = {{"message-box", "message box"},
                                                                      {"notice", "notice"},
                                                                      {"waiting", "waiting overlay"},
                                                                      {"tips", "tips"},
                                                                      {"reward", "reward"},
                                                                      {"reward-effect", "reward with effect"},
                                                                      {"rewards", "list of rewards"},
                                                                      {"update", "new version"},
                                                                      {"login", "sign-in"}};
    for (const auto& [situation, title] : kPanels)
        for (const bool first : {true, false})
            benchmark::RegisterBenchmark((title + std::string(first ? ", first opening" : ", second opening")).c_str(),
                                         Opening, situation, first)
                ->Unit(benchmark::kMillisecond)
                ->UseManualTime()
                ->Iterations(1)
                ->Repetitions(5);
    return true;
}();

}  // namespace
}  // namespace UI
