#pragma once

// A background view: the place, with a blur, a look and the weather over it, and the dark through which it changes.
// ZelGameSceneLogic decides what it shows.
//
// The view is always 2160 of its own units high and as wide as its camera allows, whatever the screen. Where the
// picture stands is the sum of its position, the swing towards the speaker and a shake, which move independently; its
// edge never comes into sight.

#include <map>
#include <string>

#include "core/Any.h"
#include "engine/anim/Tween.h"
#include "story/data/state/ZelSceneData.h"

class BGNodeMono;
class BlurEffectMono;
class EffectHelper;
class EffectMono;
class TransitionEffectMono;

class BackGroundMono : public engine::Component {
    CLASS_TYPE(BackGroundMono)

public:
    // --- Its parts. Init makes those that the layout lacks, but for the blur.
    engine::Ref<engine::RectTransform> bgRootTr, weatherTr;
    engine::Ref<BGNodeMono> customNodeMono, currentNodeMono;
    engine::Ref<EffectMono> effect;
    engine::Ref<BlurEffectMono> blurEffect;
    engine::Ref<TransitionEffectMono> transitionEffect;

    void Init();   // it shows no place afterwards
    void Reset();  // gives back all that it holds
    void SetBackGroundFit();

    // --- The place. With `first` it is there at once. Else it fades through the dark, and then the story goes on; also
    // when its picture is missing. The one that is shown stays as it is.
    std::string m_CurrentName;
    bool completed = true;  // false while the story waits for a change or an action
    void SetScene(const ZelSceneDataRef& backGroundData, const ZelEffectRef& effectData, bool first,
                  const ZelEffectRef& effectActData);
    bool IsShown(const std::string& name) const;
    void Cover();                             // with the dark, until the next place comes
    void Uncover();                           // the story goes on in this one
    void ResetScene(const ZelSceneData& bg);  // position, scale and blur, at once
    void Complate(bool nextAction);
    void ClearUnUsed();

    // --- Actions. A position runs from 0, the picture's left edge, to 1.
    void MoveBg(float pos, float dur);
    void ScaleBg(float scl, float dur);
    void ShakeBg(int x, float dur);
    void BlurBg(float blu, float dur);
    // However sharp the story wants the place, from now on it is blurred at least to this level.
    void SetLeastBlur(float level, float seconds);
    void CalcFinish(float t);  // the story goes on after so many seconds
    void SetActionEnabled();   // stops them where they are
    void LeftRightSwing(float x);
    float Swung() const { return swingGoal; }  // the sum of all swings since the place came

    // --- Over the place
    void SetEffect(const ZelEffect& teffect);
    void SetEffectAct(const ZelEffect& teffect, bool isResume);
    void ClearEffect();
    std::string currentWeather;
    std::map<std::string, engine::Ref<EffectHelper>> weathers;  // null while it loads, and when there is none
    void SwitchWeather(const std::string& key);                 // empty or "null": none

private:
    void SwapPlace(const std::string& name, const core::Any& asset);
    void Dress(const ZelSceneData& state, const ZelEffectRef& look, const ZelEffectRef& act);
    float Limited(float pos) const;
    engine::TweenHandle Animate(float BackGroundMono::*value, float to, float seconds, engine::Ease ease = {});
    void Place();
    void LoadWeather(const std::string& key);

    float position = 0.5f, zoom = 1, swing = 0, swingGoal = 0, shake = 0, shakeWidth = 0;
    float blurLevel = 0, leastBlurLevel = 0;
    bool covered = false;
    engine::TweenHandle moving, zooming, shaking, swinging;
    engine::RoutineId finish = 0;
};
