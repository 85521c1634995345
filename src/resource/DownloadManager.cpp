#include "resource/DownloadManager.h"

#include <algorithm>

#include "core/Log.h"
#include "resource/ResourceXmlData.h"

namespace Resource {

DownloadManager& DownloadManager::AddDownLoadManager() {
    return *queues.emplace_back(std::make_unique<DownloadManager>());
}

void DownloadManager::Breathe() {
    std::erase_if(queues, [](const auto& queue) { return queue->removed; });
    // One that is added meanwhile begins in the next frame.
    for (std::size_t i = 0, count = queues.size(); i < count; ++i) queues[i]->Update();
}

void DownloadManager::RemoveAll() { queues.clear(); }

void DownloadManager::Update() {
    if (state == EState::Null || removed) return;
    for (const DownloadItemRef& each : std::vector(loading)) each->Follow();
    if (std::erase_if(loading, [](const DownloadItemRef& each) { return each->CheckIsDone(); }))
        std::erase_if(cache, [](const auto& entry) { return entry.second.expired(); });

    const auto busy = std::ranges::count_if(loading, [](const DownloadItemRef& each) { return each->transferring; });
    int free = maxLoading - static_cast<int>(busy);
    // Those that try again have waited longest. A copy, because an item may end in its very start.
    for (const DownloadItemRef& each : std::vector(loading))
        if (each->due && free-- > 0) each->StartDown();
    if (free > 0 && !waiting.empty()) {
        if (std::exchange(needSort, false)) std::ranges::stable_sort(waiting, {}, &DownloadItem::priority);
        const auto next = waiting.begin() + std::min<std::ptrdiff_t>(free, std::ssize(waiting));
        const std::vector<DownloadItemRef> starting(waiting.begin(), next);
        waiting.erase(waiting.begin(), next);
        loading.insert(loading.end(), starting.begin(), starting.end());
        for (const DownloadItemRef& each : starting) each->StartDown();
    }
    if (loading.empty() && waiting.empty()) DownLoadCompleted();
}

void DownloadManager::DownLoadCompleted() {
    if (state != EState::Downloading || !downloadCompletedAction) return;
    const auto action = downloadCompletedAction;  // it may replace itself
    action();
}

DownloadItemRef DownloadManager::AddDownloadItemByUrl(const std::string& name, const std::string& url,
                                                      const std::string& savePath) {
    needSort = true;
    if (DownloadItemRef known = cache[name].lock()) {
        const bool queued = std::ranges::count(loading, known) || std::ranges::count(waiting, known);
        if (!known->complate && !queued) waiting.push_back(known);
        return known;
    }
    auto item = std::make_shared<DownloadItem>(name, url, savePath);
    waiting.insert(waiting.begin(), item);
    cache[name] = item;
    return item;
}

void DownloadManager::StartDownLoad() {
    core::Log::Info(" StartDownLoad");
    state = EState::Downloading;
}

void DownloadManager::Remove() {
    state = EState::CancelIng;
    removed = true;
    CancelAll();
}

void DownloadManager::CancelAll() {
    waiting.clear();
    cache.clear();
    for (const DownloadItemRef& each : std::exchange(loading, {})) each->Stop();
    state = EState::Canceled;
}

void DownloadManager::Cancel(const DownloadItemRef& item) { std::erase(waiting, item); }

void DownloadManager::TryCurrentTask() {
    for (const DownloadItemRef& each : std::vector(loading))
        if (!each->CheckIsDone()) each->ForceTry();
}

void DownloadManager::DebugGetDownloadInfo(int& numItems, int& numLoading, int& numWaiting) const {
    numItems =
        static_cast<int>(std::ranges::count_if(cache, [](const auto& entry) { return !entry.second.expired(); }));
    numLoading = static_cast<int>(loading.size());
    numWaiting = static_cast<int>(waiting.size());
}

CLASS_MEMBERS(DownloadManager, core::Object, Breathe, AddDownLoadManager, AddDownloadItemByUrl, StartDownLoad, Remove,
              CancelAll, Cancel, TryCurrentTask, OnPriorityChanged, maxLoading, state)

}  // namespace Resource
