#pragma once

// The two ways in which a reader tells us something. The address of both is "links.support" in assets/config.json.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "services/Links.h"
#include "ui/UIBase.h"

// A panel, and also a part of the settings screen.
class UIHelp : public UIBase {
    CLASS_TYPE(UIHelp)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_content), (engine::Ref<engine::Button>, btn_send, btn_close))

public:
    std::string TEXT_HELP = "If you have any question, \nplease contact us by email:\n<color=blue>{0}</color>";
    std::string email = Links::Address("support");

    void OnClickSend() { Links::WriteTo(email); }
    void OnClickClose() override;

protected:
    void OnStart() override;
};

// Asks for a rating in the store. PlayerLogic decides when.
class UIEvaluate : public UIBase {
    CLASS_TYPE(UIEvaluate)
    CLASS_FIELDS((engine::Ref<engine::Button>, disBtn, evaluateBtn, closeBtn))

public:
    std::string email = Links::Address("support");

    bool Init() override;
    void OnClickEvaluate();
    void OnClickDis();
    void OnClickClose() override;
};
