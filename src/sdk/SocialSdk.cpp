/*
 * Talks to the social network through the bridge, with static state shared by all callers: whether
 * the service started, and the app's link. Login and sharing wait for an answer that Either turns
 * into one of two callbacks. Profile and friend requests all go through Query, which first checks
 * that someone is logged in. App events start the service themselves if it is not running yet.
 */
#include "sdk/SocialSdk.h"

#include "app/Config.h"
#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "sdk/PlatformBridge.h"

using core::Json;
using core::Log;

namespace {
PlatformBridge& Bridge() { return PlatformBridge::Get(); }

// To the one of two callbacks that fits the answer.
PlatformBridge::Answer Either(const char* value, SocialSdk::TextAction success, SocialSdk::FailAction fail) {
    // Copies the delegates, as the answer comes after the caller has returned. With value "token",
    // {"token": "any"} gives success("any"), {"error": "why"} gives fail(false, "why"), and
    // {"cancelled": true} gives fail(true, "").
    return [=](const Json& answer) {
        const std::string error = answer.GetText("error");
        const bool cancelled = answer.GetBool("cancelled");
        if (cancelled || !error.empty()) return fail(cancelled, error);
        success(answer.GetText(value));
    };
}
}  // namespace

void SocialSdk::Init() {
    isInit = Bridge().Call("facebook.init", Json::Object({{"appId", Config::Value("facebook.appId")}})).ToBool();
    // Asked for early because the link arrives later; until then appLinkUrl keeps its former
    // value, at first an empty one.
    if (isInit) GetAppLinkUrl();
}

void SocialSdk::Login(TextAction success, FailAction fail) {
    Bridge().Ask("facebook.logIn", Json::Object({{"permissions", Json::Array({"public_profile", "email"})}}),
                 Either("token", std::move(success), std::move(fail)));
}
void SocialSdk::LogOut() { Bridge().Call("facebook.logOut"); }

void SocialSdk::Query(const std::string& query, JsonAction action) {
    const bool loggedIn = Bridge().Call("facebook.isLoggedIn").ToBool();
    Log::Info("Logged in at the social network: {}", loggedIn);
    // The action is not called in this case, so a caller must not wait for it.
    if (!loggedIn) return;
    Bridge().Ask("facebook.get", Json::Object({{"query", query}}), [action](const Json& result) {
        // A copy for the log alone: the action below still gets the whole result, paging included.
        Json shown = result;
        shown.Remove("paging");  // addresses that hold the reader's token
        Log::Info("result: {}", shown.ToJson());
        action(result);
    });
}
void SocialSdk::GetMyInfo(JsonAction action) { Query("me?fields=id,name,picture", std::move(action)); }
void SocialSdk::GetFriendsInGame(JsonAction action) {
    Log::Info("GetFBFriendInGame");
    Query("me/friends?fields=id,name,picture", std::move(action));
}
void SocialSdk::GetInvitableFriends() { Query("/me/invitable_friends?fields=id,name,picture", {}); }

void SocialSdk::ShareLink(const std::string& link, const std::string& title, const std::string& description,
                          const std::string& picture, TextAction success, FailAction fail) {
    // These two wrap the caller's delegates to log the outcome first, and hold copies because the
    // answer comes later.
    const auto shared = [success](const std::string& postId) {
        Log::Info("ShareLink success!");
        success(postId);
    };
    const auto failed = [fail](bool isCancel, const std::string& error) {
        Log::Info("ShareLink Faild");
        fail(isCancel, error);
    };
    Bridge().Ask("facebook.shareLink",
                 Json::Object({{"link", link}, {"title", title}, {"description", description}, {"picture", picture}}),
                 Either("postId", shared, failed));
}

void SocialSdk::Invite(const std::string& link, const std::string&, TextAction) {
    Log::Info("appLinkUrl: {}", appLinkUrl);
    // An empty link stands for the app's own link.
    Log::Info("assignedLink: {}", link.empty() ? appLinkUrl : link);
}

void SocialSdk::GetAppLinkUrl() {
    Bridge().Ask("facebook.getAppLink", {}, [](const Json& answer) { appLinkUrl = answer.GetText("url"); });
}

void SocialSdk::LogAppEvent(const std::string& eventId, std::optional<float> value, const Json& parameters) {
    // A failed start is tried again with every event. If it fails once more, this event is
    // dropped, not stored for later.
    if (!isInit) Init();
    if (!isInit) return;
    Log::Info("eventId= {},parameters={}", eventId, parameters.ToJson());
    Json with = Json::Object({{"event", eventId}, {"parameters", parameters}});
    // Tests whether a value was given, not whether it is zero: 0 is sent, and only a missing value
    // leaves the member out.
    if (value) with.Set("value", *value);
    Bridge().Call("facebook.logAppEvent", with);
}

static void LogAppEventOf(const std::string& eventId, const Quelba::ScriptValue& value,
                          const std::map<std::string, core::Any>& parameters) {
    SocialSdk::LogAppEvent(eventId, HotFix::Given<std::optional<float>>::Take(value), HotFix::RecordOf(parameters));
}

CLASS_MEMBERS(SocialSdk, core::Object, appLinkUrl, Init, LogOut, GetAppLinkUrl, Login, GetMyInfo, ShareLink,
              GetFriendsInGame, GetInvitableFriends, Invite, ADAPTED(LogAppEvent), NAMED(LogAppEvent, &LogAppEventOf))
