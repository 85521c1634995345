#pragma once

// Brings what a chapter needs onto the device, in the order in which it is needed:
//
//     1. the chapter's file, unless the device has it                        Opening.cpp
//     2. the book's info.xml, always: it names the hash of every bundle
//     3. the bundle "book", when its hash has changed
//     4. a batch with what the first lines show                              ChapterResources.cpp, Batches.cpp
//     5. while the reader reads, the rest, one file at a time                LookAhead.cpp
//     6. a batch at any node for which the look-ahead came too late          NodeChecks.cpp
//
// The session calls each step and is called back. A file takes its place only when all of it has been checked, and its
// hash is recorded only then.

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "core/OrderedMap.h"
#include "engine/scene/Routine.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/download/BookTransfer.h"

namespace Resource {
class AssetData;
}

class ZelGameDownLogic : public core::Object {
    CLASS_TYPE(ZelGameDownLogic)

public:
    using Action = std::function<void()>;
    using BatchAction = core::Delegate<void(bool successed)>;  // true: the story can go on
    using Records = std::vector<DownloadDataRef>;

    static ZelGameDownLogic* instance();
    static void Init();
    static void LoadInit();  // for the session's book; throws when its id is no name of a folder
    static void Reset(bool inGame);
    static void Exit();  // nobody is called back afterwards

    // --- Where the open book lies. `bookPath` and `audioPath` are files, the others folders.
    // Scripts alone use `atlasPath` to `uiPath`, and `downAudioUrl`.
    static inline std::string cachePath, bookPath, audioPath, atlasPath, prefabPath, effectPath, backgroundPath,
        characterPath, characterExtPath, uiPath;
    static inline std::string preViewCachePath, previewCharacterPath, previewBackGroundPath;
    static inline std::string downBookUrl, downAudioUrl, downBookCompareFileUrl;
    // The file of a bundle. Empty when the name would lead out of the book's folder.
    static std::string GetSavePath(DownLoadType type, const std::string& name);
    static BookTransfer::File FileOf(const DownloadData& record);
    // Whether every byte of the file is as it was packed; also true when there is no file. Any thread may ask.
    static bool CheckABCorrect(const std::string& path);
    // Files in whose place something else came, or nothing. The story does without them, or with the copy of an earlier
    // edition. Each section asks once more for those that info.xml lists, the first one when the story has begun.
    static inline std::set<std::string> brokenFiles, brokenBefore;
    static void BeginSection();

    // --- Opening a book. Each of these tries again until it succeeds or the book is left.
    static void DownLoadBookChapter(Action action);  // hands the file to GameLogic::SetChapterString first
    static void DownloadBookCompareFile();           // ends in GameLogic::DownloadBookCompareFileCompleted
    static void DownloadBookInfo();                  // ends in the event Res_BookLoaded
    // Has the developers' service turn story text into a chapter.
    static void GetChapterContent(const std::string& content,
                                  core::Delegate<void(const std::string& chapter)> callback);

    // --- What the chapter's nodes need
    static inline std::vector<std::string> uiDownloadCache;  // the screens that a book may bring
    static inline std::vector<std::string> atlasDownloadCache, prefabDownloadCache;  // to be opened before reading
    static inline core::OrderedMap<std::string, DownloadDataRef> downloadDict;       // the first record of each key
    static inline core::OrderedMap<int, std::shared_ptr<DownloadDataList>> downloadKeyNameMap;  // by line

    static void MustNeedDownload();
    static void AddDownloadListByNode(ZelJDNode& node);
    static void AddDownloadList(const DownloadDataRef& item);
    static void AddDownloadList(DownLoadType type, const std::string& name, int line);
    static void AddDownloadKeyMap(int line, const DownloadDataRef& item);
    // The bundle with that hair or those clothes while it is missing, else the character's main one; null without art.
    static DownloadDataRef AddDownloadCharacterByPartValue(const std::string& name, int line, const std::string& part,
                                                           const std::string& value);
    static Records AddDownloadCurrentCharacter(const std::string& name, int line);
    static void AddDownloadCurrentCharacter(const std::string& name, int line, Records& list);  // appends them
    static DownloadDataRef GetDownloadData(DownLoadType type, const std::string& name);         // of the table, or null
    static Records RecordsOfLines(std::int64_t first, std::int64_t last);
    // The bundle that holds a part of the art `path`; null when none is named for it.
    static DownloadDataRef CreateDownloadData(const std::string& path, const std::string& part,
                                              const std::string& value);

    // While one lives no file comes or goes, so each look is searched for only once.
    struct OnePass {
        OnePass();
        ~OnePass();
    };

    // --- Batches: three files at a time. A new batch ends the one before it.

    // What the current scene and `num` units from the current node on need.
    static void LoadGameStartDownJson(int num, BatchAction callback);
    static void StartDownInGame(float process, BatchAction callback);  // this share of the chapter, 0 to 1
    static void StartDownLoadUnit(DownLoadType type, const std::string& name, BatchAction callback);
    static void PreViewGameStartDown(BatchAction callback) {}
    static void DownLoadHanle(const Records& items, BatchAction callback, bool isGame);  // which changes nothing
    static void StopBatch();
    static inline core::Ref<Resource::DownloadManager> m_DownloadManager;  // of what the reader waits for
    static void UpdateProcess();                                           // brings GameLogic::process up to date
    static void TryDownLoadCurrent();                                      // the reader asks to try again now

    // --- Before a node runs
    static inline Records needDownloadList;  // the runner fetches these, and empties the list
    // False when the node lacks something. Missing hair, clothes and pictures of options join the list; a missing
    // figure or background does not.
    static bool CheckUseRes(ZelJDNode& node);
    // Adds those to the list as well, for a reader who asks to try again.
    static void AddMissingBaseRes(ZelJDNode& node);
    static bool CheckNeedDownload(DownLoadType type, const std::string& name, bool isAddDownloadList,
                                  const std::string& characterDress = {});
    static bool AddDownloadDD(DownLoadType type, const std::string& name);  // whether it is in the table and needed
    static bool CheckSectionUseRes(const ZelJDNode& node);                  // true: its unit lacks something

    // --- The look-ahead
    static constexpr float IntervalSuccessDownloadTime = 2;
    static constexpr float IntervalFailedDownloadTime = 0.6f;  // known to scripts; the app reads it nowhere
    static inline DownloadDataRef m_CurDownload;
    static void StartSyncDownload();
    static void CancelSyncDownload();
    static void StopDownload();
    static DownloadDataRef CaleNextDownloadRes(bool isUseJson);  // by the chapter's units, else by its nodes
    static void StartSyncDown(Action continuation);
    static void RetrySyncDownload();

private:
    static inline std::vector<std::shared_ptr<Resource::AssetData>> needDownLoadADList;  // how far each file has come
    static inline float downLoadCountSize = 0;  // bytes, as far as they are known
    static inline int failedCount = 0;

    static void StopOpening();

    static void AddDownloadListByCommand(ZelJDNode& node);
    static bool ListMissingParts(const ZelCommand& command);  // true when there are any
    static std::string ValueSetBy(const ZelCommand& partSet);
    static std::vector<std::pair<std::string, std::string>> ValuesOfferedBy(
        const ZelCommand& dressSelect);  // with their parts
};
