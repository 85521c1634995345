#include "story/stage/OviAnimationSettings.h"

#include "app/helpers/Singleton.h"
#include "core/Log.h"
#include "engine/io/Assets.h"

std::unique_ptr<OviAnimationSettings> OviAnimationSettings::_instance;

namespace {

void ReadStoredTimes(OviAnimationSettings& settings) {
    constexpr std::string_view kFile = "data/AnimationSettings.json";
    const std::optional<std::string> text = engine::Assets::Get().Read(kFile);
    if (!text) return;
    try {
        const core::Json stored = core::Json::Parse(*text);
        for (const core::Member& member : OviAnimationSettings::StaticType().members) {
            if (member.what != core::Member::Field || !stored.Find(member.name)) continue;
            const float value = static_cast<float>(stored.GetDouble(member.name));
            member.Set(static_cast<core::Object*>(&settings), &value);
        }
    } catch (const core::JsonError& error) {
        core::Log::Error("{} cannot be read, so the stage moves at its usual speed: {}", kFile, error.what());
    }
}

}  // namespace

OviAnimationSettings& OviAnimationSettings::instance() {
    if (_instance) return *_instance;
    _instance = std::make_unique<OviAnimationSettings>();
    Singletons::OnEnd(&Destroy);
    ReadStoredTimes(*_instance);
    _instance->Init();
    return *_instance;
}

void OviAnimationSettings::Destroy() { _instance.reset(); }

void OviAnimationSettings::Init() {
    const float m = multiple > 0 ? multiple : 1;  // else nothing on the stage would ever end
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
