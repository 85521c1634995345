#pragma once

// The reader's account.

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "hotfix/ScriptBase.h"
#include "sdk/LoginType.h"

class NetProtocol;

class UserData : public core::Object {
    CLASS_TYPE(UserData)

public:
    // The server's id; the remembered one until a login has given it.
    const std::string& userId();
    void SetUserId(const std::string& id) { _userId = id; }

    std::uint16_t platformId = 0;  // LoginType of the bound social account; 0: none
    std::string thirdPlatformUserId, thirdPlatformUserName, thirdPlatformImgUrl;
    std::string thirdPlatformToken;  // a secret, never kept
    std::string eMail;
    std::uint16_t phone = 0;
    int lastLoginTime = 0;

    bool isLogin() const { return platformId != 0; }

private:
    std::string _userId;
};

class UserLogic : public HotFix::ScriptBase {
    CLASS_TYPE(UserLogic)

public:
    static inline UserLogic* instance = nullptr;

    const std::shared_ptr<UserData> userData = std::make_shared<UserData>();
    bool isLoginByThird() const { return userData->isLogin(); }
    bool isFirst_Login = true;  // the account is new

    void Init();

    // --- Replies to a login, to a bound social account, and what both say of the reader.
    void SetLoginUserData(NetProtocol& protocol);
    void SetThirdLoginUserData(NetProtocol& protocol);
    void SetPlayerData(NetProtocol& protocol);

    // A social sign-in. It becomes the account's once the server has agreed.
    void SetUserThirdData(std::uint16_t platformId, const std::string& userName, const std::string& userId,
                          const std::string& imgUrl, const std::string& token);
    bool ForgetSignIn() { return std::exchange(signIn, std::nullopt).has_value(); }  // true when one waited for that

    void ClearUserData();  // the next login is the device's
    void LogOut();         // from the social account
    void BildingPushCodeByUser();

private:
    struct SignIn {
        std::uint16_t platformId;
        std::string userName, userId, imgUrl, token;
    };
    void RetBildingPushCode(NetProtocol& protocol);

    std::optional<SignIn> signIn;  // the server has not answered yet
    std::string lastUserId;
};
