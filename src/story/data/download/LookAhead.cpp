// Downloads that the reader does not notice: while they read, what the lines ahead need comes one file at a time.

#include <climits>
#include <filesystem>
#include <set>

#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/ArrivingBundle.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"

using DownState = DownloadData::DownState;

namespace {

engine::RoutineId lookAhead = 0;  // also while it waits for its next step

bool IsDue(const DownloadDataRef& record) {
    return record && record->state <= DownState::StartDown && DownloadDataExt::IsNeedDown(*record);
}

// The look-ahead tries for as long as the reader reads, and every error goes to the crash reporter.
void ReportUnknownSize(const std::string& url, const std::string& reason) {
    static std::set<std::string> reported;
    if (reported.insert(url).second) core::Log::Error("The size of {} is not known: {}", url, reason);
}

void ReportFailedTransfer(const HttpRequest& request, const HttpResponse& response,
                          const ZelGameDownLogic::FailedAction& fAction) {
    if (response.status == BookTransfer::kNotFound)
        core::Log::Error("下载DonwloadItem:  出现Http 404 Error: {}", request.url);
    else
        core::Log::Warning("下载下载DonwloadItem:  出现Http Error: {}", BookTransfer::ErrorOf(response));
    fAction(response.isTooLong ? BookTransfer::kTooLong : response.hasNoRoom ? 0 : response.status);
}

engine::Routine FetchAhead(DownloadDataRef record, BookTransfer::Bundle bundle) {
    const Resource::PartialFile part = bundle.Part();
    for (bool isBroken = false; !isBroken;) {
        std::int64_t before = 0;
        try {
            before = part.Begin(bundle.hash);
        } catch (const std::exception& error) {
            core::Log::Warning("{}", error.what());
        }
        std::optional<int> failure;
        engine::Routine transfer = ZelGameDownLogic::SyncCheckTransfer(part.Path(), record->downloadUrl(), {},
                                                                       [&failure](int code) { failure = code; });
        co_await std::move(transfer);
        if (!failure) {
            record->state = DownState::DownCompleted;
            bool installed = false;
            co_await BookTransfer::Install(bundle, installed);
            if (installed) break;
        }
        if (failure == 0 || part.Arrived() > before) {
            co_await engine::Seconds{ZelGameDownLogic::IntervalFailedDownloadTime};
        } else {
            if (failure == BookTransfer::kTooLong) part.Remove();
            bool listComes = false;
            co_await BookTransfer::AskForList(listComes);
            // The batch that needs it asks once more.
            isBroken = listComes;
            if (isBroken && bundle.hash == InstalledHash::kNone) ZelGameDownLogic::brokenFiles.insert(bundle.file);
            while (!listComes && record == ZelGameDownLogic::m_CurDownload) {
                co_await engine::Seconds{60};  // nobody waits for it
                co_await BookTransfer::AskForList(listComes);
            }
        }
        if (record != ZelGameDownLogic::m_CurDownload) break;  // the book has been left
    }
    co_await engine::Seconds{ZelGameDownLogic::IntervalSuccessDownloadTime};
    lookAhead = 0;
    if (record != ZelGameDownLogic::m_CurDownload) co_return;
    record->state = DownState::SaveSuccess;
    if (const auto next = record->action) next();
}

}  // namespace

void ZelGameDownLogic::StartSyncDownload() {
    const DownloadDataRef next = CaleNextDownloadRes(true);
    if (!next) return;
    // One that was interrupted goes first, unless it has arrived since.
    if (!m_CurDownload || (!lookAhead && !DownloadDataExt::IsNeedDown(*m_CurDownload))) m_CurDownload = next;
    StartSyncDown([] {
        m_CurDownload = nullptr;
        StartSyncDownload();
    });
}

DownloadDataRef ZelGameDownLogic::CaleNextDownloadRes(bool isUseJson) {
    const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    if (!node) return nullptr;
    if (isUseJson) {
        const ZelChapterData& chapter = *ZelDataManager::data;
        std::vector<ChapterDownloadRef> units = chapter.GetDownloadsByLine(node->line, INT_MAX);
        if (const auto always = chapter.GetDownloadItemsByKey(ChapterDownload::kAlwaysNeeded)) units.push_back(always);
        for (const ChapterDownloadRef& unit : units)
            for (const DownloadDataRef& each : unit->downloadItem())
                if (IsDue(each)) return each;
        return nullptr;
    }
    for (const auto& [line, list] : downloadKeyNameMap)
        if (const DownloadDataRef first = list && line >= node->line ? list->IsNeedDown() : nullptr; IsDue(first))
            return first;
    return nullptr;
}

void ZelGameDownLogic::StartSyncDown(Action continuation) {
    if (!m_CurDownload || !GameLogic::inGame || GameLogic::state != GameState::Run) return CancelSyncDownload();
    m_CurDownload->action = std::move(continuation);
    m_CurDownload->state = DownState::StartDown;
    RetrySyncDownload();
}

void ZelGameDownLogic::RetrySyncDownload() {
    core::Log::Info("RetrySyncDownload 1");
    if (lookAhead || !m_CurDownload) return;
    core::Log::Info("RetrySyncDownload 2");
    const std::string key = m_CurDownload->GetKey(),
                      file = GetSavePath(m_CurDownload->type, m_CurDownload->BundleName());
    if (m_CurDownload->state == DownState::Downing || file.empty()) return;
    core::Log::Info("RetrySyncDownload 3");
    m_CurDownload->state = DownState::Downing;
    lookAhead =
        CoroutineManager::StartCoroutine(FetchAhead(m_CurDownload, {file, key, ZelResourceManager::GetHash128(key)}));
}

void ZelGameDownLogic::CancelSyncDownload() {
    if (m_CurDownload) StopDownload();
}

void ZelGameDownLogic::StopDownload() {
    CoroutineManager::StopCoroutine(std::exchange(lookAhead, 0));
    if (!m_CurDownload) return;
    m_CurDownload->action = nullptr;
    m_CurDownload->state = DownState::Null;
}

// --- One file

engine::Routine ZelGameDownLogic::SyncCheckTransfer(std::string savePath, std::string downloadUrl, Action sAction,
                                                    FailedAction fAction) {
    HttpRequest request{.url = BookTransfer::AddressOf(downloadUrl), .method = HttpRequest::Method::Head};
    HttpResponse response;
    co_await BookTransfer::Request(request, response);
    if (!response.Ok() || response.length < 0) {
        ReportUnknownSize(request.url, response.Ok() ? "the server does not tell it" : BookTransfer::ErrorOf(response));
        co_return fAction(response.Ok() ? BookTransfer::kNoStatus : response.status);
    }

    std::error_code missing;
    const std::uintmax_t arrived = std::filesystem::file_size(savePath, missing);
    request.resumeAt = missing ? 0 : static_cast<std::int64_t>(arrived);
    if (request.resumeAt < response.length) {
        co_await BookTransfer::Room(savePath, response.length - request.resumeAt);
        request.method = HttpRequest::Method::Get;
        request.file = savePath;
        request.limitOf = &Resource::ArrivingBundle::MayHave;
        co_await BookTransfer::Request(request, response);
        if (response.hasNoRoom) co_await BookTransfer::Room(savePath, 0, true);
        if (!response.Ok()) co_return ReportFailedTransfer(request, response, fAction);
    }
    if (sAction) sAction();
}

engine::Routine ZelGameDownLogic::StartSyncDown(std::string savePath, std::string downloadUrl, Action sAction,
                                                FailedAction fAction) {
    const HttpRequest request{.url = BookTransfer::AddressOf(downloadUrl)};
    HttpResponse response;
    co_await BookTransfer::Request(request, response);
    if (!response.Ok()) co_return ReportFailedTransfer(request, response, fAction);
    if (!Resource::ResourceManager::SaveAssetsFile(savePath, response.body)) co_return fAction(BookTransfer::kNoStatus);
    if (sAction) sAction();
}
