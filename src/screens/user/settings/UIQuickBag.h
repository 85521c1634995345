#pragma once

// The quick menu: a drawer at the left edge of the home screen. It is made anew for each opening.

#include "screens/user/settings/UISettingsBase.h"
#include "ui/UICtrlBase.h"
#include "ui/effects/SimpleAnimation.h"

class UIQuickBag : public UISettingsBase {
    CLASS_TYPE(UIQuickBag)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, obj_bg, loginPanel, obj_toggleShake, obj_soundSet),
                 (engine::Ref<engine::Image>, img_head), (engine::Ref<engine::Label>, txt_name, txt_introduce),
                 (engine::Ref<engine::Button>, btn_myBag, btn_volume, btn_help, btn_bg, btn_voulumeBg, btn_mail,
                  btn_Google, btn_Facebook),
                 (engine::Ref<engine::Toggle>, toggle_Agree))

public:
    engine::Ref<SimpleAnimation> anim;
    engine::Vec3 showPos, hidePos;
    bool isPlayAnim = false;  // it slides out

    void Show() override;
    void OnClickClose() override;

    void OnClickVolume();
    void OnClickVolumeBg() { obj_soundSet->SetActive(false); }
    void OnClickHelp();
    void OnClickHead();  // as the line under it promises to a reader who is signed in
    void OnClickMyBag();
    void OnClickMail();
    void OnClickAbout() {}

    // --- Signing in
    void SetShowLogin(bool show) { loginPanel->SetActive(show); }
    void OnClick_Google() { SignIn(EEvent::GoogleLogin); }
    void OnClick_Facebook() { SignIn(EEvent::FaceBookLogin); }
    void OnToggleAgreeClick(bool on);
    // Points to the consent that is missing.
    void Shake();
    void ShakeOver();

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;

private:
    void Place();
    void ShowReader();
    void SignIn(EEvent with);

    float window = 0;  // its width when the drawer was placed
};

class CtrlQuickBag : public UI::UICtrlBase {
    CLASS_TYPE(CtrlQuickBag)

public:
    engine::Ref<UIQuickBag> view;

    void OnCreated(core::Object* made) override { KeepView(view, made); }
};
