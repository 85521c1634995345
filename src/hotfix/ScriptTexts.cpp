#include "hotfix/ScriptTexts.h"

#include <exception>

#include "core/Log.h"
#include "engine/io/Assets.h"
#include "resource/ResourceManager.h"

namespace HotFix {

std::string ScriptTexts::Load(const std::string& bundle, const std::string& name) {
    try {
        if (auto text = Resource::ResourceManager::ReadSignedText(bundle, name)) return std::move(*text);
    } catch (const std::exception& error) {
        core::Log::Error("Scripts of the bundle {} were refused: {}", bundle, error.what());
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
