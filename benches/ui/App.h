/*
 * Packs the assets into signed bundles, starts the app on them with a renderer that draws nothing,
 * and takes the processor time of the calling thread. One key pair holds this together: DataFolder
 * signs with its private half, and the config that App puts in front of the assets carries the
 * public half. App sets up shared instances such as UIManager::instance, which its callers then
 * use directly, and time in the app moves on by calls of Frame.
 */
#pragma once

// The panels of the app without window and network, and the time that the main thread spends on them.

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <map>
#include <optional>
#include <thread>

#include "app/Config.h"
#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Digest.h"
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

// Paints like the engine does, and leaves the list where a renderer would take it.
class NoCard : public engine::Renderer {
public:
    void Resize(int, int) override {}
    void Draw(const engine::Painter&, const std::vector<engine::View*>&) override {}
    void Draw(const engine::View&) override {}
    void ShowAgain() override {}
    std::vector<std::uint8_t> Screenshot() override { return {}; }
};

// Sleeping inside `work` costs nothing here, and neither does what other threads do for it.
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

// One pair for the whole program, made when it starts. A process forked later has the same pair,
// so the bundles its parent wrote still fit.
inline const core::Ed25519::KeyPair publisher = core::Ed25519::MakeKeys();

// That of a device which has had its update.
inline const std::string& DataFolder() {
    // Built at the first call and kept for the rest of the process; every file that PlaceOf gives
    // a place goes into the bundle named there, and the others are left out.
    static const std::string folder = [] {
        const std::string data = BINARY_DIR "/opening-panels", assets = BINARY_DIR "/assets";
        std::map<std::string, Resource::BundleWriter> bundles;
        using namespace std::filesystem;
        for (const auto& each : recursive_directory_iterator(assets, directory_options::follow_directory_symlink)) {
            const auto place = Resource::PlaceOf(each.path().lexically_relative(assets).string());
            if (!place) continue;
            bundles[place->bundle].assets.push_back({place->asset, place->type, *core::Files::Read(each.path())});
        }
        // Bundles of an earlier run have to go: they carry another signature, and some may no
        // longer have assets.
        core::Files::Remove(data);
        for (auto& [name, bundle] : bundles) {
            bundle.name = name;
            core::Files::Write(data + "/files/" + name, bundle.Write(publisher.privateKey));
        }
        return data;
    }();
    return folder;
}

struct App {
    App() {
        engine.SetRenderer(std::make_unique<NoCard>());
        engine::SceneObject& panels = StartAppMono::MakeCanvas(engine.scene.Root());
        CoroutineManager::Init(panels.Transform());
        // Has to stand before Config::Init, which reads config.json. The one server has a key but
        // no addresses, just enough for the list not to be empty; for any other path nullopt
        // passes the question on to the real assets.
        engine.assets->PutInFront([](std::string_view path) -> std::optional<std::string> {
            if (path != "config.json") return std::nullopt;
            return R"({"servers": [{"key": "none"}], "publisherKey": ")" + core::ToBase64(publisher.publicKey) + "\"}";
        });
        Config::Init();
        Resource::ResourceManager::instance->Init();
        LanguageLogic::ReadData();
        engine.assets->GetLayout("UIInitDownLoad")->Make(&panels);
        UIManager::instance->Init();
        Frame();
    }
    void Frame() { engine.Tick(1 / 60.f); }

    static std::vector<UIBase*> Shown() { return UIManager::instance->UI2DRoot()->Owner().GetAll<UIBase>(); }

    // Gives the larger of two times: the opening as a whole, or the slowest of the 60 frames after
    // it. The panels are hidden at the end, so that a second call starts with none shown.
    double Open(const Situation& situation) {
        double most = SecondsOfThisThread([&] {
            situation.show();
            for (int frames = 0; Shown().empty(); ++frames) {
                // 600 waits of 16,667 microseconds are ten seconds. The process then ends at once,
                // without destructors and without a result.
                if (frames == 600) std::_Exit(1);
                std::this_thread::sleep_for(std::chrono::microseconds(16667));
                Frame();
            }
            Frame();  // which draws it
        });
        for (int i = 0; i < 60; ++i) most = std::max(most, SecondsOfThisThread([&] { Frame(); }));
        // Shown() gives a list of its own, so hiding a panel does not disturb the loop.
        for (UIBase* view : Shown()) UIManager::instance->HidePanel(view->Name());
        Frame();
        return most;
    }

    // Members are made before the constructor's body runs, so the bundles are in place by then;
    // the services are made after the engine and go before it.
    engine::Engine engine{{.dataFolder = DataFolder(), .assetFolder = BINARY_DIR "/assets"}};
    Services services;
};

}  // namespace UI
