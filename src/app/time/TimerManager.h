#pragma once

// One-shot timers, ticked by the fixed step and never by the frame.
//
//     TimerManager::AddGameTimer(1.5f, {this, &CtrlTips::OnTime});
//
// What callbacks start and stop counts from the next tick on, so they may do either.

#include <memory>
#include <vector>

#include "core/Any.h"
#include "core/Delegate.h"
#include "core/Type.h"

ENUM_TYPE(TimerType, Real = 0, Game = 1, Clock = 2)  // Clock: the UTC wall clock, also while the device sleeps

class Timer;
using TimerRef = std::shared_ptr<Timer>;
using TimerArgs = std::vector<core::Any>;
using TimerCallBack = core::Delegate<void(Timer& timer, const TimerArgs& args)>;

class Timer : public core::Object, public std::enable_shared_from_this<Timer> {
    CLASS_TYPE(Timer)

public:
    // Does nothing until one of the Reset… calls starts it.
    static TimerRef Create(TimerType type, TimerCallBack callBack);
    Timer(TimerType type, TimerCallBack callBack);  // only for a TimerRef

    // Start it, or start it again; lengths are in seconds.
    Timer& ResetLength(float length, TimerArgs args = {}) { return ResetPassLength(length, 0, std::move(args)); }
    Timer& ResetCheckLength(float length, TimerArgs args = {});  // not at all when the length is 0 or less
    Timer& ResetPassLength(float length, float passTime, TimerArgs args = {});
    Timer& ResetLastLength(float length, float lastTime, TimerArgs args = {});
    void Shutdown();
    void Pause();
    void Play();

    TimerType Type() const { return type; }
    float Length() const { return length; }
    bool IsOver() const { return isOver; }  // not running, or fired already
    bool IsPause() const { return isPause; }
    float LastTime() const;  // seconds since the start
    float SurplusTime() const { return length - LastTime(); }
    float LastPercent() const { return LastTime() / length; }
    float SurplusPercent() const { return SurplusTime() / length; }
    double NowTime() const;             // of the last tick
    static std::int64_t RealNowTime();  // milliseconds since 1970, UTC

    void OnUpdate();
    void Call();

private:
    TimerType type;
    TimerCallBack callBack;
    TimerArgs args;
    float length = 0;
    double startTime = 0, pauseTime = 0;
    std::int64_t realStartTime = 0, realPauseTime = 0;
    bool isOver = true, isPause = false;
};

class TimerManager : public core::Object {
    CLASS_TYPE(TimerManager)

public:
    static inline TimerManager* instance = nullptr;

    static TimerRef AddGameTimer(float length, TimerCallBack callBack, TimerArgs args = {});
    static TimerRef AddRealTimer(float length, TimerCallBack callBack, TimerArgs args = {});
    static void AddTimer(const TimerRef& timer);
    static void DelTimer(const TimerRef& timer);

    void OnUpdate();
    // Of every running timer, or of those of one type; what was only just started is left out.
    void Pause() { ForEach(nullptr, &Timer::Pause); }
    void Pause(TimerType type) { ForEach(&type, &Timer::Pause); }
    void Play() { ForEach(nullptr, &Timer::Play); }
    void Play(TimerType type) { ForEach(&type, &Timer::Play); }
    void Shutdown() { ForEach(nullptr, &Timer::Shutdown); }
    void Shutdown(TimerType type) { ForEach(&type, &Timer::Shutdown); }

    double gameTime = 0, realTime = 0;  // at the last tick

private:
    void ForEach(const TimerType* type, void (Timer::*action)());

    std::vector<TimerRef> m_Timers, m_AddTimers, m_DelTimers;
};
