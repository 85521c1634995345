/*
 * Turns the bytes of a fetched bundle into the asset named in it, and keeps the result in a pool.
 * A request goes through Fetch, which answers from the pool or asks RenewableResource for the
 * file; each delivery then passes through Unpack, which looks in the pool again and otherwise has
 * the bytes decoded. Decoding runs as one job per pair of bundle key and asset name, shared by
 * those who wait for the same content. Pool entries are named by the key followed directly by the
 * asset name, and Fetch and Unpack must build that name alike.
 */
#include "resource/renewable/RenewableUtils.h"

#include <filesystem>

#include "core/Log.h"
#include "engine/io/Workers.h"
#include "hotfix/ForScripts.h"
#include "resource/bundles/AssetDecoder.h"
#include "resource/renewable/RenewablePool.h"
#include "resource/renewable/RenewableResource.h"

// --- RenewableAssetBundle

void RenewableAssetBundle::LoadAsync(const std::string& key, const std::string& buffer, const std::string& name,
                                     Loaded callBack) {
    // The copy lets the worker go on reading after the caller's buffer is gone; LoadShared spares
    // it for those who already share their bytes.
    LoadShared(key, std::make_shared<const std::string>(buffer), name, std::move(callBack));
}

void RenewableAssetBundle::LoadAsync(const std::string& key, const Resource::BundleRef& bundle, const std::string& name,
                                     Loaded callBack) {
    if (bundle) Instance()->Start({key, name}, nullptr, bundle, std::move(callBack));
}

void RenewableAssetBundle::LoadShared(const std::string& key, const Bytes& bytes, const std::string& name,
                                      Loaded callBack) {
    if (bytes) Instance()->Start({key, name}, bytes, nullptr, std::move(callBack));
}

// Exactly one of bytes and bundle is set, as the callers pass nullptr for the other and turn away
// an empty one.
void RenewableAssetBundle::Start(const Name& name, const Bytes& bytes, const Resource::BundleRef& bundle,
                                 Loaded callBack) {
    std::unique_ptr<Job>& job = downloading[name];
    // Equal pointers settle it without reading the content, and also cover two null ones when a
    // bundle was given. So the bytes are compared only when both are there.
    if (job && job->bundle == bundle && (job->bytes == bytes || *job->bytes == *bytes))
        return job->loaded.Add(std::move(callBack));
    job = std::make_unique<Job>();
    job->bytes = bytes;
    job->bundle = bundle;
    job->loaded.Add(std::move(callBack));

    using Decoded = std::optional<Resource::DecodedAsset>;
    // Runs on a worker, so it holds its own references to the bytes and the bundle and touches
    // nothing of this object. An asset that is not in the bundle gives nullopt, which is no
    // failure: the file stays.
    const auto decode = [bytes, bundle, asset = name.second]() -> Decoded {
        const Resource::BundleRef file = bundle ? bundle : Resource::BundleFile::FromBytes(*bytes);
        const Resource::BundleFile::Entry* const entry = file->Find(asset);
        return entry ? Decoded(Resource::DecodedAsset::Read(*file, *entry)) : std::nullopt;
    };
    const auto finish = [this, name](Decoded decoded) {
        // The job leaves the map before its callbacks run, so a callback that asks for the same
        // name starts a new job instead of joining one that is ending.
        const std::unique_ptr<Job> done = std::move(downloading.extract(name).mapped());
        if (decoded) done->loaded(decoded->Finish());
    };
    const auto fail = [this, name](const std::string& reason) {
        core::Log::Warning("{} cannot be shown: {}", name.first, reason);
        // The next request fetches it anew: the file would be trusted for ever.
        RenewableFile::Delete(RenewableRequest{.key = name.first}.Path());
        // Drops the waiting callbacks along with the job; they are not told.
        downloading.erase(name);
    };
    // The job is the owner given to the worker, not this object, because finish and fail find
    // their entry by name alone and must not act on a job that has taken its place.
    engine::Engine::Get().workers->Run<Decoded>(job.get(), decode, finish, fail);
}

core::Any RenewableAssetBundle::Load(const std::string& buffer, const std::string& name) {
    return Load(Resource::BundleFile::FromBytes(buffer), name);
}

// Read and Finish both run within the call, so the caller waits for the whole decoding.
core::Any RenewableAssetBundle::Load(const Resource::BundleRef& bundle, const std::string& name) {
    const Resource::BundleFile::Entry* const entry = bundle ? bundle->Find(name) : nullptr;
    return entry ? Resource::DecodedAsset::Read(*bundle, *entry).Finish() : core::Any();
}

// --- RenewableUtils

std::string RenewableUtils::AssetKey(const std::string& key) {
    // Only the first "_" counts: "7_rain_big" gives "rain_big", and "rain" stays as it is.
    const std::size_t line = key.find('_');
    return line == key.npos ? key : key.substr(line + 1);
}

void RenewableUtils::Unpack(const RenewableDownloadHandler& handle, RPKey cache,
                            RenewableAssetBundle::Loaded callBack) {
    const std::string name = handle.key + handle.parameter;
    // The secret is compared here, so a delivery of another version is decoded even though the
    // pool has the name.
    if (RenewablePool::Exist(cache, name, handle.secret)) return callBack(RenewablePool::Pop(cache, name));
    const auto keep = [cache, name, secret = handle.secret, recent = handle.recent, callBack](const core::Any& asset) {
        // Asked again because several deliveries can wait for one job: the first callback fills
        // the pool, and the next ones find the entry and push nothing.
        if (!RenewablePool::Exist(cache, name, secret)) RenewablePool::Push(cache, name, secret, recent, asset);
        callBack(asset);
    };
    RenewableAssetBundle::LoadShared(handle.key, handle.bytes, handle.parameter, keep);
}

void RenewableUtils::Fetch(const std::string& key, RPKey cache, RenewableAssetBundle::Loaded callBack) {
    // The folder and the extension go first: "cover/7_rain.ab" becomes "7_rain", then "rain".
    const std::string name = AssetKey(std::filesystem::path(key).stem());
    // No version is passed to this lookup, and a hit ends the call without a request, with the
    // callback run at once.
    if (const core::Any pooled = RenewablePool::Pop(cache, key + name)) return callBack(pooled);
    RenewableResource::Get(
        {.key = key, .parameter = name, .store = StorageClass::Write, .isBundle = true},
        [cache, callBack](const RenewableDownloadHandler& handle) { Unpack(handle, cache, callBack); });
}

// The callback is empty because the entry that Unpack leaves in the pool is all that is wanted.
void RenewableUtils::Preload(const std::string& key, RPKey cache) { Fetch(key, cache, {}); }

void RenewableUtils::SetImage(engine::Image& image, const std::string& key, RPKey cache,
                              core::Delegate<void()> callback) {
    // Keeps a bare reference to the image, which is why the delegate below names the image as its
    // owner.
    const auto show = [&image, callback](const core::Any& asset) {
        SetImage(image, asset.Get<engine::SpriteRef>());
        callback();
    };
    Fetch(key, cache, {&image, show});
}

void RenewableUtils::SetImages(const std::vector<engine::Ref<engine::Image>>& images,
                               const engine::SpriteRef& texture) {
    for (const auto& image : images)
        if (image) SetImage(*image, texture);
}

CLASS_MEMBERS(RenewableAssetBundle, engine::Component, PROPERTY(Instance),
              RETYPED(LoadAsync, void(const std::string&, const Quelba::Bytes&, const std::string&, Loaded)),
              OVERLOAD(LoadAsync, void(const std::string&, const Resource::BundleRef&, const std::string&, Loaded)),
              RETYPED(Load, core::Any(const Quelba::Bytes&, const std::string&)),
              OVERLOAD(Load, core::Any(const Resource::BundleRef&, const std::string&)))
CLASS_MEMBERS(RenewableUtils, core::Object, AssetKey, Preload, SetImages,
              OVERLOAD(SetImage, void(engine::Image&, const std::string&, RPKey, core::Delegate<void()>)),
              OVERLOAD(SetImage, void(engine::Image&, const engine::SpriteRef&)))
