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
#include "resource/downloads/ContentAddress.h"
#include "resource/downloads/DownloadManager.h"

namespace Resource {

namespace {
constexpr float kListShare = 0.05f;  // of the bar, for the list itself
constexpr float kUpToDate = 0.99f;
constexpr float kRetrySeconds = 1;
constexpr double kSaveSeconds = 1;

constexpr std::int64_t kLargestList = 4 << 20;
// What a list may have that nobody answers for.
constexpr std::size_t kMostBundles = 2000;
constexpr double kMostBytes = 256 << 20;
constexpr std::int64_t kRounding = 1'000'000;  // some lists give sizes with seven digits

// Where bundles wait that change together, below the folder of downloads. Once the folder has its second name they
// count as installed, and are moved to their places, if need be at the next start.
constexpr const char *kNext = "_next", *kArrived = "_arrived";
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
    std::set<std::string> linked;  // what changes together or not at all
    double savedAt = 0;

    Update() {
        const std::string file = engine::Engine::Get().Setup().assetFolder + "/shipped.xml";
        if (core::Files::Exists(file)) shipped.Read(file);
    }
    // Empty when no file of this device can have such a name.
    static std::string PathOf(const AssetData& entry) {
        try {
            return PersistentPath(entry.SavePath());
        } catch (const std::invalid_argument&) {
            return {};
        }
    }
    // False when there was none, or it stays.
    static bool Delete(const std::string& path) {
        if (path.empty()) return false;
        try {
            PartialFile(path).Remove();
            // A list may have named any file of the reader's.
            if (!BundleFile::BeginsAsOne(path) || !core::Files::Remove(path)) return false;
            ForgetBundle(path);
            return true;
        } catch (const std::exception& error) {
            core::Log::Error("The old bundle {} stays: {}", path, error.what());
            return false;
        }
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
    if (!Running().list.Running() && !downloadXmlCompleted) DownloadXmlByWeb();
}

void ResourceManager::DownloadXmlByWeb() {
    const auto arrived = [](HttpResponse& response) {
        const auto found = std::make_shared<ResourceXmlData>();
        if (response.isTooLong) core::Log::Warning("The server's list of bundles is not read: {}", response.error);
        const bool read = response.Ok() ? found->ReadByText(response.body) : response.isTooLong;
        if (read) {
            serverXml = found;
            downloadXmlCompleted = true;
            process = kListShare;
            ReadLocalXml();
        } else {
            Running().retry = TimerManager::AddGameTimer(kRetrySeconds,
                                                         {instance, [](Timer&, const TimerArgs&) { DownServerXml(); }});
        }
        if (!response.Ok() && !read) return;  // no list came, and the step goes on
        NetManager::SendStaticLoadMain(ELoadMainProcess::LoadCompareXmlInfo, false,
                                       fmt::format("{}downcompleted: {}", response.error, read ? "True" : "False"));
    };
    const std::string address = NewestAddress(MainLogic::downServerUIVersionPath() + "/wwwResourceS.xml");
    Running().list = HttpClient::Send(instance, {.url = address, .limit = kLargestList}, arrived);
}

// --- Comparing

void ResourceManager::OnlyReadLocalXml() {
    const std::string path = PersistentPath("local.xml");
    if (path.empty()) return;
    const bool exists = core::Files::Exists(path);
    const bool isList = exists && core::Files::Size(path) <= kLargestList;
    const bool isRead = isList && localXml->Read(path);
    if (isRead && localXml->version >= Running().shipped.version) return;
    if (isRead) {
        // A newer app has come since, and what it brings is newer than all that was downloaded.
        for (const AssetDataRef& each : localXml->assetDataList()) Update::Delete(Update::PathOf(*each));
        ReloadAssets();
    } else if (exists) {
        core::Log::Error("File Xml: {}", path);
    }
    // Without a list everything counts as new, but for what came with the app.
    localXml = Running().shipped.Copy();
    localXml->giver = ResourceXmlData::Giver::App;
    localXml->RemoveIf([](const AssetData& each) { return core::Files::Exists(PersistentPath(each.SavePath())); });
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

bool ResourceManager::FollowsServer() {
    using Giver = ResourceXmlData::Giver;
    const ResourceXmlData &theirs = *serverXml, &ours = *localXml;
    const auto refuse = [](const std::string& reason) {
        core::Log::Warning("The server's list of bundles is not followed: {}", reason);
        return false;
    };
    if (theirs.version < 1) return false;  // some other page, which says nothing about bundles
    if (theirs.giver == Giver::Nobody) {
        if (ours.giver == Giver::Publisher) return refuse("it is not signed, and the publisher signs his");
        double bytes = 0;
        for (const AssetDataRef& each : theirs.assetDataList()) bytes += each->size;
        if (theirs.assetDataList().size() > kMostBundles || bytes > kMostBytes)
            return refuse(fmt::format("it is not signed, and names {} bundles of {:.0f} bytes",
                                      theirs.assetDataList().size(), bytes));
    }
    // A version that nobody answers for may be any number, and keeps no other list away.
    if (theirs.version < std::max(ours.giver == Giver::Nobody ? 0 : ours.version, Running().shipped.version))
        return refuse("it is older than that of this device");
    return true;
}

void ResourceManager::CompareXmlUpdate() {
    using State = AssetData::EState;
    NetManager::SendStaticLoadMain(ELoadMainProcess::DownloadServerRes, true);
    Running().compared = true;
    updateResList.clear();
    const bool follows = FollowsServer();
    const bool newVersion = follows && serverXml->version != localXml->version;
    if (follows) DeleteOldRes();

    const bool kept = !PersistentPath().empty();
    for (const AssetDataRef& each : serverXml->assetDataList()) {
        if (!kept || !follows || each->state == State::Ignore) continue;
        if (serverXml->GetAssetDataByName(each->name) != each) continue;  // named twice
        // Also under the same version: an update that broke off may have left files of one that was taken back.
        const bool differs = !IsOnDevice(*each);
        if (differs || (newVersion && each->state == State::Force)) updateResList.push_back(each);
    }
    if (!newVersion && updateResList.empty()) {
        if (follows && serverXml->giver != localXml->giver) {
            localXml->giver = serverXml->giver;
            SaveLocalXml();
        }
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

// What the server does not name goes, and not only what this device's list tells: an app that was killed, or has lost
// its list, may have left more beside it.
void ResourceManager::DeleteOldRes() {
    std::set<std::string> wanted, found, folders;
    for (const AssetDataRef& each : serverXml->assetDataList()) wanted.insert(Update::PathOf(*each));
    for (const AssetDataRef& each : localXml->assetDataList()) found.insert(Update::PathOf(*each));
    for (const std::set<std::string>& paths : {wanted, found})
        for (const std::string& each : paths) folders.insert(std::filesystem::path(each).parent_path());
    folders.erase(PersistentPath());  // where the reader's files are
    for (const std::string& folder : folders) {
        try {
            for (const core::Files::Entry& each : core::Files::List(folder)) found.insert(folder + "/" + each.name);
        } catch (const std::exception& error) {
            core::Log::Error("What is left over there stays: {}", error.what());
        }
    }

    bool changed = false;
    for (const std::string& each : found)
        if (!wanted.contains(each)) changed |= Update::Delete(each);
    const auto isGone = [](const AssetData& each) { return !serverXml->GetAssetDataByName(each.name); };
    if (localXml->RemoveIf(isGone) > 0) SaveLocalXml();
    if (changed) ReloadAssets();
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

namespace {
// Layouts are made of the blocks in another bundle, so that one without the other leaves holes in the screen.
std::set<std::string> LinkedAmong(const std::vector<AssetDataRef>& changing) {
    std::set<std::string> names, linked;
    for (const AssetDataRef& each : changing) names.insert(each->name);
    for (const AssetDataRef& each : changing)
        for (const std::string& other : each->DependsOn())
            if (names.contains(other)) linked.insert({each->name, other});
    return linked;
}
}  // namespace

void ResourceManager::DownLoadXmlRes() {
    countSize = 0;
    if (downloadManager) downloadManager->Remove();
    TakeArrived();
    const std::set<std::string>& linked = Running().linked = LinkedAmong(updateResList);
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
        const bool waits = linked.contains(each->name);
        const DownloadItemRef item = downloadManager->AddDownloadItemByUrl(
            each->name, address, waits ? fmt::format("{}/{}", kNext, each->SavePath()) : each->path);
        item->userData = each;
        item->autoDownloadSize = 256'000;  // also a bad line brings so much in one piece
        item->size = static_cast<std::int64_t>(each->size);
        if (item->size > 0) item->largest = item->size + item->size / kRounding + 1;
        item->md5 = each->md5;
        item->DownloadTempFileCheckCorrect = [hasDigest = item->HasDigest()](const std::string& path) {
            return CheckABCorrect(path, hasDigest);
        };
        item->LoadCompletedEvent = [waits](DownloadItem& ended) {
            if (ended.successed && waits) return;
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
        if (!bundle->BelongsAt(path)) throw BundleError(path + " is another bundle: " + bundle->Name());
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

void ResourceManager::PutLinkedInPlace() {
    Update& now = Running();
    const auto hasFailed = [&](const std::string& name) { return now.failed.contains(name); };
    bool changed = std::ranges::none_of(now.linked, hasFailed);
    if (changed && !now.linked.empty()) {
        std::error_code error;
        std::filesystem::rename(PersistentPath(kNext), PersistentPath(kArrived), error);
        changed = !error && TakeArrived();
        // Some may be new already.
        if (!changed) now.before->RemoveIf([&](const AssetData& each) { return now.linked.contains(each.name); });
    }
    if (changed) return;
    now.failed.insert(now.linked.begin(), now.linked.end());
    std::error_code stays;  // until the next start
    std::filesystem::remove_all(PersistentPath(kNext), stays);
}

bool ResourceManager::TakeArrived() {
    namespace fs = std::filesystem;
    try {
        const fs::path arrived = PersistentPath(kArrived);
        std::vector<fs::path> files;
        std::error_code none;
        for (const fs::directory_entry& each : fs::recursive_directory_iterator(arrived, none))
            if (each.is_regular_file()) files.push_back(each.path());
        for (const fs::path& each : files) {
            const fs::path place = PersistentPath(each.lexically_relative(arrived).native());
            core::Files::MakeFolders(place.parent_path());
            core::Files::Move(each, place);
            ForgetBundle(place);
        }
        for (const char* each : {kArrived, kNext}) core::Files::Remove(PersistentPath(each));
        return true;
    } catch (const std::exception& error) {
        core::Log::Error("{}", error.what());
        return false;
    }
}

void ResourceManager::DownLoadXmlResCompleted() {
    if (!downloadManager) return;
    std::exchange(downloadManager, nullptr)->Remove();
    PutLinkedInPlace();
    // What failed keeps its old entry, and the list its old version, so that the next start tries again.
    const ResourceXmlData& before = *Running().before;
    const std::set<std::string>& failed = Running().failed;
    localXml = serverXml->Copy();
    localXml->path = before.path;
    if (!failed.empty()) {
        localXml->version = before.version;
        localXml->giver = before.giver;
    }
    localXml->RemoveIf(
        [&](const AssetData& each) { return failed.contains(each.name) && before.GetAssetDataByName(each.name); });
    for (const std::string& name : failed) {
        if (const AssetDataRef old = before.GetAssetDataByName(name))
            localXml->AddAssetData(old);
        else if (const AssetDataRef entry = localXml->GetAssetDataByName(name))
            entry->md5.clear();  // listed, so that what it left behind is not forgotten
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
    const std::string address = NewestAddress(MainLogic::downServerUIVersionPath() + "/" + Platform::GetPlatFormPath());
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
    core::Log::Info("{} bundles: {} of {} bytes, {}", updateResList.size(), done, countSize, process);
}

void ResourceManager::TryDownLoadCurrent() {
    if (downloadManager) downloadManager->TryCurrentTask();
}

}  // namespace Resource
