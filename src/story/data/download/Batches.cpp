// Downloads that the reader waits for.

#include <climits>

#include "app/time/CoroutineManager.h"
#include "app/time/VexTimer.h"
#include "core/Log.h"
#include "net/NetManager.h"
#include "resource/bundles/ResourceXmlData.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/characters/CharacterData.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"

namespace {

constexpr int kLinesBehind = 20, kLinesAhead = 120;
constexpr float kBatchBegins = 0.15f, kBatchEnds = 0.9f;  // on the progress bar

// The routine of the running batch; 0 when there is none.
engine::RoutineId batch = 0;

// Both parameters are taken by value because the routine outlives the call that starts it, and
// references would dangle after the first wait.
engine::Routine RunBatch(std::vector<BookTransfer::File> files, ZelGameDownLogic::BatchAction callback) {
    if (files.empty())
        co_await engine::EndOfFrame{};
    else
        co_await BookTransfer::Fetch(std::move(files));
    batch = 0;  // nobody hears of an error in a routine that was stopped
    // With batch already 0, this clears the counters without stopping the routine it is called
    // from. The callback comes last because it may start another batch, whose state would
    // otherwise be wiped here.
    ZelGameDownLogic::StopBatch();
    callback(true);
}

// The records of a batch, each key once. Each is looked at once, too, and joins the table if it is not there yet.
class Selection {
public:
    void Add(const DownloadDataRef& record, bool evenWhenThere = false) {
        if (!record || !seen.insert(record->GetKey()).second) return;
        // evenWhenThere takes a record without asking whether it is needed. The key is already in
        // seen, so a record turned down once stays out, even if it is offered again with the flag.
        if (!evenWhenThere && !DownloadDataExt::IsNeedDown(*record)) return;
        ZelGameDownLogic::AddDownloadList(record);
        records.push_back(record);
    }
    void Add(const ZelGameDownLogic::Records& several) {
        for (const DownloadDataRef& each : several) Add(each);
    }

    // What a reader who returns to the middle of a chapter finds on the screen.
    void AddCurrentSceneDownload() {
        for (const auto& [view, scene] : ZelGameSceneLogic::sceneDataMonoDict)
            if (scene && scene->data)
                Add(std::make_shared<DownloadData>(DownLoadType::background, scene->data->backgroundName));
    }
    void AddCurrentCharacterDownload() {
        // On any stage other than a phone nothing is added here.
        if (const auto* const phone = core::As<ZelPhoneStage>(ZelGameJLogic::stage.get())) {
            Add(ZelGameDownLogic::AddDownloadCurrentCharacter(phone->selfCharacterName, 0));
            Add(ZelGameDownLogic::AddDownloadCurrentCharacter(phone->targetCharacterName, 0));
        }
    }

    void AddAround(int line, int units) {
        const ZelChapterData& chapter = *ZelDataManager::data;
        std::vector<ChapterDownloadRef> ahead = chapter.GetDownloadsByLine(line, units);
        if (const auto always = chapter.GetDownloadItemsByKey(ChapterDownload::kAlwaysNeeded)) ahead.push_back(always);
        // 64 bits keep the sum from overflowing for a line near the top of int.
        std::int64_t reach = std::int64_t{line} + kLinesAhead;
        for (const ChapterDownloadRef& unit : ahead) {
            Add(unit->downloadItem());
            reach = std::max<std::int64_t>(reach, unit->endLine);
        }

        std::set<std::string> figures;
        for (const auto& each : ZelGameDownLogic::RecordsOfLines(std::int64_t{line} - kLinesBehind + 1, reach - 1)) {
            using enum DownloadData::DownLoadType;
            if (each->type == character || each->type == atlas || each->type == profab) Add(each);
            // The name is kept even when Add turned the record down, since the figure's present
            // hair or clothes may still be lacking.
            if (each->type == character) figures.insert(each->name);
        }
        // They may have changed since the chapter was parsed.
        for (const std::string& name : figures) {
            const auto stored = ZelGameCharacterLogic::GetCharacterDataByName(name, false);
            if (!stored || !stored->currentCharacter) continue;
            Add(ZelGameDownLogic::CreateDownloadData(name, "hair", stored->currentCharacter->hair));
            Add(ZelGameDownLogic::CreateDownloadData(name, "clothes", stored->currentCharacter->clothes));
        }
    }

    // "game.down" asks again until the figures of its whole unit are there, however far they stand from its line.
    void AddFiguresOfUnit(int line) {
        const ChapterDownloadRef unit = ZelDataManager::data->GetDownloadItemsByLine(line);
        if (!unit) return;
        for (const DownloadDataRef& each : ZelGameDownLogic::RecordsOfLines(unit->startLine, unit->endLine))
            if (each->type == DownLoadType::character) Add(each);
    }

    void Fetch(const ZelGameDownLogic::BatchAction& callback, bool isGame) const {
        // With nothing to fetch, or with local data, an empty batch runs instead, so the callback
        // still arrives through RunBatch.
        if (!records.empty() && !GameLogic::useLocalData)
            return ZelGameDownLogic::DownLoadHanle(records, callback, isGame);
        VexTimer::Remove("loadgame2");
        if (!isGame) VexTimer::Remove("downloadtime");
        // An empty batch has no sizes from which UpdateProcess could compute progress, so the bar
        // is put at its end value here.
        GameLogic::process = kBatchEnds;
        ZelGameDownLogic::DownLoadHanle({}, callback, isGame);
    }

    int Count() const { return static_cast<int>(records.size()); }

private:
    std::set<std::string> seen;
    ZelGameDownLogic::Records records;
};

}  // namespace

// --- What goes into a batch

void ZelGameDownLogic::LoadGameStartDownJson(int num, BatchAction callback) {
    GameLogic::AddLoadGameTimeTick("LoadGameStartDownJson");
    NetManager::SendStaticLoadBook(ELoadBookProcess::LoadGameStartDownJson, true);
    Selection selection;
    if (GameLogic::onlyTextRead) {
        // The loop runs over a copy because Add may put records into downloadDict, which could
        // upset an iteration over the table itself.
        for (const auto& [key, record] : core::OrderedMap(downloadDict)) selection.Add(record);
    } else {
        selection.AddCurrentSceneDownload();
        selection.AddCurrentCharacterDownload();
        const ZelJDNodeRef node = ZelGameJLogic::NodeToStartAt(GameLogic::currentKey);
        if (node) selection.AddAround(node->line, num);
        if (node && num == 1) selection.AddFiguresOfUnit(node->line);
    }
    selection.Fetch(callback, false);
}

void ZelGameDownLogic::StartDownInGame(float process, BatchAction callback) {
    Selection selection;
    selection.AddCurrentSceneDownload();
    selection.AddCurrentCharacterDownload();
    if (process == 1) {
        for (const DownloadDataRef& each : RecordsOfLines(INT_MIN, INT_MAX)) selection.Add(each, true);
    } else if (const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(GameLogic::currentKey)) {
        // The share is a number of records: 220 in the table, 20 of them for the interface, and a
        // process of 0.25 give 50. Signed sizes keep the difference from wrapping below zero.
        const auto share = static_cast<float>(std::ssize(downloadDict) - std::ssize(uiDownloadCache)) * process;
        for (const DownloadDataRef& each : RecordsOfLines(node->line, INT_MAX))
            if (static_cast<float>(selection.Count()) <= std::trunc(share)) selection.Add(each);
    }
    selection.Fetch(callback, true);
}

void ZelGameDownLogic::StartDownLoadUnit(DownLoadType type, const std::string& name, BatchAction callback) {
    if (const DownloadDataRef record = GetDownloadData(type, name)) return DownLoadHanle({record}, callback, true);
    // Without a record the callback runs at once, inside this call, and a batch in progress is
    // left running.
    callback(true);
}

// --- Running one

void ZelGameDownLogic::DownLoadHanle(const Records& items, BatchAction callback, bool) {
    // Only one batch runs at a time. The one that is replaced is stopped where it waits, and its
    // callback does not come.
    StopBatch();
    CancelSyncDownload();  // it might write into the same file
    core::Log::Info(" 需要 Count: {}", items.size());
    std::vector<BookTransfer::File> files;
    std::set<std::string> keys;
    for (const DownloadDataRef& each : items) {
        if (!each || !keys.insert(each->GetKey()).second) continue;
        BookTransfer::File file = FileOf(*each);
        if (file.place.empty()) {
            core::Log::Error("\"{}\" is not downloaded: it would not lie in the book's folder", file.url);
            continue;
        }
        file.prepare = [](Resource::DownloadItem& item) {
            const auto record =
                needDownLoadADList.emplace_back(std::make_shared<Resource::AssetData>("", 0, item.name, "", 0));
            item.userData = record;
            // The event must be set before GetContentSize is given it. It holds its own share of
            // the record, so an answer that comes after StopBatch has emptied the list still
            // writes to a live object.
            item.LoadProcessEvent = [record](const Resource::DownloadItem& asked) {
                record->size = static_cast<double>(asked.size);
            };
            item.GetContentSize(item.LoadProcessEvent);
        };
        file.onFailure = [](const HttpResponse&) { ++failedCount; };
        files.push_back(std::move(file));
    }
    batch = CoroutineManager::StartCoroutine(RunBatch(std::move(files), std::move(callback)));
}

void ZelGameDownLogic::BeginSection() {
    brokenBefore.merge(brokenFiles);
    // merge leaves behind the entries that brokenBefore already has, so the rest has to be
    // cleared.
    brokenFiles.clear();
}

void ZelGameDownLogic::StopBatch() {
    // batch is set to 0 before the routine is stopped. When RunBatch calls this at its end, the id
    // is 0 already.
    CoroutineManager::StopCoroutine(std::exchange(batch, 0));
    m_DownloadManager = nullptr;
    needDownLoadADList.clear();
    downLoadCountSize = 0;
    failedCount = 0;
}

void ZelGameDownLogic::UpdateProcess() {
    float arrived = downLoadCountSize = 0;
    for (const auto& each : needDownLoadADList) {
        arrived += each->currentSize;
        downLoadCountSize += static_cast<float>(each->size);
    }
    // Until a size is known the total is 0, so this return also guards the division below.
    if (!m_DownloadManager || downLoadCountSize <= 0) return;
    // With 50 of 100 arrived the bar stands at 0.525. The cap matters while some sizes are still
    // unknown, when more may have arrived than the total says.
    GameLogic::process = std::min(kBatchEnds, std::lerp(kBatchBegins, kBatchEnds, arrived / downLoadCountSize));
}

void ZelGameDownLogic::TryDownLoadCurrent() {
    // What opens the book is small. Each tap would only put its answer off.
    if (batch && m_DownloadManager) m_DownloadManager->TryCurrentTask();
}
