/*
 * Enters the controllers of the start's panels into the given table, each under the panel value by
 * which it is opened.
 */
#include "screens/start/UICheckVersion.h"
#include "screens/start/UILogin.h"
#include "screens/user/legal/CtrlUserAgreementAndPrivacyPolicy.h"
#include "ui/Panels.h"

namespace UI {

void AddStartPanels(PanelTable& table) {
    table.Add<CtrlCheckVersion>(EUIPanel::UICheckVersion);
    table.Add<CtrlLogin>(EUIPanel::UILogin);
    table.Add<CtrlUserAgreementAndPrivacyPolicy>(EUIPanel::UIUserAgreementAndPrivacyPolicy);
}

}  // namespace UI
