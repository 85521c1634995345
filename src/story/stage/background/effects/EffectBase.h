#pragma once

// Base of the small effects that run by themselves on an object of a layout: a count-down, a shake.

#include <string>

#include "core/Delegate.h"
#include "engine/scene/SceneObject.h"

class EffectBase : public engine::Component {
    CLASS_TYPE(EffectBase)

public:
    bool autoPlay = false;
    bool autoDisable = true;          // at its end
    core::Delegate<void()> complate;  // runs at its end
    bool unscaleTime = false;         // counts real time
    float duration = 1, currentTime = 0;
    // The scene's message of this name is sent so many seconds after TimeCallBack.
    float callbackTime = 0;
    std::string callbackName;
    bool isStartInvokeTimeCallBack = true;
    bool m_Init = false;

    virtual void Init();
    virtual void TimeCallBack();
    virtual void Callback();
    virtual void Play() {}
    virtual void Stop() {}
    virtual void Restart() {}
    virtual void Pause() {}
    virtual void Resume() {}
    virtual void Show() {}
    virtual void Hide() {}

protected:
    void Rewind();
    void Advance(float dt);  // moves currentTime on by this frame
    void End();
    bool ended = false;

private:
    double lastReal = 0;
};
