/*
 * Declares the sign-in panel and its controller. The button handlers differ only in the login type
 * they hand to one private method, which checks the consent. The controller holds the view and
 * follows the user data for it.
 */
#pragma once

// Where a reader binds this device's account to a social one.

#include "engine/ui/Controls.h"
#include "sdk/LoginType.h"
#include "ui/UIManager.h"

class UILogin : public UIBase {
    CLASS_TYPE(UILogin)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_Apple, btn_Facebook, btn_Facebook_ios, btn_Google, btn_close,
                  btn_bg),
                 (engine::Ref<engine::Toggle>, toggle_Agree),
                 (engine::Ref<engine::SceneObject>, txt_agree, obj_toggleShake))

public:
    void OnClick_Facebook() { SignIn(LoginType::FaceBook); }
    void OnClick_Google() { SignIn(LoginType::Google); }
    void OnClickApple() { SignIn(LoginType::Apple); }
    void OnClickClose() override;
    void OnToggleAgreeClick(bool on);
    // Points to the consent that is missing.
    void Shake();
    void ShakeOver();

protected:
    void OnCreate() override;
    void OnEnable() override;

private:
    // The one way to the SDK: a new sign-in button has to go through here, or it would skip the
    // consent.
    void SignIn(LoginType type);
};

class CtrlLogin : public UI::UICtrlBase {
    CLASS_TYPE(CtrlLogin)

public:
    // Filled in OnCreated, so code that an event can start tests it first.
    engine::Ref<UILogin> view;
    std::string webClientId;

    void OnCreated(core::Object* view) override;
    void Remove() override;

private:
    void RefreshUserData(int event, const EventArgs& args);
};
