#pragma once

// Everything that the app loads by name, from downloaded bundles or from what shipped with it.

#include <functional>
#include <memory>
#include <string>

#include "core/Type.h"
#include "engine/audio/Audio.h"
#include "engine/render/Sprite.h"

namespace Resource {

struct TextAsset {
    std::string name, text;
};
using TextRef = std::shared_ptr<const TextAsset>;

// Pictures that were packed together, by name.
class SpriteAtlas : public core::Object {
    CLASS_TYPE(SpriteAtlas)

public:
    explicit SpriteAtlas(std::string folder = {}) : folder(std::move(folder)) {}
    engine::SpriteRef GetSprite(const std::string& name) const;  // null when it has none of that name

private:
    std::string folder;
};
using AtlasRef = std::shared_ptr<SpriteAtlas>;

class ResourceManager : public core::Object {
    CLASS_TYPE(ResourceManager)

public:
    static inline ResourceManager* instance = nullptr;

    void Init() {}

    // At once, or later through the callback. Null when there is none.
    static TextRef LoadTextRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                               std::function<void(TextRef)> callback = {});
    static AtlasRef LoadSpriteAtlasRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                                       std::function<void(AtlasRef)> callback = {});
    static engine::SoundRef LoadSound(const std::string& name, bool isAsync = false,
                                      std::function<void(engine::SoundRef)> callback = {});
    static engine::SoundRef LoadMusic(const std::string& name, bool isAsync = false,
                                      std::function<void(engine::SoundRef)> callback = {});

    // Gives back one asset of a bundle, or all of them.
    static bool RemoveObjectRes(const std::string& bundle, const std::string& name) { return false; }
    static void RemoveABAllRes(const std::string& bundle) {}
};

}  // namespace Resource
