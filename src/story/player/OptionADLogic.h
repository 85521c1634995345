#pragma once

// How often a video may pay for a choice. The server says so whenever a book is entered.

#include <cstdint>

#include "hotfix/ScriptBase.h"

class NetProtocol;

class OptionADLogic : public HotFix::ScriptBase {
    CLASS_TYPE(OptionADLogic)

public:
    static inline OptionADLogic* instance = nullptr;

    int currentWaitTime = 0;  // seconds until the next video
    bool isWaitAD = false;
    float timer = 0;
    bool open = false;
    int viewTimes = 3;  // that are left; -1: no limit
    int intervalSeconds = 120;
    std::int64_t nextTimestamp = 0;

    void Init();
    void Breathe();
    void GetADVideoForOption(NetProtocol& reply);

    bool CheckHaveVideoTime() const { return open && (viewTimes == -1 || viewTimes > 0); }
    bool CheckCouldShowAD() const { return CheckHaveVideoTime() && !isWaitAD; }
    int CouldShowTime() const { return viewTimes; }
    void PlayOver();                      // the server has taken a video for a choice
    static std::int64_t GetTimeStamps();  // milliseconds since 1970, UTC

private:
    int SecondsLeft() const;
};
