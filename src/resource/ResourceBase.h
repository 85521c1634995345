#pragma once

// The loaders: one for each key under which the app asks for assets. A loader takes an asset from the downloaded
// bundle, else from a bundle that shipped with the app, else from the app's own files.

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Any.h"
#include "core/Type.h"
#include "resource/bundles/AssetBundleExt.h"

namespace Resource {

class DataAsset;

ENUM_TYPE(EResType, Common = 0, Audio = 1, Text = 2, Model = 3, Effect = 4, Scene = 5, Atlas = 6, UIPanel = 7,
          Material = 8, Cursor = 9, Book = 10, Character = 11, BackGround = 12, Prefab = 13, Font = 14, End = 15)
ENUM_TYPE(LoadType, All = 0, Editor = 1, Cache = 2, StreamingAssets = 3, Resources = 4)

class ResourceBase : public core::Object, public std::enable_shared_from_this<ResourceBase> {
    CLASS_TYPE(ResourceBase)

public:
    using AssetAction = AssetBundleExt::AssetAction;

    ResourceBase() = default;
    ResourceBase(std::string key, EResType type, std::string folder);

    EResType resType = EResType::Common;
    LoadType loadType = LoadType::All;
    bool isPreLoad = false;
    BundleExtRef cacheAB, localAB;  // the downloaded copy and the shipped one
    std::string name;               // the key, in lower case
    std::string adName;             // the bundle's file below the data folders
    std::string abCacheFilePath, abLocalFilePath;
    std::vector<std::string> listObjects;  // what it has loaded

    // Free for its users. Adding a key twice throws.
    void SetParam(const std::string& key, core::Any value);
    core::Any GetParamByKey(const std::string& key) const;

    virtual bool Init();
    virtual void InitABExt();
    virtual std::string GetLocalResPath(const std::string& resName);  // where authors keep an asset, below assets/
    void PreLoad() { isPreLoad = true; }

    virtual core::Any GetAssetByName(const std::string& resName);
    virtual void SyncGetAssetByName(const std::string& resName, AssetAction action);
    void SyncGetABFile(std::function<void()> action);  // once opening has ended, whatever came of it
    void AddAssetDict(const std::string& resName, const AssetAction& action, ObjectExtRef asset);

    virtual void RemoveObject(const std::string& resName);
    virtual void RemoveAllObject();

protected:
    std::string folder;                      // of its kind: "text"
    void FindBundle();                       // by the manifest of this device
    void SetFiles(const std::string& file);  // below both folders of bundles

private:
    std::string AssetKey(const std::string& resName) const { return name + "_" + resName; }
    core::Any BuiltIn(const std::string& resName) const;
    void BuiltInLater(const std::string& resName, std::function<void(const core::Any& asset)> done) const;
    core::Any Keep(const std::string& resName, ObjectExtRef asset);
    std::map<std::string, core::Any> param;
};
using LoaderRef = std::shared_ptr<ResourceBase>;

class ResourceAudio : public ResourceBase {
    CLASS_TYPE(ResourceAudio)
public:
    static inline std::string resourcePath = "audio";
    explicit ResourceAudio(std::string key = {}) : ResourceBase(std::move(key), EResType::Audio, resourcePath) {}
    bool Init() override;
};
class ResourceText : public ResourceBase {
    CLASS_TYPE(ResourceText)
public:
    static inline std::string resourcePath = "text";
    explicit ResourceText(std::string key = {}) : ResourceBase(std::move(key), EResType::Text, resourcePath) {}
};
class ResourceAtlas : public ResourceBase {
    CLASS_TYPE(ResourceAtlas)
public:
    static inline std::string resourcePath = "atlas";
    explicit ResourceAtlas(std::string key = {}) : ResourceBase(std::move(key), EResType::Atlas, resourcePath) {}
};
class ResourcePanel : public ResourceBase {
    CLASS_TYPE(ResourcePanel)
public:
    static inline std::string resourcePath = "ui";
    explicit ResourcePanel(std::string key = {}) : ResourceBase(std::move(key), EResType::UIPanel, resourcePath) {}
};
class ResourceFont : public ResourceBase {
    CLASS_TYPE(ResourceFont)
public:
    static inline std::string resourcePath = "fonts";
    explicit ResourceFont(std::string key = {}) : ResourceBase(std::move(key), EResType::Font, resourcePath) {}

    // The fonts that ship with the app, by their family; null: there is none. Kept until they are removed.
    static std::shared_ptr<DataAsset> GetFont(const std::string& key);
    static void RemoveFont(const std::string& key) { fonts.erase(key); }
    static void ClearFonts() { fonts.clear(); }

private:
    static inline std::map<std::string, std::shared_ptr<DataAsset>> fonts;
};
class ResourceMaterial : public ResourceBase {
    CLASS_TYPE(ResourceMaterial)
public:
    static inline std::string resourcePath = "material";
    explicit ResourceMaterial(std::string key = {}) : ResourceBase(std::move(key), EResType::Material, resourcePath) {}
    bool Init() override;
};
class ResourcePrefab : public ResourceBase {
    CLASS_TYPE(ResourcePrefab)
public:
    static inline std::string resourcePath = "prefab";
    explicit ResourcePrefab(std::string key = {}) : ResourceBase(std::move(key), EResType::Prefab, resourcePath) {}
    bool Init() override;
};
class ResourceEffect : public ResourceBase {
    CLASS_TYPE(ResourceEffect)
public:
    static inline std::string resourcePath = "effect";
    explicit ResourceEffect(std::string key = {}) : ResourceBase(std::move(key), EResType::Effect, resourcePath) {}
    bool Init() override;
};

}  // namespace Resource
