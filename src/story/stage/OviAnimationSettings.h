#pragma once

// How fast the stage moves. assets/assetdata/AnimationSettings.json may give any of the stored values anew.

#include <memory>

#include "core/Type.h"

class OviAnimationSettings : public core::Object {
    CLASS_TYPE(OviAnimationSettings)

public:
    static OviAnimationSettings& instance();
    static void Destroy();  // the next `instance` loads them again

    // --- As stored, in seconds
    float typewriterCharInterval = 0.05f;  // of one word
    float characterPartChangeDuration = 0.2f, emotionChangeDuration = 0.5f, backgroundFadeDuration = 0.5f;
    float branchOptionPlayDelay = 1, branchOptionHideDelay = 1, branchOptionHideSpace = 0.13f;
    float textShowWaitDelay = 1;  // a line stays at least so long, unless it says otherwise
    // --- As stored, factors
    float animationNarrativeShowSpeed = 1, animationNarrativeHideSpeed = 1;
    float animationCharactorShowSpeed = 1, animationCharactorHideSpeed = 1;
    float multiple = 1;  // of every speed

    // --- With the multiple that held at Init
    void Init();
    float ctypewriterCharInterval() const { return _typewriterCharInterval; }
    float ccharacterPartChangeDuration() const { return _characterPartChangeDuration; }
    float cemotionChangeDuration() const { return _emotionChangeDuration; }
    float cbackgroundFadeDuration() const { return _backgroundFadeDuration; }
    float canimationNarrativeShowSpeed() const { return _animationNarrativeShowSpeed; }
    float canimationNarrativeHideSpeed() const { return _animationNarrativeHideSpeed; }
    float canimationCharactorShowSpeed() const { return _animationCharactorShowSpeed; }
    float canimationCharactorHideSpeed() const { return _animationCharactorHideSpeed; }

    void SetMultiple(float m);

private:
    static std::unique_ptr<OviAnimationSettings> _instance;
    float _typewriterCharInterval = 0.05f, _characterPartChangeDuration = 0.2f;
    float _emotionChangeDuration = 0.5f, _backgroundFadeDuration = 0.5f;
    float _animationNarrativeShowSpeed = 1, _animationNarrativeHideSpeed = 1;
    float _animationCharactorShowSpeed = 1, _animationCharactorHideSpeed = 1;
};
