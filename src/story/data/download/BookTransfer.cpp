/*
 * Brings a batch of a book's files onto the device through one download queue and repeats failed
 * attempts until each file has come or is given up. `Fetch` looks once per frame and acts when all
 * files still missing have failed: it waits for room, reads the book's list anew, drops what has
 * used up its patience and restarts the rest. `Judge` turns an answer into the pause and patience
 * behind those decisions. The batch must not be empty, because its first file speaks for all of
 * it.
 */
#include "story/data/download/BookTransfer.h"

#include <cmath>
#include <limits>

#include "app/start/MainLogic.h"
#include "core/Disk.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "resource/ResourceManager.h"
#include "resource/downloads/ContentAddress.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/scene/ZelGameAudioLogic.h"

namespace {

bool HasRoom(const std::string& file, std::int64_t bytes) {
    try {
        core::Disk::CheckRoom(file, static_cast<std::uint64_t>(bytes));
        return true;
    } catch (const core::Disk::Full&) {
        return false;
    }
}

constexpr int kParallelTransfers = 3;
constexpr double kSoon = 0.5, kLater = 5, kSeldom = 60;     // seconds between attempts
constexpr double kWhileWrong = 10, kWhileUnanswered = 100;  // seconds of attempts

// What it means that an answer did not bring what was asked for.
struct Verdict {
    double pause, patience;
};

// The order counts: missing room is looked at before the status, and a status below 300 means a
// broken line only because `Ok()` was ruled out before. So 503 gives a pause of 5 and a patience
// of 100, 403 gives 5 and 10, 404 gives 5 and 0.
Verdict Judge(const HttpResponse& answer) {
    constexpr int kNotFound = 404, kTimeout = 408, kTooMany = 429, kInTrouble = 500;
    const int status = answer.status;
    // `Fetch` waits for room only for files without a usable copy, so patience 0 lets a file that
    // has one keep it at once.
    if (answer.hasNoRoom) return {kLater, 0};
    if (answer.Ok() || answer.isTooLong) return {kLater, kWhileWrong};  // something else came
    if (status < 300) return {kSoon, kWhileUnanswered};                 // the line broke, and may be back by now
    if (status == kTimeout || status == kTooMany || status >= kInTrouble) return {kLater, kWhileUnanswered};
    return {kLater, status == kNotFound ? 0 : kWhileWrong};
}

}  // namespace

std::string BookTransfer::PathOf(const std::string& contentPath) {
    return fmt::format("{}/{}/{}", ZelBookManager::bookDataPath, GameLogic::currentBookId, contentPath);
}

std::string BookTransfer::AddressOf(const std::string& contentPath) {
    return MainLogic::downServerBookVersionPath() + '/' + Escaped(PathOf(contentPath));
}

std::string BookTransfer::Escaped(std::string_view path) {
    std::string escaped;
    for (std::size_t slash; (slash = path.find('/')) != path.npos; path.remove_prefix(slash + 1))
        escaped += HttpClient::Escape(path.substr(0, slash)) + '/';
    return escaped + HttpClient::Escape(path);
}

engine::Routine BookTransfer::Room(std::string file, std::int64_t bytes) {
    constexpr engine::Seconds kBetweenLooks{1}, kUnexplained{10};
    struct Wait {  // also ends when the routine is stopped
        Wait() { ++roomless; }
        ~Wait() { --roomless; }
    } const wait;
    // The check finds room although a write was refused, so looking again would end the wait
    // immediately, and `Fetch`, which restarts without a pause after this, would run into the same
    // refusal over and over.
    if (HasRoom(file, bytes)) co_await kUnexplained;
    while (!HasRoom(file, bytes)) co_await kBetweenLooks;
}

double BookTransfer::PauseAfter(const HttpResponse& answer, int failures, bool isAhead) {
    constexpr double kGrowth = 1.1;  // no server is flooded, and nobody waits much longer than the trouble lasts
    const double pause = Judge(answer).pause;
    // After a broken line the pause grows from 0.5 by a tenth per failure: 0.55 at 1, about 1.3 at
    // 10, and 5 from 25 on. Where the verdict's pause is 5, both bounds are equal and it stays 5.
    // The verdict's pause must not exceed `kLater`, or the clamp is undefined.
    return isAhead && pause > kSoon ? kSeldom : std::clamp(kSoon * std::pow(kGrowth, failures), pause, kLater);
}

double BookTransfer::PatienceWith(const File& file) {
    if (file.isNeeded) return std::numeric_limits<double>::infinity();
    const auto [pause, patience] = Judge(file.item->answer);
    if (ZelGameDownLogic::brokenBefore.contains(file.place) || (file.isAhead && pause > kSoon)) return 0;
    return InstalledHash::HasUsableFile(file.place) ? std::min(patience, kWhileWrong) : patience;
}

// Decides and also acts: the item is stopped, and the place usually goes into `brokenFiles`, after
// which `IsNeedDown` no longer asks for it. With a patience of 0 this happens in the first round,
// when `waited` is still 0.
bool BookTransfer::IsGivenUp(const File& file, double waited) {
    if (waited < PatienceWith(file)) return false;
    file.item->Stop();
    // What the look-ahead lacks, the batch that needs it asks for once more, if it is listed.
    if (!file.isAhead || file.hash == InstalledHash::kNone) ZelGameDownLogic::brokenFiles.insert(file.place);
    return true;
}

void BookTransfer::File::AddTo(Resource::DownloadManager& queue) {
    // The queue takes paths relative to the persistent folder; the 1 skips the slash, so `place`
    // has to lie below that folder.
    const std::size_t root = Resource::ResourceManager::PersistentPath().size() + 1;
    item = queue.AddDownloadItemByUrl(key, url, place.substr(root));
    item->retryTimes = 0;                      // `Fetch` tries again,
    item->isNeedDownloadThenComplated = true;  // and it keeps its place until then
    item->autoDownloadSize = 0;                // on a bad line, each attempt brings more of it
    item->isBundle = !hash.empty();
    if (hash != InstalledHash::kNone) item->edition = hash;
    item->DownloadTempFileCheckCorrect = &ZelGameDownLogic::CheckABCorrect;
    if (prepare) prepare(*item);
}

// Serves `Fetch` as the condition for erasing, so each arrival is recorded once. An empty hash
// marks a file that is no bundle and leaves no record.
bool BookTransfer::File::HasCome() const {
    if (item->successed && !hash.empty()) {
        InstalledHash::RecordFile(key, place, hash);
        ZelResourceManager::FileReplaced(place);
        ZelGameAudioLogic::FileArrived(place);
    }
    return item->successed;
}

engine::Routine BookTransfer::Fetch(std::vector<File> files) {
    const core::Ref<Resource::DownloadManager> queue = Resource::DownloadManager::AddDownLoadManager();
    // A `shared_ptr` calls its deleter even for a null pointer, so the queue is removed however
    // the routine ends, also when it is stopped halfway.
    const std::shared_ptr<void> end(nullptr, [queue](void*) {  // with this routine
        if (queue) queue->Remove();
    });
    if (!files[0].isAhead) ZelGameDownLogic::m_DownloadManager = queue;
    queue->maxLoading = kParallelTransfers;
    for (File& each : files) each.AddTo(*queue);
    queue->StartDownLoad();

    const engine::Time& time = engine::Engine::Get().time;
    int failures = 0;          // in a row, by a fault of these files
    double failed = 0;         // when the last attempt has
    std::int64_t arrived = 0;  // of them, by then
    for (double waited = 0;;) {
        co_await engine::NextFrame{};
        std::erase_if(files, std::mem_fn(&File::HasCome));
        if (files.empty()) co_return;
        if (!std::ranges::all_of(files, &File::HasFailed)) continue;

        std::int64_t room = 0, came = 0;
        for (const File& each : files) {
            came += each.item->furthest;
            const HttpResponse& answer = each.item->answer;
            if (each.onFailure) each.onFailure(answer);
            const bool isFull = answer.hasNoRoom || (each.isNeeded && each.item->isUnsaved);
            // At least 1 byte is counted, because a size of 0 would leave `room` at 0 and the full
            // device would pass for a fault of the files.
            if (isFull && !InstalledHash::HasUsableFile(each.place)) room += std::max<std::int64_t>(1, each.item->size);
        }
        bool isTheirFault = room == 0;
        if (room > 0) co_await Room(files[0].place, room);
        if (isTheirFault && !files[0].isNeeded) co_await AwaitList(files[0].isAhead, isTheirFault);
        // The exchange stands first so that `arrived` is brought up to date even when the files
        // are not at fault.
        if (std::exchange(arrived, came) != came || !isTheirFault) failures = 0;  // what comes slowly comes, too
        if (!std::ranges::all_of(files, &File::HasFailed)) continue;  // meanwhile, the reader has asked to try again
        if (isTheirFault) {
            // The first failure in a row only sets the starting time; later ones add what has
            // passed since. With failures at 0, 6 and 12 seconds, `waited` is 0, 6 and 12, and a
            // patience of 10 ends in the third round.
            if (failures++ > 0) waited += time.app - failed;
            failed = time.app;
            std::erase_if(files, [waited](const File& each) { return IsGivenUp(each, waited); });
        }
        for (const File& each : files)
            each.item->StartLater(isTheirFault ? PauseAfter(each.item->answer, failures, each.isAhead) : 0);
    }
}

engine::Routine BookTransfer::AwaitList(bool isAhead, bool& atOnce) {
    // `atOnce` is the caller's `isTheirFault`. It stays true only if the first attempt brings a
    // readable list, which shows that the server can be reached and the files themselves are the
    // trouble.
    for (int failures = 0;; ++failures, atOnce = false) {
        HttpResponse list;
        co_await AskForList(list);
        if (list.Ok() && ZelResourceManager::ReadList(list.body)) co_return;
        co_await engine::Seconds{PauseAfter(list, failures, isAhead)};
    }
}

engine::Routine BookTransfer::AskForList(HttpResponse& list) {
    constexpr std::int64_t kLargest = 1 << 20;  // some 70 bytes for each file
    core::Handled asking;                       // nobody hears the answer once this routine has ended
    const HttpTransfer transfer = HttpClient::Send(
        &asking, {.url = Resource::NewestAddress(ZelGameDownLogic::downBookCompareFileUrl), .limit = kLargest},
        [&list](HttpResponse& answer) { list = std::move(answer); });
    const engine::Condition hasEnded = [&transfer] { return !transfer.Running(); };
    co_await engine::Until{hasEnded};
}

std::string BookTransfer::ErrorOf(const HttpResponse& response) {
    return response.Ok() || !response.error.empty() ? response.error : fmt::format("HTTP {}", response.status);
}
