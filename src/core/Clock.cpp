#include "core/Clock.h"

#include <ctime>

namespace core {

namespace {
std::tm LocalTime(std::time_t time) {
    std::tm parts{};
    ::localtime_r(&time, &parts);
    return parts;
}
}  // namespace

Time SystemClock::Now() const {
    return std::chrono::time_point_cast<std::chrono::microseconds>(std::chrono::system_clock::now());
}

double SystemClock::Real() const {
#ifdef CLOCK_BOOTTIME
    constexpr clockid_t kAlsoAsleep = CLOCK_BOOTTIME;
#else
    constexpr clockid_t kAlsoAsleep = CLOCK_MONOTONIC;
#endif
    timespec now{};
    clock_gettime(kAlsoAsleep, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

std::chrono::seconds SystemClock::LocalOffset() const {
    return std::chrono::seconds(LocalTime(std::time(nullptr)).tm_gmtoff);
}

std::chrono::seconds SystemClock::ZoneOffset() const {
    // Daylight saving never lasts a whole year, so one of the last twelve months shows the zone's own offset.
    std::time_t time = std::time(nullptr);
    std::tm parts = LocalTime(time);
    for (int month = 0; month < 12 && parts.tm_isdst > 0; ++month) parts = LocalTime(time -= 30 * 24 * 3600);
    return std::chrono::seconds(parts.tm_gmtoff);
}

}  // namespace core
