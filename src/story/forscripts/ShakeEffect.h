#pragma once

// Shakes its object whenever it is enabled, and leaves it where it stood.

#include "story/stage/background/effects/EffectBase.h"

class ShakeEffect : public EffectBase {
    CLASS_TYPE(ShakeEffect)

public:
    engine::Vec3 positionShake{20, 0, 0}, angleShake;  // units, degrees
    float shakeTime = 0.2f;                            // of one shake
    int shakeCount = 6;
    bool fixShake = false;     // the last shake is as wide as the first
    bool bothDir = true;       // each swings to both sides
    float mainShakeCount = 0;  // above 0: in place of shakeCount
    int currentShake = 0;
    engine::Vec3 curPositonShake, curAngleShake, startPosition, startAngles;

    void Restart() override;

protected:
    void OnEnable() override;
    void OnDisable() override { PutBack(); }
    void OnFrame(float dt) override;

private:
    void Displace(float share);
    void PutBack();
};
