#pragma once

// What the reader can take part in: surveys, daily rewards, invitations, codes.

#include "hotfix/ScriptBase.h"

class ActivityLogic : public HotFix::ScriptBase {
    CLASS_TYPE(ActivityLogic)

public:
    static inline ActivityLogic* Instance = nullptr;

    bool mode = false;  // the server has some

    void Init();
    // Asks for what a login needs.
    void First() { RequestActivitySignIn(); }
    void RequestActivitySignIn();
    void RequestActivity() {}  // the list of them
    void Popup() {}            // the next one that is due
};
