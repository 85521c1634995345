#pragma once

// The reader's mail and its attachments.

#include "hotfix/ScriptBase.h"

class MailLogic : public HotFix::ScriptBase {
    CLASS_TYPE(MailLogic)

public:
    static inline MailLogic* Instance = nullptr;

    void Register();
    void Reload();
};
