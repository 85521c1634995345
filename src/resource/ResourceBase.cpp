/*
 * Fetches the assets of one key from up to three sources in turn and files what it finds in
 * ResourceManager's table under the key and the asset's name. Init works out the two bundle paths,
 * InitABExt turns them into shared bundle objects, and loading comes after both. GetAssetByName
 * answers in its return value, while SyncGetABFile followed by SyncGetAssetByName answers through
 * a callback. Both ways end in Keep, which decides whether the table takes the asset; RemoveObject
 * and RemoveAllObject take it out again.
 */
#include "resource/ResourceBase.h"

#include <algorithm>

#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/io/Workers.h"
#include "engine/layout/Layout.h"
#include "engine/text/Font.h"
#include "hotfix/ForScripts.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/AssetDecoder.h"
#include "resource/bundles/AssetPlace.h"
#include "story/stage/background/effects/EffectManager.h"

namespace Resource {

namespace {
template <class T>
core::Any IfAny(T found) {
    return found ? core::Any(std::move(found)) : core::Any();
}
void Answer(const AssetBundleExt::AssetAction& action, const core::Any& asset) {
    if (action) action(asset);
}

// The start-up screen and the offer of a new app are not.
bool IsPublished(const std::string& layout) { return PlaceOf("layouts/" + layout + ".xml").has_value(); }

DataRef ReadMaterial(const std::string& name) {
    try {
        const std::optional<std::string> text = engine::Assets::Get().Read("materials/" + name + ".json");
        if (!text) return nullptr;
        auto material = std::make_shared<DataAsset>();
        material->name = name;
        material->values = core::Json::Parse(*text);
        return material;
    } catch (const std::exception& error) {
        core::Log::Error("The material \"{}\" cannot be used: {}", name, error.what());
        return nullptr;
    }
}

// What a loader asks a bundle for.
std::string NameIn(const AssetBundleExt& bundle, EResType loader, const std::string& resName) {
    // UIPanel and Prefab both ask for a Layout. A kind that is not listed, such as Common, uses
    // the asset's name unchanged.
    constexpr std::pair<EResType, AssetType> kinds[] = {
        {EResType::Audio, AssetType::Audio},   {EResType::Text, AssetType::Text},
        {EResType::Atlas, AssetType::Atlas},   {EResType::UIPanel, AssetType::Layout},
        {EResType::Prefab, AssetType::Layout}, {EResType::Effect, AssetType::Effect},
        {EResType::Font, AssetType::Font},     {EResType::Material, AssetType::Material},
    };
    for (const auto& [kind, type] : kinds)
        if (kind == loader) return bundle.NameAs(resName, DecodedAsset::TypeOf(type));
    return resName;
}
}  // namespace

ResourceBase::ResourceBase(std::string key, EResType type, std::string folder)
    : resType(type), name(std::move(key)), folder(std::move(folder)) {}

void ResourceBase::SetParam(const std::string& key, core::Any value) {
    if (!param.emplace(key, std::move(value)).second)
        throw std::invalid_argument("the loader " + name + " has a parameter " + key + " already");
}
core::Any ResourceBase::GetParamByKey(const std::string& key) const {
    const auto found = param.find(key);
    return found == param.end() ? core::Any() : found->second;
}

// --- Where its bundle lies

bool ResourceBase::Init() {
    // With key "story" and folder "text", adName starts as "text/story"; if the manifest names
    // that entry "text/Story", adName becomes this, while the file is still sought as
    // "text/story".
    FindBundle();
    SetFiles(core::ToLower(adName));
    return true;
}
// Sounds keep the case of the manifest.
bool ResourceAudio::Init() {
    FindBundle();
    SetFiles(adName);
    return true;
}
// The folder stands in front of a name that has it already; the manifest's save path fits that.
bool ResourceMaterial::Init() {
    FindBundle();
    // For the key "glow" adName is "material/glow" unless the manifest renames it, so the file is
    // "material/material/glow".
    SetFiles("material/" + adName);
    return true;
}
bool ResourcePrefab::Init() {
    FindBundle();
    SetFiles("prefab/" + name);
    return true;
}
bool ResourceEffect::Init() {
    adName = name;
    SetFiles("effect/" + name);
    return true;
}

// Looks for folder and key first among the manifest's keys, then among its names, and leaves
// adName as folder/name when neither has it. The manifest is taken as it stands at this moment, so
// a loader made earlier does not follow later changes.
void ResourceBase::FindBundle() {
    adName = folder + "/" + name;
    AssetDataRef entry = ResourceManager::localXml->GetAssetDataByKey(adName);
    if (!entry) entry = ResourceManager::localXml->GetAssetDataByName(adName);
    if (entry) adName = entry->name;
}

void ResourceBase::SetFiles(const std::string& file) {
    try {
        abCacheFilePath = ResourceManager::PersistentPath(file);
        abLocalFilePath = ResourceManager::StreamingPath() + "/" + file;
    } catch (const std::exception& error) {
        core::Log::Error("The bundle {} cannot be used: {}", file, error.what());
        abCacheFilePath = abLocalFilePath = "";
    }
}

// BundleAt hands out one object per path, so loaders with the same path share a bundle. The flag
// marks the first as downloaded and the second as shipped.
void ResourceBase::InitABExt() {
    cacheAB = ResourceManager::BundleAt(abCacheFilePath, true);
    localAB = ResourceManager::BundleAt(abLocalFilePath, false);
}

std::string ResourceBase::GetLocalResPath(const std::string& resName) {
    const std::vector<std::string> paths = PathsOf(folder + "/" + name, resName);
    return paths.empty() ? std::string() : paths.front();
}

// --- Loading

core::Any ResourceBase::BuiltIn(const std::string& resName) const {
    engine::Assets& assets = engine::Assets::Get();
    switch (resType) {
        case EResType::Audio:
            // Named by the files' own rule, so that both ways share one copy.
            return IfAny(assets.GetSound(name == "music" ? "music/" + resName : resName));
        case EResType::Atlas: {
            // Two keys differ from the folder their pictures lie in: "headicon" is read from
            // "avatars" and "itemdataatlas" from "icons". Other keys are folder names themselves.
            const std::string art = name == "headicon" ? "avatars" : name == "itemdataatlas" ? "icons" : name;
            return assets.HasSpritesIn(art) ? core::Any(std::make_shared<SpriteAtlas>(art)) : core::Any();
        }
        case EResType::Material:
            return IfAny(ReadMaterial(resName));
        case EResType::UIPanel:
        case EResType::Prefab:
            if (LayoutRef layout = IsPublished(resName) ? assets.GetLayout(resName) : assets.GetShippedLayout(resName))
                return layout;
            assets.Forget();  // that it was missing
            return {};
        case EResType::Effect:
            return IfAny(EffectManager::GetTemplate(EffectManager::GetWeather(resName).value_or("")));
        case EResType::Font:
            return IfAny(ResourceFont::GetFont(resName));
        default:
            break;
    }
    // Text and the kinds without a case of their own arrive here. The first path that can be read
    // wins, so the order of PathsOf is the order of preference.
    for (const std::string& path : PathsOf(folder + "/" + name, resName))
        if (std::optional<std::string> text = assets.Read(path))
            return std::make_shared<TextAsset>(resName, std::move(*text));
    return {};
}

// Only sounds take long; the pages of the atlas are decoded while the app starts.
void ResourceBase::BuiltInLater(const std::string& resName, std::function<void(const core::Any&)> done) const {
    // Other kinds call done before this method returns, so a caller must be ready for an answer in
    // the middle of its own call.
    if (resType != EResType::Audio) return done(BuiltIn(resName));
    for (const std::string& path : PathsOf(name == "music" ? "audio/music" : "audio/sound", resName)) {
        std::optional<std::string> bytes;
        try {
            bytes = engine::Assets::Get().Read(path);
        } catch (const std::exception& error) {
            core::Log::Error("{}", error.what());
        }
        if (!bytes) continue;
        // Decoding runs on a worker with the bytes moved into its lambda. From here on no further
        // path is tried: if decoding fails, done gets an empty answer, so the caller is not left
        // waiting.
        return engine::Engine::Get().workers->Run<engine::SoundRef>(
            ResourceManager::instance,
            [bytes = std::move(*bytes), resName] { return engine::SoundClip::Decode(bytes, resName); }, done,
            [path, done](const std::string& reason) {
                core::Log::Error("{}: {}", path, reason);
                done({});
            });
    }
    done({});
}

DataRef ResourceFont::GetFont(const std::string& key) {
    if (const auto found = fonts.find(key); found != fonts.end()) return found->second;
    if (!engine::Fonts::Has(key)) return nullptr;
    auto font = std::make_shared<DataAsset>();
    font->name = key;
    font->values = core::Json::Object({{"family", key}});
    return fonts[key] = font;
}

core::Any ResourceBase::GetAssetByName(const std::string& resName) {
    const std::string key = AssetKey(resName);
    if (ResourceManager::IsObjectExtByName(key)) return ResourceManager::GetObjectExtByName(key, true);

    if (!cacheAB) InitABExt();
    auto asset = std::make_shared<ObjectExt>();
    // Does nothing once an asset has been found, so the order of the calls below is the order of
    // preference. The origin is noted even when the bundle lacks the asset, and the next source
    // tried overwrites it.
    const auto from = [&](const BundleExtRef& bundle, EResGetType origin) {
        if (asset->obj) return;
        asset->obj = bundle->LoadAsset(NameIn(*bundle, resType, resName));
        asset->resGetType = origin;
        asset->abExt = bundle.get();
    };
    // All tries the three sources in turn, Cache and Resources one each; other values leave the
    // asset empty.
    const bool all = loadType == LoadType::All;
    if (all || loadType == LoadType::Cache) from(cacheAB, EResGetType::Cache);
    if (all) from(localAB, EResGetType::Streaming);
    if (!asset->obj && (all || loadType == LoadType::Resources)) {
        asset->obj = BuiltIn(resName);
        asset->resGetType = EResGetType::Resources;
        asset->abExt = nullptr;
    }
    return Keep(resName, std::move(asset));
}

void ResourceBase::SyncGetABFile(std::function<void()> action) {
    if (!action) action = [] {};
    if (!cacheAB) InitABExt();
    if (cacheAB->ab) return action();
    // self keeps the loader alive while the file is being opened. If the downloaded bundle fails,
    // the shipped one is tried with action for both outcomes, so loading goes on even without a
    // bundle.
    cacheAB->SyncLoadABFileByResBase(*this, action, [self = shared_from_this(), action] {
        self->localAB->SyncLoadABFileByResBase(*self, action, action);
    });
}

// Answers a hit at once. Otherwise the lambdas form a chain, written last to first because each
// copies its successor: downloaded bundle, shipped bundle, the app's own files, then last.
void ResourceBase::SyncGetAssetByName(const std::string& resName, AssetAction action) {
    const std::string key = AssetKey(resName);
    if (ResourceManager::IsObjectExtByName(key)) return Answer(action, ResourceManager::GetObjectExtByName(key, true));

    if (!cacheAB) InitABExt();
    // What is never published is not taken from a bundle either.
    if (resType == EResType::UIPanel && !IsPublished(resName)) loadType = LoadType::Resources;
    // They may outlast the loader's place in the table.
    const auto self = shared_from_this();
    const auto last = [self, resName, action](const core::Any& found) {
        if (!found) core::Log::Error("没有加载到资源: {}", resName);
        auto asset = std::make_shared<ObjectExt>();
        // An empty answer takes this way too: Keep does not store it, and action still hears that
        // nothing came.
        asset->obj = found;
        asset->resGetType = EResGetType::Resources;
        self->AddAssetDict(resName, action, asset);
    };
    const auto builtIn = [self, resName, last] {
        if (self->loadType != LoadType::All && self->loadType != LoadType::Resources) return last({});
        self->BuiltInLater(resName, last);
    };
    const auto from = [self, resName, action](AssetBundleExt& bundle, EResGetType origin, std::function<void()> next) {
        const auto found = [self, resName, action, origin, owner = core::Ref(&bundle)](const core::Any& found) {
            auto asset = std::make_shared<ObjectExt>();
            asset->obj = found;
            asset->resGetType = origin;
            asset->abExt = owner;
            self->AddAssetDict(resName, action, asset);
        };
        bundle.SyncLoadABRes(NameIn(bundle, self->resType, resName), found, std::move(next));
    };
    const auto shipped = [self, from, builtIn] {
        if (self->loadType != LoadType::All) return builtIn();
        from(*self->localAB, EResGetType::Local, builtIn);
    };
    // Resources skips both bundles; builtIn looks at loadType again and turns away the values it
    // does not serve.
    if (loadType != LoadType::All && loadType != LoadType::Cache) return builtIn();
    from(*cacheAB, EResGetType::Cache, shipped);
}

void ResourceBase::AddAssetDict(const std::string& resName, const AssetAction& action, ObjectExtRef asset) {
    // The table is read again after Keep because two requests for one asset may be under way: the
    // first to arrive stays in the table, and the second is answered with that one and not with
    // its own copy. If the table has none, the asset just loaded is handed on unkept.
    const core::Any loaded = Keep(resName, std::move(asset));
    const core::Any kept = ResourceManager::GetObjectExtByName(AssetKey(resName), true);
    Answer(action, kept ? kept : loaded);
}

// What was not found is not kept, so that it is looked for again: an update may have brought it. Nor is what arrives
// when the loader has been given back: it may be out of date.
core::Any ResourceBase::Keep(const std::string& resName, ObjectExtRef asset) {
    if (!asset) return {};
    // Compares the loader itself and not just the key, as another loader may have been made under
    // the same key since.
    if (!asset->obj || ResourceManager::GetResByKey(name).get() != this) return asset->obj;
    asset->name = resName;
    asset->refCount = 1;
    // The path of the downloaded bundle is noted even when the asset came from elsewhere, so that
    // ForgetBundle also drops a shipped or built-in asset once a download replaces it.
    asset->replacedBy = abCacheFilePath;
    if (std::ranges::find(listObjects, resName) == listObjects.end()) listObjects.push_back(resName);
    ResourceManager::AddObjectExtByName(AssetKey(resName), asset);
    return asset->obj;
}

// --- Giving back

void ResourceBase::RemoveObject(const std::string& resName) {
    std::erase(listObjects, resName);
    // Its bundle has it in the table, too, and would keep it in memory.
    const ObjectExtRef asset = ResourceManager::GetObjectExtByKey(AssetKey(resName));
    if (asset && asset->abExt) asset->abExt->RemoveRes(resName);
    ResourceManager::RemoveObjectExt(AssetKey(resName));
}
void ResourceBase::RemoveAllObject() {
    // The list is taken out first because RemoveObject erases from it, which would upset a loop
    // running over it.
    for (const std::string& each : std::exchange(listObjects, {})) RemoveObject(each);
}

// The app's own files stand behind every bundle, so opening never fails.
static void OpenEitherWay(ResourceBase& loader, std::function<void()> action, std::function<void()>) {
    loader.SyncGetABFile(std::move(action));
}

// SyncGetABFile is listed twice: as it is, with one callback, and as OpenEitherWay, with a second
// one that goes unused.
CLASS_MEMBERS(ResourceBase, core::Object, resType, loadType, name, adName, abCacheFilePath, abLocalFilePath,
              listObjects, RemoveObject, RemoveAllObject, isPreLoad, READ_ONLY(cacheAB), READ_ONLY(localAB),
              READ_ONLY(param), SetParam, GetParamByKey, Init, InitABExt, GetLocalResPath, PreLoad, GetAssetByName,
              SyncGetAssetByName, SyncGetABFile, EXTENSION(SyncGetABFile, &OpenEitherWay), AddAssetDict)
CLASS_MEMBERS(ResourceAudio, ResourceBase, resourcePath, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourceText, ResourceBase, resourcePath, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourceAtlas, ResourceBase, resourcePath, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourcePanel, ResourceBase, resourcePath, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourceFont, ResourceBase, resourcePath, GetFont, RemoveFont, ClearFonts, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourceMaterial, ResourceBase, resourcePath, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourcePrefab, ResourceBase, resourcePath, CONSTRUCTOR(std::string))
CLASS_MEMBERS(ResourceEffect, ResourceBase, resourcePath, CONSTRUCTOR(std::string))

}  // namespace Resource
