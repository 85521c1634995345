#include "script/machine/LongRuns.h"

#include <fmt/format.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>

#include "script/Error.h"
#include "script/values/Heap.h"

namespace Quelba {

LongRuns::LongRuns(double seconds, std::function<void(bool)> whenLong)
    : seconds(seconds), whenLong(std::move(whenLong)) {
    watcher = std::thread([this] {
        std::unique_lock lock(mutex);
        while (!ending.wait_for(lock, std::chrono::duration<double>(this->seconds / 4), [this] { return hasEnded; }))
            Heap::attention |= Heap::LongRun;
    });
    one = this;
}

LongRuns::~LongRuns() {
    one = nullptr;
    {
        const std::lock_guard lock(mutex);
        hasEnded = true;
    }
    ending.notify_one();
    watcher.join();
    Heap::attention &= ~Heap::LongRun;
}

void LongRuns::BeginCall(ScriptContext& called, ScriptObject* own) {
    if (!endless.empty()) FailIfEndless(called, own);
    this->called = &called;
    this->own = own;
    isSeen = isEnded = false;
}

// A text that was loaded again has new functions, which do the same as those of before.
static bool IsSame(const ScriptContext& a, const ScriptContext& b) {
    const auto number = [](const ScriptContext& each) {
        return &each == &each.loaded.main ? -1 : &each - each.loaded.functions.data();
    };
    return &a == &b || (number(a) == number(b) && a.loaded.breviary == b.loaded.breviary &&
                        a.function.scriptInstructions.size() == b.function.scriptInstructions.size() &&
                        a.loaded.data.constString == b.loaded.data.constString);
}

void LongRuns::FailIfEndless(const ScriptContext& called, const ScriptObject* own) const {
    int known = 0;
    for (const Call& each : endless)
        if (IsSame(*each.called, called) && (++known == 2 || each.own.Get() == own))
            throw ExecutionException(
                fmt::format("The function at {}:{} ran without end before. It is not called again.",
                            called.loaded.breviary, called.function.scriptInstructions[0].line));
}

LongRuns::Clocks LongRuns::Now() {
    const auto seconds = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    };
    rusage used{};
    ::getrusage(RUSAGE_THREAD, &used);
    const std::chrono::duration<double> real = std::chrono::steady_clock::now().time_since_epoch();
    return {real.count(), seconds(used.ru_utime) + seconds(used.ru_stime), used.ru_nvcsw};
}

// A loop that saves something in each round mostly waits. A single wait says nothing: a debugger, a phone that was put
// to sleep or a disk at its limit may make it as long as they like. Nor does the time in which others have the
// processor.
bool LongRuns::MustEnd() {
    if (!one || ScriptContext::depth == 0) return false;
    LongRuns& self = *one;
    if (self.isEnded) return true;         // at each step until the whole call has ended
    constexpr double kLongestWait = 0.02;  // seconds
    const Clocks now = Now(), then = std::exchange(self.last, now);
    const double waited = kLongestWait * static_cast<double>(now.waits - then.waits);
    const double passed = std::min(now.real - then.real, now.busy - then.busy + waited);
    const bool isLong = std::exchange(self.isSeen, true);
    self.taken = isLong ? self.taken + passed : 0;
    self.isEnded = self.taken >= self.seconds;
    if (isLong && self.whenLong) self.whenLong(self.isEnded);
    if (self.isEnded)
        self.endless.push_back({*self.called, self.own});
    else
        Heap::attention &= ~Heap::LongRun;
    return self.isEnded;
}

}  // namespace Quelba
