#include "script/machine/LongRuns.h"

#include <fmt/format.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>

#include "script/Error.h"
#include "script/machine/ScriptContext.h"
#include "script/values/Heap.h"

namespace Quelba {

LongRuns::LongRuns(double seconds) : seconds(seconds) {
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

void LongRuns::Begin(ScriptContext& called, ScriptObject* own) {
    if (!one) return;
    if (own ? std::ranges::find(one->endless, own, &HeapRef<ScriptObject>::Get) != one->endless.end()
            : called.isEndless)
        throw ExecutionException(fmt::format("The function at {}:{} ran without end before. It is not called again.",
                                             called.loaded.breviary, called.function.scriptInstructions[0].line));
    one->called = &called;
    one->own = own;
    one->isSeen = false;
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
    constexpr double kLongestWait = 0.02;  // seconds
    LongRuns& self = *one;
    const Clocks now = Now(), then = std::exchange(self.last, now);
    const double waited = kLongestWait * static_cast<double>(now.waits - then.waits);
    const double passed = std::min(now.real - then.real, now.busy - then.busy + waited);
    self.taken = std::exchange(self.isSeen, true) ? self.taken + passed : 0;
    if (self.taken < self.seconds) {
        Heap::attention &= ~Heap::LongRun;
        return false;
    }
    // And so at each step until the whole call has ended.
    if (!self.own)
        self.called->isEndless = true;
    else if (self.endless.empty() || self.endless.back().Get() != self.own)
        self.endless.emplace_back(self.own);
    return true;
}

}  // namespace Quelba
