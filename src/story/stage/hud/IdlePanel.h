#pragma once

// What the reading bar and the tap hint share: each shows itself when the reader has done nothing for a while.

#include "ui/UIBase.h"

class IdlePanel : public UIBase {
    CLASS_TYPE(IdlePanel)

public:
    float tips_interval = 5, tips_timer = 0;  // seconds
    bool tips_state = false;                  // the time is counted
    bool tips_pause = false;

    virtual void ResetTiming();
    void StartTiming();

protected:
    virtual void OnIdle() = 0;
    void OnFrame(float dt) override;
};
