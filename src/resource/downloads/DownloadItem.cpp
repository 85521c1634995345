/*
 * Brings one file from the server to its place. StartDown may first ask for size and tag, then
 * Transfer fills a part file, Check examines it on a worker, and TakePlace puts it where it
 * belongs. Failures meet in the Fail overloads, which end the download or plan another attempt;
 * StartLater then merely sets `due`, and StartDown has to be called from outside. `attempt` rises
 * with each start, wait and stop, so that timers and verdicts of an earlier one are ignored.
 */
#include <fmt/core.h>

#include <algorithm>

#include "app/helpers/CommonFunc.h"
#include "app/time/TimerManager.h"
#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/downloads/ContentAddress.h"
#include "resource/downloads/DownloadManager.h"

using core::Files;

namespace Resource {

namespace {

constexpr int kPartial = 206, kNotFound = 404;
// Five seconds before a counted retry, one before a forced one, and half a second when the line
// broke after bringing something new.
constexpr float kRetrySeconds = 5, kForcedRetrySeconds = 1, kBrokenSeconds = 0.5f;

}  // namespace

// tryTimes counts the retries after the first attempt: 3 allows four, besides those that follow a
// broken line.
DownloadItem::DownloadItem(std::string name, std::string url, std::string savePath, int priority, int tryTimes,
                           EChuckTransferType transfer)
    : name(std::move(name)),
      url(std::move(url)),
      savePath(std::move(savePath)),
      retryTimes(tryTimes),
      priority(priority),
      chunkedTransferType(transfer) {}

// The callbacks hold a bare `this`, so the request must not outlive the item.
DownloadItem::~DownloadItem() { transfer.Abort(); }

// The digest names the content best; `edition` stands in when there is none, and without both the
// address stays bare.
std::string DownloadItem::Address() const { return VersionedAddress(url, md5.empty() ? edition : md5); }

// --- One attempt

void DownloadItem::StartDown() {
    if (isStop) return;
    core::Log::Info("StartDown1{}", name);
    due = isUnsaved = false;
    answer = {.status = 200};  // a part may be whole
    ++attempt;
    try {
        // "/data/text/const" is split into the folder "/data/text" and the file "const".
        const std::string target = ResourceManager::PersistentPath(savePath.empty() ? name : savePath);
        if (target.empty()) throw std::runtime_error("there is no folder for it");
        const std::size_t slash = target.rfind('/');
        path = target.substr(0, slash);
        fileName = target.substr(slash + 1);
    } catch (const std::exception& error) {
        core::Log::Error("\"{}\" cannot be downloaded: {}", name, error.what());
        // No retry, since the same name would give the same path.
        return End(false);
    }
    transfer.Abort();
    transferring = true;
    // The first attempt may use what GetContentSize heard. Later ones forget it, because the file
    // on the server may have changed since.
    if (attempt > 1) announced = {};
    // A size that is known spares a small file the question, and `GetContentSize` has asked it already.
    if (announced.length == 0 && (size == 0 ? chunkedTransferType != EChuckTransferType::No : Resumes()))
        AskServer();
    else
        Transfer();
}

// Tells whether a part may be continued. In Auto mode that depends on `size`, so it can change
// once the server has told the length.
bool DownloadItem::Resumes() const {
    return chunkedTransferType == EChuckTransferType::Yes ||
           (chunkedTransferType == EChuckTransferType::Auto && size >= autoDownloadSize);
}

void DownloadItem::AskServer() {
    const auto answered = [this](HttpResponse& response) {
        // Some servers give files and refuse questions about them. But a part that has arrived is worth another try.
        const bool goesOn = chunkedTransferType == EChuckTransferType::Yes || Part().CanGoOn();
        // Going on without tag and length would leave Remembered nothing to match the part by, and
        // what has arrived would be lost. Failing here keeps it for the next attempt.
        if (!response.Ok() && goesOn) return Fail(response);
        if (response.Ok()) Hear(response);
        Transfer();
    };
    transfer = HttpClient::Send(this, {.url = Address(), .method = HttpRequest::Method::Head}, answered);
}

void DownloadItem::Hear(const HttpResponse& response) {
    // An unknown length is negative and becomes 0, which means "not announced"; `size` then keeps
    // its former value.
    announced = {std::string(response.Header("etag")), std::max<std::int64_t>(0, response.length)};
    if (announced.length > 0) size = announced.length;
}

// Gives the offset to continue from. The note kept with the part is tag, digest and length, as in
// "abc\n\n1000\n" without a digest; a part goes on only under the same note. An empty note means
// that the content cannot be recognised.
std::int64_t DownloadItem::Remembered() {
    const std::string& tag = announced.tag.empty() ? edition : announced.tag;
    const bool known = Resumes() && announced.length > 0 && (!tag.empty() || HasDigest());
    const std::string content = known ? fmt::format("{}\n{}\n{}\n", tag, md5, announced.length) : "";
    const std::int64_t arrived = Part().Begin(content);
    if (arrived <= size) return arrived;
    // More bytes than the file has: the part cannot belong to it, so it is begun anew.
    Part().Remove();
    return Part().Begin(content);
}

void DownloadItem::Transfer() {
    // The body may be no longer than was announced, and in no case longer than `largest`.
    const std::int64_t limit = announced.length > 0 ? std::min(largest, announced.length) : largest;
    HttpRequest request{
        .url = Address(), .headers = headers, .file = Part().Path(), .tag = announced.tag, .limit = limit};
    if (isBundle) request.limitOf = &ArrivingBundle::MayHave;
    try {
        request.resumeAt = Remembered();
        // On a bad line, each attempt may be over within a frame.
        SetProcess(size > 0 ? static_cast<float>(request.resumeAt) / static_cast<float>(size) : 0);
        // Only the rest needs room: with 250 of 1000 bytes there, 750. The comparison also keeps
        // the unsigned difference from wrapping.
        if (size > request.resumeAt)
            core::Disk::CheckRoom(request.file, static_cast<std::uint64_t>(size - request.resumeAt));
        Files::AppendAt(request.file, static_cast<std::uint64_t>(request.resumeAt), {});  // or it says why not
    } catch (const std::exception& error) {
        return Fail(error);
    }
    // The whole part lies here already, and a range from byte 1000 of 1000 would be empty, so it
    // goes straight to the check.
    if (size > 0 && request.resumeAt == size) return Check();
    transfer = HttpClient::Send(this, std::move(request), [this](HttpResponse& response) { Arrived(response); });
}

void DownloadItem::Arrived(const HttpResponse& response) {
    if (!response.Ok()) return Fail(response);
    answer = response;
    // A server may send a shorter part than it was asked for, and a body without a length may end anywhere.
    const bool saidItsLength = response.status != kPartial && response.length >= 0;
    // A 206 that leaves 600 of 1000 bytes in the part is a failure, but its status is below 300,
    // so Fail can continue soon without using up a try.
    if (!saidItsLength && transfer.Received() < announced.length)
        return Fail(answer.error = fmt::format("下载断点续传的时候，有一些问题！！！cur: {} name: {}", progress, name));
    // What really arrived counts from here on, also when nothing had been announced.
    size = transfer.Received();
    Check();
}

// --- What came of it

bool DownloadItem::HasDigest() const { return md5.size() == 32 && core::FromHex(md5); }

// Damaged means that another attempt may help: the digest differs, or there is none and the extra
// check says no. Refused means that the digest fits and the extra check still says no.
void DownloadItem::Check() {
    enum class Verdict { Fits, Damaged, Refused };
    transferring = false;
    SetProcess(1);
    // The item may have been stopped or started again while the worker was reading; the verdict
    // then belongs to an old attempt.
    const auto checked = [this, current = attempt](Verdict verdict) {
        if (isStop || attempt != current) return;
        if (verdict == Verdict::Fits) return TakePlace();
        const char* const reason = "what arrived is not what was announced";
        verdict == Verdict::Damaged ? Reject(reason) : GiveUp(reason);
    };
    // The worker gets copies of path, digest and check, so it does not touch the item.
    engine::Engine::Get().workers->Run<Verdict>(
        this,
        [file = Part().Path(), digest = HasDigest() ? core::ToLower(md5) : "", check = DownloadTempFileCheckCorrect] {
            if (!digest.empty() && Common::CommonFunc::ComputeMD5(file) != digest) return Verdict::Damaged;
            if (!check || check(file)) return Verdict::Fits;
            // Another attempt would only bring the very same file.
            return digest.empty() ? Verdict::Damaged : Verdict::Refused;
        },
        checked,
        [checked](const std::string& reason) {
            core::Log::Warning(reason);
            checked(Verdict::Damaged);
        });
}

void DownloadItem::TakePlace() {
    try {
        // Without isForceWrite a file that is there already stays. The download is then thrown
        // away and still counts as a success.
        if (isForceWrite || !Files::Exists(filePath())) Part().TakePlace();
    } catch (const std::exception& error) {
        return Fail(error);
    }
    Part().Remove();
    End(true);
}

void DownloadItem::Reject(const std::string& reason) {
    // The part goes before Fail looks at it, so that bad content is not taken for progress. With
    // size 0 the next attempt asks the server again, unless the type is No.
    Part().Remove();
    size = 0;  // it may have been that of a login page
    Fail(reason);
}

// Ends the download whatever retries are left, for cases that another attempt would not change.
void DownloadItem::GiveUp(const std::string& reason) {
    core::Log::Warning("{} is not downloaded: {}", url, reason);
    Part().Remove();
    End(false);
}

void DownloadItem::Fail(const std::exception& error) {
    // Marks trouble on this device rather than on the line. A full disk ends the download; other
    // errors go the way of a retry.
    isUnsaved = true;
    answer.hasNoRoom = dynamic_cast<const core::Disk::Full*>(&error);
    answer.hasNoRoom ? GiveUp(error.what()) : Fail(std::string(error.what()));
}

void DownloadItem::Fail(const HttpResponse& response) {
    answer = response;
    // Raised to the length of the answer, so that `size` tells how much was needed.
    if (response.hasNoRoom) size = std::max(size, response.length);
    if (response.isTooLong || response.hasNoRoom) return GiveUp(response.error);
    if (!response.error.empty()) return Fail("下载下载DonwloadItem:  出现Network Error: " + response.error);
    if (response.status != kNotFound)
        return Fail(fmt::format("下载下载DonwloadItem:  出现Http Error: {}", response.status));
    core::Log::Warning("下载DonwloadItem:  出现Http 404 Error: {}", url);
    // A 404 ends it without a retry, but a part that can be continued stays for a later download.
    if (!Part().CanGoOn()) Part().Remove();
    End(false);
}

void DownloadItem::Fail(const std::string& reason) {
    core::Log::Warning(reason);
    // Read before the part may be removed, as the comparison below needs it.
    const std::int64_t arrived = Part().Arrived();
    // A part that cannot be continued only takes room, and room may be what is missing.
    if (!Part().CanGoOn()) Part().Remove();
    // Breaking off at 300 bytes sets `furthest` to 300 and costs no try. Breaking off at 300 again
    // goes to Retry, so a line that brings nothing new cannot go on for ever.
    if (answer.status < 300 && arrived > furthest) {  // a line that breaks off says nothing of the next one
        furthest = arrived;
        StartLater(kBrokenSeconds);
    } else {
        Retry();
    }
}

// False means that no tries were left and that the listener has been told already.
bool DownloadItem::Retry() {
    core::Log::Warning("DownloadItem.Retry, retryTimes:{}, url:{}", retryTimes, url);
    if (retryTimes < 1) {
        core::Log::Warning("下载重试失败，请检查资源或者网络");
        End(false);
        return false;
    }
    --retryTimes;
    StartLater(kRetrySeconds);
    return true;
}

// Does not ask whether tries are left. The count may fall below zero, which Retry treats like
// zero.
void DownloadItem::ForceTry() {
    --retryTimes;
    StartLater(kForcedRetrySeconds);
}

void DownloadItem::StartLater(double seconds) {
    // Often reached from the answer of this very transfer, so it is moved out first and the item
    // holds a fresh one.
    std::exchange(transfer, {}).Abort();
    complate = transferring = due = false;
    // A later start, wait or stop raises `attempt`, and this timer then does nothing.
    const auto start = [this, current = ++attempt](Timer&, const TimerArgs&) {
        if (attempt == current && !isStop && !complate) due = true;
    };
    TimerManager::AddGameTimer(static_cast<float>(seconds), {this, start});
}

void DownloadItem::End(bool success) {
    // The flags are set before the listener runs, because it reads them.
    transferring = due = false;
    complate = true;
    successed = success;
    FireLoadCompleted();
}

// Nothing here takes isStop back, so StartDown does nothing from now on.
void DownloadItem::Stop() {
    isStop = true;
    ExecStop();
}

// Leaves isStop alone, so the item can be started again. The listener is called although
// `complate` and `successed` stay as they were.
void DownloadItem::ExecStop() {
    ++attempt;
    transferring = due = false;
    transfer.Abort();
    FireLoadCompleted();
}

void DownloadItem::FireLoadCompleted() {
    // Emptied before the call, so a listener that stops the item is not called twice. The item is
    // not touched afterwards.
    if (const Action action = std::exchange(LoadCompletedEvent, nullptr)) action(*this);
}

// --- Progress

void DownloadItem::Follow() {
    // Progress does not fall during a transfer; a new attempt sets it back in Transfer.
    if (transferring && transfer.Progress() > progress) SetProcess(transfer.Progress());
}

void DownloadItem::SetProcess(float value) {
    progress = value;
    if (userData) {
        userData->proc = value;
        // At 0.25 of 1000 bytes this is 250. While the size is unknown it stays 0.
        userData->currentSize = value * static_cast<float>(size);
    }
    if (LoadProcessEvent) LoadProcessEvent(*this);
}

void DownloadItem::GetContentSize(Action action) {
    // Not held in `transfer`, so StartDown does not abort it. The action runs after a failure too,
    // with `size` unchanged.
    HttpClient::Send(this, {.url = Address(), .method = HttpRequest::Method::Head},
                     [this, action](HttpResponse& response) {
                         if (response.Ok()) Hear(response);
                         if (action) action(*this);
                     });
}

CLASS_MEMBERS(DownloadItem, core::Object, name, url, savePath, retryTimes, priority, size, complate, successed, path,
              fileName, LoadCompletedEvent, LoadProcessEvent, PROPERTY(filePath), PROPERTY(process), StartDown,
              ForceTry, Stop, CheckIsDone,
              CONSTRUCTOR(std::string, std::string, std::string, int, int, EChuckTransferType), chunkedTransferType,
              autoDownloadSize, isForceWrite, isNeedDownloadThenComplated, userData, isStop, GetContentSize, Retry,
              ExecStop, FireLoadCompleted)

}  // namespace Resource
