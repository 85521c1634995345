/*
 * Runs two small panels through which a reader can reach us: UIHelp shows the support address and
 * writes to it, UIEvaluate leads to the store or, for the other answer, to a mail. Both hand the
 * outside steps to Links.
 */
#include "screens/user/settings/UIHelp.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "app/helpers/Extensions.h"
#include "app/texts/LanguageLogic.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "ui/UIManager.h"
#include "ui/touch/ButtonAnim.h"

void UIHelp::OnStart() {
    UIBase::OnStart();
    btn_send->onClick.Add(this, &UIHelp::OnClickSend);
    btn_close->onClick.Add(this, [this] { OnClickClose(); });
    Extensions::AddButtonAnim(*btn_send, ButtonAnimType::Scale);
    // Without an address a translated notice takes its place, and if that text is missing too, the
    // label stays empty.
    txt_content->SetLiteral(email.empty() ? LanguageLogic::GetText("Help_NoAddress").value_or("") : email);
}

void UIHelp::OnClickClose() {
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager& ui = *UI::UIManager::instance;
    // Closes the panel only if this object is the one the manager holds; as a part of the settings
    // screen it just hides itself.
    if (ui.GetPanel<UIHelp>(UI::EUIPanel::UIHelp) == this)
        ui.ClosePanel(UI::EUIPanel::UIHelp);
    else
        SetActive(false);
}

bool UIEvaluate::Init() {
    const bool ready = UIBase::Init();
    disBtn->onClick.Add(this, &UIEvaluate::OnClickDis);
    evaluateBtn->onClick.Add(this, &UIEvaluate::OnClickEvaluate);
    closeBtn->onClick.Add(this, [this] { OnClickClose(); });
    for (const auto& button : {disBtn, evaluateBtn}) Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    return ready;
}

void UIEvaluate::OnClickEvaluate() {
    // Of the three buttons, this one alone reports to the server.
    NetProtocolManager::Send(ENetProtocolId::SetEvaluateInfo, {}, true);
    Links::OpenStore(true);
    OnClickClose();
}

void UIEvaluate::OnClickDis() {
    Links::WriteTo(email);
    OnClickClose();
}

void UIEvaluate::OnClickClose() { UI::UIManager::instance->RemovePanel(UI::EUIPanel::UIEvaluate); }

CLASS_MEMBERS(UIHelp, UIBase, TEXT_HELP, email, OnClickSend)
CLASS_MEMBERS(UIEvaluate, UIBase, email, OnClickEvaluate, OnClickDis)
