#pragma once

// The clock of a timed choice: its child "CountImage" fills up over `duration`, "CountText" says the seconds left, and
// then `complate` runs, once.

#include "story/stage/background/effects/EffectBase.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

class EffectCountTime : public EffectBase {
    CLASS_TYPE(EffectCountTime)

public:
    engine::Ref<engine::Image> _image;
    engine::Ref<engine::Label> _text;

    void Init() override;
    void Play() override;
    void Stop() override;
    void Show() override;
    void Hide() override;
    void ShowAndPlay();
    void StopAndHide();

protected:
    void OnCreate() override { Init(); }
    void OnStart() override;
    void OnFrame(float dt) override;

private:
    void ShowTime();
};
