/*
 * Keeps the one set of stage timings and hands out copies scaled by `multiple`. The first call to
 * instance() starts from the defaults in the class, replaces the fields that the stored JSON
 * names, and then has Init derive the scaled values. Destroy drops the object, so the next
 * instance() reads everything again; a reference kept from before is then dangling.
 */
#include "story/stage/OviAnimationSettings.h"

#include "engine/Engine.h"
#include "story/data/DataAssetFile.h"

std::unique_ptr<OviAnimationSettings> OviAnimationSettings::_instance;

OviAnimationSettings& OviAnimationSettings::instance() {
    if (_instance) return *_instance;
    _instance = std::make_unique<OviAnimationSettings>();
    const core::Json stored = ReadDataAsset("AnimationSettings", &Destroy);
    for (const core::Member& member : StaticType().members) {
        if (member.what != core::Member::Field || !stored.Find(member.name)) continue;
        // The fields listed at the end are all floats, so one conversion serves them; a field of
        // another type would need its own case here.
        const float value = static_cast<float>(stored.GetDouble(member.name));
        member.Set(static_cast<core::Object*>(_instance.get()), &value);
    }
    _instance->Init();
    return *_instance;
}

void OviAnimationSettings::Destroy() { _instance.reset(); }

void OviAnimationSettings::Init() {
    const float m = multiple > 0 ? multiple : 1;  // else nothing on the stage would ever end
    // Times are divided and speeds multiplied: with multiple 2, 0.05 s becomes 0.025 s and a speed
    // of 1 becomes 2.
    _typewriterCharInterval = typewriterCharInterval / m;
    _characterPartChangeDuration = characterPartChangeDuration / m;
    _emotionChangeDuration = emotionChangeDuration / m;
    _backgroundFadeDuration = backgroundFadeDuration / m;
    _animationNarrativeShowSpeed = animationNarrativeShowSpeed * m;
    _animationNarrativeHideSpeed = animationNarrativeHideSpeed * m;
    _animationCharactorShowSpeed = animationCharactorShowSpeed * m;
    _animationCharactorHideSpeed = animationCharactorHideSpeed * m;
}

void OviAnimationSettings::SetMultiple(float m) {
    // The scaled copies follow only at the next Init.
    multiple = m;
    engine::Engine::Get().settings.SetFloat("SpeedSelf", m);
}

CLASS_MEMBERS(OviAnimationSettings, core::Object, PROPERTY(instance), Destroy, typewriterCharInterval,
              characterPartChangeDuration, emotionChangeDuration, backgroundFadeDuration, branchOptionPlayDelay,
              branchOptionHideDelay, branchOptionHideSpace, textShowWaitDelay, animationNarrativeShowSpeed,
              animationNarrativeHideSpeed, animationCharactorShowSpeed, animationCharactorHideSpeed, multiple, Init,
              PROPERTY(ctypewriterCharInterval), PROPERTY(ccharacterPartChangeDuration),
              PROPERTY(cemotionChangeDuration), PROPERTY(cbackgroundFadeDuration),
              PROPERTY(canimationNarrativeShowSpeed), PROPERTY(canimationNarrativeHideSpeed),
              PROPERTY(canimationCharactorShowSpeed), PROPERTY(canimationCharactorHideSpeed), SetMultiple)
