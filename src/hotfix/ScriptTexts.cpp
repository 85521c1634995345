/*
 * Looks for a script's text in the downloaded bundle first, then among the app's assets, and turns
 * a failure into a log line and a fallback or an empty text.
 */
#include "hotfix/ScriptTexts.h"

#include <exception>

#include "core/Log.h"
#include "core/Utf.h"
#include "engine/io/Assets.h"
#include "resource/ResourceManager.h"

namespace HotFix {

namespace {
std::string AsScript(std::string_view text) {
    text = core::WithoutMark(text);
    return std::string(text.empty() ? "\n" : text);  // an empty text is one, too
}
}  // namespace

std::string ScriptTexts::Load(const std::string& bundle, const std::string& name) {
    using Resource::ResourceManager;
    try {
        if (auto text = ResourceManager::ReadSignedText(bundle, name)) return AsScript(*text);
        const auto* const downloaded =
            ResourceManager::GetABEByPath(ResourceManager::PersistentPath("text/" + core::ToLower(bundle)));
        // The bundle is there but gave no such text, so the search ends here; going on would bring
        // back a shipped text that was taken away.
        if (downloaded && downloaded->ab) return {};
    } catch (const std::exception& error) {
        // A refused bundle does not hide the shipped text: control goes on to the last line.
        core::Log::Error("Scripts of the bundle {} were refused: {}", bundle, error.what());
    }
    return Shipped(bundle + "/" + name);
}

std::string ScriptTexts::Shipped(const std::string& path) {
    try {
        auto text = engine::Assets::Get().Read("scripts/" + path + ".script");
        return text ? AsScript(*text) : "";
    } catch (const std::exception& error) {
        core::Log::Error("The script {} cannot be read: {}", path, error.what());
        return {};
    }
}

}  // namespace HotFix
