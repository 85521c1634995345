#pragma once

// Covers, posters and cover music are in no bundle of the app. Each is fetched by its key, a path on the content
// server, when a screen first needs it, kept in the data folder under that key, and fetched anew when the server lists
// another version. Screens do not come here: they place a view (RenewableAsset.h).
//
//     RenewableResource::Get({.key = "audio/cover/rain", .store = StorageClass::Write, .type =
//     DownloadFileType::Audio},
//                            {this, &Player::OnMusic}, {this, &Player::OnFail});
//
// Files are read, written and decoded on workers. No answer comes within the call that asks for it.

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/helpers/Singleton.h"
#include "core/Any.h"
#include "core/Delegate.h"
#include "resource/renewable/RenewableRequest.h"

struct HttpResponse;

class RenewableResource : public SceneSingleton<RenewableResource> {
    CLASS_TYPE(RenewableResource)

public:
    CLASS_ENUM(TaskStatus, Ready = 0, Downloading = 1, Complete = 2, Error = 3, Fail = 4)
    using Success = core::Delegate<void(const RenewableDownloadHandler& handle)>;
    using Failure = core::Delegate<void()>;

    static constexpr int PollingTime = 10;  // seconds between two tries
    int DownloadLimit = 3;                  // fetches at a time

    // When the version check has passed: the list of versions is fetched before anything else.
    static void Init();

    // A copy that is out of date is delivered first, and then the new one. All who ask for a key while it is fetched
    // get the same delivery. What has not begun when the owners of all its callbacks are gone is not fetched. What
    // fails while there is a network is asked for again for views only, unless the server has no such file or a larger
    // one than the app takes.
    static void Get(const RenewableRequest& request, Success success, Failure fail = {});
    static void SetOrder(const std::string& key, int order);
    static void Next();
    static void TryAgainDownload();

    static bool NetworkConnection();
    static int Count() { return Instance()->DownloadLimit; }

protected:
    void OnFrame(float dt) override;

private:
    struct Task {
        RenewableRequest request;
        TaskStatus status = TaskStatus::Ready;
        bool local = false;  // its file is there
        std::uint64_t number = 0;
        std::string begun{}, tag{};  // what came of it before the line broke, and its ETag
        struct Asker {
            Success success;
            Failure fail;
            core::Ref<const engine::SceneObject> view;
            bool Listens() const { return success || fail; }
            bool Waits() const;
        };
        std::vector<Asker> askers{};

        bool Abandoned() const;
    };
    using TaskRef = std::shared_ptr<Task>;
    struct Body;

    void Download(const TaskRef& task);
    void Arrived(const TaskRef& task, HttpResponse& response);
    // Of a download, or of the task's file when there are no bytes.
    void Decode(const TaskRef& task, std::optional<std::string> bytes);
    void Deliver(const TaskRef& task, Body body);
    void GiveUp(const TaskRef& task, const std::string& reason, bool isMissing = false);

    std::map<std::string, TaskRef> m_task;
    std::uint64_t tasksMade = 0;
    float timer = 0;
};

// The server's list of versions: the keys whose files have not been compared with it in this run.
class RenewableResourceUpdate : public Singleton<RenewableResourceUpdate> {
    CLASS_TYPE(RenewableResourceUpdate)

public:
    static inline const std::string Md5Path = "information/md5andfile.txt";

    static void Load(const std::string& path);
    static void Load(const RenewableDownloadHandler& handle);
    static void Done();

    // Whether these are the bytes that the list names. What it does not name is valid.
    static bool Validation(const std::string& key, const std::string& buffer);
    static bool Listed(const std::string& key) { return Instance()->m_secret.contains(key); }
    // Empty when it is not listed.
    static std::string VersionOf(const std::string& key) { return Listed(key) ? Instance()->m_secret[key] : ""; }
    static bool ValidationOfDigest(const std::string& key, const std::string& digest);
    static void Remove(const std::string& key) { Instance()->m_secret.erase(key); }
    // As the list writes it: each byte without a leading zero.
    static std::string ComputeMD5(const std::string& buffer);

private:
    std::map<std::string, std::string> m_secret;
};

class RenewableFile : public core::Object {
    CLASS_TYPE(RenewableFile)

public:
    // Makes the folder in which this path lies, in place of a file of that name.
    static void FolderCheck(const std::string& path);
    static bool Exists(const std::string& path);
    static std::optional<std::string> Read(const std::string& path);  // nothing when there is no such file
    // For scripts: they get a byte[], or null when there is no such file.
    static void ReadAysnc(const std::string& path, core::Delegate<void(const core::Any& bytes)> callBack);
    // A crash leaves the old file or the new one. What fails is logged.
    static void Write(const std::string& path, const std::string& buffer);
    static void Delete(const std::string& path);
};
