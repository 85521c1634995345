/*
 * Passes the title, bundle and key to the view at each showing, so they must be set before
 * ShowAfterUpdate runs.
 */
#include "screens/user/legal/CtrlUserAgreementAndPrivacyPolicy.h"

#include "screens/user/legal/UIUserAgreementAndPrivacyPolicy.h"

void CtrlUserAgreementAndPrivacyPolicy::OnCreated(core::Object* view) { KeepView(this->view, view); }

void CtrlUserAgreementAndPrivacyPolicy::ShowAfterUpdate() {
    if (view) view->Open(title, bundle, key);
}

CLASS_MEMBERS(CtrlUserAgreementAndPrivacyPolicy, UI::UICtrlBase, view, title, bundle, key)
