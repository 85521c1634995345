// From the start of the real program to its first frame, on a device that has never run it.

#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "core/Files.h"

namespace {

using Clock = std::chrono::steady_clock;

pid_t Spawn(std::vector<std::string> words) {
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    pointers.push_back(nullptr);
    pid_t process = 0;
    return posix_spawn(&process, pointers[0], nullptr, nullptr, pointers.data(), environ) == 0 ? process : 0;
}

// The clock stops when that frame lies on the disk as a picture: it was drawn to its last pixel then. A reader sees it
// earlier, by the time that it takes to read it back and pack it. The window is a real one where there is a display.
void FirstFrameFromProcessStart(benchmark::State& state) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) {
        setenv("SDL_VIDEODRIVER", "offscreen", false);
        setenv("SDL_AUDIODRIVER", "dummy", false);
    }
    const std::string folder = BINARY_DIR "/first-frame";
    for (auto _ : state) {
        core::Files::Remove(folder);
        core::Files::Write(folder + "/steps.txt", "sleep 0.01\nexpect UIInitDownLoad/logo on\nshot first\n");
        const Clock::time_point start = Clock::now();
        const pid_t app = Spawn({BINARY_DIR "/vorelle", "--data", folder + "/data", "--ports", "1,1,1", "--drive",
                                 folder + "/steps.txt", "--shots", folder});
        const auto drawn = [&folder] { return core::Files::Exists(folder + "/first.png"); };
        bool runs = app != 0;
        while (runs && !drawn()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            runs = waitpid(app, nullptr, WNOHANG) == 0;
        }
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
        if (runs) waitpid(app, nullptr, 0);
        if (!drawn()) return state.SkipWithError("the app ended without a first frame");
    }
    state.counters["limit"] = 500;
}
BENCHMARK(FirstFrameFromProcessStart)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(9);

}  // namespace
