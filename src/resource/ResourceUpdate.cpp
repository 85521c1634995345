// The update at start-up: the server's list of bundles is compared with what lies on this device, what changed is
// fetched, and the device's own list tells at every moment no more than is true.

#include <fmt/core.h>

#include <filesystem>
#include <set>

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/Platform.h"
#include "app/start/MainLogic.h"
#include "app/time/TimerManager.h"
#include "app/time/VexTimer.h"
#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "net/NetManager.h"
#include "net/transport/HttpClient.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/AssetDecoder.h"
#include "resource/downloads/DownloadManager.h"

namespace Resource {

namespace {
constexpr float kListShare = 0.05f;  // of the bar, for the list itself
constexpr float kUpToDate = 0.99f;
constexpr float kRetrySeconds = 1;
constexpr double kSaveSeconds = 1;
}  // namespace

struct ResourceManager::Update {
    HttpTransfer list, root;
    bool fetchingRoot = false;
    TimerRef retry;
    bool compared = false;
    // The device's list as it was. An entry that is being replaced has no digest until the new file is in place: a
    // start after a crash then fetches it again, whatever the server has by that time.
    ManifestRef before = localXml->Copy();
    ResourceXmlData shipped;  // which bundles are made of the very files that came with the app
    std::set<std::string> failed;
    double savedAt = 0;

    Update() {
        const std::string file = engine::Engine::Get().Setup().assetFolder + "/shipped.xml";
        if (core::Files::Exists(file)) shipped.Read(file);
    }
    ~Update() {
        list.Abort();
        root.Abort();
        if (retry) retry->Shutdown();
    }
};

ResourceManager::Update& ResourceManager::Running() {
    if (!update) update = std::make_shared<Update>();
    return *update;
}

void ResourceManager::StartDonwload() {
    downloadXmlCompleted = downloadBundleRootCompleted = false;
    if (downloadManager) std::exchange(downloadManager, nullptr)->Remove();
    update = std::make_shared<Update>();
    DownServerXml();
}

// --- The server's list

void ResourceManager::DownServerXml() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadCompareXmlInfo, true);
    DownloadXmlByWeb();
}

void ResourceManager::DownloadXmlByWeb() {
    const auto arrived = [](HttpResponse& response) {
        const auto found = std::make_shared<ResourceXmlData>();
        const bool read = response.Ok() && found->ReadByText(response.body);
        if (read) {
            serverXml = found;
            downloadXmlCompleted = true;
            process = kListShare;
            ReadLocalXml();
        } else {
            Running().retry = TimerManager::AddGameTimer(kRetrySeconds,
                                                         {instance, [](Timer&, const TimerArgs&) { DownServerXml(); }});
        }
        NetManager::SendStaticLoadMain(ELoadMainProcess::LoadCompareXmlInfo, false,
                                       fmt::format("{}downcompleted: {}", response.error, read ? "True" : "False"));
    };
    Running().list =
        HttpClient::Send(instance, {.url = MainLogic::downServerUIVersionPath() + "/wwwResourceS.xml"}, arrived);
}

// --- Comparing

void ResourceManager::OnlyReadLocalXml() {
    const std::string path = PersistentPath("local.xml");
    if (path.empty()) return;
    const bool exists = core::Files::Exists(path);
    if (exists && localXml->Read(path)) return;
    if (exists) core::Log::Error("File Xml: {}", path);
    // Without a list everything counts as new, but for what came with the app.
    localXml = Running().shipped.Copy();
    for (const AssetDataRef& each : std::vector(localXml->assetDataList()))
        if (core::Files::Exists(PersistentPath(each->SavePath()))) localXml->RemoveAssetDataByName(each->name);
    localXml->path = path;
    try {
        localXml->Write(path);
    } catch (const std::exception& error) {
        core::Log::Error("{}", error.what());
    }
}

void ResourceManager::ReadLocalXml() {
    OnlyReadLocalXml();
    CompareXmlUpdate();
}

void ResourceManager::CompareXmlUpdate() {
    using State = AssetData::EState;
    NetManager::SendStaticLoadMain(ELoadMainProcess::DownloadServerRes, true);
    Running().compared = true;
    updateResList.clear();
    const bool isList = serverXml->version > 0;  // else it is some other page, which says nothing about bundles
    const bool newer = isList && serverXml->version > localXml->version;
    if (isList) DeleteOldRes();

    const bool kept = !PersistentPath().empty();
    for (const AssetDataRef& each : serverXml->assetDataList()) {
        if (!kept || serverXml->version < localXml->version || each->state == State::Ignore) continue;
        if (serverXml->GetAssetDataByName(each->name) != each) continue;  // named twice
        // Also under the same version: an update that broke off may have left files of one that was taken back.
        const bool differs = !IsOnDevice(*each);
        if (differs || (newer && each->state == State::Force)) updateResList.push_back(each);
    }
    if (!newer && updateResList.empty()) {
        isDownloadXmlRes = true;
        VexTimer::Remove("start2");
        return CheckDownloadCompleted();
    }
    VexTimer::Remove("start1");
    DownLoadXmlRes();
}

bool ResourceManager::IsOnDevice(const AssetData& entry) {
    const auto names = [&](const ResourceXmlData& list) {
        const AssetDataRef known = list.GetAssetDataByName(entry.name);
        return known && known->md5 == entry.md5;
    };
    try {
        // What was downloaded stands in front of what came with the app.
        const std::string file = PersistentPath(entry.SavePath());
        return core::Files::Exists(file) ? names(*localXml) && BundleFile::HasWholeLength(file)
                                         : names(Running().shipped);
    } catch (const std::exception&) {
        return false;
    }
}

void ResourceManager::DeleteOldRes() {
    std::set<std::string_view> wanted;
    for (const AssetDataRef& each : serverXml->assetDataList()) wanted.insert(each->SavePath());
    bool changed = false;
    for (const AssetDataRef& each : std::vector(localXml->assetDataList())) {
        if (serverXml->GetAssetDataByName(each->name)) continue;
        try {
            const std::string path = PersistentPath(each->SavePath());
            if (!wanted.contains(each->SavePath())) {
                DownloadItem::RemoveLeftovers(path);
                if (std::filesystem::is_regular_file(path)) core::Files::Remove(path);
                ForgetBundle(path);
            }
        } catch (const std::invalid_argument&) {
            // No file of this device has such a name.
        } catch (const std::exception& error) {
            core::Log::Error("The old bundle {} stays: {}", each->name, error.what());
            continue;
        }
        changed |= localXml->RemoveAssetDataByName(each->name);
    }
    if (!changed) return;
    SaveLocalXml();
    ReloadAssets();
}

void ResourceManager::SaveLocalXml() {
    Running().savedAt = engine::Engine::Get().clock.Real();
    if (localXml->path.empty()) return;
    try {
        localXml->Save();
    } catch (const std::exception& error) {
        core::Log::Error("{}", error.what());
    }
}

// --- Fetching

void ResourceManager::DownLoadXmlRes() {
    countSize = 0;
    if (downloadManager) downloadManager->Remove();
    downloadManager = DownloadManager::AddDownLoadManager();
    Running().before = localXml->Copy();
    for (const AssetDataRef& each : updateResList) {
        if (!localXml->GetAssetDataByName(each->name)) localXml->AddAssetData(each->Copy());
        localXml->GetAssetDataByName(each->name)->md5.clear();
    }
    if (!updateResList.empty()) SaveLocalXml();

    for (const AssetDataRef& each : updateResList) {
        countSize += each->size;
        const std::string address = each->stuffix.empty() ? MainLogic::downServerUIVersionPath() + "/" + each->name
                                                          : Config::abServerPath + each->name;
        const DownloadItemRef item = downloadManager->AddDownloadItemByUrl(each->name, address, each->path);
        item->userData = each;
        item->size = static_cast<std::int64_t>(each->size);
        item->md5 = each->md5;
        item->DownloadTempFileCheckCorrect = [hasDigest = item->HasDigest()](const std::string& path) {
            return CheckABCorrect(path, hasDigest);
        };
        item->LoadCompletedEvent = [](DownloadItem& ended) {
            if (ended.successed) ForgetBundle(ended.filePath());
            UpdateVersionLocalXmlByName(ended.name, ended.successed);
        };
    }
    downloadManager->downloadCompletedAction = DownLoadXmlResCompleted;
    downloadManager->StartDownLoad();
}

// Runs on a worker, behind the comparison with the digest that the list gives, if it gives one.
bool ResourceManager::CheckABCorrect(const std::string& path, bool hasDigest) {
    try {
        const BundleRef bundle = BundleFile::Open(path);
        if (!hasDigest) bundle->CheckAll();
        return true;
    } catch (const std::exception& error) {
        core::Log::Warning("What was downloaded is thrown away: {}", error.what());
        return false;
    }
}

// The update itself lets go of every bundle at the moment in which it is replaced.
void ResourceManager::IngoreConstTextBundle(const std::string& path) {
    if (path.find("const_temp") == path.npos) return;
    RemoveABAllRes("const");
    for (const auto& [file, bundle] : abDict)
        if (file.find("text/const") != file.npos) bundle->Release();
}

void ResourceManager::UpdateVersionLocalXmlByName(const std::string& name, bool successed) {
    if (!successed) {
        Running().failed.insert(name);
        return;
    }
    if (const AssetDataRef entry = serverXml->GetAssetDataByName(name)) localXml->AddAssetData(entry->Copy());
    if (engine::Engine::Get().clock.Real() - Running().savedAt > kSaveSeconds) SaveLocalXml();
}

void ResourceManager::DownLoadXmlResCompleted() {
    if (!downloadManager) return;
    std::exchange(downloadManager, nullptr)->Remove();
    // What failed keeps its old entry, and the list its old version, so that the next start tries again.
    const ResourceXmlData& before = *Running().before;
    localXml = serverXml->Copy();
    localXml->path = before.path;
    if (!Running().failed.empty()) localXml->version = before.version;
    for (const std::string& name : Running().failed) {
        if (const AssetDataRef old = before.GetAssetDataByName(name)) {
            localXml->RemoveAssetDataByName(name);
            localXml->AddAssetData(old);
        } else if (const AssetDataRef entry = localXml->GetAssetDataByName(name)) {
            entry->md5.clear();  // listed, so that what it left behind is not forgotten
        }
    }
    SaveLocalXml();
    ReloadAssets();
    isDownloadXmlRes = true;
    CheckDownloadCompleted();
}

void ResourceManager::CheckDownloadCompleted() {
    if (!isDownloadXmlRes) return;
    EventManager::SendEvent(EEvent::Res_UpdateXmlComplete);
}

// --- The server's hashes

void ResourceManager::DownServerConfig() {
    const std::string copy = PersistentPath(Platform::GetPlatFormPath());
    if (BundleFile::HasWholeLength(copy)) return SetRemoteAB(GetABFile(copy));
    if (!Running().fetchingRoot && !downloadBundleRootCompleted) DownloadBundleRootByWeb();
}

void ResourceManager::DownloadBundleRootByWeb() {
    const auto arrived = [](HttpResponse& response) {
        BundleRef root;
        try {
            if (response.Ok()) root = BundleFile::FromBytes(std::move(response.body));
        } catch (const BundleError& error) {
            core::Log::Warning("The server's hashes cannot be read: {}", error.what());
        }
        Running().fetchingRoot = false;
        downloadBundleRootCompleted = root != nullptr;
        if (root) return SetRemoteAB(root);
        TimerManager::AddGameTimer(kRetrySeconds, {instance, [](Timer&, const TimerArgs&) { DownServerConfig(); }});
    };
    // The time keeps caches on the way from answering.
    const std::string address = fmt::format("{}/{}?r={}", MainLogic::downServerUIVersionPath(),
                                            Platform::GetPlatFormPath(), Timer::RealNowTime());
    Running().fetchingRoot = true;
    Running().root = HttpClient::Send(instance, {.url = address}, arrived);
}

void ResourceManager::SetRemoteAB(const BundleRef& ab) {
    const BundleFile::Entry* const entry = ab ? ab->Find(kHashesAsset, AssetType::Data) : nullptr;
    remoteABRoot = ab;
    remoteManifest = entry ? DecodedAsset::Read(*ab, *entry).Finish().Get<DataRef>() : nullptr;
    CheckDownloadCompleted();
}

std::string ResourceManager::GetHash128ByBundleName(const std::string& bundleName) {
    const std::string hash = remoteManifest ? remoteManifest->values.GetText(bundleName) : "";
    return hash.empty() ? std::string(32, '0') : hash;
}

// --- What the start-up screen shows and asks for

void ResourceManager::UpdateProcess() {
    if (!update) return;
    if (!update->compared) {
        process = update->list.Progress() * kListShare;
        return;
    }
    if (updateResList.empty() || countSize <= 0) {
        process = kUpToDate;
        return;
    }
    double done = 0;
    for (const AssetDataRef& each : updateResList) done += each->proc * each->size;
    process = static_cast<float>(done / countSize);
}

void ResourceManager::TryDownLoadCurrent() {
    if (downloadManager) downloadManager->TryCurrentTask();
}

}  // namespace Resource
