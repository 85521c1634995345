/*
 * Leads from an open connection through the version check to a login, and logs in again after a
 * reconnect. Login waits until the resources are there and a connection has been open, then takes
 * the full login or, after an earlier success, the short one of SingleLogin. Requests that the app
 * cannot go on without pass through SendAndAwait and share one `askedAt`: their replies clear it,
 * and Breathe gives the connection up when it gets too old. OnNetClose then connects anew, and the
 * result of that starts the next round. Refusals mostly end in a box whose answer logs in again or
 * quits.
 */
#include "net/account/LoginLogic.h"

#include <fmt/core.h>

#include <algorithm>
#include <vector>

#include "app/ConfigLogic.h"
#include "app/SystemLogic.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ScriptManager.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "net/transport/WebSocket.h"
#include "screens/start/UICheckVersion.h"
#include "sdk/StatisticsSDK.h"
#include "services/ScheduleLogic.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"

namespace {

// The reply codes with a path of their own: 201 logs in by device at once, 220 ends a sign-in with
// a message, 9003 leaves only quitting. In RetLoginUser any other failure gets a box whose answer
// logs in by device.
enum Code { Success = 0, AgainByDevice = 201, AccountTaken = 220, DeviceRefused = 9003 };

const char* Text(bool value) { return value ? "True" : "False"; }

core::Json DeviceBody() { return core::Json::Object({{"deviceId", SystemLogic::instance->deviceId()}}); }

// May be null, so callers check it.
UI::CtrlMessageBox* Box() { return UI::UIManager::instance->GetController<UI::CtrlMessageBox>(); }

// Without an answer nobody would be logged in again, so no other box takes its place.
void Ask(const char* key, const std::string& message, UI::Callback ok, UI::Callback cancel = nullptr) {
    const int type = cancel ? 1 : 0;
    // The mark is lifted while the new box opens, so that a later question of the login can
    // replace an earlier one. The controller is looked up again afterwards, because there may have
    // been none before.
    if (UI::CtrlMessageBox* const box = Box()) box->SetVital(false);
    UI::UIManager::instance->OpenPanel_MessageBox(key, message, std::move(ok), std::move(cancel), type);
    if (UI::CtrlMessageBox* const box = Box()) box->SetVital(true);
}

}  // namespace

void LoginLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::Login, {this, &LoginLogic::RetLoginUser});
    // NetErrorLoginAgain calls the same handler, since this news can also come as the code of its
    // reply.
    NetProtocolManager::Add(ENetProtocolId::LoginByOtherDevice, {this, &LoginLogic::LoginByOtherDevice});
    NetProtocolManager::Add(ENetProtocolId::LoginByThirdPlatform, {this, &LoginLogic::LoginByThirdPlayform});
    NetProtocolManager::Add(ENetProtocolId::CheckVersion, {this, &LoginLogic::CheckVersion});
    NetProtocolManager::Add(ENetProtocolId::NetErrorLogin, {this, &LoginLogic::NetErrorLoginAgain});
    EventManager::AddStaticHandlerOnce({this, &LoginLogic::OnNetConnectRetrun}, {EEvent::Net_Connect_Ret});
    EventManager::AddStaticHandlerOnce({this, &LoginLogic::OnResouresReady}, {EEvent::Res_IsReady});
    EventManager::AddStaticHandlerOnce({this, &LoginLogic::OnNetClose}, {EEvent::Net_Close_Ret});
}

void LoginLogic::Breathe() {
    // Stands before the early return, because the first login and the version check are awaited
    // too. The online time below counts only after somebody has logged in.
    WatchForAnswer();
    if (onlyOnce) return;
    waitTime += engine::Engine::Get().time.delta;
    if (waitTime < timer) return;
    waitTime = 0;
    StatisticsSDK::Instance->SendEvent("onlinetime");
}

void LoginLogic::SendAndAwait(ENetProtocolId id, const core::Json& body) {
    // One deadline serves all of these requests: a later one overwrites the time of an earlier one
    // and starts the wait afresh.
    askedAt = std::chrono::steady_clock::now();
    NetProtocolManager::Send(id, body, true);
}

void LoginLogic::WatchForAnswer() {
    const std::chrono::duration<double> patience(WebSocket::patience.silence);
    if (!askedAt || std::chrono::steady_clock::now() - *askedAt < patience) return;
    // Cleared before the connection is given up, so that one silence leads to one Abandon and not
    // to another in each following call of Breathe.
    askedAt.reset();
    NetManager::Abandon("the server does not answer the version check or the login");
}

// --- The connection, the version and the resources, in whatever order they come

void LoginLogic::OnNetConnectRetrun(int, const EventArgs& args) {
    isClosing = false;  // an error may have been faster than the close
    // What was awaited belonged to an earlier connection. Left set, it would run out and cost the
    // new one its life.
    askedAt.reset();
    GiveUpSignIn();
    // Anything but 1 counts as no connection. The clean-up above has to run for a failed attempt
    // as well.
    if (args.empty() || args[0].Get<int>() != 1) return;
    isNetWorkReady = true;
    // After a version check that succeeded, a reconnect does not ask again but goes on to the
    // login, provided the start-up got that far.
    if (isCheckVersionOver) {
        if (isResourcesReady && checkVersionOk) Login();
        return;
    }
    core::Log::Info("need check version");
    core::Json body = core::Json::Object({{"platform", SystemLogic::instance->platformId()}});
    body.Set("deviceId", SystemLogic::instance->deviceId());
    SendAndAwait(ENetProtocolId::CheckVersion, body);
    NetManager::SendStaticLoadMain(ELoadMainProcess::CheckVersion, true);
}

void LoginLogic::CheckVersion(NetProtocol& protocol) {
    askedAt.reset();
    // `isCheckVersionOver` stays false here, so a new connection would ask for the version once
    // more.
    if (protocol.code != Success) return Ask("Message_CheckVersionFalse", {}, {this, &LoginLogic::QuitGame});
    isCheckVersionOver = true;
    std::vector<VersionData> versions;
    for (const core::Json& each : protocol.data["appVersionList"].Items()) {
        VersionData& version = versions.emplace_back();
        version.appVersion = each.GetText("appVersion");
        version.compatible = each.GetBool("compatible");
        version.downUrl = each.GetText("downUrl");
        version.newest = each.GetBool("newest");
        version.platform = each.GetInt("platform");
    }
    // The first entry marked as newest counts. With an empty list, or none marked, no update is
    // offered and the start goes on.
    const auto newest = std::ranges::find(versions, true, &VersionData::newest);
    needUpdate = false;
    bool forceUpdate = false;
    if (newest != versions.end()) {
        downLoadUrl = newest->downUrl;
        needUpdate = !newest->appVersion.empty() && SystemLogic::instance->CompareVersion(newest->appVersion);
    }
    if (needUpdate) {
        // The update is forced when the app's own version is not in the list or is listed as not
        // compatible. If it is listed as compatible, the update is offered with `forceUpdate`
        // false.
        const auto own = std::ranges::find(versions, SystemLogic::instance->appVersion(), &VersionData::appVersion);
        forceUpdate = own == versions.end() || !own->compatible;
        UI::UIManager::instance->Open<CtrlCheckVersion>([&](CtrlCheckVersion& screen) {
            screen.downUrl = downLoadUrl;
            screen.forceUpdate = forceUpdate;
        });
    } else {
        // Only without an update does this handler let the start go on; otherwise neither the
        // request for the tips nor Version_CheckOk goes out from here.
        ContinuteGame();
    }
    // Without an update the report is just "0", with an optional one
    // "0_needUpdate:True_isForceUpdate:False".
    std::string outcome = std::to_string(protocol.code);
    if (needUpdate) outcome += fmt::format("_needUpdate:{}_isForceUpdate:{}", Text(needUpdate), Text(forceUpdate));
    NetManager::SendStaticLoadMain(ELoadMainProcess::CheckVersion, false, outcome);
}

void LoginLogic::ContinuteGame() {
    ConfigLogic::Instance->RequestInformation({ConfigLogic::InformationKey::TIPS});
    EventManager::SendEvent(EEvent::Version_CheckOk);
}

void LoginLogic::OnResouresReady(int, const EventArgs&) {
    NetManager::SendStaticLoadMain(ELoadMainProcess::DownloadServerRes, false);
    isResourcesReady = true;
    Quelba::ScriptManager::instance->LoadMainScript();
    PlayerLogic::instance->LoadHeadAtlas();
    if (isNetWorkReady) Login();
}

void LoginLogic::OnNetClose(int, const EventArgs&) {
    // The close that ModeClose asked for is done, so another may be asked for.
    isClosing = false;
    GiveUpSignIn();
    NetManager::TryConnect();
}

// --- Login

void LoginLogic::Login() {
    if (!isResourcesReady || !isNetWorkReady) return;
    // `loginSuccess` survives the loss of a connection, and that is what tells a reconnect from a
    // login that never succeeded.
    if (loginSuccess) return SingleLogin();
    LoginUser();
    StatisticsSDK::Instance->SendEvent("loadingapp");
}

void LoginLogic::LoginUser() {
    const core::Settings& settings = engine::Engine::Get().settings;
    UserData& user = *UserLogic::instance->userData;
    user.platformId = static_cast<std::uint16_t>(settings.GetInt("platformId"));
    // A social login needs both a stored user and a platform other than 0. If either is missing,
    // the device alone says who it is.
    if (settings.GetText("userId").empty() || user.platformId == 0)
        LoginByDevice();
    else
        LoginThirdPlatform(user.platformId);
}

void LoginLogic::LoginByDevice() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::UserLogin, true);
    // If the connection breaks before the answer, Login must choose the full login again and not
    // SingleLogin.
    loginSuccess = false;
    SendAndAwait(ENetProtocolId::Login, DeviceBody());
}

void LoginLogic::LoginThirdPlatform(int platformId) {
    loginSuccess = false;
    core::Json body = DeviceBody();
    body.Set("thirdPlatform", platformId);
    // "0" goes out when no such id is stored.
    body.Set("thirdUid", engine::Engine::Get().settings.GetText("thirdUserId", "0"));
    SendAndAwait(ENetProtocolId::Login, body);
}

void LoginLogic::LoginAgainByDevice() {
    // While the app knows whose book is open: the next reader may have none of it.
    if (GameLogic::GetInGameOrLoadGame()) EventManager::SendEvent(EEvent::CTRL_ReturnHome);
    UserLogic::instance->ClearUserData();
    BookLogic::Instance->ForgetOtherReader();
    if (UI::CtrlMessageBox* const box = Box()) box->ForgetDeferred();
    core::Log::Info("通过设备登录,重新刷新数据");
    LoginByDevice();
}

void LoginLogic::RetLoginUser(NetProtocol& protocol) {
    askedAt.reset();
    NetManager::SendStaticLoadMain(ELoadMainProcess::UserLogin, false,
                                   fmt::format("code:{}_msg:{}_isfirst:{}", protocol.code, protocol.msg,
                                               Text(protocol.GetBool("isFirst", false))));
    if (protocol.code == Success) {
        loginSuccess = true;
        // Has to be worked out before SetLoginUserData takes over the reply, or the ids would be
        // compared with themselves. It also needs `onlyOnce` before the exchange below: the first
        // login of a run is never a return.
        const bool isBack = !onlyOnce && protocol.userId == UserLogic::instance->userData->userId();
        UserLogic::instance->SetLoginUserData(protocol);
        // The exchange passes true for the first successful login and false for later ones. It
        // also starts the count of online time in Breathe.
        NeedRefreshData(std::exchange(onlyOnce, false));
        if (isBack) EventManager::SendEvent(EEvent::Net_ReConnect_Success);
        return;
    }
    NetManager::SendStatisticsData("RetLoginUser", {}, {}, std::to_string(protocol.code));
    if (protocol.code == DeviceRefused) return Ask("Tips", protocol.msg, {this, &LoginLogic::QuitGame});
    // The reader's answer to the box logs in a second time.
    if (protocol.code == AgainByDevice) LoginAgainByDevice();
    Ask("Tips", protocol.msg, {this, &LoginLogic::LoginAgainByDevice});
}

void LoginLogic::NeedRefreshData(bool isFirst) {
    ScheduleLogic::Instance->LoadAfterLogin(isFirst);
    // The time it took to get here is reported for the first login of the run alone.
    if (!isFirst) return;
    const int seconds = static_cast<int>(engine::Engine::Get().time.real);
    NetManager::SendStatisticsData("loadcom_andget_basedata", {}, {}, std::to_string(seconds));
}

// --- After the connection was lost

void LoginLogic::SingleLogin() {
    // While the reader is being asked about the other device, a reconnect must not log in behind
    // that question.
    if (!isPause) SendAndAwait(ENetProtocolId::NetErrorLogin, DeviceBody());
}

void LoginLogic::NetErrorLoginAgain(NetProtocol& protocol) {
    askedAt.reset();
    LoginByOtherDevice(protocol);  // it was replaced while it was away
    // Either the call above has just opened the box about the other device, or it was open
    // already. Its answer decides what happens next, so a login here would get ahead of the
    // reader.
    if (isPause) return;
    if (protocol.code == DeviceRefused) {
        notAllowEnter = true;
        return Ask("Tips", protocol.msg, {this, &LoginLogic::QuitGame});
    }
    // It is another reader's when the answer to a sign-in was lost: the app knows nothing of that account.
    const std::string& reader = UserLogic::instance->userData->userId();
    // A reply without a user id counts as the same reader. LoginUser is called directly, because
    // `loginSuccess` is normally still true here and Login would choose SingleLogin once more.
    if (protocol.code != Success || (!protocol.userId.empty() && protocol.userId != reader)) return LoginUser();
    loginSuccess = true;
    EventManager::SendEvent(EEvent::Net_ReConnect_Success);
}

// --- A social account

void LoginLogic::LoginInByToken(std::uint16_t platformId, const std::string& userName, const std::string& userId,
                                const std::string& imgUrl, const std::string& token) {
    core::Log::Info("login By thirdPlatform,userName={},thirdUserId={}", userName, userId);
    UI::UIManager::instance->OpenPanel_Waitting("Waitting_Loading");
    UserLogic::instance->SetUserThirdData(platformId, userName, userId, imgUrl, token);
    // The platform goes out as text here, while LoginThirdPlatform sends it as a number.
    core::Json body = core::Json::Object({{"thirdPlatform", std::to_string(platformId)}});
    body.Set("thirdUid", userId).Set("thirdAccount", userName).Set("thirdToken", token).Set("thirdAvatar", imgUrl);
    SendAndAwait(ENetProtocolId::LoginByThirdPlatform, body);
}

void LoginLogic::LoginByThirdPlayform(NetProtocol& protocol) {
    askedAt.reset();
    UI::UIManager::instance->ClosePanel_Waitting();
    if (protocol.code == Success) {
        loginSuccess = true;
        UserLogic::instance->SetThirdLoginUserData(protocol);
        NeedRefreshData(false);
    } else if (protocol.code == DeviceRefused) {
        notAllowEnter = true;
        Ask("Tips", protocol.msg, {this, &LoginLogic::QuitGame});
    } else if (protocol.code == AccountTaken) {
        UserLogic::instance->LogOut();
        Ask("Message_BndingError", {}, nullptr);
    }
    // Reached with every code, and after the reply has been taken over. A sign-in that has its
    // answer must not be reported as failed by GiveUpSignIn when the connection closes later.
    UserLogic::instance->ForgetSignIn();
}

// Its answer was lost with the connection.
void LoginLogic::GiveUpSignIn() {
    // Runs on every close and every connect result, so the notice depends on whether there was a
    // sign-in to forget. After one notice the next call finds none.
    if (UserLogic::instance->ForgetSignIn())
        UI::UIManager::instance->OpenPanel_Notice("Notice_LoginFailed", UI::NoticeType::Fade);
}

void LoginLogic::SignOutAndLoginWithDevice() {
    // Left set, it would keep SingleLogin silent on later reconnects and ForceCloseaAndTryConnect
    // without its box.
    isPause = false;
    UserLogic::instance->LogOut();
    LoginAgainByDevice();
}

// --- Thrown out

void LoginLogic::LoginByOtherDevice(NetProtocol& protocol) {
    // The news is recognised by a code equal to the message's own id. That is why
    // NetErrorLoginAgain can hand in any reply: one with another code changes nothing.
    if (protocol.code != static_cast<int>(ENetProtocolId::LoginByOtherDevice)) return;
    // From here until the reader chooses to log in again, reconnects send no login.
    isPause = true;
    Ask("Message_LoginByOtherDevice", {}, {this, &LoginLogic::OnLoginAgain}, {this, &LoginLogic::OnQuitGame});
}
void LoginLogic::OnLoginAgain() {
    isPause = false;
    SignOutAndLoginWithDevice();
}
void LoginLogic::OnQuitGame() {
    UserLogic::instance->LogOut();
    UserLogic::instance->ClearUserData();
    QuitGame();
}

void LoginLogic::ForceCloseaAndTryConnect() {
    core::Log::Error("Server  Login Lose");
    // The box that asks about the other device must stay: only its answer leads to a login again.
    if (!isPause) Ask("Message_ServerLoginLose", {}, {this, &LoginLogic::ModeClose});
}
void LoginLogic::ModeClose() {
    // Without a connection there would be no end of it to wait for.
    if (isClosing || !NetManager::NetIsOpen()) return;
    // Held until the close or the next connect result arrives, so that answering several boxes
    // closes the connection once.
    isClosing = true;
    NetManager::Close();
}

void LoginLogic::QuitGame() { engine::Engine::Get().Quit(); }

CLASS_MEMBERS(VersionData, void, appVersion, compatible, downUrl, newest, platform)
CLASS_MEMBERS(LoginLogic, HotFix::ScriptBase, PROPERTY(instance), isResourcesReady, isNetWorkReady, isCheckVersionOver,
              needUpdate, checkVersionOk, loginSuccess, onlyOnce, notAllowEnter, isPause, isClosing, downLoadUrl, timer,
              waitTime, Init, Breathe, Login, LoginUser, LoginByDevice, LoginThirdPlatform, LoginAgainByDevice,
              SingleLogin, ContinuteGame, NeedRefreshData, LoginInByToken, SignOutAndLoginWithDevice,
              ForceCloseaAndTryConnect, ModeClose, OnLoginAgain, OnQuitGame, QuitGame, CheckVersion, RetLoginUser,
              LoginByThirdPlayform, NetErrorLoginAgain, LoginByOtherDevice, OnNetConnectRetrun, OnResouresReady,
              OnNetClose)
