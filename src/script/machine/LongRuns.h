#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "script/values/Object.h"

namespace Quelba {

class ScriptContext;

// While one lives, a script that has no end is ended with an error, and what was called from outside then is not called
// again: it would take as long each time. A thread of its own has the scripts look at the clocks now and then, so all
// that a call pays for it is a note of who was called.
class LongRuns {
public:
    // A call may hold the app up for so many seconds, or up to half as much again. Made on the scripts' thread.
    explicit LongRuns(double seconds);
    ~LongRuns();
    LongRuns(const LongRuns&) = delete;

    // A call from outside. Functions of one text do the same, unless each has something of its own: then `own` is the
    // one that is called, else null.
    static void Begin(ScriptContext& called, ScriptObject* own);
    // Asked when Heap::attention says that it is time to look at the clocks.
    static bool MustEnd();

private:
    // Of the thread that runs the scripts.
    struct Clocks {
        double real, busy;  // seconds; those in which it had the processor
        long waits;         // how often it has given the processor away, as for a file to be written
    };
    static Clocks Now();

    static inline LongRuns* one = nullptr;
    const double seconds;
    ScriptContext* called = nullptr;  // last
    ScriptObject* own = nullptr;
    bool isSeen = false;  // it has looked at the clocks before
    std::vector<HeapRef<ScriptObject>> endless;
    Clocks last{};
    double taken = 0;

    std::mutex mutex;
    std::condition_variable ending;
    bool hasEnded = false;
    std::thread watcher;
};

}  // namespace Quelba
