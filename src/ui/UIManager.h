#pragma once

// Opens and closes the app's panels.

#include <string>
#include <vector>

#include "core/Delegate.h"
#include "hotfix/ScriptBase.h"

namespace UI {

ENUM_TYPE(NoticeType, Stay = 0, Fade = 1, Move = 2)

class UIManager : public HotFix::ScriptBase {
    CLASS_TYPE(UIManager)

public:
    static inline UIManager* instance = nullptr;

    void Init() {}
    void Breathe() {}

    // `key` names its text; `message` stands in place of it when it is not empty.
    void OpenPanel_MessageBox(const std::string& key, const std::string& message, core::Delegate<void()> confirm,
                              core::Delegate<void()> cancel, int type) {}
    // time 0: as long as such notices usually stay.
    void OpenPanel_Notice(const std::string& content, NoticeType type, float time = 0,
                          const std::vector<core::Any>& args = {}) {}
};

}  // namespace UI
