#pragma once

#include "engine/scene/SceneObject.h"

// A hint, such as a pointing hand, for a reader who has not touched the home screen for a while.
class UIHandle : public engine::Component {
    CLASS_TYPE(UIHandle)

public:
    std::vector<engine::Ref<engine::SceneObject>> handles;  // the hint
    float interval = 60;                                    // seconds without a touch before it shows
    float duration = -1;                                    // seconds that it stays; 0 or less: until a touch
    bool alive = true;
    float timer = 0;
    bool active = true;  // it is hidden, and the idle time is counted

    void Begin() { Restart(true); }
    void Stop();

protected:
    void OnCreate() override { Restart(false); }
    void OnFrame(float dt) override;

private:
    void Restart(bool shown);
    void ShowHint(bool shown);
};
