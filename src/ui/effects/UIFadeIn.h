#pragma once

// Fades a picture in, or from one picture to the next.

#include "core/Delegate.h"
#include "engine/ui/Image.h"

class UIFadeIn : public engine::Component {
    CLASS_TYPE(UIFadeIn)

public:
    CLASS_ENUM(FadeType, None = 0, Fade = 1, Alpha = 2)

    core::Delegate<void()> callBack;  // at the end
    engine::Ref<engine::Graphic> graphic;
    FadeType type = FadeType::None;  // Fade: the former picture goes while the new one comes
    float origin = 0, destination = 1, speed = 1, progress = 0;
    engine::Ref<engine::Image> graphic_base;  // the former picture
    bool play = false;

    void Fade(core::Delegate<void()> end);
    void Fade(engine::SpriteRef next, core::Delegate<void()> end);
    void Default();
    void Begin();
    void Stop();

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;
};
