/*
 * Stores a duration as its end on two engine clocks; reading it gives the seconds to the nearer
 * end, not below 0.
 */
#include "app/time/Countdown.h"

#include <algorithm>

#include "engine/Engine.h"

Countdown::Countdown(float seconds) {
    // NaN fails this test too and leaves no countdown.
    if (!(seconds > 0)) return;
    const engine::Time& now = engine::Engine::Get().time;
    appEnd = now.app + static_cast<double>(seconds);
    realEnd = now.real + static_cast<double>(seconds);
}

Countdown::operator float() const {
    if (appEnd == 0) return 0;
    const engine::Time& now = engine::Engine::Get().time;
    return static_cast<float>(std::max(0.0, std::min(appEnd - now.app, realEnd - now.real)));
}
