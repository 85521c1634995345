/*
 * Fires callbacks once, after a span of time. Starting or stopping a timer writes to a waiting
 * list; OnUpdate takes these lists over at the next tick and then lets the running timers compare
 * their elapsed time with their length. A timer derives that time from the moment it started,
 * which it keeps twice: in seconds of the manager's tick clocks and in milliseconds of server
 * time. `instance` must be set before a timer starts, stops or reads the tick time.
 */
#include "app/time/TimerManager.h"

#include <algorithm>
#include <cmath>

#include "app/time/TimeUtils.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"
#include "script/host/QuelbaDelegateFactory.h"

TimerRef Timer::Create(TimerType type, TimerCallBack callBack) {
    return std::make_shared<Timer>(type, std::move(callBack));
}
Timer::Timer(TimerType type, TimerCallBack callBack) : type(type), callBack(std::move(callBack)) {}

std::int64_t Timer::RealNowTime() { return Utils::TimeUtils::Ticks(); }
// The times of the last tick, not of this moment: a timer started between two ticks counts from
// the earlier one. Clock timers get realTime here, but LastTime does not use it for them.
double Timer::NowTime() const {
    const TimerManager& manager = *TimerManager::instance;
    return type == TimerType::Game ? manager.gameTime : manager.realTime;
}

Timer& Timer::ResetCheckLength(float newLength, TimerArgs newArgs) {
    return newLength <= 0 ? *this : ResetLength(newLength, std::move(newArgs));
}
Timer& Timer::ResetPassLength(float newLength, float passTime, TimerArgs newArgs) {
    // The start is set back by what counts as passed: at 10 s with passTime 2 it becomes 8, so
    // LastTime gives 2 at once.
    startTime = NowTime() - passTime;
    realStartTime = RealNowTime() - std::llrint(passTime * 1000.0);
    args.swap(newArgs);  // the old ones, which may hold the last share of this timer, end after it was added
    length = newLength;
    isPause = isOver = false;
    TimerManager::AddTimer(shared_from_this());
    return *this;
}
Timer& Timer::ResetLastLength(float newLength, float lastTime, TimerArgs newArgs) {
    // lastTime is what is left here: length 10 and lastTime 3 start it with 7 seconds passed.
    return ResetPassLength(newLength, newLength - lastTime, std::move(newArgs));
}

void Timer::Shutdown() {
    isOver = true;
    TimerManager::DelTimer(shared_from_this());
}
void Timer::Pause() {
    // A second pause must not move pauseTime, or the pause so far would count as running time.
    if (isPause) return;
    isPause = true;
    pauseTime = NowTime();
    realPauseTime = RealNowTime();
}
void Timer::Play() {
    if (!isPause) return;
    isPause = false;
    // Moves the start by the length of the pause: started at 10, paused at 12 and resumed at 20,
    // it becomes 18, and 2 seconds have passed as before.
    startTime += NowTime() - pauseTime;
    realStartTime += RealNowTime() - realPauseTime;
}

float Timer::LastTime() const {
    if (type == TimerType::Clock)
        return static_cast<float>((isPause ? realPauseTime : RealNowTime()) - realStartTime) / 1000;
    return static_cast<float>((isPause ? pauseTime : NowTime()) - startTime);
}

void Timer::OnUpdate() {
    // The comparison is strict, so a length of 0 fires as soon as the clock has moved on.
    if (length - LastTime() < 0) Call();
}

void Timer::Call() {
    if (isOver) return;
    // Taken off the list before the callback, which may start it again.
    Shutdown();
    try {
        // A copy, because the callback may start the timer again, which swaps args while `given`
        // is still being read.
        const TimerArgs given = args;
        const Quelba::QuelbaDelegateFactory::Listening listening(callBack);
        callBack(*this, given);
    } catch (const std::exception& error) {
        core::Log::Error("TimeCallBack is error : {}", error.what());
    }
}

TimerRef TimerManager::AddGameTimer(float length, TimerCallBack callBack, TimerArgs args) {
    TimerRef timer = Timer::Create(TimerType::Game, std::move(callBack));
    timer->ResetLength(length, std::move(args));
    return timer;
}
TimerRef TimerManager::AddRealTimer(float length, TimerCallBack callBack, TimerArgs args) {
    TimerRef timer = Timer::Create(TimerType::Real, std::move(callBack));
    timer->ResetLength(length, std::move(args));
    return timer;
}

namespace {
void AddOnce(std::vector<TimerRef>& list, const TimerRef& timer) {
    if (std::find(list.begin(), list.end(), timer) == list.end()) list.push_back(timer);
}
}  // namespace

void TimerManager::AddTimer(const TimerRef& timer) {
    if (timer) AddOnce(instance->m_AddTimers, timer);
}
void TimerManager::DelTimer(const TimerRef& timer) {
    std::erase(instance->m_AddTimers, timer);
    AddOnce(instance->m_DelTimers, timer);
}

void TimerManager::OnUpdate() {
    const engine::Time& time = engine::Engine::Get().time;
    gameTime = time.app;
    realTime = time.real;
    // Removals come first: a timer stopped and started again since the last tick is in both lists
    // and has to stay.
    for (const TimerRef& timer : m_DelTimers) std::erase(m_Timers, timer);
    for (const TimerRef& timer : m_AddTimers) AddOnce(m_Timers, timer);
    m_DelTimers.clear();
    m_AddTimers.clear();
    // A callback may delete others, and a script's may tick the manager itself.
    for (std::size_t i = 0; i < m_Timers.size(); ++i)
        if (const TimerRef timer = m_Timers[i]; std::ranges::count(m_DelTimers, timer) == 0) timer->OnUpdate();
}

void TimerManager::ForEach(const TimerType* type, void (Timer::*action)()) {
    // Shutdown touches the two waiting lists and not m_Timers, so the loop stays valid.
    for (const TimerRef& timer : m_Timers)
        if (!type || timer->Type() == *type) (timer.get()->*action)();
}

static core::Time BaseTime() { return {}; }

CLASS_MEMBERS(Timer, core::Object, ResetLength, ResetCheckLength, ResetPassLength, ResetLastLength, Shutdown, Pause,
              Play, Call, ACCESSOR(TimerType, Type), PROPERTY(NowTime), PROPERTY(RealNowTime), PROPERTY(Length),
              PROPERTY(IsOver), PROPERTY(IsPause), PROPERTY(LastTime), PROPERTY(SurplusTime), PROPERTY(LastPercent),
              PROPERTY(SurplusPercent), OnUpdate, CONSTRUCTOR(TimerType, TimerCallBack),
              NAMED(CallBack, &Timer::callBack), STATIC_PROPERTY(BaseTime, &BaseTime))

CLASS_MEMBERS(TimerManager, core::Object, PROPERTY(instance), AddGameTimer, AddRealTimer, AddTimer, DelTimer, gameTime,
              realTime, OVERLOAD(Pause, void()), OVERLOAD(Pause, void(TimerType)), OVERLOAD(Play, void()),
              OVERLOAD(Play, void(TimerType)), OVERLOAD(Shutdown, void()), OVERLOAD(Shutdown, void(TimerType)),
              OnUpdate)
