#pragma once

// From an open connection to a reader who is logged in, and stays so.

#include <chrono>
#include <optional>
#include <string>

#include "app/EventManager.h"
#include "core/Json.h"
#include "hotfix/ScriptBase.h"
#include "net/MessageId.h"

class NetProtocol;

// One published version of the app.
struct VersionData {
    STRUCT_TYPE(VersionData)

    std::string appVersion;
    bool compatible = false;
    std::string downUrl;
    bool newest = false;
    int platform = 0;
};

class LoginLogic : public HotFix::ScriptBase {
    CLASS_TYPE(LoginLogic)

public:
    static inline LoginLogic* instance = nullptr;

    // --- How far it has come
    bool isResourcesReady = false;    // what the start downloads is in place
    bool isNetWorkReady = false;      // the connection was open once
    bool isCheckVersionOver = false;  // the server has answered
    bool needUpdate = false;
    bool checkVersionOk = false;  // the start-up screen went on
    bool loginSuccess = false;
    bool onlyOnce = true;        // nobody has logged in yet in this run
    bool notAllowEnter = false;  // the server refuses this device
    bool isPause = false;        // asks the reader, whose account logged in elsewhere
    bool isClosing = false;
    std::string downLoadUrl;
    float timer = 300, waitTime = 0;  // seconds between two reports of online time, and since the last one

    void Init();
    void Breathe();

    void Login();
    void LoginUser();
    void LoginByDevice();
    void LoginThirdPlatform(int platformId);
    void LoginAgainByDevice();
    void SingleLogin();  // after the connection was lost
    void ContinuteGame();
    void NeedRefreshData(bool isFirst);

    // The reader signed in with a social account, which becomes that of this reader.
    void LoginInByToken(std::uint16_t platformId, const std::string& userName, const std::string& userId,
                        const std::string& imgUrl, const std::string& token);
    void SignOutAndLoginWithDevice();

    // The server does not know the reader any more.
    void ForceCloseaAndTryConnect();
    void ModeClose();

    void OnLoginAgain();
    void OnQuitGame();
    void QuitGame();

private:
    // The app cannot go on without the answer. When none comes, a new connection asks again.
    void SendAndAwait(ENetProtocolId id, const core::Json& body);
    void WatchForAnswer();
    void GiveUpSignIn();

    void CheckVersion(NetProtocol& protocol);
    void RetLoginUser(NetProtocol& protocol);
    void LoginByThirdPlayform(NetProtocol& protocol);
    void NetErrorLoginAgain(NetProtocol& protocol);
    void LoginByOtherDevice(NetProtocol& protocol);
    void OnNetConnectRetrun(int event, const EventArgs& args);
    void OnResouresReady(int event, const EventArgs& args);
    void OnNetClose(int event, const EventArgs& args);

    std::optional<std::chrono::steady_clock::time_point> askedAt;
};
