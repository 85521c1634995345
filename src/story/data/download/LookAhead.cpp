// Downloads that the reader does not notice: while they read, what the lines ahead need comes one file at a time.

#include <climits>

#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"

using DownState = DownloadData::DownState;

namespace {

// Holds the single running routine, 0 when there is none. RetrySyncDownload starts nothing while
// this is set, so one file at most comes ahead.
engine::RoutineId lookAhead = 0;  // also while it waits for its next step

// A null record is not due. The state test relies on the order in which DownState lists its
// values.
bool IsDue(const DownloadDataRef& record) {
    return record && record->state <= DownState::StartDown && DownloadDataExt::IsNeedDown(*record);
}

engine::Routine FetchAhead(DownloadDataRef record, BookTransfer::File file) {
    file.isAhead = true;
    // After Exit the record is no longer the current one, so a failure then ends the routine
    // instead of leaving it to try for a book that was left.
    file.onFailure = [record](const HttpResponse&) {
        record->state = DownState::StartDown;  // again
        if (record != ZelGameDownLogic::m_CurDownload) ZelGameDownLogic::StopDownload();
    };
    co_await BookTransfer::Fetch(std::vector(1, file));
    record->state = DownState::DownCompleted;
    co_await engine::Seconds{ZelGameDownLogic::IntervalSuccessDownloadTime};
    // Must be cleared before next() runs: that leads back to RetrySyncDownload, which returns at
    // once while a routine is set.
    lookAhead = 0;
    if (record != ZelGameDownLogic::m_CurDownload) co_return;
    record->state = DownState::SaveSuccess;
    // Called through a copy, because the chain it starts may replace or clear the record's action
    // while it is still running.
    if (const auto next = record->action) next();
}

}  // namespace

void ZelGameDownLogic::StartSyncDownload() {
    const DownloadDataRef next = CaleNextDownloadRes(true);
    if (!next) return;
    // One that was interrupted goes first, unless it has arrived since.
    if (!m_CurDownload || (!lookAhead && !DownloadDataExt::IsNeedDown(*m_CurDownload))) m_CurDownload = next;
    // The continuation clears the current record before searching again, so the chain picks a new
    // file each time and ends when nothing is due.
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
        // Appended last, so what the coming lines need is fetched before what the whole chapter
        // shares.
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

// Does nothing while a routine lives, without a current record, or when GetSavePath gave no place
// for the file.
void ZelGameDownLogic::RetrySyncDownload() {
    core::Log::Info("RetrySyncDownload 1");
    if (lookAhead || !m_CurDownload) return;
    core::Log::Info("RetrySyncDownload 2");
    const BookTransfer::File file = FileOf(*m_CurDownload);
    if (m_CurDownload->state == DownState::Downing || file.place.empty()) return;
    core::Log::Info("RetrySyncDownload 3");
    m_CurDownload->state = DownState::Downing;
    lookAhead = CoroutineManager::StartCoroutine(FetchAhead(m_CurDownload, file));
}

// With no current record, a file that Exit left on its way is allowed to arrive; StopDownload
// would end it.
void ZelGameDownLogic::CancelSyncDownload() {
    if (m_CurDownload) StopDownload();
}

void ZelGameDownLogic::StopDownload() {
    CoroutineManager::StopCoroutine(std::exchange(lookAhead, 0));
    if (!m_CurDownload) return;
    m_CurDownload->action = nullptr;
    m_CurDownload->state = DownState::Null;
}
