/*
 * Passes gameplay and account events to the analytics service, one bridge call for each, and logs
 * when the call begins and ends. The methods shape their arguments into a JSON object and hand it
 * to Report, which waits for the answer. Only GetDeviceId uses that answer; it keeps the id in the
 * class's one shared field until Init clears it.
 */
#include "sdk/GameAnalyticsSdk.h"

#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"
#include "sdk/PlatformBridge.h"

namespace {
core::Json Report(const char* call, const core::Json& with) {
    // A reference, not a copy: the second log line reads the engine's time again after the call.
    const double& now = engine::Engine::Get().time.app;
    core::Log::Info("{} begins at {:.3f} s", call, now);
    const core::Json answer = PlatformBridge::Get().Call(call, with);
    core::Log::Info("{} ends at {:.3f} s", call, now);
    return answer;
}
core::Json Report(const char* call, std::initializer_list<core::Json::Member> with) {
    return Report(call, core::Json::Object(with));
}
}  // namespace

void GameAnalyticsSdk::Init(const std::string& appKey, const std::string& channelID, bool debug) {
    constexpr int kPlatformType = 2;
    // Forgets the id of an earlier start, so that the next GetDeviceId asks the service anew.
    deviceId.clear();
    Report("analytics.init",
           {{"platformType", kPlatformType}, {"debug", debug}, {"key", appKey}, {"channel", channelID}});
    Report("analytics.onResume", {});
}

// An empty answer is not kept as a result: the next call asks again. The reference is to the
// shared field, so a caller that holds on to it sees it emptied by Init.
const std::string& GameAnalyticsSdk::GetDeviceId() {
    if (deviceId.empty()) deviceId = Report("analytics.getDeviceId", {}).GetText("deviceId");
    return deviceId;
}

// Name and server are left out when empty, while level and age go along with any record that is
// not null. A null record sends the id alone.
void GameAnalyticsSdk::Login(const std::string& account, const core::Json& json) {
    core::Json with = core::Json::Object({{"id", account}});
    if (const std::string name = json.GetText("name"); !name.empty()) with.Set("name", name);
    if (!json.IsNull()) with.Set("level", json.GetInt("level")).Set("age", json.GetInt("age"));
    if (const std::string server = json.GetText("position"); !server.empty()) with.Set("gameServer", server);
    Report("analytics.setAccount", with);
}

void GameAnalyticsSdk::OnReward(double amount, const std::string& reason) {
    Report("analytics.onReward", {{"amount", amount}, {"reason", reason}});
}
void GameAnalyticsSdk::OnPurchase(const std::string& item, int number, double price) {
    Report("analytics.onPurchase", {{"item", item}, {"count", number}, {"price", price}});
}
void GameAnalyticsSdk::OnUse(const std::string& item, int number) {
    Report("analytics.onUse", {{"item", item}, {"count", number}});
}
void GameAnalyticsSdk::OnBegin(const std::string& missionId) { Report("analytics.onBegin", {{"mission", missionId}}); }
void GameAnalyticsSdk::OnCompleted(const std::string& missionId) {
    Report("analytics.onCompleted", {{"mission", missionId}});
}
void GameAnalyticsSdk::OnFailed(const std::string& missionId, const std::string& cause) {
    Report("analytics.onFailed", {{"mission", missionId}, {"cause", cause}});
}

void GameAnalyticsSdk::OnEvent(const std::string& actionId, const std::vector<std::string>& values) {
    if (values.empty()) {
        Report("analytics.onEvent", {{"event", actionId}});
        return;
    }
    // The service takes a map, so each value serves as its own key: the list {"12_3"} becomes
    // {"12_3": "12_3"}. An event without values has no "values" member at all.
    core::Json map = core::Json::Object();
    for (const std::string& value : values) map.Set(value, value);
    Report("analytics.onEvent", {{"event", actionId}, {"values", map}});
}

CLASS_MEMBERS(GameAnalyticsSdk, core::Object, GetDeviceId, OnReward, OnPurchase, OnUse, OnBegin, OnCompleted, OnFailed,
              OnEvent, Init, Login, READ_ONLY(deviceId))
