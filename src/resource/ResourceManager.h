#pragma once

// Everything that the app loads by name, from downloaded bundles or from what shipped with it, and the update that
// brings the downloaded ones up to date when the app starts.
//
//     const TextRef words = ResourceManager::LoadTextRes("const", "language");         // at once; null: there is none
//     ResourceManager::LoadTextRes("const", "blockedtext", true, [this](const TextRef& text) { ... });     // later
//
// Layouts, pictures, sounds and clips that code takes from engine::Assets come from the downloaded bundles, too.

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "engine/audio/Audio.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Routine.h"
#include "engine/scene/SceneObject.h"
#include "resource/ResourceBase.h"
#include "resource/bundles/AssetBundleExt.h"
#include "resource/bundles/ResourceXmlData.h"

namespace engine {
class LayoutFile;
}

namespace Resource {

class DownloadManager;

class TextAsset : public core::Object {
    CLASS_TYPE(TextAsset)

public:
    TextAsset() = default;
    TextAsset(std::string name, std::string text) : name(std::move(name)), text(std::move(text)) {}
    std::string name, text;
};
using TextRef = std::shared_ptr<TextAsset>;

// Pictures that were packed together, by name.
class SpriteAtlas : public core::Object {
    CLASS_TYPE(SpriteAtlas)

public:
    // Those of the app's own that are named FOLDER/…
    explicit SpriteAtlas(std::string folder = {}) : folder(std::move(folder)) {}
    explicit SpriteAtlas(std::map<std::string, engine::SpriteRef, std::less<>> sprites) : sprites(std::move(sprites)) {}
    engine::SpriteRef GetSprite(const std::string& name) const;  // null when it has none of that name
    std::vector<std::string> Names() const;                      // of all its pictures, sorted

private:
    std::string folder;
    std::map<std::string, engine::SpriteRef, std::less<>> sprites;
};
using AtlasRef = std::shared_ptr<SpriteAtlas>;
using LayoutRef = std::shared_ptr<const engine::LayoutFile>;
// Values of a material, a font's description and the like.
class DataAsset : public core::Object {
    CLASS_TYPE(DataAsset)

public:
    std::string name;
    core::Json values;
};
using DataRef = std::shared_ptr<DataAsset>;

class ResourceManager : public core::Object {
    CLASS_TYPE(ResourceManager)

public:
    static inline ResourceManager* instance = nullptr;
    ~ResourceManager() override;

    void Init();

    // Where downloads are kept; empty when nothing is. What is fetched by name lies below it under that name.
    static std::string PersistentPath();
    // The path of a file there whose name may have come from outside; empty when nothing is kept. Throws when the name
    // would lead elsewhere.
    static std::string PersistentPath(std::string_view name);
    static std::string StreamingPath();  // bundles that shipped with the app

    // --- Loading. At once (isAsync false), or later through the callback, which then always runs; null: there is none.
    // What is loaded later is decoded on workers, and so are the large pictures of a layout; a layout never arrives
    // within the call. `bundle` may be written in any case, the asset's name may not.
    template <class T>
    using Action = core::Delegate<void(T asset)>;
    static core::Any LoadObjectRes(EResType type, const std::string& bundle, const std::string& name, bool isAsync,
                                   AssetBundleExt::AssetAction go = {});
    static TextRef LoadTextRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                               Action<TextRef> go = {});
    static AtlasRef LoadSpriteAtlasRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                                       Action<AtlasRef> go = {});
    static engine::SoundRef LoadAudio(const std::string& bundle, const std::string& name, bool isAsync = false,
                                      Action<engine::SoundRef> go = {});
    static engine::SoundRef LoadSound(const std::string& name, bool isAsync = false, Action<engine::SoundRef> go = {});
    static engine::SoundRef LoadMusic(const std::string& name, bool isAsync = false, Action<engine::SoundRef> go = {});
    static LayoutRef LoadUIRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                               Action<LayoutRef> go = {});
    static LayoutRef LoadPrefabRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                                   Action<LayoutRef> go = {});
    static LayoutRef LoadEffectRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                                   Action<LayoutRef> go = {});
    static DataRef LoadMatRes(const std::string& bundle, const std::string& name, bool isAsync = false,
                              Action<DataRef> go = {});
    static DataRef LoadFont(const std::string& bundle, const std::string& name, bool isAsync = false,
                            Action<DataRef> go = {});
    static DataRef LoadFontShader(const std::string& name, bool isAsync = false, Action<DataRef> go = {}) {
        return LoadFont("fontsshader", name, isAsync, std::move(go));
    }
    static engine::SpriteRef CreateSprite(const engine::TextureRef& texture);

    // A script of a downloaded bundle ("hotfix", "main"). Nothing when it was not downloaded, or the publisher has not
    // signed it; throws when it must not be used.
    static std::optional<std::string> ReadSignedText(const std::string& bundle, const std::string& name);
    // The same of any bundle, which must have been signed under that name: "bookdata/ID/book".
    static std::optional<std::string> ReadSignedText(AssetBundleExt& bundle, const std::string& signedAs,
                                                     const std::string& name);

    // --- Giving back. What is in use stays with its users.
    static bool RemoveObjectRes(const std::string& bundle, const std::string& name);  // false in every case
    static void RemoveABAllRes(const std::string& bundle);
    static void UnloadAssetBundle(const std::string& bundle);  // forgets the loader only

    // --- Loaders, bundles and loaded assets. Whoever is answered during a load may give its loader back.
    static LoaderRef GetResByKey(const std::string& key);
    static LoaderRef AddResByKey(const std::string& key, EResType type);
    static void AddABFile(ResourceBase& loader);
    static core::Any GetObjectExtByName(const std::string& key, bool refAdd);
    static ObjectExtRef GetObjectExtByKey(const std::string& key);
    static bool IsObjectExtByName(const std::string& key) { return objectExtDict.contains(key); }
    static void AddObjectExtByName(const std::string& key, ObjectExtRef asset);
    static void RemoveObjectExt(const std::string& key);
    static AssetBundleExt* GetABEByPath(const std::string& path);
    static bool IsABEByPath(const std::string& path) { return abDict.contains(path); }
    static void LoadAssetBundleExt(const std::string& path);
    static BundleRef GetABFile(const std::string& path);
    static std::vector<std::string> GetDependence(const std::string& bundleName);
    static void OpenDependence(const std::string& bundleName);  // the downloaded one, else the shipped one
    static BundleExtRef BundleAt(const std::string& path, bool isCacheAB);
    static void OnlyReadLocalXml();
    static std::string GetResourcePathByResType(EResType type);

    static inline std::map<std::string, BundleExtRef> abDict;         // by path
    static inline std::map<std::string, LoaderRef> s_ResourceDict;    // by key
    static inline std::map<std::string, ObjectExtRef> objectExtDict;  // by key of the asset

    // --- Objects that are kept out of sight
    static void AddHookGameObject(engine::SceneObject& object);
    static bool GetHookGameObject(const std::string& name);
    static void RemoveHookGameObject(const std::string& name);
    static inline engine::Ref<engine::SceneObject> rootObject;

    // --- Files. A crash leaves the old or the new one.
    static void CreateFolder(const std::string& path);
    static bool SaveAssetsFile(const std::string& filePath, std::string_view bytes, bool forceWrite = true);
    static bool SaveAssets(const std::string& path, const std::string& name, std::string_view bytes,
                           bool forceWrite = true);
    // Reads a file, or an address that begins with http:// or https://, away from the main thread.
    static engine::Routine SyncLoadLocalRes(std::string path, std::function<void(const std::string& bytes)> success,
                                            std::function<void()> fail);

    // --- The update. It ends with the event Res_UpdateXmlComplete, whatever could be fetched.
    static void StartDonwload();
    static void UpdateProcess();                  // brings `process` up to date
    static void TryDownLoadCurrent();             // the reader asks to try again now
    static inline float process = 0;              // 0 to 1
    static inline bool isDownloadXmlRes = false;  // it has ended
    // What is on this device, and what the server has.
    static inline ManifestRef localXml = std::make_shared<ResourceXmlData>();
    static inline ManifestRef serverXml = std::make_shared<ResourceXmlData>();
    static inline std::vector<AssetDataRef> updateResList;  // entries of the server that are being fetched
    static inline double countSize = 0;                     // of all of them
    static inline core::Ref<DownloadManager> downloadManager;
    static inline bool downloadXmlCompleted = false;  // the server's list has been read

    // --- The server's hashes of its bundles: the asset "assetbundlemanifest", {NAME: HASH}, of the bundle that is
    // named like the platform. The update needs none of this.
    static void DownServerConfig();  // takes this device's copy, else fetches it
    static void SetRemoteAB(const BundleRef& ab);
    static std::string GetHash128ByBundleName(const std::string& bundleName);  // 32 digits, all 0 when it is not known
    static inline BundleRef remoteABRoot;
    static inline DataRef remoteManifest;
    static inline bool downloadBundleRootCompleted = false;

private:
    // A downloaded file in place of one that the app would read from its own assets.
    static std::optional<std::string> ReadDownloaded(std::string_view path);
    static void ForgetBundle(const std::string& path);
    static void ReloadAssets();

    // The steps of the update, in their order.
    static void DownServerXml();
    static void DownloadXmlByWeb();
    static void ReadLocalXml();
    static void CompareXmlUpdate();
    static bool FollowsServer();
    static void DeleteOldRes();
    static bool IsOnDevice(const AssetData& entry);
    static void SaveLocalXml();
    static void DownLoadXmlRes();
    static void UpdateVersionLocalXmlByName(const std::string& name, bool successed = true);
    static bool CheckABCorrect(const std::string& path, bool hasDigest = false);
    static void IngoreConstTextBundle(const std::string& path);
    static void PutLinkedInPlace();
    static bool TakeArrived();
    static void DownLoadXmlResCompleted();
    static void CheckDownloadCompleted();
    static void DownloadBundleRootByWeb();

    struct Update;
    static Update& Running();  // a script may call a step before the update has begun
    static inline std::shared_ptr<Update> update;
};

}  // namespace Resource
