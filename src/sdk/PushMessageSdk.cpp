/*
 * Starts push messages in steps and records what arrives. Init asks the device whether it has what
 * the service needs; only status 0 leads on to InitializeService, which hooks up the two bridge
 * signals, then listens, subscribes to the topic and asks for permission. Those answers come later
 * and are merely logged. Tokens go to the settings, from where PushNoticeSdk reads them.
 */
#include "sdk/PushMessageSdk.h"

#include "app/time/TimeUtils.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"
#include "sdk/PlatformBridge.h"

using core::Log;

void PushMessageSdk::Init() {
    if (!ScriptCall("Init")) CheckDependencies();
}

void PushMessageSdk::CheckDependencies() {
    PlatformBridge::Get().Ask("push.checkDependencies", {}, {this, &PushMessageSdk::OnDependencies});
}

void PushMessageSdk::OnDependencies(const core::Json& answer) {
    // An error counts as status 7, so it can never pass for 0, which is the only value that starts
    // the service.
    dependencyStatus = answer.Find("error") ? kUnavailable : answer.GetInt("status");
    if (dependencyStatus == 0) return InitializeService();
    Log::Error("Push messages and crash reports stay off: the device answered with status {}", dependencyStatus);
}

void PushMessageSdk::InitializeService() {
    PlatformBridge& bridge = PlatformBridge::Get();
    // The handlers are added before listening starts, so nothing that comes at once is missed.
    // Adding them a second time could handle each message twice, hence the flag; the calls below
    // are repeated on every start.
    if (!isInit) {  // a script may begin it again
        bridge.onPushMessage.Add({this, &PushMessageSdk::OnMessageReceived});
        bridge.onPushToken.Add({this, &PushMessageSdk::OnTokenReceived});
    }
    bridge.Call("push.listen");
    // The inner function keeps only the pointer to the name and runs after this method has
    // returned, so pass string literals here.
    const auto logged = [](const char* operation) {
        return [operation](const core::Json& answer) { LogTaskCompletion(answer, operation); };
    };
    bridge.Ask("push.subscribe", core::Json::Object({{"topic", topic}}), logged("SubscribeAsync"));
    Log::Info("Push messages are on");
    bridge.Ask("push.requestPermission", {}, logged("RequestPermissionAsync"));
    isInit = true;
}

void PushMessageSdk::OnTokenReceived(const core::Json& token) {
    Log::Info("Received a registration token");
    msgToken = token.GetText("token");
    // Saved as well as kept in the field, so that the token can be read in the next run before a
    // new one comes.
    engine::Engine::Get().settings.SetText(tokenKey, msgToken);
}

void PushMessageSdk::OnMessageReceived(const core::Json& message) {
    Log::Info("Received a new message");
    const auto log = [](const char* name, const std::string& value) {
        if (!value.empty()) Log::Info("{}: {}", name, value);
    };
    if (const core::Json* const notification = message.Find("notification")) {
        Log::Info("title: {}", notification->GetText("title"));
        Log::Info("body: {}", notification->GetText("body"));
        log("android channel_id", notification->GetText("channelId"));
    }
    // A message without a sender leaves the last known one in place, which PushNoticeToServer
    // uses.
    if (const std::string from = message.GetText("from"); !from.empty()) senderId = from;
    log("from", message.GetText("from"));
    log("link", message.GetText("link"));
    if (message["data"].Count()) Log::Info("data:");
    for (const auto& [key, value] : message["data"].Members()) Log::Info("  {}: {}", key, value.ToText());
}

bool PushMessageSdk::LogTaskCompletion(const core::Json& answer, const std::string& operation) {
    const std::string error = answer.GetText("error");
    // Cancelled is looked at before the error, so an answer with both is logged as cancelled.
    // Either one makes the result false.
    if (answer.GetBool("cancelled"))
        Log::Info("{} canceled.", operation);
    else if (!error.empty())
        Log::Info("{} encounted an error.\n{}", operation, error);
    else
        Log::Info("{} completed", operation);
    return error.empty() && !answer.GetBool("cancelled");
}

void PushMessageSdk::ToggleTokenOnInit() {
    PlatformBridge& bridge = PlatformBridge::Get();
    // Reads the current setting and sends back its opposite, so two calls restore the first state.
    const bool enabled = !bridge.Call("push.isTokenOnInit").ToBool();
    bridge.Call("push.setTokenOnInit", core::Json::Object({{"enabled", enabled}}));
    Log::Info("Set TokenRegistrationOnInitEnabled to {}", enabled);
}

std::string PushMessageSdk::GetTimeStamp() { return std::to_string(Utils::TimeUtils::Ticks() / 1000); }

void PushMessageSdk::PushNoticeToServer() {
    if (!senderId.empty()) Log::Info("The message {} to {} has a time to live of 0", GetTimeStamp(), senderId);
}

// Scripts may name the sender first.
template <void (PushMessageSdk::*handler)(const core::Json&)>
static void FromSender(PushMessageSdk& sdk, const core::Any&, const core::Json& with) {
    (sdk.*handler)(with);
}

CLASS_MEMBERS(PushMessageSdk, HotFix::ScriptBase, PROPERTY(instance), dependencyStatus, isInit, topic, senderId, Init,
              CheckDependencies, InitializeService, ToggleTokenOnInit, msgToken, OnTokenReceived, OnMessageReceived,
              EXTENSION(OnTokenReceived, &FromSender<&Self::OnTokenReceived>),
              EXTENSION(OnMessageReceived, &FromSender<&Self::OnMessageReceived>), LogTaskCompletion,
              PushNoticeToServer, GetTimeStamp)
