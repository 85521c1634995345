/*
 * Times one ping at a time and turns the outcome into pingValue and currentPingState. Breathe adds
 * the frame's time at each call, so it has to run once a frame; it takes results, gives up late
 * pings and sends the next one.
 */
#include "preview/dev/PingManager.h"

#include <utility>

#include "app/Config.h"
#include "engine/Engine.h"
#include "net/NetManager.h"

PingManager::PingManager() : IP(Config::Value("ping.address").ToText()) {}

void PingManager::Breathe() {
    // exchange returns the old flag, so only the very first call sends from here and returns.
    if (!std::exchange(beginPing, true)) return SendPing();

    if (!NetManager::isReachable) {
        Lose();
        isNetWorkLose = true;
    } else if (isNetWorkLose || (ping && ping->Done())) {
        TakeResult();
    }

    const float passed = engine::Engine::Get().time.delta;
    currentPingTime += passed;
    if (currentPingTime > 1 && ping && !ping->Done()) {
        // Dropping the ping also keeps this branch from running again before the next one is sent.
        ping.reset();
        Lose();
        startPing = true;
    }
    // The timer grows only while startPing is set, because && stops before the addition otherwise.
    if (startPing && (startPingTimer += passed) >= 1) SendPing();
}

void PingManager::SendPing() {
    startPing = false;
    currentPingTime = startPingTimer = 0;
    ping = std::make_unique<engine::Ping>(IP);
}

void PingManager::TakeResult() {
    currentPingState = ping ? StateOf(ping->Milliseconds()) : PingState::Slow;
    if (ping) pingValue = ping->Milliseconds();
    ping.reset();
    isNetWorkLose = false;
    startPing = true;
}

void PingManager::Lose() {
    pingValue = -1;
    currentPingState = PingState::False;
}

PingState PingManager::StateOf(float milliseconds) {
    const int whole = static_cast<int>(milliseconds);
    // Compares whole milliseconds: 29.9 counts as 29 and is Fast, 130.9 as 130 and is Normal, 131
    // is Slow. Anything below 1 is Normal too.
    return whole > 130 ? PingState::Slow : whole >= 1 && whole < 30 ? PingState::Fast : PingState::Normal;
}

CLASS_MEMBERS(PingManager, core::Object, PROPERTY(Instance), IP, pingValue, currentPingState, PROPERTY(isNetError),
              Breathe, SendPing, currentPingTime, startPingTimer, beginPing, startPing, isNetWorkLose)
