#pragma once

// Books to suggest, and when to suggest them.

#include "hotfix/ScriptBase.h"

class RecommendBookLogic : public HotFix::ScriptBase {
    CLASS_TYPE(RecommendBookLogic)

public:
    static inline RecommendBookLogic* instance = nullptr;

    void Init();
    void Breathe() {}
    void SendGetRecommendBookData();

    // The home screen suggests a book when the reader has looked at nothing else for a while.
    bool bookAdIsDownTime = false;  // it is counting down
    void StartDownBookAdTime() {}
    void StopDownBookAdTime() {}
};
