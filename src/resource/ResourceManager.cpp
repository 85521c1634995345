/*
 * Loads assets by kind, bundle and name, and holds the shared tables of loaders, loaded assets and
 * bundles. The typed load methods pass through Load to LoadObjectRes, which finds or makes a
 * loader, has it open its bundle and then asks it for the asset. Init reads the local manifest
 * before it puts ReadDownloaded in front of the engine's assets. When a bundle's file changes,
 * ForgetBundle drops what was made from the old one, and ReloadAssets drops the layouts. The
 * tables are static, so the destructor has to empty them.
 */
#include "resource/ResourceManager.h"

#include "app/Config.h"
#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/layout/Layout.h"
#include "hotfix/ForScripts.h"
#include "net/transport/HttpClient.h"
#include "resource/bundles/AssetPlace.h"
#include "resource/bundles/PublisherKey.h"
#include "resource/downloads/CacheSpriteManager.h"
#include "resource/downloads/DownloadManager.h"
#include "resource/downloads/ImageDownload.h"

namespace Resource {

ResourceManager::~ResourceManager() {
    update.reset();
    downloadManager = ImageDownload::m_DownloadManager = nullptr;
    DownloadManager::RemoveAll();
    CacheSpriteManager::Init();
    ResourceFont::ClearFonts();
    s_ResourceDict.clear();
    objectExtDict.clear();
    abDict.clear();
    updateResList.clear();
    // New, empty manifests and not null pointers, because the look-ups go through localXml without
    // testing it.
    localXml = std::make_shared<ResourceXmlData>();
    serverXml = std::make_shared<ResourceXmlData>();
    process = 0;
    isDownloadXmlRes = downloadXmlCompleted = downloadBundleRootCompleted = false;
    remoteABRoot = nullptr;
    remoteManifest = nullptr;
}

namespace {
// Of the app's settings; a development build has a key of its own, which the packer puts beside the program.
std::string KeyOfThisApp() {
    std::string text = Config::Value("publisherKey").ToText();
    if (text.empty())
        text = core::Files::Read(engine::Engine::Get().Setup().assetFolder + "/publisher.key").value_or("");
    return core::FromBase64(core::Trim(text)).value_or("");
}
}  // namespace

void ResourceManager::Init() {
    PublisherKey::Trust(KeyOfThisApp());
    isDownloadXmlRes = false;
    rootObject = engine::SceneObject::Find("ResourceObject");
    if (!rootObject) rootObject = engine::SceneObject::Create("ResourceObject");
    CacheSpriteManager::Init();
    // Without a data folder there are no downloads to read, so the steps below, ReadDownloaded
    // among them, are left out.
    if (PersistentPath().empty()) return;
    PartialFile::TidyUp();
    TakeArrived();
    OnlyReadLocalXml();  // what a newer app has made out of date goes before anybody takes it
    // Reload follows, so that what the engine's assets read before this point is read again with
    // ReadDownloaded in front.
    engine::Assets::Get().PutInFront(ReadDownloaded);
    engine::Assets::Get().Reload();
}

// --- Folders

std::string ResourceManager::PersistentPath() {
    // Empty stays empty and does not become "/files", since callers such as Init take the empty
    // path for a device without a data folder. Otherwise "/data/app" gives "/data/app/files".
    const std::string& data = engine::Engine::Get().Setup().dataFolder;
    return data.empty() ? data : data + "/files";
}
std::string ResourceManager::PersistentPath(std::string_view name) {
    const std::string folder = PersistentPath();
    return folder.empty() ? folder : core::Files::JoinPath(folder, name);
}
std::string ResourceManager::StreamingPath() { return engine::Engine::Get().Setup().assetFolder + "/bundles"; }

// --- Loading

namespace {
// Holds a layout back until making it decodes nothing. The answer always comes in a later frame.
AssetBundleExt::AssetAction WithPictures(AssetBundleExt::AssetAction go) {
    // An answer that is no layout goes the same way with an empty list of pictures. The inner
    // lambda holds a copy of asset, so that it is still there when the pictures are ready.
    return [go = std::move(go)](const core::Any& asset) {
        const LayoutRef layout = asset.Get<LayoutRef>();
        engine::Assets::Get().Prepare(layout ? layout->Pictures() : std::vector<std::string>(),
                                      [go, asset] { go(asset); });
    };
}
}  // namespace

// Without isAsync the asset is returned, and go is called before the return. With isAsync the
// return value is empty and the asset comes through go alone, perhaps in a later frame. The
// bundle's name is put in lower case first, so "Story" and "story" share a loader.
core::Any ResourceManager::LoadObjectRes(EResType type, const std::string& bundle, const std::string& name,
                                         bool isAsync, AssetBundleExt::AssetAction go) {
    const LoaderRef loader = AddResByKey(core::ToLower(bundle), type);
    if (!loader) {
        core::Log::Error("Nothing can be loaded from \"{}\" as {}", bundle, core::EnumName(type));
        if (go) go({});
        return {};
    }
    if (isAsync) {
        if (type == EResType::UIPanel || type == EResType::Prefab || type == EResType::Effect) go = WithPictures(go);
        // Opening comes first, as the loader looks into the bundle right after. The lambda holds
        // the loader, so the load goes on even if the table drops it in the meantime; Keep then
        // hands the asset over without storing it.
        loader->SyncGetABFile([loader, name, go] { loader->SyncGetAssetByName(name, go); });
        return {};
    }
    AddABFile(*loader);
    core::Any asset = loader->GetAssetByName(name);
    if (go) go(asset);
    return asset;
}

namespace {
template <class T>
T Load(EResType type, const std::string& bundle, const std::string& name, bool isAsync, ResourceManager::Action<T> go) {
    AssetBundleExt::AssetAction answer;
    // A missing go stays an empty function; wrapped, it would pass the test in LoadObjectRes and
    // then be called with nothing behind it.
    if (go) answer = [go = std::move(go)](const core::Any& asset) { go(asset.Get<T>()); };
    return ResourceManager::LoadObjectRes(type, bundle, name, isAsync, std::move(answer)).template Get<T>();
}
}  // namespace

TextRef ResourceManager::LoadTextRes(const std::string& bundle, const std::string& name, bool isAsync,
                                     Action<TextRef> go) {
    return Load<TextRef>(EResType::Text, bundle, name, isAsync, std::move(go));
}
AtlasRef ResourceManager::LoadSpriteAtlasRes(const std::string& bundle, const std::string& name, bool isAsync,
                                             Action<AtlasRef> go) {
    return Load<AtlasRef>(EResType::Atlas, bundle, name, isAsync, std::move(go));
}
engine::SoundRef ResourceManager::LoadAudio(const std::string& bundle, const std::string& name, bool isAsync,
                                            Action<engine::SoundRef> go) {
    return Load<engine::SoundRef>(EResType::Audio, bundle, name, isAsync, std::move(go));
}
engine::SoundRef ResourceManager::LoadSound(const std::string& name, bool isAsync, Action<engine::SoundRef> go) {
    // The bundle's name also steers the loader: for the app's own files it looks in the music
    // folder for the key "music" and among the sounds for other keys.
    return LoadAudio("sound", name, isAsync, std::move(go));
}
engine::SoundRef ResourceManager::LoadMusic(const std::string& name, bool isAsync, Action<engine::SoundRef> go) {
    return LoadAudio("music", name, isAsync, std::move(go));
}
LayoutRef ResourceManager::LoadUIRes(const std::string& bundle, const std::string& name, bool isAsync,
                                     Action<LayoutRef> go) {
    return Load<LayoutRef>(EResType::UIPanel, bundle, name, isAsync, std::move(go));
}
LayoutRef ResourceManager::LoadPrefabRes(const std::string& bundle, const std::string& name, bool isAsync,
                                         Action<LayoutRef> go) {
    return Load<LayoutRef>(EResType::Prefab, bundle, name, isAsync, std::move(go));
}
LayoutRef ResourceManager::LoadEffectRes(const std::string& bundle, const std::string& name, bool isAsync,
                                         Action<LayoutRef> go) {
    return Load<LayoutRef>(EResType::Effect, bundle, name, isAsync, std::move(go));
}
DataRef ResourceManager::LoadMatRes(const std::string& bundle, const std::string& name, bool isAsync,
                                    Action<DataRef> go) {
    return Load<DataRef>(EResType::Material, bundle, name, isAsync, std::move(go));
}
DataRef ResourceManager::LoadFont(const std::string& bundle, const std::string& name, bool isAsync,
                                  Action<DataRef> go) {
    return Load<DataRef>(EResType::Font, bundle, name, isAsync, std::move(go));
}

engine::SpriteRef ResourceManager::CreateSprite(const engine::TextureRef& texture) {
    return texture ? engine::Sprite::Whole(texture) : nullptr;
}

// An atlas can have sprites in its own map and in a folder of the engine's assets. The map's names
// are collected first; without a folder or an index they are the whole answer.
std::vector<std::string> SpriteAtlas::Names() const {
    std::vector<std::string> names;
    for (const auto& each : sprites) names.push_back(each.first);
    const auto index = folder.empty() ? std::nullopt : engine::Assets::Get().Read("sprites.json");
    if (!index) return names;
    const core::Json all = core::Json::Parse(*index);
    // With folder "icons" the key "icons/coin" gives "coin", as 5 + 1 characters are cut off. The
    // slash in the test keeps out a folder such as "icons2".
    for (const auto& each : all["sprites"].Members())
        if (each.key.starts_with(folder + '/')) names.emplace_back(each.key.substr(folder.size() + 1));
    std::ranges::sort(names);
    return names;
}

// The atlas's own sprites go before the folder's. HasSprite is asked first, so a name found in
// neither gives null without a call of the engine's GetSprite.
engine::SpriteRef SpriteAtlas::GetSprite(const std::string& name) const {
    if (const auto found = sprites.find(name); found != sprites.end()) return found->second;
    if (folder.empty()) return nullptr;
    engine::Assets& assets = engine::Assets::Get();
    const std::string path = folder + "/" + name;
    return assets.HasSprite(path) ? assets.GetSprite(path) : nullptr;
}

// Init puts this in front of the engine's assets, so nullopt leaves the reader to the app's own
// file.
std::optional<std::string> ResourceManager::ReadDownloaded(std::string_view path) {
    // Scripts are given out by ReadSignedText alone.
    if (!instance || path.starts_with("scripts/")) return std::nullopt;
    const std::optional<AssetPlace> place = PlaceOf(path);
    if (!place) return std::nullopt;
    const BundleExtRef bundle = BundleAt(PersistentPath(place->bundle), true);
    if (!bundle->OpenNow()) return std::nullopt;
    const BundleFile::Entry* const entry = bundle->ab->Find(place->asset, place->type);
    if (!entry) return std::nullopt;
    try {
        return bundle->ab->Read(*entry);
    } catch (const std::exception& error) {
        bundle->Refuse(error);
        return std::nullopt;
    }
}

std::optional<std::string> ResourceManager::ReadSignedText(const std::string& bundle, const std::string& name) {
    const std::string file = "text/" + core::ToLower(bundle);
    return ReadSignedText(*BundleAt(PersistentPath(file), true), file, name);
}

// A bundle that cannot be opened and a text that is not in it both give nullopt, whereas a bundle
// that bears another name throws, and an error from Read reaches the caller as well.
std::optional<std::string> ResourceManager::ReadSignedText(AssetBundleExt& bundle, const std::string& signedAs,
                                                           const std::string& name) {
    if (!bundle.OpenNow()) return std::nullopt;
    const BundleRef opened = bundle.ab;
    if (opened->Name() != signedAs) throw BundleError(bundle.path + " is another bundle: " + opened->Name());
    const BundleFile::Entry* const entry = opened->Find(name, AssetType::Text);
    return entry ? std::optional(opened->Read(*entry)) : std::nullopt;
}

// --- Giving back

bool ResourceManager::RemoveObjectRes(const std::string& bundle, const std::string& name) {
    const std::string key = core::ToLower(bundle);
    // The asset goes from the table, then the loader. Other assets of the bundle stay in
    // objectExtDict, where a new loader of the same key finds them.
    if (const LoaderRef loader = GetResByKey(key)) loader->RemoveObject(name);
    s_ResourceDict.erase(key);
    return false;
}
void ResourceManager::RemoveABAllRes(const std::string& bundle) {
    const std::string key = core::ToLower(bundle);
    if (const LoaderRef loader = GetResByKey(key)) loader->RemoveAllObject();
    s_ResourceDict.erase(key);
}
// Drops the loader alone: its assets and the bundle stay in their tables. A load under way still
// answers, but Keep no longer stores what it brings.
void ResourceManager::UnloadAssetBundle(const std::string& bundle) { s_ResourceDict.erase(core::ToLower(bundle)); }

// The next use takes the new file. What screens hold stays as it is.
void ResourceManager::ForgetBundle(const std::string& path) {
    // The loaders go first: an answer that still comes to one of them fails the test in Keep, so
    // nothing from the old file gets into the table.
    std::erase_if(s_ResourceDict, [&](const auto& slot) { return slot.second->abCacheFilePath == path; });
    // Also what a loader that was given back has left in the table.
    std::erase_if(objectExtDict, [&](const auto& entry) { return entry.second->replacedBy == path; });
    if (AssetBundleExt* const bundle = GetABEByPath(path)) bundle->Replaced();
}

// A layout has blocks and clips of other bundles built in, so it is out of date also when its own bundle is the same.
void ResourceManager::ReloadAssets() {
    std::erase_if(objectExtDict, [](const auto& entry) { return entry.second->obj.template As<LayoutRef>(); });
    engine::Assets::Get().Reload();
}

// --- Loaders and loaded assets

namespace {
LoaderRef MakeLoader(const std::string& key, EResType type) {
    switch (type) {
        case EResType::Audio:
            return std::make_shared<ResourceAudio>(key);
        case EResType::Text:
            return std::make_shared<ResourceText>(key);
        case EResType::Atlas:
            return std::make_shared<ResourceAtlas>(key);
        case EResType::UIPanel:
            return std::make_shared<ResourcePanel>(key);
        case EResType::Font:
            return std::make_shared<ResourceFont>(key);
        case EResType::Material:
            return std::make_shared<ResourceMaterial>(key);
        case EResType::Prefab:
            return std::make_shared<ResourcePrefab>(key);
        case EResType::Effect:
            return std::make_shared<ResourceEffect>(key);
        default:
            return nullptr;
    }
}
}  // namespace

LoaderRef ResourceManager::GetResByKey(const std::string& key) {
    const auto found = s_ResourceDict.find(key);
    return found == s_ResourceDict.end() ? nullptr : found->second;
}

// The key alone decides: if "main" was first asked for as Text, a later request for it as Atlas
// gets the text loader. The key is used as given, so callers put it in lower case beforehand, as
// LoadObjectRes does.
LoaderRef ResourceManager::AddResByKey(const std::string& key, EResType type) {
    if (LoaderRef known = GetResByKey(key)) return known;
    const LoaderRef loader = MakeLoader(key, type);
    if (!loader) return nullptr;
    // Init sets the paths that InitABExt looks up, so the order is fixed. Init is called here
    // because a virtual call in the base constructor would not reach the derived loaders' own. The
    // table takes the loader last, so an exception leaves no half-made one behind.
    loader->Init();
    loader->InitABExt();
    return s_ResourceDict[key] = loader;
}

void ResourceManager::AddABFile(ResourceBase& loader) {
    if (!loader.cacheAB) loader.InitABExt();
    loader.cacheAB->AddABFile(loader);
    if (!loader.cacheAB->ab) loader.localAB->AddABFile(loader);
}

ObjectExtRef ResourceManager::GetObjectExtByKey(const std::string& key) {
    const auto found = objectExtDict.find(key);
    return found == objectExtDict.end() ? nullptr : found->second;
}
core::Any ResourceManager::GetObjectExtByName(const std::string& key, bool refAdd) {
    const ObjectExtRef asset = GetObjectExtByKey(key);
    if (!asset) return {};
    if (refAdd) ++asset->refCount;
    return asset->obj;
}
// emplace keeps an entry that is there already, so of two loads of one asset the first to arrive
// stays. AddAssetDict relies on this.
void ResourceManager::AddObjectExtByName(const std::string& key, ObjectExtRef asset) {
    if (asset) objectExtDict.emplace(key, std::move(asset));
}
// extract takes the entry out before Release is called, so the table no longer offers the asset
// while it is being released.
void ResourceManager::RemoveObjectExt(const std::string& key) {
    if (const auto asset = objectExtDict.extract(key)) asset.mapped()->Release();
}

// --- Bundles

AssetBundleExt* ResourceManager::GetABEByPath(const std::string& path) {
    const auto found = abDict.find(path);
    return found == abDict.end() ? nullptr : found->second.get();
}

BundleExtRef ResourceManager::BundleAt(const std::string& path, bool isCacheAB) {
    // Makes the entry on first use, so there is one bundle object per path, and the path must be
    // spelled the same way to find it. The flag is set anew on each call.
    BundleExtRef& bundle = abDict[path];
    if (!bundle) bundle = std::make_shared<AssetBundleExt>(path, path);
    bundle->isCacheAB = isCacheAB;
    return bundle;
}

void ResourceManager::LoadAssetBundleExt(const std::string& path) {
    // The test for an empty data folder matters, as every string starts with the empty one:
    // without it a shipped bundle would count as downloaded.
    if (!IsABEByPath(path) && core::Files::Exists(path))
        BundleAt(path, !PersistentPath().empty() && path.starts_with(PersistentPath()))->OpenNow();
}

BundleRef ResourceManager::GetABFile(const std::string& path) {
    try {
        return BundleFile::Open(path);
    } catch (const std::exception& error) {
        core::Log::Error("{}", error.what());
        return nullptr;
    }
}

std::vector<std::string> ResourceManager::GetDependence(const std::string& bundleName) {
    if (localXml->assetDataList().empty()) OnlyReadLocalXml();
    const AssetDataRef entry = localXml->GetAssetDataByName(bundleName);
    return entry ? entry->DependsOn() : std::vector<std::string>();
}

void ResourceManager::OpenDependence(const std::string& bundleName) {
    if (bundleName.empty()) return;
    try {
        const std::string downloaded = PersistentPath(bundleName);
        const std::string path =
            core::Files::Exists(downloaded) ? downloaded : core::Files::JoinPath(StreamingPath(), bundleName);
        // The name comes from outside and may be that of anything on the device, which must not count as damaged.
        if (IsABEByPath(path) || !core::Files::Exists(path)) return;
        if (!BundleFile::BeginsAsOne(path))
            return core::Log::Error("{} is named as a dependency, but is no bundle", path);
        // BundleAt enters the bundle in the table before OpenNow runs, so if bundles name each
        // other in a circle, the test of IsABEByPath above ends it.
        LoadAssetBundleExt(path);
    } catch (const std::exception& error) {
        core::Log::Error("{}", error.what());
    }
}

// UIPanel gives "uipanel" and Font gives "font", which are not the folders "ui" and "fonts" that
// their loaders use.
std::string ResourceManager::GetResourcePathByResType(EResType type) { return core::ToLower(core::EnumName(type)); }

// --- Objects that are kept out of sight

void ResourceManager::AddHookGameObject(engine::SceneObject& object) {
    // An object whose name is already taken below rootObject keeps its old parent, so that a name
    // leads to one object.
    if (rootObject && !GetHookGameObject(object.name)) object.SetParent(rootObject.Get());
}
bool ResourceManager::GetHookGameObject(const std::string& name) { return rootObject && rootObject->FindDeep(name); }
void ResourceManager::RemoveHookGameObject(const std::string& name) {
    if (engine::SceneObject* const object = rootObject ? rootObject->FindDeep(name) : nullptr) object->Destroy();
}

// --- Files

void ResourceManager::CreateFolder(const std::string& path) { core::Files::MakeFolders(path); }

// With forceWrite false a file that exists is left as it is and the result is still true: true
// means that the file is there, not that these bytes are in it.
bool ResourceManager::SaveAssetsFile(const std::string& filePath, std::string_view bytes, bool forceWrite) {
    try {
        if (forceWrite || !core::Files::Exists(filePath)) core::Disk::WriteFetched(filePath, bytes);
        return true;
    } catch (const std::exception& error) {
        core::Log::Warning("{}", error.what());
        return false;
    }
}
bool ResourceManager::SaveAssets(const std::string& path, const std::string& name, std::string_view bytes,
                                 bool forceWrite) {
    return SaveAssetsFile(path + "/" + name, bytes, forceWrite);
}

// path is taken by value because the coroutine goes on when the caller's own string may be gone.
// One of success and fail runs, where given, once the wait is over.
engine::Routine ResourceManager::SyncLoadLocalRes(std::string path, std::function<void(const std::string&)> success,
                                                  std::function<void()> fail) {
    struct Answer {
        bool arrived = false;
        std::optional<std::string> bytes;
    };
    // Shared with the callbacks, which may outlive the routine if it is dropped while waiting.
    const auto answer = std::make_shared<Answer>();
    const auto arrive = [answer](std::optional<std::string> bytes) {
        answer->arrived = true;
        answer->bytes = std::move(bytes);
    };
    if (path.starts_with("http://") || path.starts_with("https://")) {
        HttpClient::Send(nullptr, {.url = path}, [arrive](HttpResponse& response) {
            arrive(response.Ok() ? std::optional(std::move(response.body)) : std::nullopt);
        });
    } else {
        if (path.starts_with("file://")) path.erase(0, 7);
        engine::Engine::Get().workers->Run<std::optional<std::string>>(
            nullptr, [path] { return core::Files::Read(path); }, arrive,
            [arrive](const std::string&) { arrive(std::nullopt); });
    }
    const engine::Condition arrived = [answer] { return answer->arrived; };
    co_await engine::Until{arrived};
    // Tests for bytes at all and not for their number, so an empty file is a success.
    if (answer->bytes) {
        if (success) success(*answer->bytes);
    } else if (fail) {
        fail();
    }
}

CLASS_MEMBERS(TextAsset, core::Object, name, text)
CLASS_MEMBERS(SpriteAtlas, core::Object, GetSprite, Names)
CLASS_MEMBERS(DataAsset, core::Object, name, values)

using Quelba::Bytes;
static engine::Routine LoadBytes(std::string path, std::function<void(const Bytes&)> success,
                                 std::function<void()> fail) {
    return ResourceManager::SyncLoadLocalRes(std::move(path), std::move(success), std::move(fail));
}

// Methods that carry raw data are listed with Bytes in their signature: the two that save by
// RETYPED, SyncLoadLocalRes through LoadBytes. The tables and manifests are listed as read-only.
CLASS_MEMBERS(ResourceManager, core::Object, PROPERTY(instance), Init, LoadTextRes, LoadSpriteAtlasRes, LoadAudio,
              LoadSound, LoadMusic, LoadUIRes, LoadPrefabRes, LoadEffectRes, LoadMatRes, LoadFont, RemoveObjectRes,
              RemoveABAllRes, UnloadAssetBundle, AddHookGameObject, GetHookGameObject, RemoveHookGameObject,
              GetDependence, CreateFolder, RETYPED(SaveAssetsFile, bool(const std::string&, const Bytes&, bool)),
              RETYPED(SaveAssets, bool(const std::string&, const std::string&, const Bytes&, bool)), StartDonwload,
              UpdateProcess, TryDownLoadCurrent, process, isDownloadXmlRes, LoadObjectRes, LoadFontShader, CreateSprite,
              GetResByKey, AddResByKey, AddABFile, GetObjectExtByName, GetObjectExtByKey, IsObjectExtByName,
              AddObjectExtByName, RemoveObjectExt, GetABEByPath, IsABEByPath, LoadAssetBundleExt, GetABFile,
              OnlyReadLocalXml, GetResourcePathByResType, NAMED_ADAPTED(SyncLoadLocalRes, &LoadBytes),
              READ_ONLY(abDict), READ_ONLY(s_ResourceDict), READ_ONLY(objectExtDict), READ_ONLY(updateResList),
              READ_ONLY(localXml), READ_ONLY(serverXml), READ_ONLY(downloadManager), READ_ONLY(remoteABRoot),
              READ_ONLY(remoteManifest), rootObject, countSize, downloadXmlCompleted, downloadBundleRootCompleted,
              DownServerXml, DownloadXmlByWeb, ReadLocalXml, CompareXmlUpdate, DeleteOldRes, DownLoadXmlRes,
              UpdateVersionLocalXmlByName, CheckABCorrect, IngoreConstTextBundle, DownLoadXmlResCompleted,
              CheckDownloadCompleted, DownServerConfig, DownloadBundleRootByWeb, SetRemoteAB, GetHash128ByBundleName)

}  // namespace Resource
