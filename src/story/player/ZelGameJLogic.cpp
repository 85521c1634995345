#include "story/player/ZelGameJLogic.h"

auto ZelGameJLogic::Init() -> void {}
auto ZelGameJLogic::Run() -> void {}
auto ZelGameJLogic::RunPre() -> void {}
auto ZelGameJLogic::Breathe() -> void {}
auto ZelGameJLogic::Reset(bool inGame) -> void {}
auto ZelGameJLogic::Exit() -> void {}
auto ZelGameJLogic::GetCompleted() -> bool { return {}; }
auto ZelGameJLogic::GetCurLine() -> int { return {}; }
auto ZelGameJLogic::GetNextNode() -> Node { return {}; }
auto ZelGameJLogic::GetMessage(ZelJDNode& node) -> std::string { return {}; }
auto ZelGameJLogic::GetOptions(ZelJDNode& choice) -> std::vector<Node> { return {}; }
auto ZelGameJLogic::RunNextNode() -> void {}
auto ZelGameJLogic::RunFrontNode() -> void {}
auto ZelGameJLogic::RunActionByKey(const std::string& key, bool isJump) -> void {}
auto ZelGameJLogic::RunActionByLine(int line) -> void {}
auto ZelGameJLogic::RunZelNode(const Node& node) -> void {}
auto ZelGameJLogic::FastForward() -> void {}
auto ZelGameJLogic::ExecCommand(ZelJDNode& node, bool& isAddKey) -> void {}
auto ZelGameJLogic::CheckAndDown(const Node& node) -> void {}
auto ZelGameJLogic::CheckSectionAndDown(const Node& node) -> void {}
auto ZelGameJLogic::OnClickNext(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::NextActionEv(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::FrontActionEv(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::JumpActionEv(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::CurrentActionCompleted(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::PauseEv(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::ResumeEv(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::Stage_End(int event, const EventArgs& args) -> void {}
auto ZelGameJLogic::SetAutoPlayAction(bool isStart, float autoPlaySpeed, bool isExec) -> void {}
auto ZelGameJLogic::AutoNextAction() -> void {}
auto ZelGameJLogic::CheckCanIsNextExecNode() -> bool { return {}; }
auto ZelGameJLogic::ParseServerToStage(const std::string& name, const core::Json& json) -> void {}
auto ZelGameJLogic::UpdateServerStage(ZelJDNode& node) -> void {}
auto ZelGameJLogic::UpdateCurrentStage(ZelJDNode& node) -> void {}
auto ZelGameJLogic::DebugPlayAutoAction(const Node& target) -> void {}
auto ZelGameJLogic::ExecCurrentNode() -> void {}
auto ZelGameJLogic::CommonRead(ZelJDNode& node, bool& isAddKey) -> void {}
auto ZelGameJLogic::ExitZelNode() -> void {}
ZelGameJLogic::~ZelGameJLogic() = default;
CLASS_MEMBERS(ZelGameJLogic, core::Object, PROPERTY(instance))
