#include "story/player/ZelGameScriptLogic.h"

auto ZelGameScriptLogic::Exit() -> void {}
auto ZelGameScriptLogic::LoadFile(const std::string& name) -> void {}
auto ZelGameScriptLogic::SyncLocalScriptValue() -> void {}
auto ZelGameScriptLogic::GetVariousValue(const std::string& paramName, bool ignoreCase) -> std::string { return {}; }
auto ZelGameScriptLogic::GetDisplayName(const std::string& inputname) -> std::string { return {}; }
auto ZelGameScriptLogic::SetVarious(const std::string& varName, const std::string& varVal) -> void {}
auto ZelGameScriptLogic::UpdateVarious(const std::string& varName, const std::string& varVal) -> void {}
auto ZelGameScriptLogic::UpdateDefaultVarious(const std::string& varName, const std::string& varValue) -> void {}
auto ZelGameScriptLogic::ExecuteSCode(const SCode& statement) -> Quelba::ScriptValue { return {}; }
auto ZelGameScriptLogic::ExecFirstCode(const SCode* precondition) -> bool { return {}; }
auto ZelGameScriptLogic::ExecVarioutCode(const SCode& assignment) -> void {}
auto ZelGameScriptLogic::ExecCurrentNodeScript(ZelJDNode& node) -> void {}
auto ZelGameScriptLogic::ExecCodeList(const std::vector<std::shared_ptr<SCode>>& statements) -> void {}
CLASS_MEMBERS(ZelGameScriptLogic, core::Object, PROPERTY(instance))
