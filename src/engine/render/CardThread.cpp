/*
 * Carries out orders on a thread of its own and brings what they throw back to the main thread.
 * HandOver swaps the written list for the empty `sent` under the mutex, Work takes it out and runs
 * it unlocked, and one condition variable wakes both sides. At most one list waits while another
 * runs, so a main thread that gets ahead is held back.
 */
#include "engine/render/CardThread.h"

#include <SDL2/SDL.h>

#include <atomic>
#include <ctime>
#include <utility>

namespace engine {

namespace {

std::atomic<double> spentOnOrders = 0;

double ThreadMilliseconds() {
    timespec spent{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &spent);
    return 1e3 * static_cast<double>(spent.tv_sec) + 1e-6 * static_cast<double>(spent.tv_nsec);
}

// One that fails does not keep the others from being done. Returns the first failure.
std::exception_ptr CarryOut(std::vector<CardThread::Order> orders) {
    const double before = ThreadMilliseconds();
    std::exception_ptr first;
    for (const CardThread::Order& order : orders) {
        try {
            order();
        } catch (...) {
            if (!first) first = std::current_exception();
        }
    }
    spentOnOrders = spentOnOrders + (ThreadMilliseconds() - before);
    return first;
}

}  // namespace

CardThread::CardThread(UseContext useContext) {
    Do([useContext] { useContext(true); });
    thread = std::thread([this, useContext] {
        Work();
        useContext(false);
        SDL_TLSCleanup();  // the library does this only for threads of its own
    });
}

CardThread::~CardThread() {
    {
        const std::lock_guard lock(mutex);
        ending = true;
    }
    changed.notify_all();
    thread.join();
}

void CardThread::HandOver(bool wait) {
    if (written.empty() && !wait) return;
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return sent.empty(); });
    sent.swap(written);
    changed.notify_all();
    // `sent` is empty as soon as the orders are begun, so `busy` must be asked too. It stays false
    // during a chore, which is not waited for.
    if (wait) changed.wait(lock, [this] { return sent.empty() && !busy; });
    if (failure) std::rethrow_exception(std::exchange(failure, nullptr));
}

double CardThread::Milliseconds() { return spentOnOrders; }

void CardThread::Work() {
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return !sent.empty() || !chores.empty() || ending; });
        if (sent.empty() && ending) return;
        std::vector<Order> orders = std::exchange(sent, {});
        const bool ordered = busy = !orders.empty();
        lock.unlock();
        std::exception_ptr failed;
        if (ordered) {
            // `sent` is free again, so a main thread that waits to hand over its next list need
            // not wait for this one to be done.
            changed.notify_all();
            failed = CarryOut(std::move(orders));
        } else if (!chores.front()()) {
            chores.pop_front();
        }
        lock.lock();
        // The oldest failure is kept until HandOver throws it, which also clears it.
        if (!failure) failure = failed;
        busy = false;
        changed.notify_all();
    }
}

}  // namespace engine
