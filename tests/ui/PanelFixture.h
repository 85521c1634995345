/*
 * Builds a UIManager on a real engine and scene, so that a test can open panels and look at the
 * result. Text given to Layout is found before the app's asset files, and Unload makes the next
 * opening read it again. Pass then moves time on in frames of a sixtieth of a second, and AppTicks
 * runs the TimerManager from the engine's fixed step. Log lines of a kind other than Info gather
 * in log.
 */
#pragma once

// The panel manager on a scene like the app's, without window and network. Layouts may be given as text.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <thread>
#include <vector>

#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "app/time/TimerManager.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/ui/Canvas.h"
#include "resource/ResourceManager.h"
#include "ui/UIManager.h"

namespace UI {

class AppTicks : public engine::Component {
protected:
    void OnFixedStep(float) override { TimerManager::instance->OnUpdate(); }
};

class PanelTest : public testing::Test {
protected:
    explicit PanelTest(std::string dataFolder = {})
        : engine({.dataFolder = std::move(dataFolder), .assetFolder = BINARY_DIR "/assets", .seed = 7}) {
        // A path that is not in layouts gives nullopt, and the asset folder answers instead. That
        // is how tests open the app's own panels.
        engine.assets->PutInFront([this](std::string_view path) -> std::optional<std::string> {
            const auto found = layouts.find(std::string(path));
            return found == layouts.end() ? std::nullopt : std::optional(found->second);
        });
        engine::SceneObject& root = engine.scene.Root();
        StartAppMono::MakeCanvas(root);
        CoroutineManager::Init(engine::SceneObject::Create("App", &root).Add<AppTicks>());
        LanguageLogic::ReadData();
        ui.Init();
        // Listening begins after the setup, so a test starts with an empty log.
        core::Log::onLine.Add(&guard, [this](core::LogKind kind, const std::string& line) {
            if (kind != core::LogKind::Info) log.push_back(line);
        });
    }

    void Layout(const std::string& name, const std::string& xml) {
        layouts["layouts/" + name + ".xml"] = xml;
        Unload(name);
    }
    void Unload(const std::string& name) {
        Resource::ResourceManager::RemoveABAllRes(name);
        engine.assets->Forget();
    }
    // The app's time stands still while workers are busy.
    void Pass(double seconds) {
        // A part of a frame counts as a whole one: 0.08 seconds are 4.8 frames and give five. The
        // 1e-6 keeps a rounding remainder from adding a seventh frame to the six of 0.1 seconds.
        for (double left = seconds; left > 1e-6; left -= 1 / 60.) {
            for (; engine.workers->Pending() > 0; engine.Tick(0)) std::this_thread::yield();
            engine.Tick(1 / 60.f);
        }
    }
    // There is no server here, and screens that ask for one say so.
    void ForgetNetworkTrouble() {
        std::erase_if(log, [](const std::string& line) {
            return line == "try connect" || line.find("网络") != line.npos || line.find(", url:") != line.npos;
        });
    }

    core::Object guard;
    std::vector<std::string> log;
    // Declared before engine and so destroyed after it, because the engine's asset lookup reads
    // it.
    std::map<std::string, std::string> layouts;
    engine::Engine engine;
    Services services;
    UIManager& ui = *UIManager::instance;
};

}  // namespace UI
