#pragma once

#include <string>

#include "engine/Engine.h"
#include "net/NetManager.h"

// Tells the server's event log, once for each installation. The settings remember it under `flag`, or else the id.
inline void LogOnce(const std::string& logId, const std::string& bookId = {}, const std::string& flag = {}) {
    core::Settings& settings = engine::Engine::Get().settings;
    const std::string& key = flag.empty() ? logId : flag;
    if (settings.GetInt(key) != 0) return;
    NetManager::SendStatisticsData(logId, bookId);
    settings.SetInt(key, 1);
}
