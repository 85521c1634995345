// What opening a panel costs on the main thread: the call and all frames up to the first picture of it together, or the
// slowest frame of the second after that, whichever is more. What workers and the graphics card do is not counted.
//
// Each sample is a process of its own that has shown nothing but the start screen, so a first opening pays for its
// bundle, its layout, its blocks, its pictures, and for every font and glyph that the start screen does not have.

#include <benchmark/benchmark.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <map>
#include <optional>
#include <thread>

#include "app/start/Services.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/render/Renderer.h"
#include "engine/ui/Canvas.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/AssetPlace.h"
#include "ui/Situations.h"
#include "ui/UIManager.h"

namespace UI {
namespace {

// Paints like the engine does, and leaves the list where a renderer would take it.
class NoCard : public engine::Renderer {
public:
    void Resize(int, int) override {}
    void Draw(const engine::Painter&, const std::vector<engine::View*>&) override {}
    void Draw(const engine::View&) override {}
    void ShowAgain() override {}
    std::vector<std::uint8_t> Screenshot() override { return {}; }
};

template <class Work>
double SecondsOfThisThread(Work work) {
    const auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
    };
    const double start = now();
    work();
    return now() - start;
}

// That of a device which has had its update.
const std::string& DataFolder() {
    static const std::string folder = [] {
        const std::string data = BINARY_DIR "/opening-panels", assets = BINARY_DIR "/assets";
        std::map<std::string, Resource::BundleWriter> bundles;
        using namespace std::filesystem;
        for (const auto& each : recursive_directory_iterator(assets, directory_options::follow_directory_symlink)) {
            const auto place = Resource::PlaceOf(each.path().lexically_relative(assets).string());
            if (!place) continue;
            bundles[place->bundle].assets.push_back({place->asset, place->type, *core::Files::Read(each.path())});
        }
        core::Files::Remove(data);
        const std::string key = core::Ed25519::MakeKeys().privateKey;
        for (auto& [name, bundle] : bundles) {
            bundle.name = name;
            core::Files::Write(data + "/files/" + name, bundle.Write(key));
        }
        return data;
    }();
    return folder;
}

struct App {
    App() {
        engine.SetRenderer(std::make_unique<NoCard>());
        engine::SceneObject& top = engine::SceneObject::Create("UIRoot");
        engine::SceneObject& panels = engine::SceneObject::Create("2DUI", &top);
        panels.Transform().SetSizeDelta({996, 2160});
        panels.Add<engine::Canvas>();
        CoroutineManager::Init(panels.Transform());
        Resource::ResourceManager::instance->Init();
        LanguageLogic::ReadData();
        engine.assets->GetLayout("UIInitDownLoad")->Make(&panels);
        UIManager::instance->Init();
        Frame();
    }
    void Frame() { engine.Tick(1 / 60.f); }

    static std::vector<UIBase*> Shown() { return UIManager::instance->UI2DRoot()->Owner().GetAll<UIBase>(); }

    double Open(const Situation& situation) {
        double most = SecondsOfThisThread([&] {
            situation.show();
            for (int frames = 0; Shown().empty(); ++frames) {
                if (frames == 600) std::_Exit(1);
                std::this_thread::sleep_for(std::chrono::microseconds(16667));
                Frame();
            }
            Frame();  // which draws it
        });
        for (int i = 0; i < 60; ++i) most = std::max(most, SecondsOfThisThread([&] { Frame(); }));
        for (UIBase* view : Shown()) UIManager::instance->HidePanel(view->Name());
        Frame();
        return most;
    }

    engine::Engine engine{{.dataFolder = DataFolder(), .assetFolder = BINARY_DIR "/assets"}};
    Services services;
};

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
