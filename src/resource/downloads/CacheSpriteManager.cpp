/*
 * Finds pictures by name in memory, then on the device, then on the server, and keeps them in one
 * static table. AsyncLoadSprite parks its callbacks, Load starts the work, a download ends in a
 * decode on a worker, and Loaded or Missed answers those who wait. loadingName and decodingName
 * hold what is under way, so that Load does not start the same work twice. Entries go by group, by
 * count or for want of room, while a sprite on show holds its texture by itself. The tables have
 * no lock, so code that runs on a worker must keep off them.
 */
#include "resource/downloads/CacheSpriteManager.h"

#include <filesystem>

#include "app/EventManager.h"
#include "app/helpers/CommonFunc.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "hotfix/ForScripts.h"
#include "resource/ResourceManager.h"
#include "resource/downloads/ImageDownload.h"
#include "resource/renewable/RenewableRequest.h"

using core::Files;

namespace Resource {

namespace {

constexpr std::size_t kRoom = 128 << 20;  // bytes of pixels; about forty covers

// A clock of uses, not of time: a higher lastUse means asked for more recently, and Keep drops the
// lowest first.
std::uint64_t uses = 0;

// Four bytes a pixel, widened before multiplying so that a large picture does not overflow an int.
// 1024 x 1024 gives 4 MiB, so 32 of those fill kRoom.
std::size_t SizeOf(const engine::TextureRef& texture) {
    return std::size_t{4} * static_cast<std::size_t>(texture->width) * static_cast<std::size_t>(texture->height);
}

// Content is addressed by its lower-left corner.
engine::SpriteRef MakeSprite(const CachedTexture& cached) { return engine::Sprite::Whole(cached->texture, {0, 0}); }

// In the folder of downloads: the path may be made of a server's words, and then it is refused.
bool Try(const std::function<bool()>& step) {
    // A refused path and a missing file both come out as false, so callers need not tell them
    // apart.
    try {
        return step();
    } catch (const std::exception& error) {
        core::Log::Warning("{}", error.what());
        return false;
    }
}
bool IsThere(const std::string& path) {
    return Try([&] { return Files::Exists(ResourceManager::PersistentPath(path)); });
}
bool IsKept(const std::string& name) { return IsThere(ImageDownload::SavePath(name)); }
// A script that fetches a picture by itself puts it under its very name, where other files lie too.
bool IsOnDevice(const std::string& name) {
    // A kept download counts by its presence alone; one under its very name must also prove to be
    // a picture.
    return IsKept(name) || (IsThere(name) && ImageDownload::IsPicture(ResourceManager::PersistentPath(name)));
}

// Callers of this app may read any file by its path, whole or below the folder of downloads.
std::string FileOf(const std::string& name) {
    // Building a path may throw, so callers run this inside their own try.
    if (name.starts_with('/')) return name;
    return ResourceManager::PersistentPath(IsKept(name) ? ImageDownload::SavePath(name) : name);
}

// A downloaded file that is no picture would be trusted for ever; without it the next request fetches it anew.
void Discard(const std::string& name) {
    // Removes the kept download and leaves alone a file that lies under the very name.
    Try([&] { return Files::Remove(ResourceManager::PersistentPath(ImageDownload::SavePath(name))); });
}

}  // namespace

// Drops waiting callbacks unanswered. Work already under way is not stopped here, and its result
// is filed in the emptied tables when it comes.
void CacheSpriteManager::Init() {
    textureDict.clear();
    loadingName.clear();
    decodingName.clear();
    textKeyMangerTextureDict.clear();
    loadSuccessActionDic.clear();
    missedActions.clear();
}

// Looking counts as using: each hit moves the entry to the young end of the order in which Keep
// evicts.
CachedTexture CacheSpriteManager::Find(const std::string& name) {
    const auto found = textureDict.find(name);
    if (found == textureDict.end()) return nullptr;
    found->second->lastUse = ++uses;
    return found->second;
}

// One name has one texture: if another load came first, its entry is returned and the new texture
// is dropped.
CachedTexture CacheSpriteManager::Keep(const std::string& name, const engine::TextureRef& texture) {
    if (CachedTexture known = Find(name)) return known;
    std::size_t size = SizeOf(texture);
    for (const auto& [other, cached] : textureDict) size += SizeOf(cached->texture);
    // With 120 MiB held and 16 coming, the sum is 136: an unshown texture of 4 goes, then another,
    // and at 128 it stops. The new one is not in the table yet, so it cannot be chosen itself.
    while (size > kRoom) {
        auto oldest = textureDict.end();
        for (auto each = textureDict.begin(); each != textureDict.end(); ++each) {
            // The table holds one reference, so a second means that somebody shows it. Evicting it
            // would free no memory, and the next request would decode a second copy.
            const bool shown = each->second->texture.use_count() > 1;
            if (!shown && (oldest == textureDict.end() || each->second->lastUse < oldest->second->lastUse))
                oldest = each;
        }
        // Everything left is on show, so the table may grow past kRoom rather than refuse the
        // picture.
        if (oldest == textureDict.end()) break;
        size -= SizeOf(oldest->second->texture);
        textureDict.erase(oldest);
    }
    return textureDict[name] = std::make_shared<TextureRef>(TextureRef{texture, 0, ++uses});
}

// --- By name

void CacheSpriteManager::AsyncLoadSprite(const std::string& name, const std::string& key, SpriteAction action,
                                         core::Delegate<void()> missed) {
    // Without a name neither callback runs.
    if (name.empty()) return;
    if (const CachedTexture cached = Find(name)) {
        ++cached->refCount;
        return action(MakeSprite(cached));
    }
    // Both callbacks are parked before Load, because Decode can report a failure within that very
    // call, and Missed would then find nobody.
    loadSuccessActionDic[name].push_back(std::move(action));
    if (missed) missedActions[name].push_back(std::move(missed));
    Load(name, key);
}

// It belongs to its group from now on, so that a group also gives back what is still loading.
void CacheSpriteManager::Load(const std::string& name, const std::string& key) {
    if (!key.empty()) textKeyMangerTextureDict[key].push_back(name);
    // The decode under way answers everyone parked under the name, this caller too.
    if (decodingName.contains(name)) return;
    // isSync means decoding on a worker; false would decode in this call. The action runs before
    // Loaded: if the groups that held the name were given back meanwhile, the table lets go of the
    // picture, yet those who wait still get their sprite.
    LoadTextureByUrl(name, RenewableRequest{.key = name}.Url(), true, true, true, [=](const CachedTexture&) {
        const auto has = [&](const auto& group) { return std::ranges::count(group.second, name) > 0; };
        if (!key.empty() && std::ranges::none_of(textKeyMangerTextureDict, has)) textureDict.erase(name);
    });
}

void CacheSpriteManager::Missed(const std::string& name) {
    // The list is taken out before it is run, so a callback that asks again starts a new list
    // instead of changing this one. The success actions stay parked for the next request.
    if (const auto waiting = missedActions.extract(name))
        for (const auto& each : waiting.mapped()) each();
}

void CacheSpriteManager::Loaded(const std::string& name, const CachedTexture& cached) {
    missedActions.erase(name);
    if (const auto waiting = loadSuccessActionDic.extract(name)) {
        // One count for all who waited together, and none when nobody did, as after
        // SyncLoadSprite. They share one sprite.
        ++cached->refCount;
        const engine::SpriteRef sprite = MakeSprite(cached);
        for (const SpriteAction& each : waiting.mapped()) each(sprite);
    }
    EventManager::SendEvent(EEvent::Res_CacheImageLoadedMem, {name});
}

// The return value is the picture when it is in memory, or on the device with isSync false.
// Otherwise it is null, and the answer comes through the action and the events.
CachedTexture CacheSpriteManager::LoadTextureByUrl(const std::string& name, const std::string& url, bool isLoadToMem,
                                                   bool isSync, bool isAddCache, TextureAction action) {
    // Copies its arguments, since it may run long after this call has returned.
    const auto load = [=]() -> CachedTexture {
        if (!isSync) return LoadTextureRefFromLocal(name, isAddCache, action);
        SyncLoadTextureRefFromLocal(name, isAddCache, action);
        return nullptr;
    };
    if (CachedTexture cached = Find(name)) {
        if (action) action(cached);
        return cached;
    }
    if (IsOnDevice(name)) return load();
    // Already being fetched: the action of this call is not stored, and those parked by
    // AsyncLoadSprite are served by the first fetch.
    if (!loadingName.insert(name).second) return nullptr;
    ImageDownload::DownloadAddImage(name, url, [=](const std::string&) {
        // Cleared first, so that whoever hears the event or is told of a miss can ask for the name
        // again.
        loadingName.erase(name);
        EventManager::SendEvent(EEvent::Res_DownloadImageComplate, {name});
        // The file on the device decides whether the download worked; the event before it is sent
        // in both cases.
        if (!IsKept(name)) return Missed(name);
        if (isLoadToMem) load();
    });
    return nullptr;
}

void CacheSpriteManager::SyncLoadSprite(const std::string& name, const std::string& key) {
    if (name.empty() || Find(name)) return;
    // A picture that must first be fetched joins no group, so giving back `key` does not drop it.
    Load(name, IsOnDevice(name) ? key : "");
}

// Never goes to the network. The name joins the group when this call decodes it, not when it was
// in memory already.
engine::SpriteRef CacheSpriteManager::GetCacheSpriteByUrl(const std::string& name, const std::string& key) {
    if (name.empty()) return nullptr;
    CachedTexture cached = Find(name);
    if (!cached) {
        const engine::TextureRef texture = IsOnDevice(name) ? LoadTextureFromLocal(name) : nullptr;
        if (!texture) return nullptr;
        cached = Keep(name, texture);
        if (!key.empty()) textKeyMangerTextureDict[key].push_back(name);
    }
    ++cached->refCount;
    return MakeSprite(cached);
}

// --- From a file that is there

engine::TextureRef CacheSpriteManager::LoadImageByBytes(const std::string& name, std::string_view bytes,
                                                        engine::Texture::Limits limits) {
    // Turns a decoding error into null, which tells Decode's callers "read, but no picture". Runs
    // on a worker too.
    try {
        return engine::Texture::Decode(bytes, name, engine::Texture::Use::Picture, limits);
    } catch (const std::exception& error) {
        core::Log::Warning("加载图片错误: {} {}", name, error.what());
        return nullptr;
    }
}

// Null stands for a missing file, an unreadable one and one that is no picture.
engine::TextureRef CacheSpriteManager::LoadTextureFromLocal(const std::string& name) {
    try {
        const std::optional<std::string> bytes = Files::Read(FileOf(name));
        return bytes ? LoadImageByBytes(name, *bytes, kNamedPicture) : nullptr;
    } catch (const std::exception& error) {
        core::Log::Warning("加载该文件出错: {}", error.what());
        return nullptr;
    }
}

// Decodes on the calling thread. On failure the result is null and the action is not called.
CachedTexture CacheSpriteManager::LoadTextureRefFromLocal(const std::string& name, bool isAddCache,
                                                          TextureAction action) {
    CachedTexture cached = Find(name);
    const bool fresh = !cached;
    if (fresh) {
        const engine::TextureRef texture = LoadTextureFromLocal(name);
        if (!texture) {
            Discard(name);
            return nullptr;
        }
        // Without isAddCache the entry belongs to the caller alone and is in no table.
        cached = isAddCache ? Keep(name, texture) : std::make_shared<TextureRef>(TextureRef{texture});
    }
    if (action) action(cached);
    // A picture that was in memory already is not announced again.
    if (fresh) Loaded(name, cached);
    return cached;
}

void CacheSpriteManager::SyncLoadTextureRefFromLocal(const std::string& name, bool isAddCache, TextureAction action) {
    // Stands from here until the worker answers; Load relies on it to start no second decode.
    decodingName.insert(name);
    Decode(name, kNamedPicture, [=](bool read, const engine::TextureRef& texture) {
        decodingName.erase(name);
        // An unreadable file is not discarded, since it may be readable next time; the action is
        // not called.
        if (!read) return Missed(name);
        // Another call may have loaded the name while the worker was busy, and its entry wins even
        // if this decode gave nothing.
        CachedTexture cached = Find(name);
        if (!cached && texture)
            cached = isAddCache ? Keep(name, texture) : std::make_shared<TextureRef>(TextureRef{texture});
        if (!cached) Discard(name);
        if (action) action(cached);
        // `cached` is held here, so it outlives the action even when that has erased it from the
        // table.
        cached ? Loaded(name, cached) : Missed(name);
    });
}

// Hands out a bare texture and files nothing. The action gets null for a file that is no picture,
// and is not called for one that could not be read.
void CacheSpriteManager::SyncLoadTextureFromLocal(const std::string& name,
                                                  std::function<void(const engine::TextureRef&)> action) {
    Decode(name, kNamedPicture, [=](bool read, const engine::TextureRef& texture) {
        const CachedTexture cached = Find(name);
        if (read) action(cached ? cached->texture : texture);
    });
}

// Always answers; without a texture when the file is no picture.
void CacheSpriteManager::Decode(const std::string& name, engine::Texture::Limits limits,
                                std::function<void(bool read, const engine::TextureRef& texture)> done) {
    const auto failed = [done](const std::string& reason) {
        core::Log::Warning("加载该文件出错: {}", reason);
        done(false, nullptr);
    };
    try {
        // The path is worked out here, before the worker starts, so a refused one lands in the
        // catch below. A missing file is thrown on the worker and comes back through `failed` with
        // read = false.
        engine::Engine::Get().workers->Run<engine::TextureRef>(
            ResourceManager::instance,
            [name, limits, path = FileOf(name)] {
                const std::optional<std::string> bytes = Files::Read(path);
                if (!bytes) throw std::runtime_error(path);
                return LoadImageByBytes(name, *bytes, limits);
            },
            [done](const engine::TextureRef& texture) { done(true, texture); }, failed);
    } catch (const std::exception& error) {
        failed(error.what());
    }
}

// --- By its web address

void CacheSpriteManager::AsyncSetImage(const std::string& url, const std::string& relativePath, bool isUseMD5Name,
                                       SpriteAction imageAction) {
    // These pictures stand in the same table, under their whole address.
    if (const CachedTexture cached = Find(url)) return imageAction(MakeSprite(cached));
    const std::string file = isUseMD5Name ? Common::CommonFunc::GetMD5WithString(url) : url.substr(url.rfind('/') + 1);
    if (file.empty() || (!isUseMD5Name && url.find('/') == url.npos)) return;

    // A folder that cannot be made is logged, and the picture can still be downloaded and shown.
    Try([&] { return ResourceManager::CreateFolder(ResourceManager::PersistentPath(relativePath)), true; });
    const std::string name = (std::filesystem::path(relativePath) / file).string();
    if (IsThere(name)) {
        Decode(name, kReadersPicture, [url, imageAction](bool, const engine::TextureRef& texture) {
            if (!texture) return;
            const CachedTexture cached = Keep(url, texture);
            ++cached->refCount;
            imageAction(MakeSprite(cached));
        });
    } else {
        // The wrapping lambda has no owner of its own, so the one of imageAction is carried over
        // to the new delegate.
        core::Handled* const owner = imageAction.Owner();
        const auto show = [url, imageAction](const engine::TextureRef& texture) {
            imageAction(MakeSprite(Keep(url, texture)));
        };
        ImageDownload::DownloadImage(url, {owner ? owner : ResourceManager::instance, show});
    }
}

// --- Giving back

void CacheSpriteManager::RemoveAllTextureCacheByKey(const std::string& key) {
    // The group goes first: for a name still loading, the erase finds nothing, and Load's action
    // later sees that no group holds it. Counts and other groups are not asked, so a picture
    // shared with one leaves the table too.
    const auto group = textKeyMangerTextureDict.extract(key);
    if (!group) return;
    for (const std::string& each : group.mapped()) textureDict.erase(each);
}
void CacheSpriteManager::RemoveAllTextureCache() { textureDict.clear(); }
void CacheSpriteManager::RemoveTextureCache(const std::string& name) {
    // Lowers the count and leaves the entry in place until SyncCheckDeleteTexture sweeps.
    if (const CachedTexture cached = Find(name)) --cached->refCount;
}
void CacheSpriteManager::SyncCheckDuration(float seconds) {
    CoroutineManager::WaitForSecondsExec(seconds, SyncCheckDeleteTexture);
}
void CacheSpriteManager::SyncCheckDeleteTexture() {
    // Also takes pictures that were made ready but not asked for yet, as their count is still 0.
    std::erase_if(textureDict, [](const auto& entry) { return entry.second->refCount < 1; });
}

// Scripts pass no limits, so theirs are those of a named picture.
static engine::TextureRef ImageOfBytes(const std::string& name, const Quelba::Bytes& bytes) {
    return CacheSpriteManager::LoadImageByBytes(name, bytes, kNamedPicture);
}

// Scripts may change the count but not the texture, and lastUse is not given to them.
CLASS_MEMBERS(TextureRef, void, READ_ONLY(texture), refCount)

CLASS_MEMBERS(CacheSpriteManager, core::Object, RemoveAllTextureCacheByKey, RemoveAllTextureCache, RemoveTextureCache,
              SyncCheckDuration, SyncCheckDeleteTexture, GetCacheSpriteByUrl, SyncLoadSprite, AsyncLoadSprite,
              AsyncSetImage, ACCESSOR(instance, Instance), Init, ADAPTED(LoadTextureByUrl), LoadTextureFromLocal,
              ADAPTED(LoadTextureRefFromLocal), ADAPTED(SyncLoadTextureRefFromLocal), ADAPTED(SyncLoadTextureFromLocal),
              NAMED(LoadImageByBytes, &ImageOfBytes), READ_ONLY(textureDict), READ_ONLY(textKeyMangerTextureDict))

}  // namespace Resource
