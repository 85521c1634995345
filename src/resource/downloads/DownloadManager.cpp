/*
 * Moves queues of downloads on, one step for each call of Breathe. An item waits in s_Waiting,
 * goes to s_Loading when a place is free and leaves it when it is done or stopped; m_Cache finds a
 * living item by its name without owning it. A queue rests while its state is Null, so
 * StartDownLoad has to be called, and a removed one is dropped by the next Breathe.
 */
#include "resource/downloads/DownloadManager.h"

#include <algorithm>

#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "resource/bundles/ResourceXmlData.h"

namespace Resource {

DownloadManager& DownloadManager::AddDownLoadManager() {
    return *s_DownloadManagerDict.emplace_back(std::make_shared<DownloadManager>());
}

void DownloadManager::Breathe() {
    // Dropped here and not in Remove, so a queue can remove itself from its own action while its
    // Update is still running.
    std::erase_if(s_DownloadManagerDict, [](const auto& queue) { return queue->removed; });
    // What is called on the way may add queues, which begin in the next frame, and end them.
    const std::size_t count = s_DownloadManagerDict.size();
    for (std::size_t i = 0; i < std::min(count, s_DownloadManagerDict.size()); ++i) {
        // A copy of the pointer keeps the queue alive if RemoveAll is called during its step.
        const auto queue = s_DownloadManagerDict[i];
        queue->Update();
    }
}

void DownloadManager::RemoveAll() { s_DownloadManagerDict.clear(); }

void DownloadManager::Update() {
    if (state == EState::Null || removed) return;
    for (const DownloadItemRef& each : std::vector(s_Loading)) each->Follow();
    if (std::erase_if(s_Loading, [](const DownloadItemRef& each) { return each->CheckIsDone() || each->isStop; }))
        std::erase_if(m_Cache, [](const auto& entry) { return entry.second.expired(); });

    // One that is being checked, or waits for its next attempt, leaves its room to the others.
    int free = maxLoading - static_cast<int>(std::ranges::count(s_Loading, true, &DownloadItem::transferring));
    // Those that try again have waited longest.
    for (const DownloadItemRef& each : std::vector(s_Loading))
        if (each->due && free-- > 0) each->StartDown();
    // With maxLoading 5 and three transferring, two places are free; two due items use both up and
    // nothing new begins. The wish to sort then stays set until there is room. Equal priorities
    // keep their order.
    if (free > 0 && std::exchange(s_NeedSort, false)) std::ranges::stable_sort(s_Waiting, {}, &DownloadItem::priority);
    for (; free > 0 && !s_Waiting.empty(); --free) {
        s_Loading.push_back(s_Waiting.front());
        s_Waiting.pop_front();
        s_Loading.back()->StartDown();
    }
    // Reached in each step that finds both lists empty, so an action that leaves the state at
    // Downloading runs again in the next one.
    if (s_Loading.empty() && s_Waiting.empty()) DownLoadCompleted();
}

void DownloadManager::DownLoadCompleted() {
    if (state != EState::Downloading || !downloadCompletedAction) return;
    const auto action = downloadCompletedAction;  // it may replace itself
    action();
}

DownloadItemRef DownloadManager::AddDownloadItemByUrl(const std::string& name, const std::string& url,
                                                      const std::string& savePath) {
    s_NeedSort = true;
    if (DownloadItemRef known = m_Cache[name].lock()) {
        const bool queued = std::ranges::count(s_Loading, known) || std::ranges::count(s_Waiting, known);
        // A known item that was cancelled while waiting goes to the back, a new one to the front.
        // A complete one is given back as it is, so the caller has to look at complate.
        if (!known->complate && !queued) s_Waiting.push_back(known);
        return known;
    }
    auto item = std::make_shared<DownloadItem>(name, url, savePath);
    s_Waiting.push_front(item);
    m_Cache[name] = item;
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
    s_Waiting.clear();
    m_Cache.clear();
    // They leave with the next step, because this may be called by one of them.
    for (const DownloadItemRef& each : std::vector(s_Loading)) each->Stop();
    // Not Null, so a queue that was not removed still steps and lets the stopped items go, but
    // downloadCompletedAction stays silent.
    state = EState::Canceled;
}

void DownloadManager::Cancel(const DownloadItemRef& item) { std::erase(s_Waiting, item); }

void DownloadManager::TryCurrentTask() {
    for (const DownloadItemRef& each : std::vector(s_Loading))
        if (!each->CheckIsDone() && !each->isStop && !each->Arrives()) each->ForceTry();
}

std::vector<DownloadItemRef> DownloadManager::DebugGetAllDownloads() const {
    std::vector<DownloadItemRef> items;
    for (const auto& [name, known] : m_Cache)
        if (DownloadItemRef item = known.lock()) items.push_back(std::move(item));
    return items;
}

void DownloadManager::DebugGetDownloadInfo(int& numItems, int& numLoading, int& numWaiting) const {
    // Finished items count too while somebody holds them, so this can exceed the other two
    // together.
    numItems = static_cast<int>(DebugGetAllDownloads().size());
    numLoading = static_cast<int>(s_Loading.size());
    numWaiting = static_cast<int>(s_Waiting.size());
}

template <auto waiting>
static std::vector<DownloadItemRef> ItemsIn(DownloadManager& queue) {
    return {(queue.*waiting).begin(), (queue.*waiting).end()};
}

CLASS_MEMBERS(DownloadManager, core::Object, Breathe, AddDownLoadManager, AddDownloadItemByUrl, StartDownLoad, Remove,
              CancelAll, Cancel, TryCurrentTask, OnPriorityChanged, maxLoading, state, downloadCompletedAction,
              DownLoadCompleted, DebugGetAllDownloads, DebugGetDownloadInfo, READ_ONLY(s_Loading),
              EXTENSION_PROPERTY(s_Waiting, &ItemsIn<&Self::s_Waiting>))

}  // namespace Resource
