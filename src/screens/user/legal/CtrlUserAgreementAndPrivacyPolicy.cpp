#include "screens/user/legal/CtrlUserAgreementAndPrivacyPolicy.h"

#include "screens/user/legal/UIUserAgreementAndPrivacyPolicy.h"

void CtrlUserAgreementAndPrivacyPolicy::ShowAfterUpdate() {
    if (auto* view = core::As<UIUserAgreementAndPrivacyPolicy>(GetBaseUI())) view->Open(title, bundle, key);
}

CLASS_MEMBERS(CtrlUserAgreementAndPrivacyPolicy, UI::UICtrlBase, title, bundle, key)
