/*
 * Brings the reader from a chosen account type to the app's own login. Login covers the screen
 * with a waiting panel and asks a provider, whose answer comes back later through a callback; the
 * chain ends in LoginInByToken or in LoginFalse. Google answers with the whole profile at once,
 * while the social network takes two rounds, the token first and then the profile, with
 * tokenString carrying the token from one to the other.
 */
#include "sdk/UserSdk.h"

#include "app/Config.h"
#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "net/account/LoginLogic.h"
#include "sdk/PlatformBridge.h"
#include "sdk/SocialSdk.h"
#include "sdk/StatisticsSDK.h"
#include "ui/UIManager.h"

using core::Json;
using core::Log;

void UserSdk::Init() {
    // A true result ends Init here: no provider is configured, isAllowLogin stays as it was and
    // the two login events get no handler.
    if (ScriptCall("Init")) return;
    PlatformBridge::Get().Call(
        "google.configure", Json::Object({{"clientId", Config::Value("google.clientId")}, {"requestIdToken", true}}));
    isAllowLogin = true;
    SocialSdk::Init();
    EventManager::AddStaticHandlerOnce({this, &UserSdk::OnSignIn}, {EEvent::GoogleLogin, EEvent::FaceBookLogin});
}

void UserSdk::OnSignIn(int event, const EventArgs&) {
    // Whatever is not GoogleLogin counts as the social network. That holds as long as Init
    // registers this handler for these two events alone.
    Login(event == EventId(EEvent::GoogleLogin) ? LoginType::Google : LoginType::FaceBook);
}

void UserSdk::Login(LoginType type) {
    // Reported before a provider is asked, so attempts that are cancelled or fail are counted too,
    // and so is the Apple type.
    StatisticsSDK::Instance->BlindThirdAccounts(std::string(core::EnumName(type)));
    UI::UIManager& ui = *UI::UIManager::instance;
    constexpr float kLongest = 8;  // seconds for which the screen is covered
    if (type == LoginType::FaceBook) {
        ui.OpenPanel_Waitting("Waitting_FacebookLogin", true, kLongest);
        SocialSdk::Login({this, &UserSdk::LoginSuccess}, {this, &UserSdk::LoginFalse});
    } else if (type == LoginType::Google) {
        ui.OpenPanel_Waitting("Waitting_GoogleLogin", true, kLongest);
        PlatformBridge::Get().Ask("google.signIn", {}, {this, &UserSdk::OnAuthenticationFinished});
    } else if (type == LoginType::Apple) {
        Log::Info("Signing in with an Apple account is not offered");
    }
}

void UserSdk::OnAuthenticationFinished(const Json& result) {
    const std::string id = result.GetText("id");
    // The missing id alone marks a failure; "cancelled" and "error" are read only to tell
    // LoginFalse why.
    if (id.empty()) return LoginFalse(result.GetBool("cancelled"), result.GetText("error"));
    Log::Info("Signed in: {} {}", result.GetText("name"), id);
    UI::UIManager::instance->ClosePanel_Waitting();
    LoginLogic::instance->LoginInByToken(static_cast<std::uint16_t>(LoginType::Google), result.GetText("name"), id,
                                         result.GetText("picture"), result.GetText("token"));
}

void UserSdk::LoginSuccess(const std::string& accessToken) {
    UI::UIManager::instance->OpenPanel_Waitting("Waitting_GetInfoFromFacebook", true, 2);
    // Has to be kept before the profile is asked for: GetUsrInfo takes only the id, name and
    // picture from the answer, but must hand on the token as well.
    tokenString = accessToken;
    SocialSdk::GetMyInfo({this, &UserSdk::GetUsrInfo});
}

void UserSdk::GetUsrInfo(const Json& result) {
    // Without an id all such readers would share one account.
    const std::string id = result.GetText("id");
    if (id.empty()) return LoginFalse(false, "the social network did not say who the reader is");
    UI::UIManager::instance->ClosePanel_Waitting();
    LoginLogic::instance->LoginInByToken(static_cast<std::uint16_t>(LoginType::FaceBook), result.GetText("name"), id,
                                         result["picture"]["data"].GetText("url"), tokenString);
}

void UserSdk::LoginFalse(bool isCancel, const std::string& errorInfo) {
    // The two cases differ in the log only; the reader gets the same notice for both.
    Log::Info(isCancel ? "Canceled" : "Got Error: " + errorInfo);
    UI::UIManager::instance->ClosePanel_Waitting();
    UI::UIManager::instance->OpenPanel_Notice("Notice_LoginFailed", UI::NoticeType::Fade);
}

void UserSdk::SignOut(LoginType) {
    tokenString.clear();
    PlatformBridge::Get().Call("google.signOut");
    SocialSdk::LogOut();
}

// Registered below under the name GetUsrInfo beside the member itself, for callers that hold the
// answer as JSON text.
static void UserInfoOfText(UserSdk& sdk, const std::string& resultJson) { sdk.GetUsrInfo(Json::Parse(resultJson)); }

CLASS_MEMBERS(UserSdk, HotFix::ScriptBase, PROPERTY(instance), isAllowLogin, Init, Login, SignOut, LoginFalse,
              tokenString, LoginSuccess, OnAuthenticationFinished, EXTENSION(GetUsrInfo, &UserInfoOfText), GetUsrInfo)
