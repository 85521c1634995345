#pragma once

// Asks whether the reader agrees, and keeps the answer in the setting "agreeServer". Only scripts open it.

#include "engine/ui/Controls.h"
#include "ui/UIBase.h"

class UIUserServerAgreePanel : public UIBase {
    CLASS_TYPE(UIUserServerAgreePanel)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_agree, btn_disAgree, btn_close))

public:
    void OnClickAgree() { Answer(true); }
    void OnClickDisAgree() { Answer(false); }
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void Answer(bool agrees);
};
