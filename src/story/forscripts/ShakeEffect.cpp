/*
 * Swings an object around its starting place along a sine, one shake after another, each weaker
 * than the last unless fixShake is set. OnEnable records the start, and every displacement is
 * counted from there, so no error adds up.
 */
#include "story/forscripts/ShakeEffect.h"

#include <numbers>

void ShakeEffect::OnEnable() {
    Rewind();
    currentShake = 0;
    curPositonShake = positionShake;
    curAngleShake = angleShake;
    startPosition = Transform().LocalPosition();
    startAngles = Transform().LocalEuler();
    // The cap keeps the rounded number within the range of an int.
    if (mainShakeCount > 0) shakeCount = static_cast<int>(std::lround(std::min(mainShakeCount, 1e6f)));
}

void ShakeEffect::Restart() {
    // Disabling puts the object back first; otherwise OnEnable would take a place in mid-shake for
    // the start.
    SetEnabled(false);
    SetEnabled(true);
}

void ShakeEffect::OnFrame(float dt) {
    if (ended) return;
    if (currentShake >= shakeCount) return End();
    for (Advance(dt); currentTime >= shakeTime; currentTime -= shakeTime) {
        if (++currentShake >= shakeCount) return PutBack();
        if (fixShake) continue;
        // With 6 shakes, 5/6 of the width is left after the first: 20 units become about 16.7.
        const float left = 1 - static_cast<float>(currentShake) / static_cast<float>(shakeCount);
        curPositonShake = positionShake * left;
        curAngleShake = angleShake * left;
    }
    // A whole or half sine wave is zero at both ends, so shakes join without a jump.
    Displace(std::sin(currentTime / shakeTime * std::numbers::pi_v<float> * (bothDir ? 2.f : 1.f)));
}

void ShakeEffect::Displace(float share) {
    if (positionShake != engine::Vec3{}) Transform().SetLocalPosition(startPosition + curPositonShake * share);
    if (angleShake != engine::Vec3{}) Transform().SetLocalEuler(startAngles + curAngleShake * share);
}

void ShakeEffect::PutBack() {
    Transform().SetLocalPosition(startPosition);
    Transform().SetLocalEuler(startAngles);
}

CLASS_MEMBERS(ShakeEffect, EffectBase, positionShake, angleShake, shakeTime, shakeCount, fixShake, bothDir,
              mainShakeCount, currentShake, curPositonShake, curAngleShake, startPosition, startAngles)
