#include "screens/library/discover/UIBookAll.h"
#include "screens/library/discover/UIBookCommingSoon.h"
#include "screens/library/discover/UIBookMore.h"
#include "screens/library/home/UIMain.h"
#include "screens/library/picks/UIRecommentContent.h"
#include "ui/Panels.h"

namespace UI {

void AddHomePanels(PanelTable& table) {
    table.Add<CtrlMain>(EUIPanel::UIMain);
    table.Add<CtrlBookMore>(EUIPanel::UIBookMore);
    table.Add<CtrlBookAll>(EUIPanel::UIBookAll);
    table.Add<UICtrlBase>(EUIPanel::UIRecommend);
    table.Add<CtrlRecommentContent>(EUIPanel::UIRecommentContent);
    table.Add<CtrlBookCommingSoon>(EUIPanel::UIBookCommingSoon);
}

}  // namespace UI
