#include "screens/library/discover/UIBookCommingSoon.h"
#include "ui/Panels.h"

namespace UI {

void AddHomePanels(PanelTable& table) { table.Add<CtrlBookCommingSoon>(EUIPanel::UIBookCommingSoon); }

}  // namespace UI
