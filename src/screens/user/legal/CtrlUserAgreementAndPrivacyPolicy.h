/*
 * Carries the choice of text to a view whose class is only declared here, so code that calls it
 * belongs in the .cpp.
 */
#pragma once

// Which legal text is shown.

#include "ui/UICtrlBase.h"

class UIUserAgreementAndPrivacyPolicy;

class CtrlUserAgreementAndPrivacyPolicy : public UI::UICtrlBase {
    CLASS_TYPE(CtrlUserAgreementAndPrivacyPolicy)

public:
    engine::Ref<UIUserAgreementAndPrivacyPolicy> view;
    std::string title, bundle = "const";
    std::string key;  // "useragreement" or "privacypolicy"

    void OnCreated(core::Object* view) override;
    void ShowAfterUpdate() override;
};
