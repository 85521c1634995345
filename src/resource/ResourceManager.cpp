#include "resource/ResourceManager.h"

#include "engine/Engine.h"
#include "engine/io/Assets.h"

namespace Resource {

namespace {
template <class T>
T Give(T asset, bool isAsync, std::function<void(T)> callback) {
    if (!isAsync) return asset;
    if (callback)
        engine::Engine::Get().AtFrameEnd(
            [asset = std::move(asset), callback = std::move(callback)] { callback(asset); });
    return {};
}
}  // namespace

TextRef ResourceManager::LoadTextRes(const std::string& bundle, const std::string& name, bool isAsync,
                                     std::function<void(TextRef)> callback) {
    TextRef found;
    if (auto text = engine::Assets::Get().Read("texts/" + name + ".json"))
        found = std::make_shared<TextAsset>(TextAsset{name, std::move(*text)});
    return Give(std::move(found), isAsync, std::move(callback));
}

AtlasRef ResourceManager::LoadSpriteAtlasRes(const std::string&, const std::string& name, bool isAsync,
                                             std::function<void(AtlasRef)> callback) {
    return Give(std::make_shared<SpriteAtlas>(name == "headicon" ? "avatars" : name), isAsync, std::move(callback));
}

engine::SpriteRef SpriteAtlas::GetSprite(const std::string& name) const {
    engine::Assets& assets = engine::Assets::Get();
    const std::string path = folder + "/" + name;
    return assets.HasSprite(path) ? assets.GetSprite(path) : nullptr;
}

engine::SoundRef ResourceManager::LoadSound(const std::string& name, bool isAsync,
                                            std::function<void(engine::SoundRef)> callback) {
    return Give(engine::Assets::Get().GetSound(name), isAsync, std::move(callback));
}

engine::SoundRef ResourceManager::LoadMusic(const std::string& name, bool isAsync,
                                            std::function<void(engine::SoundRef)> callback) {
    return Give(engine::Assets::Get().GetSound(name), isAsync, std::move(callback));
}

CLASS_MEMBERS(SpriteAtlas, core::Object, GetSprite)
CLASS_MEMBERS(ResourceManager, core::Object, PROPERTY(instance), Init, RemoveObjectRes, RemoveABAllRes)

}  // namespace Resource
