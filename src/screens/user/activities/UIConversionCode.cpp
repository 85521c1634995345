/*
 * Sends the code typed or pasted by the reader and shows the items it gave, or the server's words
 * of refusal. One request runs at a time, and its reply is handled by static functions that do not
 * touch the screen. The paste button is hidden by default, appears on a long press on the field,
 * and goes again when the text changes, something is pasted or the screen is shown or hidden.
 */
#include "screens/user/activities/UIConversionCode.h"

#include "app/helpers/Extensions.h"
#include "engine/platform/Window.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "services/Links.h"
#include "services/items/ItemLogic.h"
#include "services/items/LostGift.h"
#include "ui/UIManager.h"
#include "ui/touch/ButtonAnim.h"
#include "ui/touch/EventTriggerListener.h"

namespace {

// Used by the reply handler and also handed to HearOfGift, so a refusal looks the same from either
// side.
void TellCodeRefusal(const std::string& words) {
    UI::UIManager::instance->OpenPanel_MessageBox("Tips", words, nullptr, nullptr, 0);
}

}  // namespace

void UIConversionCode::OnCreate() {
    UIBase::OnCreate();
    NetProtocolManager::Add(ENetProtocolId::ConversionCode, &UIConversionCode::RetConversionCodeState);
    btn_close->onClick.Add(this, &UIConversionCode::OnClickClose);
    // A tap outside the box closes it like the close button.
    btn_Bg->onClick.Add(this, &UIConversionCode::OnClickClose);
    btn_Send->onClick.Add(this, &UIConversionCode::OnClickSend);
    btn_Paste->onClick.Add(this, &UIConversionCode::OnClickPaste);
    for (const auto& button : {btn_Send, btn_Paste}) Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    btn_facebook->onClick.Add(this, &UIConversionCode::OnClickFacebook);
    btn_instagram->onClick.Add(this, &UIConversionCode::OnClickInstagram);
    btn_twintter->onClick.Add(this, &UIConversionCode::OnClickTwintter);
    inputField_Code->onChange.Add(this, &UIConversionCode::OnCodeInputValueChage);
    inputField_Code->onEndEdit.Add(this, &UIConversionCode::OnCodeInputEnd);
    // Assigned, not added: this takes the place of any earlier long-press handler on the field.
    EventTriggerListener::Get(&inputField_Code->Owner())->onLongPress = {this, &UIConversionCode::OnLongPress};
}

void UIConversionCode::Show() {
    // Before the base shows the screen, so a paste button from an earlier long press does not
    // appear with it.
    ShowParse(false);
    UIBase::Show();
}

void UIConversionCode::Hide() {
    ShowParse(false);
    UIBase::Hide();
}

void UIConversionCode::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIConversionCode); }

void UIConversionCode::OnClickSend() {
    // Further taps are ignored until the running request is done, so a code is not sent twice.
    if (request.Waiting()) return;
    // A copy, as the field is cleared below.
    const std::string code = inputField_Code->Value();
    // An empty field gets a message and sends nothing.
    if (code.empty()) return UI::UIManager::instance->MessageBox("Message_ConversionError", nullptr, nullptr, 0);
    // What could not be sent stays in the field.
    if (request.Send(ENetProtocolId::ConversionCode, core::Json::Object({{"redeemCode", code}}),
                     HearOfGift(&UIConversionCode::RetConversionCodeState, &TellCodeRefusal)))
        inputField_Code->SetValue("");
}

void UIConversionCode::RetConversionCodeState(NetProtocol& protocol) {
    // Any code but 0 is a refusal, and propList is then not read.
    if (protocol.code != 0) return TellCodeRefusal(protocol.msg);
    ItemLogic::ShowGiven(ItemData::ListOf(protocol.data["propList"]));
}

void UIConversionCode::OnClickPaste() {
    // Replaces the whole text rather than inserting at the cursor.
    inputField_Code->SetValue(engine::Device::Clipboard());
    ShowParse(false);
}

void UIConversionCode::OnClickFacebook() { Links::Open("facebook"); }
void UIConversionCode::OnClickInstagram() { Links::Open("instagram"); }
void UIConversionCode::OnClickTwintter() { Links::Open("twitter"); }

CLASS_MEMBERS(UIConversionCode, UIBase, OnClickSend, RetConversionCodeState, ShowParse, OnLongPress,
              OnCodeInputValueChage, OnCodeInputEnd, OnClickPaste, OnClickFacebook, OnClickInstagram, OnClickTwintter)
