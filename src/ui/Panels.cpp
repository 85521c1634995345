#include "ui/Panels.h"

#include "ui/UIMessageBox.h"
#include "ui/UIMsgReward.h"
#include "ui/UINotice.h"
#include "ui/UIReward.h"
#include "ui/UIRewardWithEffect.h"
#include "ui/UITips.h"
#include "ui/UIWaitting.h"

namespace UI {

void AddPanels(PanelTable& table) {
    AddPopUps(table);
    AddStartPanels(table);
}

void AddPopUps(PanelTable& table) {
    table.Add<CtrlMessageBox>(EUIPanel::UIMessageBox);
    table.Add<CtrlTips>(EUIPanel::UITips);
    table.Add<CtrlReward>(EUIPanel::UIReward);
    table.Add<CtrlRewardWithEffect>(EUIPanel::UIRewardWithEffect);
    table.Add<CtrlNotice>(EUIPanel::UINotice);
    table.Add<CtrlWaitting>(EUIPanel::UIWaitting);
    table.Add<CtrlWaittingWhite>(EUIPanel::UIWaittingWhite);
    table.Add<CtrlMsgReward>(EUIPanel::UIMsgReward);
}

}  // namespace UI
