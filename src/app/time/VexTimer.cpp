/*
 * Keeps named stopwatches, each a start time and named marks, in one map for the whole program.
 * Begin sets the start, AddNowTick adds marks, and End and the getters read them and give 0 for
 * unknown names.
 */
#include "app/time/VexTimer.h"

#include <map>

#include "engine/Engine.h"

namespace {

using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;

struct TickVex {
    Ticks beginDT{};
    std::map<std::string, Ticks> marks;
};
std::map<std::string, TickVex>& Timers() {
    // Built at the first call, so that it exists however early another static object uses it.
    static std::map<std::string, TickVex> timers;
    return timers;
}

Ticks Now() {
    constexpr Ticks k1970{621'355'968'000'000'000};  // since the year 1
    const core::Clock& clock = engine::Engine::Get().clock;
    // The clock's microseconds widen to ticks without loss: one of them is 10 ticks.
    return k1970 + clock.Now().time_since_epoch() + clock.LocalOffset();
}
const TickVex* Find(const std::string& key) {
    const auto found = Timers().find(key);
    return found == Timers().end() ? nullptr : &found->second;
}

}  // namespace

void VexTimer::Begin(const std::string& key) { Timers()[key].beginDT = Now(); }
bool VexTimer::IsHas(const std::string& key) { return Find(key); }
void VexTimer::Remove(const std::string& key) { Timers().erase(key); }
double VexTimer::End(const std::string& key) {
    const TickVex* timer = Find(key);
    return timer ? std::chrono::duration<double, std::milli>(Now() - timer->beginDT).count() : 0;
}

void VexTimer::AddNowTick(const std::string& key, const std::string& key2) {
    // The check matters, since operator[] would create a stopwatch that had never begun. An
    // existing mark of this name is overwritten.
    if (Find(key)) Timers()[key].marks[key2] = Now();
}
std::int64_t VexTimer::GetBeginTicks(const std::string& key) {
    const TickVex* timer = Find(key);
    return timer ? timer->beginDT.count() : 0;
}
std::int64_t VexTimer::GetTickTicks(const std::string& key, const std::string& key2) {
    const TickVex* timer = Find(key);
    if (!timer) return 0;
    const auto mark = timer->marks.find(key2);
    return mark == timer->marks.end() ? 0 : mark->second.count();
}

CLASS_MEMBERS(VexTimer, core::Object, Begin, IsHas, Remove, End, AddNowTick, GetBeginTicks, GetTickTicks)
