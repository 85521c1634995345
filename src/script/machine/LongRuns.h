#pragma once

#include <time.h>

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace Quelba {

class ScriptContext;

// While one lives, a script that has no end is ended with an error, and what was called from outside then is not called
// again: it would take as long each time. A thread of its own looks now and then whether the one that runs the scripts
// is still busy with the same call, so all that a call pays for it is a count.
class LongRuns {
public:
    // A call may take so many seconds of the processor's time, or up to half as much again. Made on the scripts'
    // thread.
    explicit LongRuns(double seconds);
    ~LongRuns();
    LongRuns(const LongRuns&) = delete;

    static void Begin(ScriptContext& called) {
        if (one) one->BeginCall(called);
    }
    // Asked when Heap::attention tells of a call without end: whether it is the one that still runs.
    static bool MustEnd();

private:
    void BeginCall(ScriptContext& begun);
    void Watch();

    static inline LongRuns* one = nullptr;
    const double seconds;
    clockid_t busy;                                  // the time that the scripts' thread has used
    ScriptContext* called = nullptr;                 // last
    std::atomic<std::uint64_t> last = 0, found = 0;  // calls, counted from 1
    std::mutex mutex;
    std::condition_variable ending;
    bool hasEnded = false;
    std::thread watcher;
};

}  // namespace Quelba
