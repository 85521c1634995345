#pragma once

// Knows what is loaded after a login, and how, and what again while the app stays open. The app asks for all steps at
// once; a script may list some, which then load one after another. Each report sends the event Schedule with the share
// that is done.

#include "app/time/TimerManager.h"
#include "core/OrderedMap.h"
#include "hotfix/ScriptBase.h"

ENUM_TYPE(Schedule, Shelf = 0, Recomment = 1, Mail = 2, Bag = 3, SignIn = 8, Reddot = 10, Config = 11, Language = 12,
          BlockedText = 13, Advertisement = 14, Appraise = 15, Count = 16)

class ScheduleLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ScheduleLogic)

public:
    static inline ScheduleLogic* Instance = nullptr;

    void Init();
    // The first login of a run also fetches what belongs to no account.
    void LoadAfterLogin(bool isFirst);
    // The state of each listed step, in the order in which they were added: 0 pending, -1 asked for, above 0 done.
    core::OrderedMap<Schedule, int> schedule;
    void ScheduleAdd(Schedule key);
    void ScheduleClear();
    // A step reports back, and the first pending one begins.
    void ScheduleUpdate(Schedule key, int value);
    void Notice() const;
    void Next(Schedule key);

private:
    static void Load(Schedule step, bool isFirst);
    void SetState(Schedule key, int state);
    void AwaitNews();
    void LookForNews();

    TimerRef news;
};
