#include "story/player/TextReadLogic.h"

auto TextReadLogic::Start() -> void {}
auto TextReadLogic::SetFrontNode(const std::shared_ptr<ZelJDNode>& node) -> void {}
auto TextReadLogic::SyncTextItem(bool first) -> void {}
auto TextReadLogic::TextRead(ZelJDNode& node, bool& isAddKey) -> void {}
auto TextReadLogic::ExecCommand(ZelJDNode& node) -> void {}
CLASS_MEMBERS(TextReadLogic, core::Object, PROPERTY(instance))
