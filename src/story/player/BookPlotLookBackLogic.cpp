#include "story/player/BookPlotLookBackLogic.h"

auto BookPlotLookBackLogic::SaveBookNode(ZelJDNode& node) -> void {}
CLASS_MEMBERS(BookPlotLookBackLogic, HotFix::ScriptBase, PROPERTY(Instance))
CLASS_MEMBERS(BookLookBackData, core::Object, name)
