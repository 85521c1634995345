#pragma once

// The app's entry to push messages.

#include <string>

#include "hotfix/ScriptBase.h"

class PushNoticeSdk : public HotFix::ScriptBase {
    CLASS_TYPE(PushNoticeSdk)

public:
    static inline PushNoticeSdk* instance = nullptr;

    void Init();
    std::string GetPushNoticeToken() const;  // empty until one has arrived, in this run or an earlier one
};
