/*
 * Formats and parses times, limits how often a key may pass, repeats registered calls and follows
 * the server's clock. Registering and removing only queue changes; Run makes the calls that are
 * due, then applies the queue in order, then drops timers whose owner is gone. For the server's
 * clock, TakeServerTime stores a moment together with the real time of its arrival, and Ticks and
 * Remaining count on from that pair. The first TimeUtils class works with local dates and timers,
 * the second with moments in milliseconds since 1970.
 */
#include "app/time/TimeUtils.h"

#include <fmt/chrono.h>

#include <algorithm>
#include <iomanip>
#include <sstream>
#include <stdexcept>
#include <unordered_map>
#include <vector>

#include "app/helpers/Singleton.h"
#include "core/Numbers.h"
#include "hotfix/ForScripts.h"
#include "script/host/HostType.h"

using core::Time;
using std::chrono::milliseconds;

namespace {

core::Clock& Clock() { return engine::Engine::Get().clock; }
// Local time in the guise of a Time, so that Parts, which knows no zones, shows local fields. It
// must not be compared with Clock().Now().
Time LocalNow() { return Clock().Now() + Clock().LocalOffset(); }

std::tm Parts(Time time) {
    // Rounding down, not towards zero, keeps times before 1970 right: half a second before it is
    // 23:59:59.
    return fmt::gmtime(std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count());
}

// The form must use up the whole text. Parts that it does not name stay 0, so a date alone means
// midnight.
std::optional<Time> Parse(const std::string& text, const char* form) {
    std::tm parts{};
    std::istringstream stream(text);
    stream >> std::get_time(&parts, form);
    if (stream.fail() || stream.peek() != EOF) return std::nullopt;
    const std::chrono::year_month_day date = std::chrono::year(parts.tm_year + 1900) /
                                             static_cast<unsigned>(parts.tm_mon + 1) /
                                             static_cast<unsigned>(parts.tm_mday);
    // The stream accepts a 31st in any month; this rejects 2026-04-31.
    if (!date.ok()) return std::nullopt;
    return std::chrono::sys_days(date) + std::chrono::hours(parts.tm_hour) + std::chrono::minutes(parts.tm_min) +
           std::chrono::seconds(parts.tm_sec);
}

}  // namespace

namespace Common {

namespace {

// Whatever a script names as the owner of its calls: an object of the app, with which they end, or a text, a table …
class Owner {
public:
    explicit Owner(const core::Any& given) : object(given.Object()) {
        if (!given) throw std::invalid_argument("a call that repeats needs an owner");
        const core::Type& type = *given.GetType();
        // A reference whose object is gone must not pass for a plain value: it gets neither, and
        // IsGone is true from the start.
        const bool isDestroyed = type.kind == core::Kind::Reference && !type.Target(given.Data());
        if (!object && !isDestroyed) value = given;
    }
    bool IsGone() const { return !value && !object; }
    // A value never equals an object, and values must agree in type as well: the number 1 is not
    // the text "1".
    friend bool operator==(const Owner& a, const Owner& b) {
        if (!a.value || !b.value) return !a.value && !b.value && a.object == b.object;
        return a.value.GetType() == b.value.GetType() && a.value.GetType()->Equals(a.value.Data(), b.value.Data());
    }

private:
    core::Ref<core::Object> object;
    core::Any value;  // of all others
};

struct TimerItem {
    Owner owner;
    std::string actionName;
    TimeUtils::Action callback;
    float delayTime;
    double currentTime;  // start of the period that runs

    // Makes up for missed periods and keeps the rhythm. With a period of 2 that began at 10, a run
    // at 15 calls twice and sets the start to 14, so the next call is due at 16.
    void Run(double time) {
        const double passed = time - currentTime;
        if (passed < delayTime) return;
        // Set before the calls, so that periods are not repeated if a callback throws.
        currentTime = time - std::fmod(passed, delayTime);
        for (int periods = static_cast<int>(passed / delayTime); periods > 0; --periods) callback();
    }
};

// Of one run of the app.
struct State : Singleton<State> {
    std::unordered_map<std::string, double> lastTimes;  // of CheckFreq, milliseconds
    std::vector<TimerItem> items;
    std::vector<std::function<void(std::vector<TimerItem>&)>> changes;  // wait for the end of Run: callbacks make them
    double time = 0;                                                    // of the last Run
};

}  // namespace

// The first call for a key passes. After that more than the duration must have gone by: with 500,
// a call 500 ms later is refused and one at 501 passes. A refusal does not restart the wait.
bool TimeUtils::CheckFreq(const std::string& key, int duration) {
    // Not the wall clock: set back, it would hold up everything for as long.
    const double now = Clock().Real() * 1000;
    const auto [last, isNew] = State::Instance()->lastTimes.try_emplace(key, now);
    if (!isNew && now - last->second <= duration) return false;
    last->second = now;
    return true;
}

// 3725 gives "01:02:05", or "02:05" without the hour, which is then dropped. Hours do not wrap at
// a day: 360000 gives "100:00:00".
std::string TimeUtils::FormatBy_HHMMSS(int seconds, bool hasHour) {
    seconds = std::max(seconds, 0);
    const std::string minutes = fmt::format("{:02}:{:02}", seconds / 60 % 60, seconds % 60);
    return hasHour ? fmt::format("{:02}:{}", seconds / 3600, minutes) : minutes;
}

// A negative number gives nothing, or "00:00" if zero is allowed. Hours appear from 3600 on.
std::optional<std::string> TimeUtils::GetRemainTime(int sec, bool allow_zero) {
    if (sec < 0 && !allow_zero) return std::nullopt;
    return FormatBy_HHMMSS(sec, sec >= 3600);
}

std::string TimeUtils::DateTime2DateStr(Time time) { return fmt::format("{:%Y-%m-%d}", Parts(time)); }
std::string TimeUtils::DateTime2DateTimeStr(Time time) { return fmt::format("{:%Y-%m-%d %H:%M:%S}", Parts(time)); }

// The first form that fits the whole text wins. With slashes and the year last, the month comes
// first: "03/04/2026" is 4 March.
Time TimeUtils::DateTimeStr2DateTime(const std::string& text) {
    for (const std::string date : {"%Y-%m-%d", "%Y/%m/%d", "%m/%d/%Y", "%d %b %Y", "%b %d, %Y"})
        for (const char* clock : {"", " %H:%M:%S", "T%H:%M:%S", " %H:%M", " %I:%M:%S %p", " %I:%M %p"})
            if (const auto time = Parse(text, (date + clock).c_str())) return *time;
    throw std::invalid_argument("\"" + text + "\" is no date such as 2026-12-26 09:30:00");
}

// The time is joined to today's local date, so the result is local as well.
Time TimeUtils::GetDateTimeByHHMM(const std::string& text) {
    const auto time = Parse(DateTime2DateStr(LocalNow()) + " " + text, "%Y-%m-%d %H:%M");
    if (!time) throw std::invalid_argument("\"" + text + "\" is no time such as 09:30");
    return *time;
}

// Counts local time from the first day of year 1, so it cannot be mixed with the second class's
// Ticks, which count from 1970.
std::int64_t TimeUtils::GetClientTimeMs() {
    constexpr auto kYearOne = std::chrono::sys_days(std::chrono::year(1) / 1 / 1);
    return std::chrono::floor<milliseconds>(LocalNow() - kYearOne).count();
}

// --- Calls that repeat

namespace {

// The removal waits for the next Run, or for the end of the one under way, so a timer may still be
// called until then.
void RemoveWhere(std::function<bool(const TimerItem&)> matches) {
    State::Instance()->changes.push_back([matches](std::vector<TimerItem>& items) { std::erase_if(items, matches); });
}

}  // namespace

void TimeUtils::Register(const core::Any& owner, float delayTime, Action callback, std::string actionName) {
    // NaN is refused here too; TimerItem::Run divides by the period.
    if (!(delayTime > 0)) throw std::invalid_argument("a call that repeats needs a period above 0");
    // The owner is checked now, so a missing one throws at the caller and not later in Run. The
    // first period starts at the time of the last Run.
    TimerItem added{Owner(owner), std::move(actionName), std::move(callback), delayTime, State::Instance()->time};
    State::Instance()->changes.push_back([added = std::move(added)](std::vector<TimerItem>& items) {
        const auto same = std::ranges::find_if(
            items, [&](const TimerItem& each) { return each.owner == added.owner && each.callback == added.callback; });
        // Registering the same call again changes only its period; the running start and the first
        // name stay.
        if (same != items.end()) {
            same->delayTime = added.delayTime;
            return;
        }
        // Behind the others of its owner, whose calls run one after the other.
        const auto last = std::ranges::find(items.rbegin(), items.rend(), added.owner, &TimerItem::owner);
        // The base of a reverse iterator is the place just behind its element: a new call of A in
        // the list A, B goes between them.
        items.insert(last == items.rend() ? items.end() : last.base(), added);
    });
}
void TimeUtils::UnRegister(const core::Any& owner) {
    RemoveWhere([owner = Owner(owner)](const TimerItem& each) { return each.owner == owner; });
}
void TimeUtils::RemoveAction(const core::Any& owner, Action callback) {
    RemoveWhere([owner = Owner(owner), callback](const TimerItem& each) {
        return each.owner == owner && each.callback == callback;
    });
}
void TimeUtils::RemoveActionByStr(const core::Any& owner, std::string actionName) {
    RemoveWhere([owner = Owner(owner), actionName](const TimerItem& each) {
        return each.owner == owner && each.actionName == actionName;
    });
}

void TimeUtils::Run() {
    State& state = *State::Instance();
    state.time = engine::Engine::Get().time.app;
    // Callbacks may register and remove freely, since that does not touch this list. The owner is
    // checked just before its call because an earlier callback may have ended it.
    for (TimerItem& each : state.items)
        if (!each.owner.IsGone()) each.Run(state.time);
    // The queue is emptied before it is walked, so a change that is queued meanwhile waits for the
    // next Run.
    for (const auto& change : std::exchange(state.changes, {})) change(state.items);
    std::erase_if(state.items, [](const TimerItem& each) { return each.owner.IsGone(); });
}

// Any value of a script is a key: objects by what they are, the others by their text.
static bool CheckFreqOf(const Quelba::ScriptValue& key, int duration) {
    if (key.IsString()) return TimeUtils::CheckFreq(key.ToUtf8(), duration);
    // The type in front keeps the number 5 apart from the text "5". Texts go without it and so
    // share their keys with callers in C++.
    const std::string name = key.IsScriptObject() ? std::to_string(key.Value().GetHashCode()) : key.ToUtf8();
    return TimeUtils::CheckFreq(key.ValueTypeName() + ' ' + name, duration);
}

static int TicksPerMs() { return 10000; }  // of 100 ns

CLASS_MEMBERS(TimeUtils, core::Object, STATIC_PROPERTY(TicksPerMs, &TicksPerMs), NAMED(CheckFreq, &CheckFreqOf),
              DateTime2DateStr, DateTime2DateTimeStr, DateTimeStr2DateTime, GetDateTimeByHHMM, FormatBy_HHMMSS,
              OVERLOAD(GetRemainTime, std::optional<std::string>(int, bool)),
              OVERLOAD(GetRemainTime, std::string(const std::string&, bool)), GetHHMMFormatBySec, GetClientTimeMs,
              Register, UnRegister, RemoveAction, RemoveActionByStr, Run)

}  // namespace Common

namespace Utils {

namespace {
// Within what can be counted on: a server may send any number.
milliseconds Span(std::int64_t ticks) {
    // About 3.2e14 ms either way, where 64 bits reach 9.2e18, so an interval can be added to a
    // moment.
    constexpr std::int64_t kYears = 10'000ll * 366 * 24 * 3600 * 1000;
    return milliseconds(std::clamp(ticks, -kYears, kYears));
}
Time Moment(std::int64_t ticks) { return Time(Span(ticks)); }

// Of one run of the app.
struct ServerClock : Singleton<ServerClock> {
    std::optional<Time> said;
    double saidAt = 0;  // real time
};
// Until a server has spoken, the device's clock stands in. After that only the real time that has
// passed is added, so changing the device's clock does not shift the result.
Time ServerNow() {
    const ServerClock& server = *ServerClock::Instance();
    if (!server.said) return Clock().Now();
    const std::chrono::duration<double> since(Clock().Real() - server.saidAt);
    return *server.said + std::chrono::round<std::chrono::microseconds>(since);
}
}  // namespace

void TimeUtils::TakeServerTime(std::int64_t ticks) {
    // The servers say it in whole seconds, and some of them pass on the way.
    constexpr std::chrono::seconds kExact{10};
    ServerClock& server = *ServerClock::Instance();
    const Time own = Clock().Now(), said = Moment(ticks);
    // At less than 10 seconds apart the device's own, finer time is kept: 12:00:07 against the
    // server's 12:00:00. From 10 seconds on the server's counts.
    server.said = std::chrono::abs(said - own) < kExact ? own : said;
    server.saidAt = Clock().Real();
}

std::int64_t TimeUtils::Ticks() { return std::chrono::floor<milliseconds>(ServerNow()).time_since_epoch().count(); }

// In seconds, and negative once the moment has passed.
float TimeUtils::Remaining(std::int64_t ticks) {
    return std::chrono::duration<float>(Moment(ticks) - ServerNow()).count();
}

// The end is the moment plus the interval, and only the largest fitting unit is named: 25 hours
// are 1500 minutes and give "1 day(s)". A moment that has passed ends up in the minutes.
std::string TimeUtils::Remaining(std::int64_t ticks, std::int64_t interval, TimeDisplay display) {
    if (display != TimeDisplay::None) return {};
    const double minutes =
        std::chrono::duration<double, std::ratio<60>>(Moment(ticks) + Span(interval) - ServerNow()).count();
    const auto text = [](double number, const char* unit) {
        return fmt::format("{} {}(s)", core::ToInteger<std::int64_t>(number), unit);
    };
    if (minutes >= 24 * 60) return text(minutes / (24 * 60), "day");
    if (minutes >= 60) return text(minutes / 60, "hour");
    return text(minutes, "min");
}

std::string TimeUtils::ToString(std::int64_t ticks) { return ToString(Moment(ticks)); }
// The day is passed as a plain number to avoid a leading zero: "Dec 5, 2026 09:30  AM".
std::string TimeUtils::ToString(Time time) {
    const std::tm local = Parts(time + Clock().ZoneOffset());
    return fmt::format("{0:%b} {1}, {0:%Y %I:%M}  {0:%p}", local, local.tm_mday);
}

// An empty Time is the start of 1970, from which scripts can count the ticks.
static Time Epoch() { return {}; }

CLASS_MEMBERS(TimeUtils, core::Object, STATIC_PROPERTY(Source, &Epoch), STATIC_PROPERTY(BTScale, &Common::TicksPerMs),
              PROPERTY(Ticks), OVERLOAD(Remaining, float(std::int64_t)),
              OVERLOAD(Remaining, std::string(std::int64_t, std::int64_t, TimeDisplay)),
              OVERLOAD(ToString, std::string(std::int64_t)), OVERLOAD(ToString, std::string(Time)))

}  // namespace Utils
