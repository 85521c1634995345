#pragma once

// A picture that fades over to its next sprite, and takes that sprite's own size.

#include "engine/ui/Image.h"

class OviCrossfadeImage : public engine::Component {
    CLASS_TYPE(OviCrossfadeImage)

public:
    static inline const engine::Color COLOR_SHOW{1, 1, 1, 1}, COLOR_HIDE{1, 1, 1, 0};

    engine::Ref<engine::Image> img_show, img_replace;  // its own, and the child that shows what comes
    engine::SpriteRef source;                          // what comes
    float duration = 0, progress = 0, timer = 0;
    float haste = 1;  // above 1, most of the change comes early
    bool playing = false, loaded = false;

    void Load();
    // At once with a duration of 0. The sprite that is shown already stays as it is.
    void Play(engine::SpriteRef sprite, float duration);
    void Complete();

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;
};
