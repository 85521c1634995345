/*
 * Declares the settings screen, which adds the effects switch, the version, the agreements and the
 * help view to the inherited volumes and cache tool.
 */
#pragma once

// The settings screen.

#include "screens/user/settings/UIHelp.h"
#include "screens/user/settings/UISettingsBase.h"

class UISet : public UISettingsBase {
    CLASS_TYPE(UISet)
    CLASS_FIELDS((engine::Ref<engine::Toggle>, toggle_effect), (engine::Ref<engine::Label>, txt_version),
                 (engine::Ref<engine::Button>, btn_userAgreement, btn_privacyPolicy, btn_help, btn_close),
                 (engine::Ref<UIHelp>, viewHelp))

public:
    bool Init() override;
    void OnToggleChangedEffect(bool on);
    void OnClickUserAgreement();
    void OnClickPrivacyPolicy();
    // Only shows it; OnEnable hides it again.
    void OnClickHelp() { viewHelp->SetActive(true); }
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;
};
