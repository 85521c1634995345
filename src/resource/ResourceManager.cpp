#include "resource/ResourceManager.h"

#include "app/EventManager.h"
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
                                     Action<TextRef> callback) {
    TextRef found;
    if (auto text = engine::Assets::Get().Read("texts/" + name + ".json"))
        found = std::make_shared<TextAsset>(name, std::move(*text));
    return Give(std::move(found), isAsync, std::move(callback));
}

AtlasRef ResourceManager::LoadSpriteAtlasRes(const std::string&, const std::string& name, bool isAsync,
                                             Action<AtlasRef> callback) {
    return Give(std::make_shared<SpriteAtlas>(name == "headicon" ? "avatars" : name), isAsync, std::move(callback));
}

engine::SpriteRef SpriteAtlas::GetSprite(const std::string& name) const {
    engine::Assets& assets = engine::Assets::Get();
    const std::string path = folder + "/" + name;
    return assets.HasSprite(path) ? assets.GetSprite(path) : nullptr;
}

engine::SoundRef ResourceManager::LoadSound(const std::string& name, bool isAsync, Action<engine::SoundRef> callback) {
    return Give(engine::Assets::Get().GetSound(name), isAsync, std::move(callback));
}

engine::SoundRef ResourceManager::LoadMusic(const std::string& name, bool isAsync, Action<engine::SoundRef> callback) {
    return Give(engine::Assets::Get().GetSound(name), isAsync, std::move(callback));
}

ResourceManager::~ResourceManager() = default;
void ResourceManager::Init() {}
void ResourceManager::StartDonwload() {
    process = 1;
    isDownloadXmlRes = true;
    EventManager::SendEvent(EEvent::Res_UpdateXmlComplete);
}
void ResourceManager::UpdateProcess() {}
void ResourceManager::TryDownLoadCurrent() {}
bool ResourceManager::RemoveObjectRes(const std::string&, const std::string&) { return false; }
void ResourceManager::RemoveABAllRes(const std::string&) {}

CLASS_MEMBERS(TextAsset, core::Object, name, text)
CLASS_MEMBERS(SpriteAtlas, core::Object, GetSprite)
CLASS_MEMBERS(ResourceManager, core::Object, PROPERTY(instance), Init, RemoveObjectRes, RemoveABAllRes, StartDonwload,
              UpdateProcess, TryDownLoadCurrent, process)

}  // namespace Resource
