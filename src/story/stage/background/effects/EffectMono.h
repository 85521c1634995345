#pragma once

// What lies over the place and under the characters: a look (happy, sad, long ago, black), a pulse between two colours,
// or a searching light.

#include <string>
#include <vector>

#include "core/Json.h"
#include "engine/scene/SceneObject.h"
#include "story/data/state/ZelSceneData.h"

namespace engine {
class Image;
}

class EffectMono : public engine::Component {
    CLASS_TYPE(EffectMono)

public:
    EEfect curEffect = EEfect::Normal;
    bool isShakeEffect() const { return curEffect == EEfect::ColorShake; }
    std::string effectHappy, effectOld, effectSed, effectBlack;  // names of pictures, read when they are first shown
    engine::Ref<engine::Image> m_Image;
    std::vector<engine::Ref<engine::SceneObject>> effectObjList;  // made for acts

    // The pulse holds the first colour for delayTime, then the other one for shakeTime.
    engine::Color beginColor, targetColor;
    float delayTime = 2, shakeTime = 0.5f, delayTimer = 0, shakeTimer = 0;
    bool isShakeTarget = false;

    void Init();
    void SetEffect(const ZelEffect& effect);  // ends an act
    // isResume: as a reader finds it on coming back; the light stands at its goal, and the story is not moved on.
    void SetEffectAct(const ZelEffect& effect, bool isResume);
    void ClearEffect();
    void CloseEffectAct();

protected:
    void OnFrame(float dt) override;

private:
    std::string PictureOf(EEfect look) const;
    void StartPulse(const core::Json& settings);
    void StartLight(const ZelEffect& effect, bool isResume);
    void DestroyActObjects();
};
