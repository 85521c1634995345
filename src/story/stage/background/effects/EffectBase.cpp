/*
 * Keeps the clock and the ending for effects built on it. Rewind starts the clock, Advance moves
 * it on by a frame, and End marks the effect as over, may disable it and runs complate.
 * TimeCallBack works apart from this clock and sends a named scene message after a delay.
 */
#include "story/stage/background/effects/EffectBase.h"

#include "engine/Engine.h"

void EffectBase::Init() {
    Rewind();
    m_Init = true;
}

void EffectBase::TimeCallBack() {
    if (isStartInvokeTimeCallBack && callbackTime > 0) After(callbackTime, [this] { Callback(); });
}

void EffectBase::Callback() { engine::Engine::Get().scene.Message(callbackName).Emit(); }

void EffectBase::Rewind() {
    currentTime = 0;
    ended = false;
    // Without this the first unscaled step would include the time since the last run.
    lastReal = engine::Engine::Get().time.real;
}

void EffectBase::Advance(float dt) {
    const double real = engine::Engine::Get().time.real;
    currentTime += unscaleTime ? static_cast<float>(real - lastReal) : dt;
    lastReal = real;
}

// The callback comes last, because it may start the effect again.
void EffectBase::End() {
    ended = true;
    if (autoDisable) SetEnabled(false);
    complate();
}

CLASS_MEMBERS(EffectBase, engine::Component, autoPlay, autoDisable, complate, unscaleTime, duration, currentTime,
              callbackTime, callbackName, isStartInvokeTimeCallBack, m_Init, Init, TimeCallBack, Callback, Play, Stop,
              Restart, Pause, Resume, Show, Hide)
