#pragma once

// Tells the analytics services what readers do: game analytics, install attribution and the social network's app
// events. Nothing comes back, and no report fails towards its caller.
//
//     StatisticsSDK::Instance->Trigger("books_page");
//     StatisticsSDK::Instance->SendEvent("loadingapp", core::Json::Object({{"timeCount", 3}}));

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/Json.h"
#include "engine/scene/SceneObject.h"
#include "hotfix/ScriptBase.h"

class AttributionSdk;

class StatisticsSDK : public HotFix::ScriptBase {
    CLASS_TYPE(StatisticsSDK)

public:
    static inline StatisticsSDK* Instance = nullptr;

    void Init();
    void InitAttribution();

    // --- The reader
    void Login(const std::string& account, const core::Json& json = {});  // json: name, level, age, position
    void Register(const std::string& account, const core::Json& json = {});
    void BlindThirdAccounts(const std::string& type);

    // --- Currency: received and spent
    void OnReward(double amount, const std::string& type, const std::string& source);
    void OnPurchase(const std::string& item, int number, int totalNum, int line, const std::string& msg);

    // --- Reading
    void OpenBook(const std::string& bookID);
    void ReadBookTime(const std::string& bookId, double stayTime);  // seconds
    void SendChapterEnd(const std::string& bookId, const std::string& chapterId);
    void SendBookEnd(const std::string& bookId, const std::string& chapterId);
    void ChoiceBookOption(const std::string& bookId, const std::string& chapterId, const std::string& line,
                          int costCount, const std::string& msg, bool isPlayVideo);
    void OnBegin(const std::string& missionId);
    void OnCompleted(const std::string& missionId);
    void OnFailed(const std::string& missionId, const std::string& cause);

    // --- Events by name: to game analytics, to the social network, to attribution
    void Trigger(const std::string& eventId, const std::vector<std::string>& values = {});
    void SendEvent(const std::string& eid, const core::Json& values = {}) { SocialEvent(eid, 0.f, values); }
    void SocialEvent(const std::string& eid, std::optional<float> value, const core::Json& parameters = {});
    void AttributionSendEvent(const std::string& eid, core::Json values = {});

    // --- Counters of this run, for events that are sent past a threshold
    // The new total. A key that is new starts at 1, whatever `count` is.
    static int AddAccumlative(const std::string& key, int count);
    static void ClearAccumlative(const std::string& key) { accumulativeDict.erase(key); }
    static int GetAccumlative(const std::string& key);

private:
    static inline engine::Ref<AttributionSdk> attributionComponent;
    static inline std::map<std::string, int> accumulativeDict;
};
