#pragma once

// The stage's effects by their ids, and the templates of the app that they are made from.

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/scene/SceneObject.h"
#include "story/data/StoryEffects.h"

namespace engine {
class LayoutFile;
}
class EffectBase;

class EffectManager : public core::Object {
    CLASS_TYPE(EffectManager)

public:
    static inline engine::Ref<EffectManager> instance;  // for scripts; the app has none
    static std::map<EffectId, std::string> effectPrefabPath;

    static void Init() { PrepareLoad(); }
    static void PrepareLoad();

    // The path of a weather by the name that chapters use; empty when there is no such weather, and
    // nothing for no name.
    static std::optional<std::string> GetWeather(const std::string& name);
    // The layout that a path stands for: "effect/prefab/Weather/night sky" is WeatherNightSky.xml. Null for no path.
    static std::shared_ptr<const engine::LayoutFile> GetTemplate(const std::string& path);

    // Only what has been placed under the cameras' effect node is found; nothing is made.
    static EffectBase* GetEffectBase(EffectId id, engine::SceneObject* parent = nullptr);
    static engine::SceneObject* CameraEffectNode();
};
