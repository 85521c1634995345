/*
 * Keeps the places and addresses of the open book and clears the download state between books.
 * LoadInit fills the paths first and then calls Reset, which stops what is running, empties the
 * tables and prepares them anew through MustNeedDownload. GetSavePath and FileOf build on those
 * paths to turn a record into something BookTransfer can fetch, so they give no usable place until
 * a book is open. Scripts have a separate way at the end, which uses a queue of its own and leaves
 * the tables alone.
 */
#include "story/data/download/ZelGameDownLogic.h"

#include <filesystem>

#include "app/helpers/Singleton.h"
#include "app/start/MainLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "resource/ResourceManager.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/bundles/ResourceXmlData.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/player/GameLogic.h"

ZelGameDownLogic* ZelGameDownLogic::instance() {
    static ZelGameDownLogic one;
    return &one;
}

void ZelGameDownLogic::Init() {
    uiDownloadCache = {"stage",           "UIChapterCompleted", "UIFrameFront",  "InputChName",
                       "UIChapterReward", "NewsPaper",          "UIPhoneSocial", "UISelectModel"};
    // Exit spares a look-ahead file that is on its way, so StopDownload follows to end that too.
    // With cachePath empty, GetSavePath gives no place any more.
    Singletons::OnEnd([] {
        Exit();
        StopDownload();
        cachePath.clear();
    });
}

void ZelGameDownLogic::LoadInit() {
    const std::string& id = GameLogic::currentBookId;
    const ZelBookRef book = ZelBookManager::AddBook(id);
    // Init comes before cachePath is read from the book, since every path below is built on it.
    book->Init();
    cachePath = book->cachePath;
    preViewCachePath = core::Files::Join(ZelBookManager::bookPreViewPathFolder, id);

    using Folder = ZelBookEnumConst;
    bookPath = cachePath + '/' + Folder::book;
    audioPath = cachePath + '/' + Folder::audio;
    atlasPath = cachePath + '/' + Folder::atlas;
    prefabPath = cachePath + '/' + Folder::prefab;
    effectPath = cachePath + '/' + Folder::effect;
    backgroundPath = cachePath + '/' + Folder::background;
    characterPath = cachePath + '/' + Folder::character;
    characterExtPath = cachePath + '/' + Folder::characterext;
    uiPath = cachePath + '/' + Folder::ui;
    previewCharacterPath = preViewCachePath + '/' + Folder::character;
    previewBackGroundPath = preViewCachePath + '/' + Folder::background;

    // The server's folder is the id in lower case, escaped for use in an address.
    const std::string address = fmt::format("{}/{}/{}/", MainLogic::downServerBookVersionPath(),
                                            ZelBookManager::bookDataPath, HttpClient::Escape(core::ToLower(id)));
    downBookUrl = address + Folder::book;
    downAudioUrl = address + Folder::audio;
    downBookCompareFileUrl = address + "info.xml";
    // Both sets hold paths of files, which mean nothing for another book.
    brokenFiles.clear();
    brokenBefore.clear();
    Reset(false);
}

void ZelGameDownLogic::Reset(bool) {
    // Has to precede Exit, which would drop the current record but let its running transfer go on.
    StopDownload();
    Exit();
    MustNeedDownload();
}

void ZelGameDownLogic::Exit() {
    StopOpening();
    StopBatch();
    // A record that waits is reset with its action removed. One in state Downing keeps its
    // routine, and FetchAhead later sees that it is no longer current and calls nothing.
    if (m_CurDownload && m_CurDownload->state != DownloadData::DownState::Downing) StopDownload();
    m_CurDownload = nullptr;  // its file may still arrive, and nothing follows it
    downloadDict.clear();
    downloadKeyNameMap.clear();
    needDownloadList.clear();
    atlasDownloadCache.clear();
}

// The empty string stands both for no open book and for a name that JoinPath refuses, so callers
// test for it before they fetch, as RetrySyncDownload does.
std::string ZelGameDownLogic::GetSavePath(DownLoadType type, const std::string& name) {
    try {
        return cachePath.empty() ? "" : core::Files::JoinPath(cachePath, ZelBookEnumConst::GetDownloadUrl(type, name));
    } catch (const std::invalid_argument&) {
        return {};
    }
}

// The place comes from the bundle's name and the hash from its key. An empty place is passed on as
// it is.
BookTransfer::File ZelGameDownLogic::FileOf(const DownloadData& record) {
    const std::string key = record.GetKey();
    return {GetSavePath(record.type, record.BundleName()), BookTransfer::AddressOf(record.downloadUrl()), key,
            ZelResourceManager::GetHash128(key)};
}

// Any exception from the check, whatever its type, becomes false and a line in the log. Since a
// missing file passes, a caller that needs the file also asks whether it exists, as
// DownloadBookByWeb does.
bool ZelGameDownLogic::CheckABCorrect(const std::string& path) {
    try {
        if (core::Files::Exists(path)) Resource::ArrivingBundle::Check(path);
        return true;
    } catch (const std::exception& error) {
        core::Log::Warning("The bundle {} is not used: {}", path, error.what());
        return false;
    }
}

// For scripts: one attempt to bring a bundle of the book into any file of the folder of downloads.
template <Resource::EChuckTransferType type>
static engine::RoutineId Transfer(const std::string& savePath, const std::string& downloadUrl,
                                  ZelGameDownLogic::Action sAction, core::Delegate<void(int code)> fAction) {
    constexpr int kNotSaved = 1000;  // in place of a status
    // Worked out from the text of the two paths alone, so the file need not exist yet. With
    // downloads in /data/app, /data/app/books/x becomes books/x.
    const std::string place =
        std::filesystem::path(savePath).lexically_relative(Resource::ResourceManager::PersistentPath());
    const core::Ref<Resource::DownloadManager> queue = Resource::DownloadManager::AddDownLoadManager();
    const auto item = queue->AddDownloadItemByUrl(savePath, BookTransfer::AddressOf(downloadUrl), place);
    item->chunkedTransferType = type;
    // No retries, so the script learns of the first failure and decides for itself. Like the chunk
    // setting, this is set before the queue starts.
    item->retryTimes = 0;
    // The callback holds a reference to the queue, which keeps it alive until it is done and
    // removes itself.
    queue->downloadCompletedAction = [queue] { queue->Remove(); };
    queue->StartDownLoad();
    // The routine waits until the item is finished, well or not, and its captures keep the item
    // alive until then.
    return CoroutineManager::StartCoroutine([item] { return item->complate; },
                                            [item, sAction, fAction] {
                                                // A good answer whose file could not be put in place
                                                // reports 1000, while a failed request reports its
                                                // own status, such as 404.
                                                if (!item->successed)
                                                    return fAction(item->answer.Ok() ? kNotSaved : item->answer.status);
                                                if (sAction) sAction();
                                            });
}

// Both instances of Transfer are listed here and differ only in the chunk setting. The name
// StartSyncDown stands for the look-ahead's method as well as for the transfer without chunks.
CLASS_MEMBERS(ZelGameDownLogic, core::Object, PROPERTY(instance), Init, LoadInit, Reset, Exit, cachePath, bookPath,
              audioPath, atlasPath, prefabPath, effectPath, backgroundPath, characterPath, characterExtPath, uiPath,
              preViewCachePath, previewCharacterPath, previewBackGroundPath, downBookUrl, downAudioUrl,
              downBookCompareFileUrl, GetSavePath, CheckABCorrect, DownLoadBookChapter, DownloadBookCompareFile,
              DownloadBookInfo, GetChapterContent, uiDownloadCache, atlasDownloadCache, prefabDownloadCache,
              downloadDict, downloadKeyNameMap, MustNeedDownload, AddDownloadListByNode,
              OVERLOAD(AddDownloadList, void(const DownloadDataRef&)),
              OVERLOAD(AddDownloadList, void(DownLoadType, const std::string&, int)), AddDownloadKeyMap,
              AddDownloadCharacterByPartValue, OVERLOAD(AddDownloadCurrentCharacter, Records(const std::string&, int)),
              OVERLOAD(AddDownloadCurrentCharacter, void(const std::string&, int, Records&)), GetDownloadData,
              CreateDownloadData, LoadGameStartDownJson, StartDownInGame, StartDownLoadUnit, PreViewGameStartDown,
              DownLoadHanle, UpdateProcess, TryDownLoadCurrent, m_DownloadManager, needDownLoadADList,
              downLoadCountSize, failedCount, needDownloadList, CheckUseRes, CheckNeedDownload, AddDownloadDD,
              CheckSectionUseRes, IntervalSuccessDownloadTime, IntervalFailedDownloadTime, m_CurDownload,
              StartSyncDownload, CancelSyncDownload, StopDownload, CaleNextDownloadRes, StartSyncDown,
              RetrySyncDownload, NAMED(SyncCheckTransfer, &Transfer<Resource::EChuckTransferType::Yes>),
              NAMED(StartSyncDown, &Transfer<Resource::EChuckTransferType::No>))
