/*
 * Runs the drawer with the reader's head, name and texts, the volume panel, and the ways to mail,
 * bag, help and signing in. Place works out where the drawer stands and where it hides, and runs
 * again when the window's width changes. Closing slides it out first and removes the panel when
 * the slide has ended. Signing in is passed on as an event, and only once the reader has agreed.
 */
#include "screens/user/settings/UIQuickBag.h"

#include "app/helpers/Extensions.h"
#include "engine/anim/Tween.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "screens/user/Consent.h"
#include "screens/user/ServiceViews.h"
#include "sdk/UserSdk.h"
#include "services/RedDotLogic.h"
#include "services/mail/MailLogic.h"
#include "ui/UIManager.h"

using UI::EUIPanel;
using UI::UIManager;

static float WindowWidth() { return engine::Engine::Get().scene.Root().Transform().Width(); }

void UIQuickBag::OnCreate() {
    UISettingsBase::OnCreate();
    btn_bg->onClick.Add(this, [this] { OnClickClose(); });
    btn_volume->onClick.Add(this, &UIQuickBag::OnClickVolume);
    btn_voulumeBg->onClick.Add(this, &UIQuickBag::OnClickVolumeBg);
    btn_myBag->onClick.Add(this, &UIQuickBag::OnClickMyBag);
    btn_mail->onClick.Add(this, &UIQuickBag::OnClickMail);
    btn_help->onClick.Add(this, &UIQuickBag::OnClickHelp);
    btn_Google->onClick.Add(this, &UIQuickBag::OnClick_Google);
    btn_Facebook->onClick.Add(this, &UIQuickBag::OnClick_Facebook);
    toggle_Agree->onChange.Add(this, &UIQuickBag::OnToggleAgreeClick);
    // The reader may sign in right here.
    for (const EEvent event : {EEvent::RefreshUserData, EEvent::RefreshUserHeader})
        ServiceViews::WhileShown(*this, event, [this] { ShowReader(); });

    anim = SimpleAnimation::AddCompontent(&Owner(), &obj_bg->Transform());
    // Needs anim, which the line before has just made.
    Place();
}

// In a wide window the panels stand in the middle, and the drawer at the edge.
void UIQuickBag::Place() {
    window = WindowWidth();
    // For a panel 1080 wide in a window of 1920, x is (1080 - 1920) / 2 = -420; a drawer of 700
    // then hides at -1120. With equal widths x is 0.
    showPos = {(Transform().Width() - window) / 2, 0, 0};
    obj_soundSet->Transform().SetAnchoredPosition(showPos.Xy());
    hidePos = showPos - engine::Vec3{obj_bg->Transform().Width(), 0, 0};
    anim->ShiftAnimation(hidePos, showPos);
}

void UIQuickBag::OnFrame(float) {
    // Both values come from WindowWidth, so an exact comparison is enough, and frames without a
    // change cost nothing more.
    if (window == WindowWidth()) return;
    Place();
    // A drawer that is closing is left to finish, as showing it again would work against the slide
    // out.
    if (!isPlayAnim) anim->Show();  // it comes in at the new edge
}

void UIQuickBag::Show() {
    UISettingsBase::Show();
    ShowReader();
    obj_soundSet->SetActive(false);
    viewCache->SetActive(false);
}

// Runs on each Show, and again when user data or head change while the drawer is shown. Without a
// head sprite the picture stays as it was. Signing in is offered if it is allowed and the reader
// has not yet signed in through a third party.
void UIQuickBag::ShowReader() {
    if (const auto& head = PlayerLogic::instance->headSprite) img_head->SetSprite(head);
    txt_name->SetLiteral(PlayerLogic::playerData->name());
    txt_introduce->SetLiteral(PlayerLogic::playerData->showIntroduce());
    SetShowLogin(UserSdk::instance->isAllowLogin && !UserLogic::instance->isLoginByThird());
}

void UIQuickBag::OnClickClose() {
    // The flag is set and tested in one step, so further taps during the slide do not start a
    // second fade or remove the panel twice.
    if (std::exchange(isPlayAnim, true)) return;
    engine::FadeTo(btn_bg->Owner(), 0, 1 / SimpleAnimation::ANIMATION_SPEED);
    anim->Hide([] { UIManager::instance->RemovePanel(EUIPanel::UIQuickBag); });
}

void UIQuickBag::OnClickVolume() {
    ShowVolumes();
    obj_soundSet->SetActive(true);
}

void UIQuickBag::OnClickHelp() { UIManager::instance->OpenPanel(EUIPanel::UIHelp); }
void UIQuickBag::OnClickHead() {
    // Without a login there is no profile to edit, and the tap does nothing.
    if (UserLogic::instance->userData->isLogin()) UIManager::instance->OpenPanel(EUIPanel::UIViewEdit);
}
void UIQuickBag::OnClickMail() { MailLogic::Instance->RequestMail(); }

void UIQuickBag::OnClickMyBag() {
    RedDotLogic::Instance->SetActive(RedKey::UserBag, false);
    UIManager::instance->OpenPanel(EUIPanel::UIMyBag);
}

// --- Signing in

void UIQuickBag::SignIn(EEvent with) { toggle_Agree->On() ? EventManager::SendEvent(with) : Shake(); }

void UIQuickBag::OnToggleAgreeClick(bool on) {
    if (on) Extensions::PlayToggleCheckAnim(*toggle_Agree);
}

// Warn gets ShakeOver as its callback, and that takes the warning back through Calm.
void UIQuickBag::Shake() {
    Consent::Warn(*toggle_Agree, *obj_toggleShake, engine::Color::Hex(0xFF0036), {this, &UIQuickBag::ShakeOver});
}

void UIQuickBag::ShakeOver() { Consent::Calm(*toggle_Agree, *obj_toggleShake); }

CLASS_MEMBERS(UIQuickBag, UISettingsBase, anim, showPos, hidePos, isPlayAnim, OnClickVolume, OnClickVolumeBg,
              OnClickHelp, OnClickHead, OnClickMyBag, OnClickMail, OnClickAbout, SetShowLogin, OnClick_Google,
              OnClick_Facebook, OnToggleAgreeClick, Shake, ShakeOver)
CLASS_MEMBERS(CtrlQuickBag, UI::UICtrlBase, view)
