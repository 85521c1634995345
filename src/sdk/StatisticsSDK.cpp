/*
 * Spreads the app's events over three services: game analytics, the social network and
 * attribution. Methods named after an event choose who hears of it and shape the values for each;
 * Trigger, SocialEvent and AttributionSendEvent then carry them to one service apiece. Init starts
 * all three unless a script takes it over. Attribution events are dropped until its component
 * exists, and after that they need a loaded user, whose id goes along with each. A shared map of
 * counters numbers repeated purchases.
 */
#include "sdk/StatisticsSDK.h"

#include <fmt/chrono.h>

#include "app/Config.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"
#include "net/account/UserLogic.h"
#include "sdk/AnySdkManager.h"
#include "sdk/AttributionSdk.h"
#include "sdk/GameAnalyticsSdk.h"
#include "sdk/SocialSdk.h"
#include "story/player/GameLogic.h"

using core::Json;

void StatisticsSDK::Init() {
    if (ScriptCall("Init")) return;
    accumulativeDict.clear();
    SocialSdk::Init();
    InitAttribution();
    GameAnalyticsSdk::Init(Config::Value("analytics.key").ToText(), "none", false);
}

// Reuses a component that already stands on the object, so a second call adds no other. The object
// must exist before this runs.
void StatisticsSDK::InitAttribution() { attributionComponent = AnySdkManager::gameObject->GetOrAdd<AttributionSdk>(); }

void StatisticsSDK::Login(const std::string& account, const Json& json) {
    // The user id is set before the login event goes out, so that the component already knows
    // whose event it is. The account name goes to game analytics only.
    if (attributionComponent) attributionComponent->SetCustomerUserId(UserLogic::instance->userData->userId());
    AttributionSendEvent("af_login");
    GameAnalyticsSdk::Login(account, json);
}
// Registration is reported as an analytics login; the other two services hear nothing of it here.
void StatisticsSDK::Register(const std::string& account, const Json& json) { GameAnalyticsSdk::Login(account, json); }

void StatisticsSDK::BlindThirdAccounts(const std::string& type) {
    const Json values = Json::Object({{"channel", type}});
    SocialEvent("binding", {}, values);
    AttributionSendEvent("af_binding", values);
}

void StatisticsSDK::OnReward(double amount, const std::string& type, const std::string& source) {
    // Only exactly zero is skipped; a negative amount is reported like any other.
    if (amount == 0) return;
    GameAnalyticsSdk::OnReward(amount, type);
    AttributionSendEvent(
        "af_output",
        Json::Object({{"af_quantity", core::NumberText(amount)}, {"af_content_type", type}, {"source", source}}));
}

void StatisticsSDK::OnPurchase(const std::string& item, int number, int totalNum, int line, const std::string& msg) {
    // Returns before the counter is touched, so an empty purchase does not raise timeCount.
    if (number == 0) return;
    GameAnalyticsSdk::OnPurchase(item, number, 0);
    // timeCount numbers the purchases of this item, while count is how many were bought. Buying 5
    // and then 3 of one item sends timeCount 1 with count 5, then timeCount 2 with count 3.
    SocialEvent(item, {}, Json::Object({{"timeCount", AddAccumlative(item, 1)}, {"count", number}}));
    AttributionSendEvent("af_consumption", Json::Object({{"af_content_type", item},
                                                         {"af_quantity", std::to_string(number)},
                                                         {"totalNum", std::to_string(totalNum)},
                                                         {"line", std::to_string(line)},
                                                         {"msg", msg}}));
}

void StatisticsSDK::OpenBook(const std::string& bookID) {
    const Json values = Json::Object({{"bookId", bookID}});
    SocialEvent("openbook", {}, values);
    AttributionSendEvent("af_browse", values);
}

void StatisticsSDK::ReadBookTime(const std::string& bookId, double stayTime) {
    // The time is turned into text, as are the other numbers meant for attribution.
    AttributionSendEvent("minutes_consumed",
                         Json::Object({{"bookId", bookId}, {"stayTime", core::NumberText(stayTime)}}));
}

void StatisticsSDK::SendChapterEnd(const std::string& bookId, const std::string& chapterId) {
    const Json values = Json::Object({{"bookId", bookId}, {"chapterId", chapterId}});
    AttributionSendEvent("af_chapter_end", values);
    SocialEvent("finishChapter", {}, values);
    // Joins both ids into one value: book "12" and chapter "3" give "12_3", which analytics
    // receives as {"12_3": "12_3"}.
    Trigger("finishChapter", {bookId + "_" + chapterId});
}

void StatisticsSDK::SendBookEnd(const std::string& bookId, const std::string& chapterId) {
    AttributionSendEvent("af_book_end", Json::Object({{"bookId", bookId}, {"chapterId", chapterId}}));
    Trigger("finishBook", {GameLogic::currentBookId});
    SocialEvent("finishBook", {}, Json::Object({{"bookId", bookId}}));
}

void StatisticsSDK::ChoiceBookOption(const std::string& bookId, const std::string& chapterId, const std::string& line,
                                     int costCount, const std::string& msg, bool isPlayVideo) {
    // Goes to attribution alone, with the number and the flag written as text.
    AttributionSendEvent("af_options", Json::Object({{"bookId", bookId},
                                                     {"chapterId", chapterId},
                                                     {"line", line},
                                                     {"costCount", std::to_string(costCount)},
                                                     {"msg", msg},
                                                     {"isPlayVideo", isPlayVideo ? "true" : "false"}}));
}

// Missions are known to game analytics only; these three pass straight through.
void StatisticsSDK::OnBegin(const std::string& missionId) { GameAnalyticsSdk::OnBegin(missionId); }
void StatisticsSDK::OnCompleted(const std::string& missionId) { GameAnalyticsSdk::OnCompleted(missionId); }
void StatisticsSDK::OnFailed(const std::string& missionId, const std::string& cause) {
    GameAnalyticsSdk::OnFailed(missionId, cause);
}

void StatisticsSDK::Trigger(const std::string& eventId, const std::vector<std::string>& values) {
    GameAnalyticsSdk::OnEvent(eventId, values);
}
void StatisticsSDK::SocialEvent(const std::string& eid, std::optional<float> value, const Json& parameters) {
    SocialSdk::LogAppEvent(eid, value, parameters);
}

// Takes the record by value, because two members are added to it. SendChapterEnd sends the same
// record to the social network afterwards, and the user id must not turn up there.
void StatisticsSDK::AttributionSendEvent(const std::string& eid, Json values) {
    if (!attributionComponent) return;
    // Cut to whole seconds, since the count below is read as seconds since 1970. The text is in
    // UTC: 86399.7 s becomes 86399 and gives "01/01/1970 23:59:59".
    const auto now = std::chrono::floor<std::chrono::seconds>(engine::Engine::Get().clock.Now());
    values.Set("af_customer_user_id", UserLogic::instance->userData->userId());
    values.Set("exccuteTime", fmt::format("{:%m/%d/%Y %H:%M:%S}", fmt::gmtime(now.time_since_epoch().count())));
    attributionComponent->SendEvent(eid, values);
}

// A new key is stored as 1 and returned as it is, without adding to it again; a known key grows by
// count and gives the new total. Three calls with count 1 return 1, 2 and 3.
int StatisticsSDK::AddAccumlative(const std::string& key, int count) {
    const auto [counter, isNew] = accumulativeDict.try_emplace(key, 1);
    return isNew ? 1 : counter->second += count;
}
int StatisticsSDK::GetAccumlative(const std::string& key) {
    // Looks the key up without creating it, so asking about an unknown item leaves the map as it
    // was.
    const auto counter = accumulativeDict.find(key);
    return counter == accumulativeDict.end() ? 0 : counter->second;
}

// Scripts give a map in place of a record, too. Its kind chooses the service: texts go to the attribution.
namespace {
using EventValues = std::map<std::string, core::Any>;

void SendValues(StatisticsSDK& sdk, const std::string& eid, const EventValues& values) {
    sdk.SendEvent(eid, HotFix::RecordOf(values));
}
// Goes directly to attribution, past SendEvent, even when the script called it by that name.
void SendTexts(StatisticsSDK& sdk, const std::string& eid, const std::map<std::string, std::string>& values) {
    sdk.AttributionSendEvent(eid, HotFix::RecordOf({values.begin(), values.end()}));
}
// The script's value may be absent; it is turned into an optional, so that absent and 0 stay apart
// on the way to SocialSdk.
void SocialEventOf(StatisticsSDK& sdk, const std::string& eid, const Quelba::ScriptValue& value,
                   const EventValues& values) {
    sdk.SocialEvent(eid, HotFix::Given<std::optional<float>>::Take(value), HotFix::RecordOf(values));
}
}  // namespace

// SendEvent is listed with two extensions that differ in the kind of map they take, and this
// decides where a script's event ends up. Changing either signature can send events elsewhere.
CLASS_MEMBERS(StatisticsSDK, HotFix::ScriptBase, PROPERTY(Instance), Init, Login, Register, BlindThirdAccounts,
              OnReward, OnPurchase, OpenBook, ReadBookTime, SendChapterEnd, SendBookEnd, ChoiceBookOption, OnBegin,
              OnCompleted, OnFailed, Trigger, SendEvent, AttributionSendEvent, AddAccumlative, ClearAccumlative,
              GetAccumlative, InitAttribution, ADAPTED(SocialEvent), EXTENSION(SocialEvent, &SocialEventOf),
              EXTENSION(SendEvent, &SendValues), EXTENSION(SendEvent, &SendTexts),
              EXTENSION(AttributionSendEvent, &SendTexts), READ_ONLY(attributionComponent), accumulativeDict)
