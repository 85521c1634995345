#pragma once

// Counts what the reader does, in all and today, for conditions such as "read for ten minutes". The counts lie in the
// settings, as "OnLineTime" and "OnLineTime_2026-12-26"; the event ConditionChange tells of each change.

#include <map>
#include <string>
#include <vector>

#include "hotfix/ScriptBase.h"

// All count up, but for ReadChapterEnd, which is the last chapter that was finished. OnLineTime is in minutes.
ENUM_TYPE(ConditionEnum, ReadChapterEnd = 0, ReadBookOver = 1, Login = 2, OnLineTime = 3, ChoiceFreeOption = 4,
          ChoicePayOption = 5, ReadChapterDays = 6, Nothing = 7)

class ConditionLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ConditionLogic)

public:
    static inline ConditionLogic* Instance = nullptr;

    float timer = 60, currentTimer = 0;  // seconds between two counts of OnLineTime, and since the last
    std::string currentDay;              // local

    void Init();
    void Breathe();
    void ChangeCondition(ConditionEnum condition, const std::vector<core::Any>& args = {});
    int GetConditionTime(ConditionEnum condition, bool isDay) const;

    void SaveConditionValue(ConditionEnum condition, const std::string& key, const std::vector<core::Any>& args);
    void DeleteOldDayCondition();
    void ReadCurrentValue();

private:
    std::map<std::string, int> counts;
};
