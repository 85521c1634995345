#include "screens/start/UILogin.h"

#include "app/Platform.h"
#include "app/helpers/Extensions.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Label.h"
#include "sdk/UserSdk.h"
#include "ui/touch/ButtonAnim.h"

namespace {
constexpr engine::Color kConsent = engine::Color::Hex(0x858585), kMissing = engine::Color::Hex(0x7F5CF4);
}  // namespace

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

void UILogin::ColourConsent(engine::Color color) {
    const engine::SceneObject* const label = toggle_Agree->Owner().Parent()->Child("Label");
    if (auto* text = label ? label->Get<engine::Label>() : nullptr) text->SetColor(color);
}

void UILogin::Shake() {
    obj_toggleShake->SetActive(true);
    ColourConsent(kMissing);
    engine::ShakeTurn(*toggle_Agree->Owner().Parent(), {0, 0, 3}, 0.8f).OnEnd([self = engine::Ref<UILogin>(this)] {
        if (self) self->ShakeOver();
    });
}

void UILogin::ShakeOver() {
    obj_toggleShake->SetActive(false);
    ColourConsent(kConsent);
}

void UILogin::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UILogin); }

void CtrlLogin::OnCreated(core::Object* made) {
    EventManager::AddStaticHandler({this, &CtrlLogin::RefreshUserData}, {EEvent::RefreshUserData});
    KeepView(view, made);
}

void CtrlLogin::Remove() {
    EventManager::DelStaticHandler(EEvent::RefreshUserData, {this, &CtrlLogin::RefreshUserData});
    UICtrlBase::Remove();
}

// The reader has signed in.
void CtrlLogin::RefreshUserData(int, const EventArgs&) {
    if (view) UI::UIManager::instance->HidePanel(name);
}

CLASS_MEMBERS(UILogin, UIBase, OnClick_Facebook, OnClick_Google, OnClickApple, OnToggleAgreeClick, Shake, ShakeOver)
CLASS_MEMBERS(CtrlLogin, UI::UICtrlBase, view, webClientId)
