/*
 * Threads take jobs from two queues, run them without the lock and post each one back to the main
 * thread, where its callbacks run. The mutex guards the queues, `readersHaveWorker` and `closing`.
 * The count of pending jobs and the bookkeeping for freed memory have no lock and belong to the
 * main thread. Each frame's Tick drops queued jobs whose owner is gone, and trims the heap after a
 * quiet second.
 */
#include "engine/io/Workers.h"

#ifdef __GLIBC__
#include <malloc.h>
#endif

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/render/Uploads.h"

namespace engine {

struct Workers::State {
    struct Job {
        std::function<void()> work;
        std::function<void()> done;                      // main thread
        std::function<void(const std::string&)> failed;  // main thread
        core::Ref<core::Handled> owner;
        Outstanding outstanding;
    };
    std::mutex mutex;
    std::condition_variable wake;
    std::deque<std::shared_ptr<Job>> jobs, fromReaders;
    bool readersHaveWorker = false;
    std::vector<std::thread> threads;
    bool closing = false;
    // Counts a job from Add until its posted return runs or it is dropped from a queue, so
    // finished jobs that await delivery are included.
    int pending = 0;

    bool hadWork = false, givingBack = false;
    std::uint64_t uploads = 0;
    double lastWork = 0;  // real seconds

    void Work() {
        for (;;) {
            std::shared_ptr<Job> job;
            bool isFromReader = false;
            {
                std::unique_lock lock(mutex);
                wake.wait(lock,
                          [&] { return closing || !jobs.empty() || (!fromReaders.empty() && !readersHaveWorker); });
                if (closing) return;
                // App jobs go first. If there are none, the wait can only have ended for a
                // reader's job, and the flag set next keeps other workers from taking a second
                // one.
                isFromReader = jobs.empty();
                readersHaveWorker |= isFromReader;
                auto& row = isFromReader ? fromReaders : jobs;
                job = std::move(row.front());
                row.pop_front();
            }
            std::string error;
            bool failed = false;
            try {
                job->work();
            } catch (const std::exception& e) {
                failed = true;
                error = e.what();
            }
            // Nobody has to be notified: this worker loops and tests both queues itself before it
            // sleeps.
            if (isFromReader) {
                const std::lock_guard lock(mutex);
                readersHaveWorker = false;
            }
            // The job goes back as a whole, so all that it holds is freed on the main thread.
            Engine::Get().Post([this, job = std::move(job), failed, error = std::move(error)] {
                // Comes before the owner check, because a job without an owner has ended as well.
                --pending;
                if (job->owner.Lost()) return;
                if (!failed)
                    job->done();
                else if (job->failed)
                    job->failed(error);
                else
                    core::Log::Error("A job in the background failed: {}", error);
            });
        }
    }
};

Workers::Workers(int threads) : state(std::make_unique<State>()) {
    for (int i = 0; i < threads; ++i) state->threads.emplace_back([s = state.get()] { s->Work(); });
}

Workers::~Workers() {
    {
        // Set under the lock, so that no worker can miss it between testing the condition and
        // going to sleep. Jobs still queued are not run.
        const std::lock_guard lock(state->mutex);
        state->closing = true;
    }
    state->wake.notify_all();
    for (std::thread& thread : state->threads) thread.join();
}

void Workers::Add(core::Ref<core::Handled> owner, std::function<void()> job, std::function<void()> done,
                  std::function<void(const std::string&)> failed, From from) {
    ++state->pending;
    auto added =
        std::make_shared<State::Job>(State::Job{std::move(job), std::move(done), std::move(failed), owner, {}});
    {
        const std::lock_guard lock(state->mutex);
        (from == From::App ? state->jobs : state->fromReaders).push_back(std::move(added));
    }
    state->wake.notify_one();
}

int Workers::Pending() const { return state->pending; }

void Workers::Tick(double realSeconds) {
    if (state->pending) DropWhatNobodyWaitsFor();
    GiveMemoryBack(realSeconds);
}

void Workers::DropWhatNobodyWaitsFor() {
    // Declared before the lock guard and therefore destroyed after it.
    std::vector<std::shared_ptr<State::Job>> dropped;  // to be freed without the lock
    const std::lock_guard lock(state->mutex);
    for (auto* const row : {&state->jobs, &state->fromReaders})
        std::erase_if(*row, [&](const std::shared_ptr<State::Job>& job) {
            if (job->owner.Lost()) dropped.push_back(job);
            return job->owner.Lost();
        });
    // Jobs that already run are in neither queue; they are subtracted when they return.
    state->pending -= static_cast<int>(dropped.size());
}

void Workers::GiveMemoryBack(double realSeconds) {
    const std::uint64_t uploadsBefore = std::exchange(state->uploads, Uploads::Arrived());
    // `givingBack` counts as 0 or 1, so the trim does not pass for new work: alone it gives 1 > 1,
    // with a decode beside it 2 > 1. Arriving uploads count as work too.
    if (state->pending > state->givingBack || state->uploads != uploadsBefore) {
        state->hadWork = true;
        // The exchange stands last, so `hadWork` is cleared only when the trim is due, and each
        // spell of work leads to one trim. With the last work at 10.0, a frame at 10.5 does
        // nothing and the first one after 11.0 trims.
        state->lastWork = realSeconds;
    } else if (!state->givingBack && realSeconds > state->lastWork + 1 && std::exchange(state->hadWork, false)) {
#ifdef __GLIBC__
        // A job like any other, so a driven run waits for it.
        state->givingBack = true;
        // There is no owner to lose, so the callback that resets `givingBack` is not skipped.
        Run<int>(
            {}, [] { return malloc_trim(0); }, [this](int) { state->givingBack = false; });
#endif
    }
}

}  // namespace engine
