#include "screens/user/activities/UIConversionCode.h"

#include <algorithm>

#include "engine/platform/Window.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "services/Links.h"
#include "services/items/ItemLogic.h"
#include "services/items/RewardInformation.h"
#include "ui/UIManager.h"
#include "ui/touch/EventTriggerListener.h"

namespace {

// What a code gave whose answer was lost is what the reader has more than when it was sent.
struct Belongings {
    std::int64_t diamonds = PlayerLogic::playerData->bank->diamond();
    std::int64_t tickets = PlayerLogic::playerData->bank->bookcoupons();
    std::vector<ItemRef> bag = ItemLogic::itemDataList;
};

std::vector<ItemRef> GainedSince(const Belongings& before) {
    const Belongings now;
    std::vector<ItemRef> gained = RewardInformation::CurrencyToList(static_cast<int>(now.diamonds - before.diamonds),
                                                                    static_cast<int>(now.tickets - before.tickets));
    for (const ItemRef& each : now.bag) {
        if (std::ranges::count(before.bag, each->id, &ItemData::id) > 0) continue;
        each->number = 1;
        gained.push_back(each);
    }
    return gained;
}

void TellCodeRefusal(const std::string& words) {
    UI::UIManager::instance->OpenPanel_MessageBox("Tips", words, nullptr, nullptr, 0);
}

void OnAnswer(NetProtocol& reply, const Belongings& before) {
    if (NetProtocolManager::AskAgainIfLost(reply)) return;
    const bool mayBeDone = reply.code != 0 && reply.question && reply.question->isRepeated;
    if (!mayBeDone) return UIConversionCode::RetConversionCodeState(reply);
    const auto look = [before, words = reply.msg](NetProtocol& bag) {
        ItemLogic::instance->OnReceive_GetUserItemsData(bag);
        const std::vector<ItemRef> gained = GainedSince(before);
        gained.empty() ? TellCodeRefusal(words) : ItemLogic::ShowGiven(gained);
    };
    NetProtocolManager::Ask(ENetProtocolId::UserItemData, {}, look);
}

}  // namespace

void UIConversionCode::OnCreate() {
    UIBase::OnCreate();
    NetProtocolManager::Add(ENetProtocolId::ConversionCode, &UIConversionCode::RetConversionCodeState);
    btn_close->onClick.Add(this, &UIConversionCode::OnClickClose);
    btn_Bg->onClick.Add(this, &UIConversionCode::OnClickClose);
    btn_Send->onClick.Add(this, &UIConversionCode::OnClickSend);
    btn_Paste->onClick.Add(this, &UIConversionCode::OnClickPaste);
    btn_facebook->onClick.Add(this, &UIConversionCode::OnClickFacebook);
    btn_instagram->onClick.Add(this, &UIConversionCode::OnClickInstagram);
    btn_twintter->onClick.Add(this, &UIConversionCode::OnClickTwintter);
    inputField_Code->onChange.Add(this, &UIConversionCode::OnCodeInputValueChage);
    inputField_Code->onEndEdit.Add(this, &UIConversionCode::OnCodeInputEnd);
    EventTriggerListener::Get(&inputField_Code->Owner())->onLongPress = {this, &UIConversionCode::OnLongPress};
}

void UIConversionCode::Show() {
    ShowParse(false);
    UIBase::Show();
}

void UIConversionCode::Hide() {
    ShowParse(false);
    UIBase::Hide();
}

void UIConversionCode::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIConversionCode); }

void UIConversionCode::OnClickSend() {
    if (request.Waiting()) return;
    const std::string code = inputField_Code->Value();
    if (code.empty()) return UI::UIManager::instance->MessageBox("Message_ConversionError", nullptr, nullptr, 0);
    // What could not be sent stays in the field.
    const auto then = [before = Belongings()](NetProtocol& reply) { OnAnswer(reply, before); };
    if (request.Send(ENetProtocolId::ConversionCode, core::Json::Object({{"redeemCode", code}}), then))
        inputField_Code->SetValue("");
}

void UIConversionCode::RetConversionCodeState(NetProtocol& protocol) {
    if (protocol.code != 0) return TellCodeRefusal(protocol.msg);
    ItemLogic::ShowGiven(ItemData::ListOf(protocol.data["propList"]));
}

void UIConversionCode::OnClickPaste() {
    inputField_Code->SetValue(engine::Device::Clipboard());
    ShowParse(false);
}

void UIConversionCode::OnClickFacebook() { Links::Open("facebook"); }
void UIConversionCode::OnClickInstagram() { Links::Open("instagram"); }
void UIConversionCode::OnClickTwintter() { Links::Open("twitter"); }

CLASS_MEMBERS(UIConversionCode, UIBase, OnClickSend, RetConversionCodeState, ShowParse, OnLongPress,
              OnCodeInputValueChage, OnCodeInputEnd, OnClickPaste, OnClickFacebook, OnClickInstagram, OnClickTwintter)
