/*
 * Shows one look or act at a time on a single image, with curEffect telling which. Init must run
 * first, since it makes the image that the setters use. SetEffect clears everything and then puts
 * up a picture, while SetEffectAct leaves the current picture in place and starts a pulse or a
 * light over it. The pulse is driven by OnFrame; the light is a child object that reports its own
 * end, upon which the story moves on.
 */
#include "story/stage/background/effects/EffectMono.h"

#include "app/EventManager.h"
#include "core/Log.h"
#include "engine/layout/Layout.h"
#include "engine/scene/MathText.h"
#include "engine/ui/Image.h"
#include "story/player/ZelGameJLogic.h"
#include "story/stage/background/effects/EffectManager.h"
#include "story/stage/background/effects/FlashlightEffect.h"

void EffectMono::Init() {
    m_Image = Owner().GetOrAdd<engine::Image>();
    ClearEffect();
}

std::string EffectMono::PictureOf(EEfect look) const {
    switch (look) {
        case EEfect::Happy:
            return effectHappy;
        case EEfect::Sad:
            return effectSed;
        case EEfect::Ago:
            return effectOld;
        case EEfect::Black:
            return effectBlack;
        default:
            return {};
    }
}

void EffectMono::SetEffect(const ZelEffect& effect) {
    ClearEffect();
    const std::string picture = PictureOf(effect.eEffect);
    // A look without a picture, Normal among them, ends here, and the object stays hidden as
    // ClearEffect left it.
    if (picture.empty()) return;
    m_Image->SetSpriteName(picture);
    // Only black takes an alpha. 0 or less counts as not given and leaves the colour that
    // ClearEffect has just reset; more than 1 is cut to 1.
    if (effect.eEffect == EEfect::Black && effect.alpha > 0) m_Image->SetAlpha(std::min(effect.alpha, 1.f));
    m_Image->SetEnabled(true);
    curEffect = effect.eEffect;
    Owner().SetActive(true);
}

void EffectMono::SetEffectAct(const ZelEffect& effect, bool isResume) {
    curEffect = effect.eEffect;
    // Without a picture or a pulse it would be plain white.
    m_Image->SetEnabled(isShakeEffect() || (curEffect != EEfect::Flashlight && m_Image->GetSprite()));
    Owner().SetActive(true);
    // Returns before the act objects are destroyed, so a light that is already there is used again
    // by StartLight.
    if (curEffect == EEfect::Flashlight) return StartLight(effect, isResume);
    DestroyActObjects();
    if (curEffect == EEfect::ColorShake) StartPulse(effect.effectJson);
}

void EffectMono::ClearEffect() {
    core::Log::Info("close effect");
    CloseEffectAct();
    curEffect = EEfect::Normal;
    Owner().SetActive(false);
}

void EffectMono::CloseEffectAct() {
    DestroyActObjects();
    // Init may not have made the image yet.
    if (!m_Image) return;
    m_Image->SetColor({});
    m_Image->SetSprite(nullptr);
    m_Image->SetEnabled(false);  // without a picture it would be plain white
}

void EffectMono::DestroyActObjects() {
    // The list is emptied before the first object is destroyed, and entries that have become null
    // are skipped.
    for (const auto& each : std::exchange(effectObjList, {}))
        if (each) each->Destroy();
}

// Reads the pulse's settings over the present ones. The shake time is read only along with a delay
// time and equals it when missing. A missing colour keeps its old value, but one that can't be
// read becomes the default colour. The timers are not reset, so a running pulse goes on in its
// phase.
void EffectMono::StartPulse(const core::Json& settings) {
    if (const core::Json* const delay = settings.Find("effectActColorShakeDelayTime")) {
        delayTime = static_cast<float>(delay->ToDouble());
        shakeTime = static_cast<float>(settings.GetDouble("effectActColorShakeShakeTime", delayTime));
    }
    const auto read = [&](const char* key, engine::Color& color) {
        if (const core::Json* const text = settings.Find(key))
            color = engine::ReadColor(text->ToText()).value_or(engine::Color());
    };
    read("effectActColorShakeBeginColor", beginColor);
    read("effectActColorShakeTargetColor", targetColor);
    m_Image->SetColor(isShakeTarget ? targetColor : beginColor);
}

void EffectMono::OnFrame(float dt) {
    // The delay timer keeps growing during the shake. With a delay of 2, a shake of 0.5 and frames
    // of 0.25, frame 9 brings it to 2.25 and starts the target colour; frame 10 keeps it, and
    // frame 11 takes the shake timer to 0.75, which resets both and brings back the first colour.
    if (!isShakeEffect() || !m_Image || (delayTimer += dt) <= delayTime) return;
    isShakeTarget = (shakeTimer += dt) <= shakeTime;
    if (!isShakeTarget) delayTimer = shakeTimer = 0;
    m_Image->SetColor(isShakeTarget ? targetColor : beginColor);
}

void EffectMono::StartLight(const ZelEffect& effect, bool isResume) {
    const auto goOn = [] {
        core::Log::Info("SetEffectAct Complate");
        ZelGameJLogic::animationPlaying = false;
        EventManager::SendEvent(EEvent::Stage_NextAction, {false});
    };
    engine::SceneObject* light = Owner().FindDeep("FlashlightEffect");
    if (!light) {
        const auto layout = EffectManager::GetTemplate("effect/prefab/FlashlightEffect");
        if (!layout) {
            // With no light to wait for, the story is moved on at once, or it would wait for an
            // end that never comes.
            if (!isResume) goOn();
            return;
        }
        light = &layout->Make(&Owner());
        // Listed so that the next clearing, or an act of another kind, destroys it.
        effectObjList.push_back(light);
    }
    light->SetActive(true);
    light->GetOrAdd<FlashlightEffect>().MoveAnimation(effect, isResume, goOn);
}

CLASS_MEMBERS(EffectMono, engine::Component, curEffect, PROPERTY(isShakeEffect), effectHappy, effectOld, effectSed,
              effectBlack, m_Image, effectObjList, beginColor, targetColor, delayTime, shakeTime, delayTimer,
              shakeTimer, isShakeTarget, Init, SetEffect, SetEffectAct, ClearEffect, CloseEffectAct)
