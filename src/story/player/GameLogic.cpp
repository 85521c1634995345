#include "story/player/GameLogic.h"

auto GameLogic::Init() -> void {}
auto GameLogic::Breathe() -> void {}
auto GameLogic::GetInGameOrLoadGame() -> bool { return {}; }
auto GameLogic::SetCurrentBookID(const std::string& bookId) -> void {}
auto GameLogic::LoadGame(ELoadGameFromWhere from) -> void {}
auto GameLogic::ExitGame(Action then) -> void {}
auto GameLogic::Reset(bool inGame) -> void {}
auto GameLogic::Pause() -> void {}
auto GameLogic::Resume() -> void {}
auto GameLogic::AbandonChapter(const std::string& reason) -> void {}
auto GameLogic::WhileOpen(Action action) -> Action { return {}; }
auto GameLogic::ReturnHome(int event, const EventArgs& args) -> void {}
auto GameLogic::Chapters_Continue(int event, const EventArgs& args) -> void {}
auto GameLogic::NetReConnect(int event, const EventArgs& args) -> void {}
auto GameLogic::LoadServerInfoCompleted() -> void {}
auto GameLogic::LoadChapterCompleted() -> void {}
auto GameLogic::DownloadBookCompareFileCompleted() -> void {}
auto GameLogic::LoadBookInfoCompleted(int event, const EventArgs& args) -> void {}
auto GameLogic::DownloadCompleted(bool success) -> void {}
auto GameLogic::StartGame() -> void {}
auto GameLogic::GetSaveTempFolder() -> std::string { return {}; }
auto GameLogic::GetSaveTempPath(const std::string& bookId, int index, int subIndex, const std::string& version,
                                const std::string& time) -> std::string {
    return {};
}
auto GameLogic::CurrentChapterFile() -> std::string { return {}; }
auto GameLogic::SetChapterString(std::string bytes) -> void {}
auto GameLogic::InGameStartDown(Action action) -> void {}
auto GameLogic::InGameStartDownJson(Action action) -> void {}
auto GameLogic::InGameDownJsonByUnit(int type, const std::string& name, Action action) -> void {}
auto GameLogic::InGameDownByDownList(const std::vector<std::shared_ptr<DownloadData>>& list, Action action) -> void {}
auto GameLogic::DownloadInGameCompleted(bool success) -> void {}
auto GameLogic::SendUpdateVariousStr(const std::string& varName, int varType, const std::string& varValue) -> void {}
auto GameLogic::SendUpdateVariousJson(const std::string& varName, int varType, const core::Json& varValue) -> void {}
auto GameLogic::SetProtagonist(const std::string& name) -> void {}
auto GameLogic::SendGetServerGameInfo() -> void {}
auto GameLogic::ReceiveServerGameInfo(NetProtocol& reply) -> void {}
auto GameLogic::AddStoryKey(ZelJDNode& node) -> void {}
auto GameLogic::SendCurrentProcess(const std::string& rowKey, int percentage) -> void {}
auto GameLogic::SendCompletedChapter() -> void {}
auto GameLogic::SendBookReadEnd() -> void {}
auto GameLogic::SendPreSelectChapter(int chapterIndex, int chapterSubIndex) -> void {}
auto GameLogic::SendSaveBookTag(const std::string& tag) -> void {}
auto GameLogic::SendAchievement(const std::string& achieveId) -> void {}
auto GameLogic::SendGetChapterText() -> void {}
auto GameLogic::AddTicketBook(const core::Json& book) -> std::string { return {}; }
auto GameLogic::ReceiveCurrentProcess(NetProtocol& reply) -> void {}
auto GameLogic::ReceiveChapterCompeted(NetProtocol& reply) -> void {}
auto GameLogic::ReceiveBookReadEnd(NetProtocol& reply) -> void {}
auto GameLogic::ReceiveSaveEndTag(NetProtocol& reply) -> void {}
auto GameLogic::ReceiveChapterText(NetProtocol& reply) -> void {}
auto GameLogic::GetPrefCurBookProc() -> std::string { return {}; }
auto GameLogic::SetPrefCurBookProc() -> void {}
auto GameLogic::GetPrefCurBookUpdateTime() -> std::string { return {}; }
auto GameLogic::SetPrefCurBookUpdateTime() -> void {}
auto GameLogic::ClearPlayerData() -> void {}
auto GameLogic::EventOption::GetEventByName(const std::string& keyName) const -> std::optional<std::string> {
    return {};
}
auto GameLogic::EventOption::ParseJson(const core::Json& record) -> bool { return {}; }
auto GameLogic::GetEventOption(const std::string& lineKey) -> std::shared_ptr<EventOption> { return {}; }
auto GameLogic::GetBranchSelect(const std::string& lineKey, const std::string& keyName) -> std::optional<std::string> {
    return {};
}
auto GameLogic::GetBranchSelectCurrentLine(const std::string& keyName) -> std::optional<std::string> { return {}; }
auto GameLogic::SendBranchSelect(const std::string& lineKey, const std::string& actionKey, const core::Json& content,
                                 int diamond, bool viewAdv, const std::string& optionMd5) -> void {}
auto GameLogic::CheckPayOpitionState(const std::string& lineKey, const std::string& actionKey, int diamond) -> void {}
auto GameLogic::ShowWaittingPanel() -> void {}
auto GameLogic::ReceiveSelectBranchOption(NetProtocol& reply) -> void {}
auto GameLogic::ReceiveCheckSaveBranchOption(NetProtocol& reply) -> void {}
auto GameLogic::StartOrEndLoadGameSend(bool isStart) -> void {}
auto GameLogic::AddLoadGameTimeTick(const std::string& step) -> void {}
auto GameLogic::SendLoadGameLog(const std::string& enterTime, const std::string& info) -> void {}
GameLogic::~GameLogic() = default;
CLASS_MEMBERS(GameLogic, HotFix::ScriptBase, PROPERTY(instance))
CLASS_MEMBERS(GameLogic::EventOption, core::Object, diamond)
