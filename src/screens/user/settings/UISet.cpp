/*
 * Wires the controls of the settings screen and fills them each time it is enabled. The volumes
 * and the cache button are left to UISettingsBase, whose steps the overrides here call along with
 * their own. The help and cache views are part of the screen and are only shown and hidden.
 */
#include "screens/user/settings/UISet.h"

#include "app/Config.h"
#include "app/SetConfig.h"
#include "app/helpers/Extensions.h"
#include "engine/Engine.h"
#include "screens/library/book/BookScreens.h"
#include "ui/UIManager.h"
#include "ui/touch/ButtonAnim.h"

void UISet::OnCreate() {
    UISettingsBase::OnCreate();
    toggle_effect->onChange.Add(this, &UISet::OnToggleChangedEffect);
    btn_userAgreement->onClick.Add(this, &UISet::OnClickUserAgreement);
    btn_privacyPolicy->onClick.Add(this, &UISet::OnClickPrivacyPolicy);
    btn_help->onClick.Add(this, &UISet::OnClickHelp);
    btn_close->onClick.Add(this, [this] { OnClickClose(); });
    for (const auto& button : {btn_userAgreement, btn_privacyPolicy, btn_help, btn_clearCache})
        Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    txt_version->SetText("Version : " + Config::appVersion);
}

bool UISet::Init() {
    viewHelp->Init();
    return UISettingsBase::Init();
}

void UISet::OnEnable() {
    UISettingsBase::OnEnable();
    // Silently, since showing the saved state must neither save it again nor send Notice_Effect.
    toggle_effect->SetOnSilently(SetConfig::EffectsOn());
    ShowVolumes();
    viewHelp->SetActive(false);
    viewCache->SetActive(false);
}

void UISet::OnToggleChangedEffect(bool on) {
    // The setting is the reverse of the switch: on is stored as 0, off as 1, and listeners get
    // that same number.
    const int off = on ? 0 : 1;
    engine::Engine::Get().settings.SetInt(SetConfig::Key_Effect, off);
    EventManager::SendEvent(EEvent::Notice_Effect, {off});
}

void UISet::OnClickUserAgreement() {
    UI::UIManager::instance->OpenPanel_UserAgreeServer("User Agreement", "useragreement");
}

void UISet::OnClickPrivacyPolicy() {
    UI::UIManager::instance->OpenPanel_UserAgreeServer("Privacy Policy", "privacypolicy");
}

void UISet::OnClickClose() { BookScreens::Close(UI::EUIPanel::UISet); }

CLASS_MEMBERS(UISet, UISettingsBase, OnToggleChangedEffect, OnClickUserAgreement, OnClickPrivacyPolicy, OnClickHelp)
