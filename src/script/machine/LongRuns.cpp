#include "script/machine/LongRuns.h"

#include <fmt/format.h>
#include <pthread.h>

#include <chrono>

#include "script/Error.h"
#include "script/machine/ScriptContext.h"
#include "script/values/Heap.h"

namespace Quelba {

LongRuns::LongRuns(double seconds) : seconds(seconds) {
    pthread_getcpuclockid(pthread_self(), &busy);
    watcher = std::thread([this] { Watch(); });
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

void LongRuns::BeginCall(ScriptContext& begun) {
    if (begun.isEndless)
        throw ExecutionException(fmt::format("The function at {}:{} ran without end before. It is not called again.",
                                             begun.loaded.breviary, begun.function.scriptInstructions[0].line));
    called = &begun;
    last.store(last.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
}

bool LongRuns::MustEnd() {
    if (one && one->found == one->last && ScriptContext::depth > 0) return one->called->isEndless = true;
    Heap::attention &= ~Heap::LongRun;  // it has ended after all
    return false;
}

void LongRuns::Watch() {
    std::uint64_t seen = 0;
    double since = 0;
    std::unique_lock lock(mutex);
    while (!ending.wait_for(lock, std::chrono::duration<double>(seconds / 4), [this] { return hasEnded; })) {
        timespec time;
        clock_gettime(busy, &time);
        const double now = static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
        if (const std::uint64_t call = last; call != seen) {
            seen = call;
            since = now;
        } else if (call != found && now - since >= seconds) {
            found = call;
            Heap::attention |= Heap::LongRun;
        }
    }
}

}  // namespace Quelba
