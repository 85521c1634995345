/*
 * Runs the sign-in panel and the controller that hides it. Creation decides by platform which
 * buttons are shown and wires each to its handler. A press reaches the SDK only while the
 * agreement toggle is on; otherwise it ends in a shake, whose end calls back to take the warning
 * away. The controller listens for refreshed user data and hides the panel when it comes.
 */
#include "screens/start/UILogin.h"

#include "app/Platform.h"
#include "app/helpers/Extensions.h"
#include "screens/user/Consent.h"
#include "sdk/UserSdk.h"
#include "ui/touch/ButtonAnim.h"

void UILogin::OnCreate() {
    UIBase::OnCreate();
    const bool ios = Platform::GetPlatFormPath() == Platform::iOS;
    btn_Facebook->Owner().SetActive(!ios);
    btn_Google->Owner().SetActive(!ios);
    btn_Facebook_ios->Owner().SetActive(ios);
    btn_Apple->Owner().SetActive(false);  // not offered in this build

    for (const auto& button : {btn_close, btn_bg}) button->onClick.Add(this, [this] { OnClickClose(); });
    for (const auto& button : {btn_Facebook, btn_Facebook_ios}) button->onClick.Add({this, &UILogin::OnClick_Facebook});
    btn_Google->onClick.Add({this, &UILogin::OnClick_Google});
    btn_Apple->onClick.Add({this, &UILogin::OnClickApple});
    for (const auto& button : {btn_Google, btn_Facebook, btn_Facebook_ios})
        Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    toggle_Agree->onChange.Add({this, &UILogin::OnToggleAgreeClick});
}

void UILogin::OnEnable() {
    UIBase::OnEnable();
    // Off and then on, so that the text goes through a fresh activation whenever the panel is
    // enabled.
    txt_agree->SetActive(false);
    txt_agree->SetActive(true);
}

void UILogin::SignIn(LoginType type) {
    if (toggle_Agree->On())
        UserSdk::instance->Login(type);
    else
        Shake();
}

void UILogin::OnToggleAgreeClick(bool on) {
    if (on) Extensions::PlayToggleCheckAnim(*toggle_Agree);
}

void UILogin::Shake() {
    // ShakeOver goes along as the end of the shake, so the colour and the mark last just as long
    // as the movement.
    Consent::Warn(*toggle_Agree, *obj_toggleShake, engine::Color::Hex(0x7F5CF4), {this, &UILogin::ShakeOver});
}

void UILogin::ShakeOver() { Consent::Calm(*toggle_Agree, *obj_toggleShake); }

void UILogin::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UILogin); }

void CtrlLogin::OnCreated(core::Object* made) {
    EventManager::AddStaticHandler({this, &CtrlLogin::RefreshUserData}, {EEvent::RefreshUserData});
    KeepView(view, made);
}

void CtrlLogin::Remove() {
    // A static handler outlives the view unless it is taken off here, with the same object and
    // method that OnCreated gave.
    EventManager::DelStaticHandler(EEvent::RefreshUserData, {this, &CtrlLogin::RefreshUserData});
    UICtrlBase::Remove();
}

// The reader has signed in.
void CtrlLogin::RefreshUserData(int, const EventArgs&) {
    // The event may come before the panel was ever made; then there is no view to hide.
    if (view) UI::UIManager::instance->HidePanel(name);
}

CLASS_MEMBERS(UILogin, UIBase, OnClick_Facebook, OnClick_Google, OnClickApple, OnToggleAgreeClick, Shake, ShakeOver)
CLASS_MEMBERS(CtrlLogin, UI::UICtrlBase, view, webClientId)
