#include <fstream>

#include "app/TimerManager.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "net/HttpClient.h"
#include "resource/DownloadManager.h"
#include "resource/ResourceManager.h"

using core::Files;

namespace Resource {

namespace {

constexpr int kNotFound = 404, kNotWritten = 1000;
constexpr float kRetrySeconds = 5, kForcedRetrySeconds = 1;

std::string DigestOfFile(const std::string& path) {
    core::Digest digest(core::Digest::Kind::Md5);
    std::ifstream file(path, std::ios::binary);
    std::string piece(1 << 18, '\0');
    while (file.read(piece.data(), static_cast<std::streamsize>(piece.size())), file.gcount() > 0)
        digest.Add({piece.data(), static_cast<std::size_t>(file.gcount())});
    return core::ToHex(digest.Finish());
}

}  // namespace

DownloadItem::DownloadItem(std::string name, std::string url, std::string savePath, int priority, int tryTimes,
                           EChuckTransferType transfer)
    : name(std::move(name)),
      url(std::move(url)),
      savePath(std::move(savePath)),
      retryTimes(tryTimes),
      priority(priority),
      chunkedTransferType(transfer),
      transfer(std::make_shared<HttpTransfer>()) {}

DownloadItem::~DownloadItem() { transfer->Abort(); }

// --- One attempt

void DownloadItem::StartDown() {
    core::Log::Info("StartDown {}", name);
    due = false;
    ++attempt;
    try {
        const std::string target = ResourceManager::PersistentPath(savePath.empty() ? name : savePath);
        if (target.empty()) throw std::runtime_error("there is no folder for it");
        const std::size_t slash = target.rfind('/');
        path = target.substr(0, slash);
        fileName = target.substr(slash + 1);
        Files::MakeFolders(path);
    } catch (const std::exception& error) {
        core::Log::Error("\"{}\" cannot be downloaded: {}", name, error.what());
        return End(false);
    }
    SetProcess(0);
    const bool resumes = chunkedTransferType == EChuckTransferType::Yes ||
                         (chunkedTransferType == EChuckTransferType::Auto && size >= autoDownloadSize);
    transferring = true;
    if (resumes)
        AskOrigin();
    else
        Transfer(0, {});
}

// The server names the content that it has, so that only the same is continued.
void DownloadItem::AskOrigin() {
    *transfer =
        HttpClient::Send(this, {.url = url, .method = HttpRequest::Method::Head}, [this](HttpResponse& response) {
            if (!response.Ok()) return Fail(response.status, response.error);
            if (response.length > 0) size = response.length;
            std::string tag(response.Header("etag"));
            try {
                Transfer(Remembered(tag), tag);
            } catch (const std::exception& error) {
                Fail(kNotWritten, error.what());
            }
        });
}

// How much of this very content the temporary file has already.
std::int64_t DownloadItem::Remembered(const std::string& tag) {
    const std::string origin = tag + "\n" + md5 + "\n" + std::to_string(size);
    const bool known = !tag.empty() || !md5.empty();
    if (known && Files::Exists(TempPath()) && Files::Read(OriginPath()) == origin) {
        const auto arrived = static_cast<std::int64_t>(Files::Size(TempPath()));
        if (arrived <= size) return arrived;
    }
    Files::Remove(TempPath());
    if (known) Files::Write(OriginPath(), origin, Files::Access::Normal, Files::Flush::Later);
    return 0;
}

void DownloadItem::Transfer(std::int64_t resumeAt, const std::string& tag) {
    if (size > 0 && resumeAt == size) return Check();
    HttpRequest request{.url = url, .file = TempPath(), .resumeAt = resumeAt};
    if (resumeAt > 0 && tag.starts_with('"')) request.headers.emplace_back("If-Range", tag);
    *transfer =
        HttpClient::Send(this, std::move(request), [this, tag](HttpResponse& response) { Arrived(response, tag); });
}

void DownloadItem::Arrived(HttpResponse& response, const std::string& tag) {
    if (!response.Ok()) {
        // Now that it is known to be large, it will go on where it stops.
        if (response.status == 200 && response.length > 0) size = response.length;
        return Fail(response.status, response.error);
    }
    if (response.status == 206 && response.Header("etag") != tag) {
        Forget();
        return Fail(kNotWritten, "the server has other content now");
    }
    size = transfer->Received();
    Check();
}

// --- What came of it

bool DownloadItem::HasDigest() const { return md5.size() == 32 && core::FromHex(md5); }

void DownloadItem::Check() {
    transferring = false;
    SetProcess(1);
    const bool digest = HasDigest();
    if (!digest && !DownloadTempFileCheckCorrect) return TakePlace();
    engine::Engine::Get().workers->Run<bool>(
        this,
        [file = TempPath(), wanted = digest ? core::ToLower(md5) : "", check = DownloadTempFileCheckCorrect] {
            if (!wanted.empty() && DigestOfFile(file) != wanted) return false;
            return !check || check(file);
        },
        [this, current = attempt](bool correct) {
            if (isStop || attempt != current) return;
            if (correct) return TakePlace();
            Forget();
            Fail(kNotWritten, "what arrived is not what was announced");
        });
}

void DownloadItem::TakePlace() {
    try {
        if (isForceWrite || !Files::Exists(filePath())) Files::Move(TempPath(), filePath());
        Forget();
    } catch (const std::exception& error) {
        return Fail(kNotWritten, error.what());
    }
    End(true);
}

void DownloadItem::Forget() {
    Files::Remove(TempPath());
    Files::Remove(OriginPath());
}

void DownloadItem::Fail(int code, const std::string& reason) {
    transferring = false;
    core::Log::Warning("The download of {} failed: {}", url, reason.empty() ? std::to_string(code) : reason);
    if (code == kNotFound)
        End(false);
    else
        Retry();
}

bool DownloadItem::Retry() {
    if (retryTimes < 1) {
        core::Log::Warning("下载重试失败，请检查资源或者网络: {}", url);
        End(false);
        return false;
    }
    --retryTimes;
    StartLater(kRetrySeconds);
    return true;
}

void DownloadItem::ForceTry() {
    complate = false;
    --retryTimes;
    StartLater(kForcedRetrySeconds);
}

void DownloadItem::StartLater(float seconds) {
    transfer->Abort();
    transferring = false;
    TimerManager::AddGameTimer(seconds, {this, [this, current = ++attempt](Timer&, const TimerArgs&) {
                                             if (attempt == current && !isStop && !complate) due = true;
                                         }});
}

void DownloadItem::End(bool success) {
    transferring = false;
    complate = true;
    successed = success;
    FireLoadCompleted();
}

void DownloadItem::Stop() {
    if (isStop || complate) return;
    isStop = true;
    transferring = false;
    transfer->Abort();
    FireLoadCompleted();
}

void DownloadItem::FireLoadCompleted() {
    if (const Action action = std::exchange(LoadCompletedEvent, nullptr)) action(*this);
}

// --- Progress

void DownloadItem::Follow() {
    if (transferring && transfer->Progress() > progress) SetProcess(transfer->Progress());
}

void DownloadItem::SetProcess(float value) {
    progress = value;
    if (userData) {
        userData->proc = value;
        userData->currentSize = value * static_cast<float>(size);
    }
    if (LoadProcessEvent) LoadProcessEvent(*this);
}

void DownloadItem::GetContentSize(Action action) {
    HttpClient::Send(this, {.url = url, .method = HttpRequest::Method::Head}, [this, action](HttpResponse& response) {
        if (response.Ok() && response.length > 0) size = response.length;
        if (action) action(*this);
    });
}

CLASS_MEMBERS(DownloadItem, core::Object, name, url, savePath, retryTimes, priority, size, complate, successed, path,
              fileName, LoadCompletedEvent, LoadProcessEvent, PROPERTY(filePath), PROPERTY(process), StartDown,
              ForceTry, Stop, CheckIsDone)

}  // namespace Resource
