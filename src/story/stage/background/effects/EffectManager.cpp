/*
 * Maps effect ids to template names, finds placed effects by those names, and turns template paths
 * into layouts. The map is filled once, at static initialization, from a fixed list and the
 * weather table, and the lookups share it. GetEffectBase uses a template's name as the name of a
 * child under the camera effect node, so an effect must be placed there under that very name.
 */
#include "story/stage/background/effects/EffectManager.h"

#include <cctype>

#include "core/Log.h"
#include "engine/io/Assets.h"
#include "engine/ui/Canvas.h"
#include "story/stage/background/effects/EffectBase.h"

std::map<EffectId, std::string> EffectManager::effectPrefabPath = [] {
    std::map<EffectId, std::string> paths = {
        {EffectId::CameraFadeIn, "EffectCameraImageOp"},
        {EffectId::CameraFadeOut, "EffectCameraImageOp"},
        {EffectId::ReadyGo, "UI_ReadyGo"},
        {EffectId::WinLose, "UI_WinLose"},
        {EffectId::AddGoldMove, "UI_Peach"},
    };
    for (const StoryWeather& each : kWeathers) paths[each.id] = each.path;
    return paths;
}();

// A fade of the camera is drawn with the screen's own canvas.
void EffectManager::PrepareLoad() {
    // Both camera fades have the same template name, so looking up the fade-in reaches the object
    // of the fade-out too.
    EffectBase* const fade = GetEffectBase(EffectId::CameraFadeIn);
    if (auto* const canvas = fade ? fade->Get<engine::Canvas>() : nullptr) canvas->ownOrder = false;
}

std::optional<std::string> EffectManager::GetWeather(const std::string& name) {
    if (name.empty()) return std::nullopt;
    for (const StoryWeather& each : kWeathers)
        if (each.name == name) return effectPrefabPath[each.id];
    // A name that is not in the table gives an empty string, which callers can tell from the
    // nullopt of an empty name.
    return "";
}

std::shared_ptr<const engine::LayoutFile> EffectManager::GetTemplate(const std::string& path) {
    constexpr std::string_view kFolder = "effect/prefab/";
    std::string layout;
    bool wordBegins = true;
    // Drops the folder, then removes each slash and space and raises the letter after it:
    // "Weather/night sky" gives "Weather", "Night", "Sky". Other letters keep their case, so
    // "UI_Peach" is unchanged. The characters are unsigned because std::toupper is undefined for
    // negative values.
    for (const unsigned char each : path.substr(path.starts_with(kFolder) ? kFolder.size() : 0)) {
        const bool divides = each == '/' || each == ' ';
        if (!divides) layout += static_cast<char>(wordBegins ? std::toupper(each) : each);
        wordBegins = divides;
    }
    return layout.empty() ? nullptr : engine::Assets::Get().GetLayout(layout);
}

EffectBase* EffectManager::GetEffectBase(EffectId id, engine::SceneObject*) {
    const auto path = effectPrefabPath.find(id);
    // Ids from AddGoldMove upwards are refused even when the map has a path for them.
    if (id >= EffectId::AddGoldMove || path == effectPrefabPath.end()) return nullptr;
    const engine::SceneObject* const node = CameraEffectNode();
    const engine::SceneObject* const placed = node ? node->Child(path->second) : nullptr;
    return placed ? placed->Get<EffectBase>() : nullptr;
}

engine::SceneObject* EffectManager::CameraEffectNode() {
    engine::SceneObject* const node = engine::SceneObject::Find("CameraNode/Effect");
    if (!node) core::Log::Error("EffectManager Start CameraEffectNode not find, is null");
    return node;
}

CLASS_MEMBERS(EffectManager, core::Object, instance, effectPrefabPath, Init, PrepareLoad, GetWeather, GetEffectBase,
              PROPERTY(CameraEffectNode))
