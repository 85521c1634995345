#include "story/player/OptionADLogic.h"

auto OptionADLogic::Init() -> void {}
auto OptionADLogic::Breathe() -> void {}
auto OptionADLogic::GetADVideoForOption(NetProtocol& reply) -> void {}
auto OptionADLogic::PlayOver() -> void {}
auto OptionADLogic::GetTimeStamps() -> std::int64_t { return {}; }
auto OptionADLogic::SecondsLeft() const -> int { return {}; }
CLASS_MEMBERS(OptionADLogic, HotFix::ScriptBase, PROPERTY(instance))
