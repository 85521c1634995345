/*
 * Paces the videos that can pay for a choice. A server reply sets how many are left, the interval
 * and the moment at which the wait ends; PlayOver starts a new wait by the device's clock, and
 * Breathe ends it. Since the end is kept as a moment, not as a count, time without frames is part
 * of the wait.
 */
#include "story/player/OptionADLogic.h"

#include <algorithm>

#include "app/time/TimeUtils.h"
#include "engine/Engine.h"
#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"

void OptionADLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::ADVideoForOption, {this, &OptionADLogic::GetADVideoForOption});
}

std::int64_t OptionADLogic::GetTimeStamps() { return Utils::TimeUtils::Ticks(); }

int OptionADLogic::SecondsLeft() const {
    const std::int64_t now = GetTimeStamps();
    if (nextTimestamp <= now) return 0;
    // At most one interval, so a device clock that is behind cannot stretch the wait: 500000 ms
    // ahead with an interval of 120 gives 120, not 500.
    return static_cast<int>(std::min<std::int64_t>((nextTimestamp - now) / 1000, std::max(intervalSeconds, 0)));
}

void OptionADLogic::GetADVideoForOption(NetProtocol& reply) {
    // A failed reply closes the offer, but leaves count and wait alone.
    open = reply.code == 0 && reply.GetBool("open", false);
    if (reply.code != 0) return;
    viewTimes = reply.GetInt("viewTimes", 0);
    intervalSeconds = reply.GetInt("intervalSeconds", 0);
    nextTimestamp = reply.GetLong("nextTimestamp", 0);
    currentWaitTime = SecondsLeft();
    isWaitAD = currentWaitTime > 0;
}

void OptionADLogic::PlayOver() {
    isWaitAD = true;
    currentWaitTime = intervalSeconds;
    nextTimestamp = GetTimeStamps() + std::int64_t{intervalSeconds} * 1000;
    if (viewTimes > 0) --viewTimes;
}

void OptionADLogic::Breathe() {
    if (!isWaitAD || viewTimes == 0 || !open) return;
    timer += engine::Engine::Get().time.delta;
    if (timer >= 1) {
        currentWaitTime = SecondsLeft();
        timer -= 1;
    }
    if (currentWaitTime > 0) return;
    isWaitAD = false;
    currentWaitTime = intervalSeconds;
}

CLASS_MEMBERS(OptionADLogic, HotFix::ScriptBase, PROPERTY(instance), currentWaitTime, isWaitAD, timer, open, viewTimes,
              intervalSeconds, nextTimestamp, Init, Breathe, GetADVideoForOption, CheckHaveVideoTime, CheckCouldShowAD,
              CouldShowTime, PlayOver, GetTimeStamps)
