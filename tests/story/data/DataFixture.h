#pragma once

// The app's services with a data folder of their own, and what they write to the log.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/start/Services.h"
#include "core/Log.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"

struct LogWatch : core::Object {
    LogWatch() {
        core::Log::onLine.Add(this, [this](core::LogKind kind, const std::string& line) {
            if (kind != core::LogKind::Info) lines.push_back(line);
        });
    }
    std::vector<std::string> Take() { return std::exchange(lines, {}); }  // the warnings and errors since the last call
    std::vector<std::string> lines;
};

class DataFixture : public testing::Test {
protected:
    DataFixture() { GameLogic::currentBookId = "tides"; }
    ~DataFixture() override { ZelDataManager::Exit(); }

    TemporaryFolder folder;
    engine::Engine engine{{.dataFolder = folder.path, .assetFolder = BINARY_DIR "/assets"}};
    Services services;
    LogWatch log;
};

inline core::Json operator""_json(const char* text, std::size_t size) { return core::Json::Parse({text, size}); }
