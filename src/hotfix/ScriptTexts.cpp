#include "hotfix/ScriptTexts.h"

#include <exception>

#include "core/Log.h"
#include "engine/io/Assets.h"
#include "resource/ResourceManager.h"
#include "sdk/CrashSdk.h"

namespace HotFix {

namespace {

void Refuse(const std::string& bundle, const std::string& reason) {
    const std::string line = "Scripts of the bundle " + bundle + " were refused: " + reason;
    core::Log::Error(line);
    CrashSdk::WriteCustomLog(line);
}

}  // namespace

std::string ScriptTexts::Load(const std::string& bundle, const std::string& name) {
    try {
        if (auto text = Resource::ResourceManager::ReadSignedText(bundle, name)) return std::move(*text);
    } catch (const std::exception& error) {
        Refuse(bundle, error.what());
    }
    return Shipped(bundle + "/" + name);
}

std::string ScriptTexts::Shipped(const std::string& path) {
    try {
        return engine::Assets::Get().Read("scripts/" + path + ".script").value_or("");
    } catch (const std::exception& error) {
        core::Log::Error("The script {} cannot be read: {}", path, error.what());
        return {};
    }
}

}  // namespace HotFix
