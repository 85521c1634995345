/*
 * Enters the panels for the version check, the login and the user agreement in the panel table,
 * each with its controller.
 */
#include "screens/CtrlUserAgreementAndPrivacyPolicy.h"
#include "screens/UICheckVersion.h"
#include "screens/UILogin.h"
#include "ui/Panels.h"

namespace UI {

void AddStartPanels(PanelTable& table) {
    table.Add<CtrlCheckVersion>(EUIPanel::UICheckVersion);
    table.Add<CtrlLogin>(EUIPanel::UILogin);
    table.Add<CtrlUserAgreementAndPrivacyPolicy>(EUIPanel::UIUserAgreementAndPrivacyPolicy);
}

}  // namespace UI
