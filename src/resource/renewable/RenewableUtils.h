#pragma once

// From the bytes of a fetched bundle to the picture in it.

#include <map>
#include <string>
#include <vector>

#include "app/helpers/Singleton.h"
#include "engine/ui/Image.h"
#include "resource/bundles/BundleFile.h"
#include "resource/renewable/RenewableRequest.h"

class RenewableAssetBundle : public SceneSingleton<RenewableAssetBundle> {
    CLASS_TYPE(RenewableAssetBundle)

public:
    using Loaded = core::Delegate<void(const core::Any& asset)>;
    using Bytes = std::shared_ptr<const std::string>;

    // On a worker, once for all who bring the same bytes; other bytes for the same key take the place of a load that
    // still runs. The callback never runs when there is no such asset.
    static void LoadAsync(const std::string& key, const std::string& buffer, const std::string& name, Loaded callBack);
    static void LoadAsync(const std::string& key, const Resource::BundleRef& bundle, const std::string& name,
                          Loaded callBack);
    static void LoadShared(const std::string& key, const Bytes& bytes, const std::string& name, Loaded callBack);
    // At once; empty when there is no such asset.
    static core::Any Load(const std::string& buffer, const std::string& name);
    static core::Any Load(const Resource::BundleRef& bundle, const std::string& name);

private:
    struct Job : core::Handled {
        Bytes bytes;
        Resource::BundleRef bundle;
        core::Signal<const core::Any&> loaded{"the arrival of a picture"};
    };
    using Name = std::pair<std::string, std::string>;  // of the bundle, and of the asset
    void Start(const Name& name, const Bytes& bytes, const Resource::BundleRef& bundle, Loaded callBack);

    std::map<Name, std::unique_ptr<Job>> downloading;
};

class RenewableUtils : public core::Object {
    CLASS_TYPE(RenewableUtils)

public:
    // The name of the picture in a bundle: what follows the first "_" of its key.
    static std::string AssetKey(const std::string& key);
    // Into the pool, so that a view finds it there.
    static void Preload(const std::string& key, RPKey cache);
    static void SetImage(engine::Image& image, const std::string& key, RPKey cache, core::Delegate<void()> callback);
    static void SetImages(const std::vector<engine::Ref<engine::Image>>& images, const engine::SpriteRef& texture);
    static void SetImage(engine::Image& image, const engine::SpriteRef& texture) { image.SetSprite(texture); }

    // The asset that a delivery names, out of the pool or else into it.
    static void Unpack(const RenewableDownloadHandler& handle, RPKey cache, RenewableAssetBundle::Loaded callBack);

private:
    static void Fetch(const std::string& key, RPKey cache, RenewableAssetBundle::Loaded callBack);
};
