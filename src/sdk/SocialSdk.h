#pragma once

// The social network: its login, the reader's profile there, sharing and app events.

#include <functional>
#include <optional>
#include <string>

#include "core/Delegate.h"
#include "core/Json.h"
#include "core/Type.h"

class SocialSdk : public core::Object {
    CLASS_TYPE(SocialSdk)

public:
    using TextAction = core::Delegate<void(const std::string& text)>;
    using FailAction = core::Delegate<void(bool isCancel, const std::string& error)>;
    using JsonAction = core::Delegate<void(const core::Json& result)>;

    static inline std::string appLinkUrl;

    static void Init();
    static void Login(TextAction success, FailAction fail);  // gets the access token
    static void LogOut();
    // {"id", "name", "picture": {"data": {"url"}}}. Nothing comes when nobody is logged in.
    static void GetMyInfo(JsonAction action);
    static void ShareLink(const std::string& link, const std::string& title, const std::string& description,
                          const std::string& picture, TextAction success, FailAction fail);
    static void GetFriendsInGame(JsonAction action);
    static void GetInvitableFriends();
    // The network has no invitations any more: only logs which link would be sent.
    static void Invite(const std::string& link, const std::string& previewImage, TextAction success);
    static void GetAppLinkUrl();
    static void LogAppEvent(const std::string& eventId, std::optional<float> value, const core::Json& parameters);

private:
    static inline bool isInit = false;
    static void Query(const std::string& query, JsonAction action);
};
