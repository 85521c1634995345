#include "story/player/ui/ZelGameCommandLogic.h"

void SelectModelData::ParseJson(const core::Json& jd) {}
CLASS_MEMBERS(SelectModelData, core::Object)
bool SelectModelCmdData::isHavePay() const { return {}; }
CLASS_MEMBERS(SelectModelCmdData, core::Object)
ZelGameCommandLogic& ZelGameCommandLogic::instance() { throw 0; }
void ZelGameCommandLogic::GetDataListJson(const core::Json& cmd, SelectModelCmdData& smcd) {}
CLASS_MEMBERS(ZelGameCommandLogic, core::Object)
