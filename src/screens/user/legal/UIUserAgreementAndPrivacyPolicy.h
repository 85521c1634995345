#pragma once

// Shows a legal text, which lies in assets/texts and may have tags. A long one is shared among several labels.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UIBase.h"
#include "ui/lists/PrefabAndParent.h"

class UIUserAgreementAndPrivacyPolicy : public UIBase {
    CLASS_TYPE(UIUserAgreementAndPrivacyPolicy)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_title), (UI::PrefabAndParent, pap_introduce),
                 (engine::Ref<engine::Button>, btn_close), (engine::Ref<engine::RectTransform>, content))

public:
    int MaxCount = 5000;  // characters a label, and the rest of their last line
    std::vector<engine::Ref<engine::Label>> introduce;

    void Open(const std::string& title, const std::string& bundle, const std::string& key);
    void Refresh(const std::string& text);
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    int openings = 0;
};
