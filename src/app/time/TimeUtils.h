#pragma once

// Times as the screens show them, and what is left until a moment that a server named. Servers count milliseconds since
// 1970, UTC. "Now" is the engine's clock.

#include <cstdint>
#include <optional>
#include <string>

#include "core/Any.h"
#include "core/Clock.h"
#include "core/Delegate.h"
#include "core/Type.h"

namespace Common {

class TimeUtils : public core::Object {
    CLASS_TYPE(TimeUtils)

public:
    // Slows down what a reader repeats: true when more than `duration` milliseconds have passed since it was last true
    // for this key.
    static bool CheckFreq(const std::string& key, int duration);

    // --- Seconds as text
    static std::string FormatBy_HHMMSS(int seconds, bool hasHour = true);  // 01:01:01, or 01:01 without the hours
    // 59:59, from an hour on 01:00:00. Negative: 00:00 when zero is allowed, else nothing.
    static std::optional<std::string> GetRemainTime(int sec, bool allow_zero);
    // Scripts may call these two, and get no text from them.
    static std::string GetRemainTime(const std::string& time_end, bool allow_zero) { return {}; }
    static std::string GetHHMMFormatBySec(int sec) { return {}; }

    // --- Dates, as they stand: no time zone is applied
    static std::string DateTime2DateStr(core::Time time);             // 2026-12-26
    static std::string DateTime2DateTimeStr(core::Time time);         // 2026-12-26 09:30:00
    static core::Time DateTimeStr2DateTime(const std::string& text);  // throws when it is neither of the two
    static core::Time GetDateTimeByHHMM(const std::string& text);     // today at 09:30
    static std::int64_t GetClientTimeMs();                            // local time, since the year 1

    // --- Calls that repeat, for as long as something calls Run in each frame. They end with their owner, if that is an
    // object; a text or a script's table may be one too.
    using Action = core::Delegate<void()>;
    // The same callback again only changes its period, which must be above 0.
    static void Register(const core::Any& owner, float delayTime, Action callback, std::string actionName = {});
    static void UnRegister(const core::Any& owner);
    static void RemoveAction(const core::Any& owner, Action callback);
    static void RemoveActionByStr(const core::Any& owner, std::string actionName);
    static void Run();
};

}  // namespace Common

namespace Utils {

class TimeUtils : public core::Object {
    CLASS_TYPE(TimeUtils)

public:
    static std::int64_t Ticks();  // now, as servers count
    // The time of a server. From then on it is this one that counts, for the device's may have been set wrong.
    static void TakeServerTime(std::int64_t ticks);

    CLASS_ENUM(TimeDisplay, None = 0)
    static float Remaining(std::int64_t ticks);  // seconds; negative when the moment has passed
    // "2 day(s)", "5 hour(s)", "3 min(s)" until `interval` milliseconds after a moment.
    static std::string Remaining(std::int64_t ticks, std::int64_t interval, TimeDisplay display = TimeDisplay::None);

    static std::string ToString(std::int64_t ticks);  // Dec 26, 2026 09:30  AM
    static std::string ToString(core::Time time);
};

}  // namespace Utils
