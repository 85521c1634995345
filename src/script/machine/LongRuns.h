#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "script/machine/ScriptContext.h"
#include "script/values/Object.h"

namespace Quelba {

// While one lives, a script that has no end is ended with an error, and what was called from outside then is not called
// again: it would take as long each time. The second function of one text that has no end speaks for all of them, as a
// callback may be made anew for each call. A thread of its own has the scripts look at the clocks now and then, so all
// that a call pays for it is a note of who was called.
class LongRuns {
public:
    // A call may hold the app up for so many seconds, or up to half as much again. Meanwhile `whenLong` is told several
    // times, in case somebody ends the app by hand, and at last with `isEndless`. Made on the scripts' thread.
    explicit LongRuns(double seconds, std::function<void(bool isEndless)> whenLong = {});
    ~LongRuns();
    LongRuns(const LongRuns&) = delete;

    // A call from outside. Functions of one text do the same, unless each has something of its own: then `own` is the
    // one that is called, else null.
    static void Begin(ScriptContext& called, ScriptObject* own) {
        if (one) one->BeginCall(called, own);
    }
    // Asked when Heap::attention says that it is time to look at the clocks.
    static bool MustEnd();

private:
    struct Call {
        ContextRef called;
        HeapRef<ScriptObject> own;
    };
    void BeginCall(ScriptContext& called, ScriptObject* own);
    void FailIfEndless(const ScriptContext& called, const ScriptObject* own) const;

    // Of the thread that runs the scripts.
    struct Clocks {
        double real, busy;  // seconds; those in which it had the processor
        long waits;         // how often it has given the processor away, as for a file to be written
    };
    static Clocks Now();

    static inline LongRuns* one = nullptr;
    const double seconds;
    const std::function<void(bool)> whenLong;
    ScriptContext* called = nullptr;  // last
    ScriptObject* own = nullptr;
    bool isSeen = false;   // it has looked at the clocks before
    bool isEnded = false;  // and must end
    std::vector<Call> endless;
    Clocks last{};
    double taken = 0;

    std::mutex mutex;
    std::condition_variable ending;
    bool hasEnded = false;
    std::thread watcher;
};

}  // namespace Quelba
