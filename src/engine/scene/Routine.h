#pragma once

// Resumable routines: a function that waits without blocking.
//
//     Routine CtrlStart::Open() {
//         co_await Seconds{0.5};
//         ShowPanel();
//         co_await NextFrame{};
//         co_await Until{panelShown};       // panelShown: a named Condition, see below
//     }
//     component.Run(Open());                // the first step runs inside this call
//
// A routine ends with the component that runs it: when its object is switched off or destroyed. An error in one is
// logged and ends only that one; a routine that waits for another gets the other's error.

#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <utility>

namespace engine {

struct NextFrame {};   // after the frame callbacks of the next frame
struct EndOfFrame {};  // after this frame was drawn
struct Seconds {       // app time, stands still while the app does
    double seconds;
};
struct RealSeconds {
    double seconds;
};
using Condition = std::function<bool()>;
// Looked at once a frame. Takes only a named condition: g++ 12 destroys a temporary lambda in a co_await expression
// twice.
struct Until {
    explicit Until(const Condition& holds) : holds(&holds) {}
    explicit Until(Condition&&) = delete;
    const Condition* holds;
};

class Routine {
public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    enum class Wait { None, NextFrame, EndOfFrame, Seconds, RealSeconds, Until, Other };

    struct promise_type {
        Wait wait = Wait::None;
        double seconds = 0;
        const Condition* condition = nullptr;
        std::unique_ptr<Routine> inner;  // a routine that this one waits for
        std::exception_ptr error;

        Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { error = std::current_exception(); }

        std::suspend_always await_transform(NextFrame) { return Pause(Wait::NextFrame); }
        std::suspend_always await_transform(EndOfFrame) { return Pause(Wait::EndOfFrame); }
        std::suspend_always await_transform(Seconds s) { return Pause(Wait::Seconds, s.seconds); }
        std::suspend_always await_transform(RealSeconds s) { return Pause(Wait::RealSeconds, s.seconds); }
        std::suspend_always await_transform(Until u) {
            condition = u.holds;
            return Pause(Wait::Until);
        }
        struct Inner {
            promise_type& outer;
            bool await_ready() const noexcept { return false; }
            void await_suspend(Handle) const noexcept {}
            void await_resume() const {
                std::unique_ptr<Routine> ended = std::move(outer.inner);
                if (ended->handle && ended->State().error) std::rethrow_exception(ended->State().error);
            }
        };
        Inner await_transform(Routine&& other) {
            inner = std::make_unique<Routine>(std::move(other));
            wait = Wait::Other;
            return {*this};
        }

    private:
        std::suspend_always Pause(Wait kind, double length = 0) {
            wait = kind;
            seconds = length;
            return {};
        }
    };

    Routine() = default;
    explicit Routine(Handle handle) : handle(handle) {}
    Routine(Routine&& other) noexcept : handle(std::exchange(other.handle, {})) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(handle, other.handle);
        return *this;
    }
    ~Routine() {
        if (handle) handle.destroy();
    }

    bool Done() const { return !handle || handle.done(); }
    promise_type& State() const { return handle.promise(); }
    void Resume() { handle.resume(); }

private:
    Handle handle;
};

// Names one running routine or one delayed call; 0 is none.
using RoutineId = std::uint64_t;

}  // namespace engine
