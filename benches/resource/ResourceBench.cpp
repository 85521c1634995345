// The update of a whole app from the local server, and remote pictures in a list.

#include <benchmark/benchmark.h>
#include <time.h>

#include <cstdlib>

#include "../../tests/resource/UpdateFixture.h"
#include "engine/ui/Image.h"
#include "engine/ui/ScrollView.h"
#include "resource/downloads/CacheSpriteManager.h"

namespace {

using Clock = std::chrono::steady_clock;
using Resource::ResourceManager;

// Wall time, so sleeping and waiting for the network count as well. The steady clock does not jump
// when the system time is set.
double Milliseconds(Clock::time_point from) {
    return std::chrono::duration<double, std::milli>(Clock::now() - from).count();
}

// Processor time of the calling thread: sleeping and the work of other threads do not count. Only
// the difference of two readings on the same thread means anything.
double MainThreadMilliseconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

// 300 bundles with 200 MB.
const Publisher& App() {
    // Made at the first call and then shared by the benchmarks. They call App() before they start
    // a clock, so making and publishing the bundles is not timed.
    static const std::unique_ptr<Publisher> app = [] {
        auto made = std::make_unique<Publisher>();
        // The sizes go round in ten steps from 100,000 to 1,234,000 bytes, 667,000 on average; 300
        // times that is 200.1 million.
        for (unsigned i = 0; i < 300; ++i)
            made->Put("ui/panel" + std::to_string(i), Noise(100'000 + i % 10 * 126'000, i));
        made->Publish();
        return made;
    }();
    return *app;
}

// Writes a curl config with one url and output pair for each bundle, fetches them all into a
// folder of its own and gives the milliseconds of the fetch alone.
double Curl(const Publisher& publisher) {
    const Folder folder;
    std::string list;
    // The address keeps the full name, but the output loses its first three characters:
    // "ui/panel7" is saved as "panel7", directly in the folder, because curl does not make
    // subfolders unless told to.
    for (const auto& each : publisher.list.assetDataList())
        list += "url = \"" + publisher.addresses.GetText("content") + "android/UI_10013/" + each->name +
                "\"\noutput = \"" + folder.path + "/" + each->name.substr(3) + "\"\n";
    core::Files::Write(folder.path + "/list", list);
    const auto start = Clock::now();
    // With --fail an HTTP error counts as a failure; without it the error page would be saved like
    // a bundle and the measure would come out too short.
    if (std::system(("curl --silent --fail --parallel --parallel-max 5 -K " + folder.path + "/list").c_str()) != 0)
        throw std::runtime_error("curl could not fetch the bundles");
    return Milliseconds(start);
}

// An update that gives up on files would be fast, too.
void CheckWhole(benchmark::State& state) {
    if (ResourceManager::localXml->version != App().list.version) state.SkipWithError("not every bundle arrived");
}

// Gives the milliseconds that it took.
double UpdateAt60Frames(
    Device& device, const std::function<void()>& eachFrame = [] {}) {
    const auto start = Clock::now();
    ResourceManager::StartDonwload();
    // The next wake-up is counted from the planned time and not from now. After a slow frame the
    // sleeps return at once until the schedule is caught up, so the average stays at 60 frames a
    // second.
    for (auto next = start; !ResourceManager::isDownloadXmlRes;) {
        device.Frame();
        ResourceManager::UpdateProcess();
        // Called after the frame and UpdateProcess, so the callback sees the progress of this
        // frame.
        eachFrame();
        std::this_thread::sleep_until(next += std::chrono::microseconds(16667));
    }
    return Milliseconds(start);
}

// Frames run back to back; the same files by curl, just before, are the measure: 1.3 times as long is the limit.
void BM_First_start_back_to_back_against_curl(benchmark::State& state) {
    const Publisher& publisher = App();
    double curl = 0;
    for (auto _ : state) {
        // Runs inside the loop but does not add to the result: with UseManualTime only what
        // SetIterationTime gets is counted.
        curl += Curl(publisher);
        // A new folder in each round, so that every start has all bundles to fetch.
        const Folder folder;
        Device device(publisher, folder.path);
        // One frame before the clock starts keeps the cost of the very first frame out of the
        // time.
        device.Frame();
        const auto start = Clock::now();
        ResourceManager::StartDonwload();
        while (!ResourceManager::isDownloadXmlRes) device.Frame();
        state.SetIterationTime(Milliseconds(start) / 1e3);
        CheckWhole(state);
    }
    // The average of the curl runs in milliseconds, times 1.3: 5000 ms over five rounds make a
    // limit of 1300.
    state.counters["limit"] = 1.3 * curl / static_cast<double>(state.iterations());
}
BENCHMARK(BM_First_start_back_to_back_against_curl)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

void BM_First_start_at_60_frames_a_second(benchmark::State& state) {
    const Publisher& publisher = App();
    for (auto _ : state) {
        const Folder folder;
        Device device(publisher, folder.path);
        state.SetIterationTime(UpdateAt60Frames(device) / 1e3);
        CheckWhole(state);
    }
    state.counters["limit"] = 3000;
}
BENCHMARK(BM_First_start_at_60_frames_a_second)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(2);

// The bar moves steadily: it never stands for long, and never leaps by more than a tenth.
void BM_Longest_standstill_of_the_bar(benchmark::State& state) {
    const Publisher& publisher = App();
    for (auto _ : state) {
        const Folder folder;
        Device device(publisher, folder.path);
        float shown = 0, leap = 0;
        double longest = 0;
        auto moved = Clock::now();
        UpdateAt60Frames(device, [&] {
            // Taken before the test for movement, so a standstill counts in full in the frame that
            // ends it, and one that lasts to the end counts too.
            longest = std::max(longest, Milliseconds(moved));
            // `shown` is the highest value so far. From 0.40, a fall to 0.38 changes nothing and
            // the standstill goes on, while 0.45 is a leap of 0.05 and starts the clock anew.
            if (ResourceManager::process <= shown) return;  // the screen never lets it fall
            leap = std::max(leap, ResourceManager::process - shown);
            shown = ResourceManager::process;
            moved = Clock::now();
        });
        state.SetIterationTime(longest / 1e3);
        // The end is tested against 0.999 and not 1, which leaves room for rounding in the float.
        if (leap > 0.1f || shown < 0.999f) state.SkipWithError("the bar leaps, or does not reach its end");
    }
    state.counters["limit"] = 100;
}
BENCHMARK(BM_Longest_standstill_of_the_bar)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1);

void BM_Second_start(benchmark::State& state) {
    const Publisher& publisher = App();
    const Folder folder;
    // A whole update before the loop fills the folder. Each round then makes a new Device on the
    // same folder, like an app that is started again.
    Device(publisher, folder.path).Update();
    for (auto _ : state) {
        Device device(publisher, folder.path);
        state.SetIterationTime(UpdateAt60Frames(device) / 1e3);
        CheckWhole(state);
    }
    state.counters["limit"] = 100;
}
BENCHMARK(BM_Second_start)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

// A list of 500 covers is scrolled from end to end while they are fetched. The time is that of the longest frame on the
// main thread.
void BM_Longest_frame_while_500_covers_arrive(benchmark::State& state) {
    constexpr int kCovers = 500, kColumns = 3;
    constexpr float kWidth = 300, kHeight = 420;
    Publisher publisher;
    const std::string cover = *core::Files::Read(BINARY_DIR "/assets/covers/lantern-quarter.jpg");
    for (int i = 0; i < kCovers; ++i)
        core::Files::Write(publisher.folder.path + "/cover/" + std::to_string(i) + ".jpg", cover,
                           core::Files::Access::Normal, core::Files::Flush::Later);
    for (auto _ : state) {
        const Folder folder;
        Device device(publisher, folder.path);
        device.engine.drawing = false;
        engine::SceneObject& view = engine::SceneObject::Create("list");
        view.Transform().SetSizeDelta({kWidth * kColumns, 1800});
        engine::SceneObject& content = engine::SceneObject::Create("content", &view);
        // The division drops the remainder, hence the one row more: 500 / 3 is 166, and 167 rows
        // of 420 are 70,140 high.
        content.Transform().Place(0, 0, kWidth * kColumns, kHeight * (kCovers / kColumns + 1));
        auto& scroll = view.Add<engine::ScrollView>();
        std::vector<engine::Ref<engine::Image>> images;
        for (int i = 0; i < kCovers; ++i) {
            engine::SceneObject& row = engine::SceneObject::Create("cover", &content);
            // Cover 7, for example, stands in column 1 of row 2, at 300 and 840.
            row.Transform().Place(kWidth * static_cast<float>(i % kColumns), kHeight * static_cast<float>(i / kColumns),
                                  kWidth, kHeight);
            images.emplace_back(row.Add<engine::Image>());
        }
        // Ten frames before the measurement, so that the first layout of 500 rows is not taken for
        // the longest frame.
        for (int i = 0; i < 10; ++i) device.Frame();

        int shown = 0, asked = 0;
        double longest = 0;
        // The cap ends the loop when pictures stay away; with 2 ms of sleep a frame that is after
        // 40 seconds at the earliest.
        for (int frame = 0; shown < kCovers && frame < 20000; ++frame) {
            const double start = MainThreadMilliseconds();
            // Two rows more than are in view, as long as the pictures keep up.
            if (asked < kCovers && asked - shown < 24) {
                // Read before `asked++` in the call below, so that the picture "cover/0.jpg" goes
                // to image 0 and so on.
                const auto image = images[static_cast<std::size_t>(asked)];
                Resource::CacheSpriteManager::AsyncLoadSprite(
                    "cover/" + std::to_string(asked++) + ".jpg", "list",
                    [&shown, &images, image](engine::SpriteRef sprite) {
                        image->SetSprite(std::move(sprite));
                        // Past 24 arrivals, each new one takes the picture off an image that has
                        // already scrolled out at the top, so the images do not hold all 500 at
                        // once.
                        if (++shown > 24) images[static_cast<std::size_t>(shown - 24)]->SetSprite(nullptr);
                    });
            }
            // The position follows the arrivals: 1 is the top, 125 covers give 0.75, and all 500
            // give 0, the end.
            scroll.SetNormalized({0, 1 - static_cast<float>(shown) / kCovers});
            device.Frame();
            longest = std::max(longest, MainThreadMilliseconds() - start);
            // Outside the measured span. It leaves the workers time to fetch and decode.
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        if (shown < kCovers) state.SkipWithError("not every cover arrived");
        // Makes sure that the view really moved; a list that stands still would give short frames
        // for nothing.
        if (scroll.Normalized().y > 0.05f) state.SkipWithError("the list did not scroll to its end");
        state.SetIterationTime(longest / 1e3);
    }
    state.counters["limit"] = 16;
}
BENCHMARK(BM_Longest_frame_while_500_covers_arrive)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
