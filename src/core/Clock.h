#pragma once

// Where the app gets the time from. It is handed in, so that a test can set the time and never waits for it.

#include <chrono>

namespace core {

using Time = std::chrono::sys_time<std::chrono::microseconds>;  // UTC

class Clock {
public:
    virtual ~Clock() = default;
    virtual Time Now() const = 0;
    virtual double Real() const = 0;  // seconds since some moment; never goes back
    // What local time is ahead of UTC, now and without daylight saving.
    virtual std::chrono::seconds LocalOffset() const = 0;
    virtual std::chrono::seconds ZoneOffset() const = 0;
};

class SystemClock : public Clock {
public:
    Time Now() const override;
    double Real() const override;
    std::chrono::seconds LocalOffset() const override;
    std::chrono::seconds ZoneOffset() const override;
};

class ManualClock : public Clock {
public:
    Time now{};
    double real = 0;
    std::chrono::seconds localOffset{}, zoneOffset{};

    void Advance(double seconds) {
        now += std::chrono::round<std::chrono::microseconds>(std::chrono::duration<double>(seconds));
        real += seconds;
    }

    Time Now() const override { return now; }
    double Real() const override { return real; }
    std::chrono::seconds LocalOffset() const override { return localOffset; }
    std::chrono::seconds ZoneOffset() const override { return zoneOffset; }
};

}  // namespace core
