/*
 * Opens a bundle file, hands out its decoded assets and gives both back, either at once or with
 * the reading done by a worker. An asset goes into ResourceManager's table under GetKey, and its
 * name into objectList, so that a release can find it again. Whoever asks for something already
 * under way joins a list of callbacks, which is answered when the one job comes back. Releases and
 * replacements do not stop a job; they raise a counter, and the returning half compares it with
 * the value from its start to see whether its result still counts. The end of the file offers the
 * class to scripts.
 */
#include "resource/bundles/AssetBundleExt.h"

#include <algorithm>
#include <exception>
#include <filesystem>

#include "app/Config.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "hotfix/ForScripts.h"
#include "resource/ResourceBase.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/AssetDecoder.h"
#include "story/player/GameLogic.h"

namespace Resource {

// Only this entry's share of the asset goes. A second call finds obj empty and changes nothing;
// refCount -1 tells an emptied entry from a new one, which starts at 0.
void ObjectExt::Release() {
    if (!obj) return;
    obj.Clear();
    refCount = -1;
}

// IsOtherOpen follows each pointer in the set that the constructor fills, so a bundle has to leave
// it before it is gone.
AssetBundleExt::~AssetBundleExt() { all.erase(this); }

// The result comes back as a function that gives it or throws the job's own error, which tells whether the file is to
// blame.
template <class T>
void AssetBundleExt::OnWorker(std::function<T()> job, std::function<void(const std::function<T()>& result)> done) {
    // T must be default constructible, because a failed job still carries a value. A null error
    // means that the job succeeded.
    struct Outcome {
        T value{};
        std::exception_ptr error;
    };
    engine::Engine::Get().workers->Run<Outcome>(
        this,
        [job = std::move(job)] {
            Outcome outcome;
            try {
                outcome.value = job();
            } catch (...) {
                outcome.error = std::current_exception();
            }
            return outcome;
        },
        [done = std::move(done)](Outcome outcome) {
            // The function refers to the local outcome and moves the value out of it. So it must
            // be called before done returns, and once at most, as a second call would give a
            // moved-from value.
            done([&outcome] {
                if (outcome.error) std::rethrow_exception(outcome.error);
                return std::move(outcome.value);
            });
        });
}

// --- Opening

namespace {
// The art preview keeps copies in a folder of its own.
BundleRef OpenAt(const std::string& path) {
    BundleRef bundle = BundleFile::Open(path);
    if (bundle->BelongsAt(path) || Config::IS_PREVIEW_STATE) return bundle;
    // The type matters: Refuse deletes a downloaded file for a BundleError only.
    throw BundleError(path + " is not opened: it is another bundle, " + bundle->Name());
}
}  // namespace

// OpenNow may have opened the file while a worker was still reading it. Then the bundle that came
// first stays, with its dependences already opened, and the later one is dropped.
void AssetBundleExt::Take(BundleRef opened) {
    loaded = true;
    if (ab) return;
    ab = std::move(opened);
    for (const std::string& each : ab->Dependencies()) ResourceManager::OpenDependence(each);
}

// A damaged download goes, so that the next start, or the next opening of its book, fetches it again.
void AssetBundleExt::Refuse(const std::exception& error) {
    core::Log::Error("{}", error.what());
    const std::string downloads = ResourceManager::PersistentPath();
    // The slash keeps neighbours out: with downloads in /data/res, /data/res/a counts as
    // downloaded and /data/res2/a does not. An empty folder name is excluded because the prefix
    // would be a bare slash, which begins any absolute path.
    const bool downloaded = isCacheAB || (!downloads.empty() && path.starts_with(downloads + '/'));
    // Another kind of error, such as a lack of memory, says nothing against the file, so the file
    // and ab stay as they are.
    if (!downloaded || !dynamic_cast<const BundleError*>(&error)) return;
    // The bundle lets go of the file before it is removed. Assets that are already in the table
    // stay there.
    ab = nullptr;
    try {
        if (std::filesystem::is_regular_file(path)) core::Files::Remove(path);
    } catch (const std::exception& second) {
        core::Log::Error("{}", second.what());
    }
}

// Several objects may stand for the same path; closed ones do not count, and neither does one with
// the same hash.
bool AssetBundleExt::IsOtherOpen(const std::string& path, const std::string& hash) {
    return std::ranges::any_of(
        all, [&](const AssetBundleExt* each) { return each->ab && each->path == path && each->ab->Hash() != hash; });
}

// An open bundle answers true without a look at the disk. A missing file gives false silently, a
// failed opening goes through Refuse. It does not wait for an opening under way, but overtakes it.
bool AssetBundleExt::OpenNow() {
    if (!ab && core::Files::Exists(path)) {
        try {
            Take(OpenAt(path));
        } catch (const std::exception& error) {
            Refuse(error);
        }
    }
    return ab != nullptr;
}

void AssetBundleExt::OpenLater(std::function<void(bool open)> done) {
    LoadAbAction.push_back(std::move(done));
    // One job serves all who ask meanwhile: three calls in a row start one opening and get three
    // answers.
    if (loading) return;
    loading = true;
    // Both counters are noted at the start. If releases has changed, ReleaseAb has already emptied
    // the list and a newer opening may be running, so nothing may be touched. If only replacements
    // has changed, the worker has read the old file, and the path is opened once more, here and at
    // once.
    const auto take = [this, before = releases, file = replacements](const std::function<BundleRef()>& result) {
        if (releases != before) return;
        const auto self = weak_from_this().lock();  // the first who is answered may let go of it
        try {
            Take(replacements == file ? result() : OpenAt(path));
        } catch (const std::exception& error) {
            Refuse(error);
        }
        loading = false;
        loaded = true;
        // The list is emptied and loading reset before the first call, so a callback may ask for a
        // new opening. ab is looked at for each one: if the first callback releases the bundle,
        // the next is told false.
        for (const auto& each : std::exchange(LoadAbAction, {})) each(ab != nullptr);
    };
    // The worker gets a copy of the path and so does not touch this object.
    OnWorker<BundleRef>([path = path] { return OpenAt(path); }, take);
}

// Those that the list of bundles names. A shipped bundle is in no list, so each names its own as well.
void AssetBundleExt::OpenDependences(const ResourceBase& loader) {
    for (const std::string& each : ResourceManager::GetDependence(loader.adName)) ResourceManager::OpenDependence(each);
}

void AssetBundleExt::AddABFile(ResourceBase& loader) {
    if (!ab && core::Files::Exists(path)) OpenDependences(loader);
    OpenNow();
    // Set even when there is no file: loaded means that the attempt is over, and only ab tells
    // whether the bundle is open.
    loaded = true;
}

// Unlike AddABFile, it leaves the dependences from the list alone, and loaded stays as it was when
// the opening fails.
void AssetBundleExt::LoadABFile() {
    if (ab || GameLogic::useLocalData) return;
    if (!OpenNow() && !GameLogic::forceErrorPause) core::Log::Error("没有找到: {} 的路径文件 : {}", name, path);
}

void AssetBundleExt::SyncLoadABFile(BundleAction successAction, BundleAction failedAction) {
    const auto answer = [this](const BundleAction& action) {
        if (action) action(*this);
    };
    // It does not join an opening under way either: a second caller gets failedAction at once,
    // where SyncLoadABFileByResBase would let it wait.
    if (ab || loading || !core::Files::Exists(path)) {
        loaded = true;
        return answer(failedAction);
    }
    core::Log::Info("加载资源: {}  的AB真实文件 {}", name, path);
    OpenLater([answer, successAction, failedAction](bool open) { answer(open ? successAction : failedAction); });
}

void AssetBundleExt::SyncLoadABFileByResBase(ResourceBase& loader, Action successedAction, Action failedAction) {
    const auto answer = [successedAction, failedAction](bool open) {
        if (const Action& action = open ? successedAction : failedAction) action();
    };
    // While loading, a caller waits even if OpenNow has set ab in between, and is then told of
    // success. With no opening under way, an open bundle answers with failedAction, so callers
    // have to look at ab first.
    if (!loading && (ab || !core::Files::Exists(path))) {
        loaded = true;
        return answer(false);
    }
    OpenDependences(loader);
    OpenLater(answer);
}

// --- Assets

namespace {
constexpr char kBeforeType = '\0';  // a name with this and an AssetType behind it means an asset of that type only
}

std::string AssetBundleExt::NameAs(const std::string& resName, const core::Type& type) const {
    const BundleFile::Entry* const first = Find(resName);
    // The bare name will do when it already leads to the wanted type, and also when nothing has
    // that name. Otherwise, if "hero" leads to a Data entry and a SpriteRef is wanted, the loop
    // returns "hero", the mark and the Texture type. That longer name gives the picture a key of
    // its own in the table.
    if (!first || &DecodedAsset::TypeOf(first->type) == &type) return resName;
    for (const BundleFile::Entry& each : ab->Entries())
        if (each.name == resName && &DecodedAsset::TypeOf(each.type) == &type)
            return resName + kBeforeType + static_cast<char>(each.type);
    return resName + kBeforeType + char{};
}

const BundleFile::Entry* AssetBundleExt::Find(std::string_view resName) const {
    if (!ab) return nullptr;
    // Takes apart what NameAs put together: for "hero", mark and type, the mark is at 4, so the
    // first 4 characters are the name and the last one is the type.
    const std::size_t mark = resName.find(kBeforeType);
    if (mark == resName.npos) return ab->Find(resName);
    return ab->Find(resName.substr(0, mark), static_cast<AssetType>(resName.back()));
}

core::Any AssetBundleExt::LoadAsset(const std::string& resName) {
    if (resName.empty()) {
        core::Log::Error("AssetBundleMgr LoadAsset ResName:  是空!!: ");
        return {};
    }
    const std::string key = GetKey(resName);
    // The table comes before the check of ab, so an asset loaded earlier is still found after
    // ReleaseAb has closed the file.
    if (ResourceManager::IsObjectExtByName(key)) return ResourceManager::GetObjectExtByName(key, true);
    if (!ab) {
        core::Log::Info("AssetBundleMgr LoadAsset AB名称: {}", name);
        return {};
    }
    const BundleFile::Entry* const entry = Find(resName);
    if (!entry) {
        core::Log::Info("AssetBundle: {} 没有该资源: {}", name, resName.c_str());
        return {};
    }
    core::Any asset;
    try {
        asset = DecodedAsset::Read(*ab, *entry).Finish();
        AddObjectExt(resName, asset)->resGetType = isCacheAB ? EResGetType::Cache : EResGetType::Streaming;
    } catch (const std::exception& error) {
        Refuse(error);
    }
    Answer(resName, bool(asset));  // those who wait for a worker need wait no longer
    return asset;
}

// True means that the asset is there or on its way; addAction may already have run by then, if the
// table had it. An asset is taken from the table only while the bundle is open.
bool AssetBundleExt::SyncLoadABRes(const std::string& resName, AssetAction addAction, Action FailedAction) {
    const std::string key = GetKey(resName);
    if (ab && ResourceManager::IsObjectExtByName(key)) {
        const core::Any asset = ResourceManager::GetObjectExtByName(key, true);
        if (addAction) addAction(asset);
        return true;
    }
    const BundleFile::Entry* const entry = Find(resName);
    if (!entry) {
        if (FailedAction) FailedAction();
        return false;
    }
    std::vector<LoadCallBack>& waiting = m_LoadCallBackDict[resName];
    waiting.push_back({std::move(addAction), std::move(FailedAction)});
    // The first to wait starts the job, later ones only join the list. The list goes by the full
    // name, so two types under one name are two jobs.
    if (waiting.size() > 1) return true;

    // The counter is needed besides the look at the list: after a release, somebody may wait under
    // the same name for a newer job, which an old result must not answer.
    const auto take = [this, resName, before = resReleases](const std::function<DecodedAsset()>& result) {
        // Who waited was answered already, by a release or by a load at once.
        if (resReleases != before || !m_LoadCallBackDict.contains(resName)) return;
        bool success = true;
        try {
            AddObjectExt(resName, result().Finish());
        } catch (const std::exception& error) {
            Refuse(error);
            success = false;
        }
        Answer(resName, success);
    };
    // The job holds its own share of the bundle, since entry belongs to it and ab may be cleared
    // before the worker is done.
    OnWorker<DecodedAsset>([bundle = ab, entry] { return DecodedAsset::Read(*bundle, *entry); }, take);
    return true;
}

void AssetBundleExt::LogMissing(const std::string& resName) const {
    if (ab) core::Log::Error("没有包含该角色: {} 的资源: {}", name, resName);
}

void AssetBundleExt::Answer(const std::string& resName, bool success) {
    // The list is taken out before anybody is called, so a callback that asks for the same name
    // starts a new list instead of changing this one.
    const auto waiting = m_LoadCallBackDict.extract(resName);
    if (!waiting) return;
    const core::Any asset = success ? ResourceManager::GetObjectExtByName(GetKey(resName), true) : core::Any();
    for (const LoadCallBack& each : waiting.mapped()) {
        if (success && each.loadSuccessCallback) each.loadSuccessCallback(asset);
        if (!success && each.loadFailedCallback) each.loadFailedCallback();
    }
}

ObjectExtRef AssetBundleExt::AddObjectExt(const std::string& resName, core::Any obj) {
    const std::string key = GetKey(resName);
    // An asset that is already in the table wins and obj is dropped, which also keeps the name
    // from standing in objectList twice.
    if (ObjectExtRef known = ResourceManager::GetObjectExtByKey(key)) return known;
    auto asset = std::make_shared<ObjectExt>();
    asset->name = resName;
    asset->obj = std::move(obj);
    asset->abExt = this;
    // Releases work out the key from this name again, so the bundle's own name must not change
    // while it holds assets.
    objectList.push_back(resName);
    ResourceManager::AddObjectExtByName(key, asset);
    return asset;
}

// --- Giving back

void AssetBundleExt::RemoveRes(const std::string& resName) {
    // Takes the typed variants along: "hero" also removes "hero" with mark and type, but not
    // "hero2", as the mark has to follow directly.
    std::erase_if(objectList, [&](const std::string& each) {
        const bool typed = each.starts_with(resName + kBeforeType);
        if (typed) ResourceManager::RemoveObjectExt(GetKey(each));
        return typed || each == resName;
    });
    ResourceManager::RemoveObjectExt(GetKey(resName));
}

void AssetBundleExt::ReleaseRes() {
    ++resReleases;
    m_LoadCallBackDict.clear();
    for (const std::string& each : std::exchange(objectList, {})) ResourceManager::RemoveObjectExt(GetKey(each));
}

void AssetBundleExt::ReleaseAb() {
    ab = nullptr;
    ++releases;
    // The late result of a released opening returns without resetting this, so it has to happen
    // here, or the next OpenLater would wait for ever.
    loading = false;
    LoadAbAction.clear();
}

// Nobody has given up here: an opening goes on with the new file, and who waits for an asset looks elsewhere.
void AssetBundleExt::Replaced() {
    // Set aside first, because ReleaseRes clears the list without an answer. The counter releases
    // is left alone, so that an opening under way still reports to those who wait.
    const auto waiting = std::exchange(m_LoadCallBackDict, {});
    ab = nullptr;
    loaded = false;
    ++replacements;
    ReleaseRes();
    for (const auto& [resName, callbacks] : waiting)
        for (const LoadCallBack& each : callbacks) each.loadFailedCallback();
}

void AssetBundleExt::Release() {
    ReleaseRes();
    ReleaseAb();
}

CLASS_MEMBERS(ObjectExt, core::Object, name, refCount, resGetType, obj, abExt, Release, AutoRelease)

namespace {
// A script may use a bundle that is held by nothing but what it gives back here.
template <auto release, class... A>
void KeptWhile(AssetBundleExt& bundle, A... given) {
    // For a bundle that no shared_ptr holds, lock gives null and the call goes ahead;
    // shared_from_this would throw.
    const auto self = bundle.weak_from_this().lock();
    (bundle.*release)(given...);
}

// Scripts name the class of an asset, which the table holds by a share.
std::string NameAsClass(const AssetBundleExt& bundle, const core::Type* type, const std::string& resName) {
    // Only these three are told apart by class. For any other class the bare name is used,
    // whatever type it leads to.
    for (const AssetType each : {AssetType::Text, AssetType::Atlas, AssetType::Data})
        if (DecodedAsset::TypeOf(each).element == type) return bundle.NameAs(resName, DecodedAsset::TypeOf(each));
    return resName;
}
core::Any AnyAsset(AssetBundleExt& bundle, const std::string& resName) { return bundle.LoadAsset(resName); }
core::Any AssetAs(AssetBundleExt& bundle, const core::Type* type, const std::string& resName) {
    return bundle.LoadAsset(NameAsClass(bundle, type, resName));
}
bool AssetLaterAs(AssetBundleExt& bundle, const core::Type* type, const std::string& resName,
                  AssetBundleExt::AssetAction addAction, AssetBundleExt::Action failedAction) {
    const std::string wanted = NameAsClass(bundle, type, resName);
    const bool has = bundle.SyncLoadABRes(wanted, std::move(addAction), std::move(failedAction));
    // Logs the name as the script gave it, since wanted may contain the mark and a type.
    if (!has) bundle.LogMissing(resName);
    return has;
}
}  // namespace

CLASS_MEMBERS(AssetBundleExt, core::Object, name, path, isCacheAB, loading, loaded, GetKey, LoadABFile,
              EXTENSION(RemoveRes, &KeptWhile<&Self::RemoveRes, const std::string&>),
              EXTENSION(ReleaseRes, &KeptWhile<&Self::ReleaseRes>), EXTENSION(ReleaseAb, &KeptWhile<&Self::ReleaseAb>),
              EXTENSION(Release, &KeptWhile<&Self::Release>), CONSTRUCTOR(std::string),
              CONSTRUCTOR(std::string, std::string), READ_ONLY(ab), READ_ONLY(objectList), AddABFile, SyncLoadABFile,
              SyncLoadABFileByResBase, EXTENSION(LoadAsset, &AnyAsset), EXTENSION(LoadAsset, &AssetAs), SyncLoadABRes,
              EXTENSION(SyncLoadABResT, &AssetLaterAs), AddObjectExt, ExecuteSuccessed, ExecuteFailed)

}  // namespace Resource
