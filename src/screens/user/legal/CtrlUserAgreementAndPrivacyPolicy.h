#pragma once

// Which legal text is shown.

#include "ui/UICtrlBase.h"

class UIUserAgreementAndPrivacyPolicy;

class CtrlUserAgreementAndPrivacyPolicy : public UI::UICtrlBase {
    CLASS_TYPE(CtrlUserAgreementAndPrivacyPolicy)

public:
    std::string title, bundle = "const";
    std::string key;  // "useragreement" or "privacypolicy"

    void ShowAfterUpdate() override;
};
