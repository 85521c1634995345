#pragma once

// The thread that talks to OpenGL. A driver copies pixels and compiles shaders on whichever thread calls it, for many
// milliseconds at a time, so the main thread only writes down what is to be done and goes on to its next frame.

#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace engine {

class CardThread {
public:
    // It owns all that it needs: the main thread has moved on when it runs.
    using Order = std::function<void()>;
    // Makes the context current on the calling thread, or lets go of it.
    using UseContext = std::function<void(bool)>;

    explicit CardThread(UseContext useContext);
    ~CardThread();  // does what has been sent, but no more chores

    // --- For the main thread
    void Do(Order order) { written.push_back(std::move(order)); }
    // Hands over the orders since the last call, after waiting for those before them to be begun. Throws what an
    // earlier order has thrown.
    void Send() { HandOver(false); }
    // Also waits until they are done.
    void Finish() { HandOver(true); }

    // --- For orders
    // A chore is called again and again while no orders wait, until it returns false; each call should be short.
    void AddChore(std::function<bool()> chore) { chores.push_back(std::move(chore)); }

    // The processor time of all orders so far, without the chores.
    static double Milliseconds();

private:
    void Work();
    void HandOver(bool wait);

    std::vector<Order> written;
    std::deque<std::function<bool()>> chores;

    std::mutex mutex;  // for the next four
    std::vector<Order> sent;
    bool busy = false, ending = false;
    std::exception_ptr failure;
    std::condition_variable changed;
    std::thread thread;
};

}  // namespace engine
