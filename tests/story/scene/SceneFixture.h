/*
 * Boots an engine on a temporary folder and lets a test drive the story by hand. Install puts
 * signed bundles where the book looks for its downloads, Do hands a command to the sound,
 * character and scene modules in turn, and Pass lets time run so that its effects happen. The
 * constructor ties log and advances to the app, and the destructor clears static state that would
 * otherwise outlive the test.
 */
#pragma once

// An open book with tiny art on the device, and the modules of characters, places and sound. There is no runner: tests
// hand the commands over, and `advances` counts how often the story was told to go on.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "app/EventManager.h"
#include "app/audio/AudioManager.h"
#include "app/start/Services.h"
#include "core/Ed25519.h"
#include "core/Log.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "engine/render/Renderer.h"
#include "resource/bundles/BundleFile.h"
#include "resource/bundles/PublisherKey.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"

class SceneFixture : public testing::Test {
protected:
    using Asset = Resource::BundleWriter::Asset;

    SceneFixture() {
        engine::SceneObject::Create("GameObjectInstance", &engine.scene.Root());
        AudioManager::instance->Init();
        GameLogic::currentBookId = "tides";
        GameLogic::useLocalChapter = true;  // nothing is sent
        ZelBookManager::Init();
        ZelGameDownLogic::LoadInit();
        core::Log::onLine.Add(&guard, [this](core::LogKind kind, const std::string& line) {
            if (kind != core::LogKind::Info) log.push_back(line);
        });
        EventManager::AddStaticHandler({&guard, [this](int, const EventArgs&) { ++advances; }},
                                       {EEvent::Stage_NextAction});
    }
    ~SceneFixture() override {
        ZelGameDownLogic::Exit();
        ZelResourceManager::Exit();
        ZelDataManager::Exit();
        GameLogic::useLocalChapter = false;
    }

    Asset Picture(const std::string& name, int width = 4, int height = 4) const {
        const std::string file = folder.path + "/picture.png";
        engine::SavePng(file, width, height, std::vector<std::uint8_t>(4 * width * height, 255));
        return {name, Resource::AssetType::Texture, *core::Files::Read(file)};
    }
    // The key pair is made once per run, and its public half is made known before a bundle signed
    // with the private half is written. The path inside the bundle repeats the book id set in the
    // constructor, so the two belong together.
    static void Install(DownLoadType type, const std::string& name, std::vector<Asset> assets) {
        static const auto keys = core::Ed25519::MakeKeys();
        Resource::PublisherKey::Trust(keys.publicKey);
        const std::string path = ZelBookEnumConst::GetDownloadUrl(type, name);
        core::Files::Write(
            ZelGameDownLogic::GetSavePath(type, name),
            Resource::BundleWriter{"bookdata/tides/" + path, {}, std::move(assets)}.Write(keys.privateKey),
            core::Files::Access::Normal, core::Files::Flush::Later);
    }

    // Do("background.set", R"("n": "quay")")
    static void Do(const std::string& command, const std::string& parameters = {}) {
        // Cuts at the first dot alone: effect.act.flashlight becomes module effect with action
        // act.flashlight. The parameters are the inside of a JSON object, without its braces. The
        // node is gone when Do returns.
        const std::size_t dot = command.find('.');
        ZelJDNode node(
            core::Json::Parse(fmt::format(R"({{"k": "1", "t": "cmd", "cmd": {{"m": "{}", "a": "{}", "p": {{{}}}}}}})",
                                          command.substr(0, dot), command.substr(dot + 1), parameters)));
        ZelGameAudioLogic::ExeCommand(node);
        ZelGameCharacterLogic::ExeCommand(node);
        ZelGameSceneLogic::ExeCommand(node);
    }
    // The app's time stands still while workers are busy.
    void Pass(double seconds) {
        // Runs whole frames, so a time between two frames is rounded up: 0.99 seconds take 60 of
        // them. The 1e-6 keeps rounding errors from adding a frame, and zero or less runs none.
        for (double left = seconds; left > 1e-6; left -= 1 / 60.) {
            for (; engine.workers->Pending() > 0; engine.Tick(0)) std::this_thread::yield();
            engine.Tick(1 / 60.f);
        }
    }

    TemporaryFolder folder;
    core::Object guard;
    std::vector<std::string> log;
    int advances = 0;
    // Takes the path of folder and so must be declared after it; members are destroyed in reverse,
    // so the engine is also gone before the folder.
    engine::Engine engine{{.dataFolder = folder.path, .assetFolder = BINARY_DIR "/assets", .seed = 7}};
    Services services;
};
