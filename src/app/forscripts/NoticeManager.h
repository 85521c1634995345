#pragma once

// Two queues of system notices, for scripts that show such: it keeps their order, and shows nothing itself.

#include <string>
#include <vector>

#include "core/Any.h"
#include "core/Type.h"

class NoticeManager : public core::Object {
    CLASS_TYPE(NoticeManager)

public:
    using Args = std::vector<core::Any>;
    static NoticeManager* instance();
    void Init() {}

    void Notice(int type, const std::string& stringID, const Args& args) {}
    void Notice_SystemTop() {}
    void Notice_SystemMid() { m_IsSystemMidNoticing = true; }
    // The first notice of its queue has been shown.
    void NoticeFinishHandle(int evt, const Args& args);
    void NoticeMidFinishHandle(int evt, const Args& args);

    std::vector<std::string> m_SystemTopQueue, m_SystemMidQueue;
    bool m_IsSystemTopNoticing = false, m_IsSystemMidNoticing = false;
};
