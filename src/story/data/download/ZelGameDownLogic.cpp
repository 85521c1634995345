#include "story/data/download/ZelGameDownLogic.h"

#include "app/helpers/Singleton.h"
#include "app/start/MainLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/bundles/ResourceXmlData.h"
#include "resource/downloads/DownloadManager.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/download/BookTransfer.h"
#include "story/data/download/ZelBookEnumConst.h"
#include "story/player/GameLogic.h"

ZelGameDownLogic* ZelGameDownLogic::instance() {
    static ZelGameDownLogic one;
    return &one;
}

void ZelGameDownLogic::Init() {
    uiDownloadCache = {"stage",           "UIChapterCompleted", "UIFrameFront",  "InputChName",
                       "UIChapterReward", "NewsPaper",          "UIPhoneSocial", "UISelectModel"};
    Singletons::OnEnd([] {
        Exit();
        StopDownload();
        cachePath.clear();
    });
}

void ZelGameDownLogic::LoadInit() {
    const std::string& id = GameLogic::currentBookId;
    const ZelBookRef book = ZelBookManager::AddBook(id);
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

    const std::string address = fmt::format("{}/{}/{}/", MainLogic::downServerBookVersionPath(),
                                            ZelBookManager::bookDataPath, HttpClient::Escape(core::ToLower(id)));
    downBookUrl = address + Folder::book;
    downAudioUrl = address + Folder::audio;
    downBookCompareFileUrl = address + "info.xml";
    brokenFiles.clear();
    brokenBefore.clear();
    Reset(false);
}

void ZelGameDownLogic::Reset(bool) {
    StopDownload();
    Exit();
    MustNeedDownload();
}

void ZelGameDownLogic::Exit() {
    StopOpening();
    StopBatch();
    if (BookTransfer::AwaitsRoom()) StopDownload();  // for what nobody reads any more
    m_CurDownload = nullptr;                         // its file may still arrive, and nothing follows it
    downloadDict.clear();
    downloadKeyNameMap.clear();
    needDownloadList.clear();
    atlasDownloadCache.clear();
}

std::string ZelGameDownLogic::GetSavePath(DownLoadType type, const std::string& name) {
    try {
        return cachePath.empty() ? "" : core::Files::JoinPath(cachePath, ZelBookEnumConst::GetDownloadUrl(type, name));
    } catch (const std::invalid_argument&) {
        return {};
    }
}

bool ZelGameDownLogic::CheckABCorrect(const std::string& path) {
    try {
        if (core::Files::Exists(path)) Resource::ArrivingBundle::Check(path);
        return true;
    } catch (const std::exception& error) {
        core::Log::Warning("The bundle {} is not used: {}", path, error.what());
        return false;
    }
}

// Scripts cannot hold a routine, so for them it is started.
template <auto transfer>
static engine::RoutineId StartedForScript(std::string savePath, std::string downloadUrl,
                                          ZelGameDownLogic::Action sAction, ZelGameDownLogic::FailedAction fAction) {
    return CoroutineManager::StartCoroutine(transfer(savePath, downloadUrl, sAction, fAction));
}
using Transfer = engine::Routine (*)(std::string, std::string, ZelGameDownLogic::Action,
                                     ZelGameDownLogic::FailedAction);
constexpr Transfer kWholeFileTransfer = &ZelGameDownLogic::StartSyncDown;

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
              StartSyncDownload, CancelSyncDownload, StopDownload, CaleNextDownloadRes,
              OVERLOAD(StartSyncDown, void(Action)), RetrySyncDownload,
              NAMED(SyncCheckTransfer, &StartedForScript<&Self::SyncCheckTransfer>),
              NAMED(StartSyncDown, &StartedForScript<kWholeFileTransfer>))
