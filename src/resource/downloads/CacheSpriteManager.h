#pragma once

// Pictures that are in no bundle: fetched by their name from the content server, or by a web address, and kept.
//
//     CacheSpriteManager::AsyncLoadSprite("picture/banner.png", "home", [image](engine::SpriteRef sprite) { ... });
//     CacheSpriteManager::RemoveAllTextureCacheByKey("home");        // the screen closes
//
// They are decoded on workers. Whoever shows one keeps it alive; of the others, those that were not asked for the
// longest go when there are too many, and are read again when they are wanted.

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/helpers/Singleton.h"
#include "core/Delegate.h"
#include "core/Type.h"
#include "engine/render/Sprite.h"

namespace Resource {

struct TextureRef {
    STRUCT_TYPE(TextureRef)
    engine::TextureRef texture;
    int refCount = 0;
    std::uint64_t lastUse = 0;
};
using CachedTexture = std::shared_ptr<TextureRef>;

class CacheSpriteManager : public Singleton<CacheSpriteManager> {
    CLASS_TYPE(CacheSpriteManager)

public:
    using SpriteAction = core::Delegate<void(engine::SpriteRef sprite)>;
    using TextureAction = std::function<void(const CachedTexture& texture)>;

    static void Init();

    // --- By name. `key`: the group with which the picture is given back.
    // Answers at once when it is there; never, when it cannot be had.
    // `missed` runs when it cannot be had now; `action` then waits for the next time that it is asked for.
    static void AsyncLoadSprite(const std::string& name, const std::string& key, SpriteAction action,
                                core::Delegate<void()> missed = {});
    // Gets it ready for GetCacheSpriteByUrl; the event Res_DownloadImageComplate tells when it had to be fetched.
    static void SyncLoadSprite(const std::string& name, const std::string& key);
    // At once, so what is not ready is decoded in this call. Null when it is not on the device.
    static engine::SpriteRef GetCacheSpriteByUrl(const std::string& name, const std::string& key);
    static CachedTexture LoadTextureByUrl(const std::string& name, const std::string& url, bool isLoadToMem,
                                          bool isSync, bool isAddCache, TextureAction action = {});

    // --- By its web address
    static void AsyncSetImage(const std::string& url, const std::string& relativePath, bool isUseMD5Name,
                              SpriteAction imageAction);

    // --- From a file that is there
    static engine::TextureRef LoadTextureFromLocal(const std::string& name);
    static CachedTexture LoadTextureRefFromLocal(const std::string& name, bool isAddCache, TextureAction action = {});
    static void SyncLoadTextureRefFromLocal(const std::string& name, bool isAddCache, TextureAction action);
    static void SyncLoadTextureFromLocal(const std::string& name,
                                         std::function<void(const engine::TextureRef& texture)> action);
    static engine::TextureRef LoadImageByBytes(const std::string& name, std::string_view bytes,
                                               engine::Texture::Limits limits);

    // --- Giving back
    static void RemoveAllTextureCacheByKey(const std::string& key);
    static void RemoveAllTextureCache();
    static void RemoveTextureCache(const std::string& name);
    static void SyncCheckDuration(float seconds);
    static void SyncCheckDeleteTexture();

private:
    static void Load(const std::string& name, const std::string& key);
    static void Missed(const std::string& name);
    static void Loaded(const std::string& name, const CachedTexture& cached);  // tells all who wait for it
    static void Decode(const std::string& name, engine::Texture::Limits limits,
                       std::function<void(bool read, const engine::TextureRef& texture)> done);
    static inline std::map<std::string, CachedTexture> textureDict;
    static CachedTexture Find(const std::string& name);
    static CachedTexture Keep(const std::string& name, const engine::TextureRef& texture);
    static inline std::set<std::string> loadingName, decodingName;
    static inline std::map<std::string, std::vector<std::string>> textKeyMangerTextureDict;
    static inline std::map<std::string, std::vector<SpriteAction>> loadSuccessActionDic;
    static inline std::map<std::string, std::vector<core::Delegate<void()>>> missedActions;
};

}  // namespace Resource
