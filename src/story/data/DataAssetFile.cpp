/*
 * Reads and parses one JSON asset, turning a missing file or a thrown exception into a log line
 * and a null value.
 */
#include "story/data/DataAssetFile.h"

#include "app/helpers/Singleton.h"
#include "core/Log.h"
#include "engine/io/Assets.h"

core::Json ReadDataAsset(const std::string& name, void (*forget)()) {
    // Before the read, so that it is registered even when that fails.
    Singletons::OnEnd(forget);
    const std::string path = "assetdata/" + name + ".json";
    try {
        if (const auto text = engine::Assets::Get().Read(path)) return core::Json::Parse(*text);
        core::Log::Error("{} is missing", path);
    } catch (const std::exception& error) {
        core::Log::Error("{} cannot be read: {}", path, error.what());
    }
    return {};
}
