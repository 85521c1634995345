#include "story/data/download/ZelGameDownLogic.h"

using Records = ZelGameDownLogic::Records;
ZelGameDownLogic* ZelGameDownLogic::instance() { return {}; }
void ZelGameDownLogic::Init() {}
void ZelGameDownLogic::LoadInit() {}
void ZelGameDownLogic::Reset(bool inGame) {}
void ZelGameDownLogic::Exit() {}
std::string ZelGameDownLogic::GetSavePath(DownLoadType type, const std::string& name) { return {}; }
bool ZelGameDownLogic::CheckABCorrect(const std::string& path) { return {}; }
void ZelGameDownLogic::DownLoadBookChapter(Action action) {}
void ZelGameDownLogic::DownloadBookCompareFile() {}
void ZelGameDownLogic::DownloadBookInfo() {}
void ZelGameDownLogic::GetChapterContent(const std::string& content,
                                         core::Delegate<void(const std::string& chapter)> callback) {}
void ZelGameDownLogic::MustNeedDownload() {}
void ZelGameDownLogic::AddDownloadListByNode(ZelJDNode& node) {}
void ZelGameDownLogic::AddDownloadList(const DownloadDataRef& item) {}
void ZelGameDownLogic::AddDownloadList(DownLoadType type, const std::string& name, int line) {}
void ZelGameDownLogic::AddDownloadKeyMap(int line, const DownloadDataRef& item) {}
DownloadDataRef ZelGameDownLogic::AddDownloadCharacterByPartValue(const std::string& name, int line,
                                                                  const std::string& part, const std::string& value) {
    return {};
}
Records ZelGameDownLogic::AddDownloadCurrentCharacter(const std::string& name, int line) { return {}; }
DownloadDataRef ZelGameDownLogic::GetDownloadData(DownLoadType type, const std::string& name) { return {}; }
DownloadDataRef ZelGameDownLogic::CreateDownloadData(const std::string& path, const std::string& part,
                                                     const std::string& value) {
    return {};
}
void ZelGameDownLogic::LoadGameStartDownJson(int num, BatchAction callback) {}
void ZelGameDownLogic::StartDownInGame(float process, BatchAction callback) {}
void ZelGameDownLogic::StartDownLoadUnit(DownLoadType type, const std::string& name, BatchAction callback) {}
void ZelGameDownLogic::DownLoadHanle(const Records& items, BatchAction callback, bool isGame) {}
void ZelGameDownLogic::UpdateProcess() {}
void ZelGameDownLogic::TryDownLoadCurrent() {}
bool ZelGameDownLogic::CheckUseRes(ZelJDNode& node) { return {}; }
void ZelGameDownLogic::AddMissingBaseRes(ZelJDNode& node) {}
bool ZelGameDownLogic::CheckNeedDownload(DownLoadType type, const std::string& name, bool isAddDownloadList,
                                         const std::string& characterDress) {
    return {};
}
bool ZelGameDownLogic::AddDownloadDD(DownLoadType type, const std::string& name) { return {}; }
bool ZelGameDownLogic::CheckSectionUseRes(const ZelJDNode& node) { return {}; }
void ZelGameDownLogic::StartSyncDownload() {}
void ZelGameDownLogic::CancelSyncDownload() {}
void ZelGameDownLogic::StopDownload() {}
DownloadDataRef ZelGameDownLogic::CaleNextDownloadRes(bool isUseJson) { return {}; }
void ZelGameDownLogic::StartSyncDown(Action continuation) {}
void ZelGameDownLogic::RetrySyncDownload() {}
engine::Routine ZelGameDownLogic::SyncCheckTransfer(std::string savePath, std::string downloadUrl, Action sAction,
                                                    FailedAction fAction) {
    return {};
}
engine::Routine ZelGameDownLogic::StartSyncDown(std::string savePath, std::string downloadUrl, Action sAction,
                                                FailedAction fAction) {
    return {};
}
void ZelGameDownLogic::StopOpening() {}
void ZelGameDownLogic::StopBatch() {}
void ZelGameDownLogic::StopLookAhead() {}
ZelGameDownLogic::OnePass::OnePass() {}
ZelGameDownLogic::OnePass::~OnePass() {}
CLASS_MEMBERS(ZelGameDownLogic, core::Object)
