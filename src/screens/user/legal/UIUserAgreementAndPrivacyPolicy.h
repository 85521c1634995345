#pragma once

// Shows a legal text.

#include "ui/UIBase.h"

class UIUserAgreementAndPrivacyPolicy : public UIBase {
    CLASS_TYPE(UIUserAgreementAndPrivacyPolicy)

public:
    void Open(const std::string& title, const std::string& bundle, const std::string& key) {}
};
