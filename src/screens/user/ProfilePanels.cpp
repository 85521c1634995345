/*
 * Registers the controllers of the profile editor and the quick menu.
 */
#include "screens/user/profile/UIUC_Edit.h"
#include "screens/user/settings/UIQuickBag.h"
#include "ui/Panels.h"

void UI::AddProfilePanels(PanelTable& table) {
    table.Add<CtrlViewEdit>(EUIPanel::UIViewEdit);
    table.Add<CtrlQuickBag>(EUIPanel::UIQuickBag);
}
