#include "story/data/download/BookTransfer.h"

#include "app/start/MainLogic.h"
#include "core/Disk.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Workers.h"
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

// Lives in the frame of a routine, so that the answer finds nobody once that has been stopped.
struct Awaited : core::Handled {
    ~Awaited() override { transfer.Abort(); }
    HttpTransfer transfer;
    bool done = false;
    const engine::Condition isDone = [this] { return done; };
};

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

engine::Routine BookTransfer::Request(HttpRequest request, HttpResponse& response) {
    Awaited answer;
    answer.transfer = HttpClient::Send(&answer, std::move(request), [&](HttpResponse& given) {
        response = std::move(given);
        answer.done = true;
    });
    co_await engine::Until{answer.isDone};
}

engine::Routine BookTransfer::Room(std::string file, std::int64_t bytes, bool wasRefused) {
    constexpr engine::Seconds kBetweenLooks{1}, kUnexplained{10};
    if (!wasRefused && HasRoom(file, bytes)) co_return;
    struct Wait {  // also ends when the routine is stopped
        Wait() { ++roomless; }
        ~Wait() { --roomless; }
    } const wait;
    if (HasRoom(file, bytes)) co_await kUnexplained;
    while (!HasRoom(file, bytes)) co_await kBetweenLooks;
}

std::string BookTransfer::ErrorOf(const HttpResponse& response) {
    return response.Ok() || !response.error.empty() ? response.error : fmt::format("HTTP {}", response.status);
}

engine::Routine BookTransfer::Install(Bundle bundle, bool& installed) {
    Awaited check;
    engine::Engine::Get().workers->Run<bool>(
        &check, [file = bundle.Part().Path()] { return ZelGameDownLogic::CheckABCorrect(file); },
        [&](bool correct) {
            installed = correct;
            check.done = true;
        });
    co_await engine::Until{check.isDone};
    try {
        if (installed) bundle.Part().TakePlace();
    } catch (const std::exception& error) {
        core::Log::Warning("{}", error.what());
        installed = false;
    }
    bundle.Part().Remove();
    if (installed)
        Record(bundle);
    else
        InstalledHash::Forget(bundle.key);
}

void BookTransfer::Record(const Bundle& bundle) {
    InstalledHash::RecordFile(bundle.key, bundle.file, bundle.hash);
    ZelResourceManager::FileReplaced(bundle.file);
    ZelGameAudioLogic::FileArrived(bundle.file);
}

engine::Routine BookTransfer::AskForList(bool& comes) {
    const HttpRequest request{.url = ZelGameDownLogic::downBookCompareFileUrl, .limit = kLargestList};
    HttpResponse response;
    co_await Request(request, response);
    comes = response.Ok() && ZelResourceManager::ReadList(response.body);
    if (!comes) co_await kPause;
}
