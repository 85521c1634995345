#pragma once

// The app's hold on one bundle file: opens it, loads its assets, once each however many ask, and gives them back.

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "core/Any.h"
#include "core/Delegate.h"
#include "core/Type.h"
#include "resource/bundles/BundleFile.h"

namespace Resource {

class AssetBundleExt;
class ResourceBase;

// Where an asset came from.
ENUM_TYPE(EResGetType, Local = 0, Cache = 1, Resources = 2, Streaming = 3)

// A loaded asset. Whoever uses one keeps it alive, so giving it back here never takes it from a screen.
class ObjectExt : public core::Object {
    CLASS_TYPE(ObjectExt)

public:
    std::string name;
    core::Any obj;     // TextRef, AtlasRef, engine::SoundRef, LayoutRef, engine::SpriteRef, DataRef; empty: nothing
    int refCount = 0;  // how often it was asked for; nothing lowers it
    EResGetType resGetType = EResGetType::Local;
    core::Ref<AssetBundleExt> abExt;
    std::string replacedBy;  // of a loader's asset: the downloaded file whose update makes it out of date

    void Release();
    void AutoRelease() {
        if (refCount < 1) Release();
    }
};
using ObjectExtRef = std::shared_ptr<ObjectExt>;

class AssetBundleExt : public core::Object, public std::enable_shared_from_this<AssetBundleExt> {
    CLASS_TYPE(AssetBundleExt)

public:
    using AssetAction = core::Delegate<void(const core::Any& asset)>;
    using Action = core::Delegate<void()>;
    using BundleAction = core::Delegate<void(AssetBundleExt& bundle)>;

    explicit AssetBundleExt(std::string name = {}, std::string path = {})
        : name(std::move(name)), path(std::move(path)) {
        all.insert(this);
    }
    ~AssetBundleExt() override;

    std::string name, path;
    BundleRef ab;            // null while closed
    bool isCacheAB = false;  // downloaded; else shipped with the app
    bool loading = false, loaded = false;
    std::vector<std::string> objectList;  // names of the assets that it holds in the table

    // Under which an asset stands in the table of all loaded ones.
    virtual std::string GetKey(const std::string& resName) { return name + "_" + resName; }

    // --- Opening
    static bool IsOtherOpen(const std::string& path, const std::string& hash);   // by anybody, of another hash
    bool OpenNow();                                                              // false when there is no whole file
    void AddABFile(ResourceBase& loader);                                        // at once, for a loader
    void LoadABFile();                                                           // at once
    void SyncLoadABFile(BundleAction successAction, BundleAction failedAction);  // later; an open one fails
    // Later, for a loader; each caller is answered by one of its two.
    virtual void SyncLoadABFileByResBase(ResourceBase& loader, Action successedAction, Action failedAction);

    // --- Assets
    virtual core::Any LoadAsset(const std::string& resName);
    // Later. False when it has no such asset; FailedAction ran then.
    virtual bool SyncLoadABRes(const std::string& resName, AssetAction addAction, Action FailedAction);
    // The asset of that name which is a T: a figure's description and its picture may share one.
    template <class T>
    T LoadAsset(const std::string& resName) {
        return LoadAsset(NameAs(resName, core::TypeOf<T>())).template Get<T>();
    }
    template <class T>
    bool SyncLoadABResT(const std::string& resName, std::function<void(T)> addAction, Action FailedAction) {
        const auto arrived = [addAction, FailedAction](const core::Any& asset) {
            const T* const found = asset.As<T>();
            if (found && addAction) addAction(*found);
            if (!found && FailedAction) FailedAction();
        };
        const bool has = SyncLoadABRes(NameAs(resName, core::TypeOf<T>()), arrived, FailedAction);
        if (!has) LogMissing(resName);
        return has;
    }
    void LogMissing(const std::string& resName) const;
    // What to ask the two above for, to get an asset of that type or none. As a rule it is the name itself.
    std::string NameAs(const std::string& resName, const core::Type& type) const;
    ObjectExtRef AddObjectExt(const std::string& resName, core::Any obj);

    // Answer those who wait for an asset, with what the table has of it or with their failure.
    void ExecuteSuccessed(const std::string& resName) { Answer(resName, true); }
    void ExecuteFailed(const std::string& resName) { Answer(resName, false); }

    // --- Giving back. Who still waits for an asset, or for the file, gets no answer.
    virtual void RemoveRes(const std::string& resName);
    virtual void ReleaseRes();
    virtual void ReleaseAb();
    virtual void Release();

private:
    friend class ResourceManager;
    struct LoadCallBack {
        AssetAction loadSuccessCallback;
        Action loadFailedCallback;
    };
    template <class T>
    void OnWorker(std::function<T()> job, std::function<void(const std::function<T()>& result)> done);
    void OpenLater(std::function<void(bool open)> done);
    void OpenDependences(const ResourceBase& loader);
    const BundleFile::Entry* Find(std::string_view resName) const;
    void Take(BundleRef opened);
    void Replaced();  // another file has taken its place
    void Refuse(const std::exception& error);
    void Answer(const std::string& resName, bool success);

    static inline std::set<const AssetBundleExt*> all;
    int releases = 0, resReleases = 0, replacements = 0;  // what was begun before one of them is out of date
    std::vector<std::function<void(bool open)>> LoadAbAction;
    std::map<std::string, std::vector<LoadCallBack>> m_LoadCallBackDict;  // by name of the asset
};
using BundleExtRef = std::shared_ptr<AssetBundleExt>;

}  // namespace Resource
