#pragma once

// Queues of downloads into the folder of downloaded files.
//
//     DownloadManager& queue = DownloadManager::AddDownLoadManager();
//     DownloadItemRef item = queue.AddDownloadItemByUrl("cover", address, "picture/cover");
//     item->LoadCompletedEvent = [](DownloadItem& item) { if (item.successed) Show(item.filePath()); };
//     queue.downloadCompletedAction = [&queue] { queue.Remove(); };
//     queue.StartDownLoad();
//
// A file takes its place only when it is whole and has passed its checks (PartialFile.h). A large one that broke off
// goes on where it stopped, also after a restart of the app, as long as the server still has the same content.

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "core/Type.h"
#include "net/transport/HttpClient.h"
#include "resource/downloads/PartialFile.h"

namespace Resource {

class DownloadProc;

ENUM_TYPE(EChuckTransferType, Auto = 0, Yes = 1, No = 2)  // Yes: goes on where it stopped; No: always whole

class DownloadItem : public core::Object {
    CLASS_TYPE(DownloadItem)

public:
    using Action = core::Delegate<void(DownloadItem& item)>;
    using CheckTempFileCorrect = std::function<bool(const std::string& tempFilePath)>;

    DownloadItem(std::string name, std::string url, std::string savePath, int priority = 0, int tryTimes = 5,
                 EChuckTransferType transfer = EChuckTransferType::Auto);
    ~DownloadItem() override;

    std::string name, url;
    std::string savePath;  // below the folder of downloads; empty: the name
    int retryTimes = 5;    // attempts after the current one; one that comes further takes none
    int priority = 0;      // smaller ones go first
    EChuckTransferType chunkedTransferType = EChuckTransferType::Auto;
    std::int64_t autoDownloadSize = 8'000'000;  // from this size on, Auto goes on where it stopped
    std::int64_t size = 0;                      // 0: not known
    std::int64_t largest = 64 << 20;            // more than this, or than was announced, is not taken
    bool isBundle = false;                      // one may be larger, if the publisher has signed so much
    bool isForceWrite = true;                   // else a file that is there already stays
    bool isNeedDownloadThenComplated = false;   // a failed one keeps its place in the queue
    HttpRequest::Fields headers;                // that the server is asked with
    std::string md5;                            // of the whole file, 32 digits; empty: not known
    std::string edition;                        // names the content where the server does not; a check has to follow
    std::shared_ptr<DownloadProc> userData;     // is told how far it has come

    Action LoadCompletedEvent;  // once, whatever the outcome
    Action LoadProcessEvent;
    // Decides whether the file may take its place. Runs on a worker, and touches nothing but the file.
    CheckTempFileCorrect DownloadTempFileCheckCorrect;

    bool complate = false, successed = false, isStop = false;
    HttpResponse answer;         // why it failed; a success when what came is damaged,
    bool isUnsaved = false;      // or has no place on the device
    std::int64_t furthest = 0;   // bytes that any attempt has brought
    std::string path, fileName;  // of the file, once it has begun
    std::string filePath() const { return path + "/" + fileName; }
    float process() const { return progress; }
    bool HasDigest() const;

    void StartDown();
    void GetContentSize(Action action);  // asks the server
    bool Retry();                        // later; false when no attempt is left
    void ForceTry();                     // anew, in a second
    void StartLater(double seconds);     // an attempt that costs no retry
    void ExecStop();                     // ends what it is doing, and tells who waits
    void Stop();
    bool CheckIsDone() const { return complate && (!isNeedDownloadThenComplated || successed); }

private:
    friend class DownloadManager;
    PartialFile Part() const { return PartialFile(filePath()); }
    std::string Address() const;                                           // with the version that is wanted
    bool Arrives() const { return !complate && transfer.Received() > 0; }  // or is being checked

    // The steps of an attempt, in their order.
    bool Resumes() const;
    void AskServer();
    void Hear(const HttpResponse& response);
    std::int64_t Remembered();
    void Transfer();
    void Arrived(const HttpResponse& response);
    void Check();
    void TakePlace();

    void Fail(const HttpResponse& response);
    void Fail(const std::string& reason);    // a part that can be continued stays
    void Fail(const std::exception& error);  // of a file
    void Reject(const std::string& reason);  // nothing stays
    void GiveUp(const std::string& reason);  // nor is there another attempt, which would end in the same way
    void End(bool success);
    void FireLoadCompleted();
    void Follow();  // each frame
    void SetProcess(float value);

    // What the server said of the file for this attempt, if it was asked.
    struct {
        std::string tag;
        std::int64_t length = 0;
    } announced;
    float progress = 0;
    int attempt = 0;        // answers of an earlier one count no more
    HttpTransfer transfer;  // the one that runs, or the last one
    bool transferring = false;
    bool due = false;  // to be started as soon as the queue has room
};
using DownloadItemRef = std::shared_ptr<DownloadItem>;

class DownloadManager : public core::Object {
    CLASS_TYPE(DownloadManager)

public:
    CLASS_ENUM(EState, Null = 0, Downloading = 1, Downladed = 2, CancelIng = 3, Canceled = 4)

    static DownloadManager& AddDownLoadManager();
    // Moves every queue on.
    static void Breathe();
    static void RemoveAll();

    // One that is there already is given back. What was added last begins first.
    DownloadItemRef AddDownloadItemByUrl(const std::string& name, const std::string& url,
                                         const std::string& savePath = {});
    void StartDownLoad();
    void Remove();  // with all its transfers; the queue ends with this frame
    void CancelAll();
    void Cancel(const DownloadItemRef& item);  // one that has not begun
    void TryCurrentTask();                     // those of which nothing comes begin anew
    void OnPriorityChanged() { s_NeedSort = true; }
    void DownLoadCompleted();
    std::vector<DownloadItemRef> DebugGetAllDownloads() const;  // that somebody still holds
    void DebugGetDownloadInfo(int& numItems, int& numLoading, int& numWaiting) const;

    int maxLoading = 5;
    EState state = EState::Null;
    // Whenever nothing is left to do while it downloads.
    std::function<void()> downloadCompletedAction;

private:
    void Update();

    std::map<std::string, std::weak_ptr<DownloadItem>> m_Cache;
    std::vector<DownloadItemRef> s_Loading;
    std::deque<DownloadItemRef> s_Waiting;
    bool s_NeedSort = false, removed = false;
    static inline std::vector<std::shared_ptr<DownloadManager>> s_DownloadManagerDict;
};

}  // namespace Resource
