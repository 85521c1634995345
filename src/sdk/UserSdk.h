#pragma once

// Signs the reader in with a social account and hands it to the login (LoginLogic::LoginInByToken).

#include <string>

#include "app/EventManager.h"
#include "core/Json.h"
#include "hotfix/ScriptBase.h"
#include "sdk/LoginType.h"

class UserSdk : public HotFix::ScriptBase {
    CLASS_TYPE(UserSdk)

public:
    static inline UserSdk* instance = nullptr;

    bool isAllowLogin = false;  // there is something to sign in with
    std::string tokenString;    // of the last login at the social network; a secret

    void Init();
    void Login(LoginType type);
    void SignOut(LoginType type);  // from all of them, whatever the type

    // --- Answers
    void OnAuthenticationFinished(const core::Json& result);  // {"id", "name", "picture", "token"}
    void LoginSuccess(const std::string& accessToken);
    void GetUsrInfo(const core::Json& result);
    void LoginFalse(bool isCancel, const std::string& errorInfo);

private:
    void OnSignIn(int event, const EventArgs& args);
};
