#pragma once

// How long the network takes to answer, for developers: a ping goes out one second after the result of the last one,
// and one that takes longer than a second is lost.

#include <memory>
#include <string>

#include "app/helpers/Singleton.h"
#include "engine/io/Network.h"

ENUM_TYPE(PingState, False = 0, Fast = 1, Slow = 2, Normal = 3)

class PingManager : public Singleton<PingManager> {
    CLASS_TYPE(PingManager)

public:
    PingManager();

    std::string IP;       // "ping.address" of assets/config.json
    float pingValue = 0;  // milliseconds; -1: no answer
    PingState currentPingState = PingState::Normal;
    bool isNetError() const { return currentPingState == PingState::False; }

    void Breathe();
    void SendPing();

    static PingState StateOf(float milliseconds);

private:
    void TakeResult();
    void Lose();

    std::unique_ptr<engine::Ping> ping;
    float currentPingTime = 0, startPingTimer = 0;  // seconds since it was sent, and since the last result
    bool beginPing = false, startPing = false, isNetWorkLose = false;
};
