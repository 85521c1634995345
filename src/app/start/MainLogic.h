#pragma once

// The root of the app's services: starts them in their fixed order and gives each its share of every frame.

#include <string>

#include "app/EventManager.h"
#include "hotfix/ScriptBase.h"

class MainLogic : public HotFix::ScriptBase {
    CLASS_TYPE(MainLogic)

public:
    static inline MainLogic* instance = nullptr;

    // Once per run. A service that fails ends it, and those after it do not start.
    void Init();
    // Each frame. A service that fails ends it for this frame.
    static void Breathe();

    // --- Where downloads come from
    static inline std::string downServerPath;  // the content server's folder for this platform
    static inline std::string targetPath;      // the platform's folder alone
    static std::string downServerUIVersionPath();
    static std::string downServerBookVersionPath();

    // --- The network
    static bool OnlyGetNetState();
    // True when it is there; else tells the reader, tries again, and gives false.
    static bool ForceCheckNet(bool isNotice, bool isForceRetry);

    static inline bool isAway = false;     // the reader is in another app, or in another window
    static inline int appLaunchCount = 1;  // the number of this launch
    int initCompletedCount = 0;            // events CTRL_LogicInit that named something
    bool initCompleted = false;            // for scripts; stays as it is
    bool IsInitCompleted() const { return true; }
    void InitCompletedCB(int eid, const EventArgs& ob);
};
