/*
 * Fills the panel table, one function for each room of the app, and adds the pop-ups itself. Tips,
 * notices and the two waiting panels go through AddToStory, which also marks them as part of the
 * story; the message box and the reward panels are added to the table alone.
 */
#include "ui/Panels.h"

#include "ui/popups/UIMessageBox.h"
#include "ui/popups/UIMsgReward.h"
#include "ui/popups/UINotice.h"
#include "ui/popups/UIReward.h"
#include "ui/popups/UIRewardWithEffect.h"
#include "ui/popups/UITips.h"
#include "ui/popups/UIWaitting.h"

namespace UI {

void AddPanels(PanelTable& table) {
    AddPopUps(table);
    AddBookPanels(table);
    AddHomePanels(table);
    AddCommentPanels(table);
    AddStagePanels(table);
    AddGiftPanels(table);
    AddProfilePanels(table);
    AddStartPanels(table);
    AddDevPanels(table);
}

void AddPopUps(PanelTable& table) {
    table.Add<CtrlMessageBox>(EUIPanel::UIMessageBox);
    AddToStory<CtrlTips>(table, EUIPanel::UITips);
    table.Add<CtrlReward>(EUIPanel::UIReward);
    table.Add<CtrlRewardWithEffect>(EUIPanel::UIRewardWithEffect);
    AddToStory<CtrlNotice>(table, EUIPanel::UINotice);
    AddToStory<CtrlWaitting>(table, EUIPanel::UIWaitting);
    AddToStory<CtrlWaittingWhite>(table, EUIPanel::UIWaittingWhite);
    table.Add<CtrlMsgReward>(EUIPanel::UIMsgReward);
}

}  // namespace UI
