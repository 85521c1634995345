#pragma once

// Small counts that begin anew each day: how often a recommendation was shown today. They are kept in the settings.
//
//     int shown;
//     CurDayManager::ReadCurDayDataInt("PauseAdvert", shown);
//     CurDayManager::SaveCurDayDataInt("PauseAdvert", shown + 1);

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "app/helpers/Singleton.h"
#include "core/Json.h"

class CurDayData : public core::Object {
    CLASS_TYPE(CurDayData)

public:
    int day = -1;  // of the month
    std::optional<int> paramInt1;
    std::optional<float> paramFloat1;
    std::string paramStr1;

    // {"curday":5,"paramInt1":"3"}: numbers other than the day are texts in it.
    core::Json ToJson() const;
    void ParseJson(const core::Json& jd);
    void Reset();
};

class CurDayManager : public Singleton<CurDayManager> {
    CLASS_TYPE(CurDayManager)

public:
    static void Init() {}
    static int Today();  // of the month, in local time
    static CurDayData& ReadCurDayData(const std::string& key);
    static void ReadCurDayDataInt(const std::string& key, int& i);  // 0 when there is none
    static void SaveCurDayDataInt(const std::string& key, int showCount);

private:
    std::map<std::string, CurDayData> curDayTimerDataDict;  // of this run
};
