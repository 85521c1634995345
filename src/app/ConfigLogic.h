/*
 * Declares a script-visible service that keeps named settings as text in one map.
 * RequestInformation takes the keys to ask for, OnReceive_Information takes the reply, and the two
 * const getters read by key without changing the map.
 */
#pragma once

// Settings that the server gives by name: tips, allowances, positions in lists.

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "hotfix/ScriptBase.h"

class NetProtocol;

class ConfigLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ConfigLogic)

public:
    static inline ConfigLogic* Instance = nullptr;

    // The strings are what counts as the key, and some are spelled unlike their constant:
    // OPEN_STATICIS_LOG_TAG is "openStaticesLogTag". Correcting the spelling of a value would name
    // another key.
    struct InformationKey {
        STRUCT_TYPE(InformationKey)
        static constexpr const char *KEY = "infoKey", *VALUE = "infoValue";
        static constexpr const char *TIPS = "common", *MAIN = "mainIndex", *BOOKTOP = "topbook",
                                    *IndexLast = "indexLast", *IndexEngagement = "indexEngagement",
                                    *PopupTimeLimitFreeDiamond = "TLfreediamond", *INITDOWNLINE = "initDownLine",
                                    *SPECIALPHONE = "specialPhone", *FIRSTRECOMMENDSKIPTIME = "firstRecommendSkipTime",
                                    *BOOKADSHOWTIME = "bookAdShowTime", *OPEN_LOADGAME_TAG = "openLoadGameTag",
                                    *OPEN_STATICIS_LOG_TAG = "openStaticesLogTag";
    };

    void Init() { Register(); }
    void Register();
    // Asks for everything that is needed after the login.
    void Enter();
    void RequestInformation(const std::vector<std::string>& keys);
    void OnReceive_Information(NetProtocol& protocol);

    // Nothing when the server never gave that key.
    std::optional<std::string> GetInformation(const std::string& key) const;
    // A plain bool cannot tell a missing key from one that is off; GetInformation can.
    bool GetBoolKey(const std::string& key) const;
    void ShowNotification(int code, const std::string& msg);

private:
    std::map<std::string, std::string> information;
};
