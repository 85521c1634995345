/*
 * Spreads what the server says of an account over the user data, the player's profile and bank,
 * and the saved settings. A login reply stores the user id first and then, when it carries data,
 * goes through SetPlayerData, which compares that id with lastUserId to tell whether another
 * reader has come. A social sign-in waits in signIn until SetThirdLoginUserData takes it over or
 * LogOut drops it.
 */
#include "net/account/UserLogic.h"

#include "app/EventManager.h"
#include "app/SystemLogic.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "sdk/CrashSdk.h"
#include "sdk/PushNoticeSdk.h"
#include "sdk/StatisticsSDK.h"
#include "sdk/UserSdk.h"
#include "services/activities/ActivityLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "ui/UIManager.h"

namespace {

core::Settings& Settings() { return engine::Engine::Get().settings; }

void Remember(UserData& user, const std::string& userId) {
    user.SetUserId(userId);
    Settings().SetText("userId", userId);
}

}  // namespace

// An empty id counts as not loaded, so the settings are read on each call until they yield one.
// ClearUserData therefore has to delete the saved key as well, or the old id would come back here.
const std::string& UserData::userId() {
    if (_userId.empty()) _userId = Settings().GetText("userId");
    return _userId;
}

void UserLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::BindingPushCode, {this, &UserLogic::RetBildingPushCode});
}

void UserLogic::SetLoginUserData(NetProtocol& protocol) {
    isFirst_Login = protocol.GetBool("isFirst", false);
    if (isFirst_Login) NetManager::SendStatisticsData("isFirstLogin");
    // Has to precede SetPlayerData, which reads the id from the user data to find out whether the
    // reader has changed.
    Remember(*userData, protocol.userId);
    SetPlayerData(protocol);
    ActivityLogic::Instance->mode = protocol.GetBool("hasActivity", false);
}

void UserLogic::SetThirdLoginUserData(NetProtocol& protocol) {
    isFirst_Login = protocol.GetBool("isFirst", false);
    if (isFirst_Login) NetManager::SendStatisticsData("ThirdIsFirstLogin");
    UserData& user = *userData;
    // Taking the sign-in empties the member, so a later reply cannot apply it again. When none
    // waits, the platform fields keep their values and are merely saved once more.
    if (const std::optional<SignIn> agreed = std::exchange(signIn, std::nullopt)) {
        user.platformId = agreed->platformId;
        user.thirdPlatformUserName = agreed->userName;
        user.thirdPlatformUserId = agreed->userId;
        user.thirdPlatformImgUrl = agreed->imgUrl;
        user.thirdPlatformToken = agreed->token;
    }
    Settings().SetInt("platformId", user.platformId);
    Settings().SetText("thirdUserId", user.thirdPlatformUserId);
    Settings().SetText("thirdUserName", user.thirdPlatformUserName);
    Settings().SetText("thirdUserImgUrl", user.thirdPlatformImgUrl);
    Remember(user, protocol.userId);
    UI::UIManager::instance->OpenPanel_Notice("Notice_LoginSuccess", UI::NoticeType::Fade);
    // Without data the profile and lastUserId stay as they are, so the next SetPlayerData can
    // still notice a new id.
    if (protocol.data.IsNull())
        EventManager::SendEvent(EEvent::RefreshUserData, {false});
    else
        SetPlayerData(protocol);
}

void UserLogic::SetPlayerData(NetProtocol& protocol) {
    PlayerData& player = *PlayerLogic::playerData;
    player.bank->UpdateCurrency(protocol.data);
    player.SetName(protocol.GetString("nickName"));
    player.SetPosition(protocol.GetString("locationName"));
    player.introduce = protocol.GetString("brief");
    player.SetImgUrl(protocol.GetString("avatarUrl"));
    player.SetCollectCount(protocol.GetInt("favouriteCnt", 0));
    player.SetCommentCount(protocol.GetInt("commentCnt", 0));
    player.SetGiveLikeCount(protocol.GetInt("likesCnt", 0));
    ZelGameFontLogic::SetDataByServer(protocol.GetString("fontName"), protocol.GetInt("lineSpace", 0),
                                      protocol.GetInt("fontSpeed", 0));

    const std::string& userId = userData->userId();
    // With lastUserId "" and id "7" this is true; a second reply for "7" makes it false and skips
    // the registrations below. The extra test for an empty lastUserId covers the case in which
    // both are empty.
    const bool isAnother = lastUserId != userId;
    if (isAnother || lastUserId.empty()) {
        StatisticsSDK::Instance->Login(userId);
        BildingPushCodeByUser();
        CrashSdk::SetUserID(SystemLogic::instance->deviceId());
    }
    EventManager::SendEvent(EEvent::RefreshUserData, {isAnother});
    lastUserId = userId;
}

void UserLogic::SetUserThirdData(std::uint16_t platformId, const std::string& userName, const std::string& userId,
                                 const std::string& imgUrl, const std::string& token) {
    signIn = {platformId, userName, userId, imgUrl, token};
}

// A platformId of 0 makes isLogin() false. lastUserId stays, so a following login under a
// different id still counts as another reader.
void UserLogic::ClearUserData() {
    userData->thirdPlatformUserId.clear();
    userData->platformId = 0;
    userData->SetUserId({});
    for (const char* key : {"platformId", "userId", "thirdUserId"}) Settings().Delete(key);
}

void UserLogic::LogOut() {
    // A waiting sign-in goes before the bound account: it is dropped here, and its platform is the
    // one that gets signed out.
    const std::optional<SignIn> refused = std::exchange(signIn, std::nullopt);
    if (!userData->isLogin() && !refused) return;
    core::Log::Info("退出账号,删除本地操作数据");
    UserSdk::instance->SignOut(static_cast<LoginType>(refused ? refused->platformId : userData->platformId));
}

void UserLogic::BildingPushCodeByUser() {
    const std::string token = PushNoticeSdk::instance->GetPushNoticeToken();
    // No token, no message; SetPlayerData comes here again when the reader changes.
    if (!token.empty())
        NetProtocolManager::Send(ENetProtocolId::BindingPushCode, core::Json::Object({{"pushCode", token}}), true);
}

void UserLogic::RetBildingPushCode(NetProtocol& protocol) {
    if (protocol.code == 0) core::Log::Info("Bilding PushCode Success");
}

CLASS_MEMBERS(UserData, core::Object, ACCESSOR(userId, userId, SetUserId), platformId, thirdPlatformUserId,
              thirdPlatformUserName, thirdPlatformImgUrl, eMail, phone, lastLoginTime, PROPERTY(isLogin),
              thirdPlatformToken)
CLASS_MEMBERS(UserLogic, HotFix::ScriptBase, PROPERTY(instance), userData, PROPERTY(isLoginByThird), isFirst_Login,
              Init, SetLoginUserData, SetThirdLoginUserData, SetPlayerData, SetUserThirdData, ClearUserData, LogOut,
              BildingPushCodeByUser, lastUserId)
