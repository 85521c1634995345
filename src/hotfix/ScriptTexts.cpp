#include "hotfix/ScriptTexts.h"

#include <exception>

#include "core/Log.h"
#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "resource/ResourceManager.h"

namespace HotFix {

namespace {
// An empty text is one, too.
std::string NeverEmpty(std::string text) { return text.empty() ? "\n" : text; }
}  // namespace

std::string ScriptTexts::Load(const std::string& bundle, const std::string& name) {
    using Resource::ResourceManager;
    try {
        if (auto text = ResourceManager::ReadSignedText(bundle, name)) return NeverEmpty(std::move(*text));
        const auto* const downloaded =
            ResourceManager::GetABEByPath(ResourceManager::PersistentPath("text/" + core::ToLower(bundle)));
        if (downloaded && downloaded->ab) return {};
    } catch (const std::exception& error) {
        core::Log::Error("Scripts of the bundle {} were refused: {}", bundle, error.what());
    }
    return Shipped(bundle + "/" + name);
}

std::string ScriptTexts::Shipped(const std::string& path) {
    try {
        auto text = engine::Assets::Get().Read("scripts/" + path + ".script");
        return text ? NeverEmpty(std::move(*text)) : "";
    } catch (const std::exception& error) {
        core::Log::Error("The script {} cannot be read: {}", path, error.what());
        return {};
    }
}

}  // namespace HotFix
