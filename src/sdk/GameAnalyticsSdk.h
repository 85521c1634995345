/*
 * Declares a purely static front to the analytics service: it needs no instance, and all callers
 * share one cached device id. Init comes first, since it starts the service and clears that id.
 */
#pragma once

// The game-analytics service behind StatisticsSDK.

#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

class GameAnalyticsSdk : public core::Object {
    CLASS_TYPE(GameAnalyticsSdk)

public:
    static void Init(const std::string& appKey, const std::string& channelID, bool debug);
    static const std::string& GetDeviceId();
    static void Login(const std::string& account, const core::Json& json);
    static void OnReward(double amount, const std::string& reason);
    static void OnPurchase(const std::string& item, int number, double price);
    static void OnUse(const std::string& item, int number);
    static void OnBegin(const std::string& missionId);
    static void OnCompleted(const std::string& missionId);
    static void OnFailed(const std::string& missionId, const std::string& cause);
    static void OnEvent(const std::string& actionId, const std::vector<std::string>& values);

private:
    // Empty means not yet known; GetDeviceId fills it on first use and returns a reference to it.
    static inline std::string deviceId;
};
