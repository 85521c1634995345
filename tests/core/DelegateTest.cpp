/*
 * Checks delegates and the signals that call lists of them, above all when objects or listeners
 * vanish. A delegate bound to a Handled object notices the end of that object and then does
 * nothing. A signal has to cope with being changed, cleared or destroyed by its own listeners.
 */
#include "core/Delegate.h"

#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>
#include <string>

using core::Delegate;
using core::Signal;

namespace {

// Deriving from Handled is what lets a delegate find out that the counter is gone.
struct Counter : core::Handled {
    int calls = 0;
    int last = 0;
    int Take(int value) {
        ++calls;
        return last = value;
    }
    int Other(int value) { return -value; }
};

int Twice(int value) { return 2 * value; }

TEST(Delegate, IsEqualByObjectAndMethod) {
    Counter a, b;
    const auto lambda = [](int value) { return value; };
    // Both are made from one lambda, but each conversion gets an identity of its own; only a copy
    // is equal.
    const Delegate<int(int)> one(&a, &Counter::Take), free(&Twice), first(lambda), second(lambda);
    EXPECT_EQ(one, Delegate<int(int)>(&a, &Counter::Take));
    EXPECT_NE(one, Delegate<int(int)>(&b, &Counter::Take));
    EXPECT_NE(one, Delegate<int(int)>(&a, &Counter::Other));
    EXPECT_EQ(free, Delegate<int(int)>(&Twice));
    EXPECT_EQ(first, Delegate<int(int)>(first));
    EXPECT_NE(first, second);
    EXPECT_EQ(free(4), 8);
}

TEST(Delegate, DoesNothingWithoutItsObject) {
    auto counter = std::make_unique<Counter>();
    int calls = 0;
    const Delegate<int(int)> method(counter.get(), &Counter::Take);
    // The lambda does not use the counter; it is bound to it only for its lifetime.
    const Delegate<int(int)> owned(counter.get(), [&](int) { return ++calls; });
    EXPECT_EQ(method(7), 7);
    EXPECT_EQ(owned(7), 1);
    counter.reset();
    EXPECT_FALSE(method);
    // A dead delegate returns the default value of its result type, here 0.
    EXPECT_EQ(method(7), 0);
    EXPECT_EQ(owned(7), 0);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(Delegate<std::string()>()(), "");
}

TEST(Delegate, MayBeClearedByWhatItCalls) {
    auto held = std::make_shared<int>();
    const std::weak_ptr<int> watched = held;
    static core::Delegate<void()> callback;
    static bool wasThere = false;
    // The move leaves the lambda as the only owner of the int, so watched expires exactly when the
    // lambda is destroyed.
    callback = [held = std::move(held), &watched] {
        const std::weak_ptr<int>& own = watched;
        callback = nullptr;
        // The callback was cleared one line above, yet its captures must live until the call
        // returns.
        wasThere = !own.expired();
    };
    callback();
    EXPECT_TRUE(wasThere);
    EXPECT_TRUE(watched.expired());
}

TEST(Signal, ListenersComeAndGoDuringTheCall) {
    std::string order;
    Signal<> signal;
    auto doomed = std::make_unique<Counter>();
    // It is kept in a variable because Remove needs an equal delegate, and a second conversion of
    // the lambda would not be equal.
    const Delegate<void()> removed([&] { order += 'x'; });
    signal.Add([&] {
        order += 'a';
        signal.Remove(removed);
        doomed.reset();
        signal.Add([&] { order += 'n'; });
    });
    signal.Add(removed);
    signal.Add(doomed.get(), [&] { order += 'd'; });
    signal.Add([&] { order += 'z'; });
    signal();
    // The first listener removes "x" and ends the object of "d", so both stay silent. The "n" it
    // adds waits for the next call, where another is added that waits again: "az", then "azn".
    EXPECT_EQ(order, "az");
    signal();
    EXPECT_EQ(order, "azazn");
}

TEST(Signal, MayEndDuringItsOwnCall) {
    auto signal = std::make_unique<Signal<>>();
    int calls = 0;
    signal->Add([&] {
        ++calls;
        signal->Clear();
        // This frees the signal while it is still running; the second listener must not be called
        // any more.
        signal.reset();
    });
    signal->Add([&] { ++calls; });
    (*signal)();
    EXPECT_EQ(calls, 1);
}

TEST(Signal, OthersRunWhenOneFailsAndWiredOnesStay) {
    Signal<int> signal("Button.onClick");
    int sum = 0;
    signal.AddWired([&](int value) { sum += value; });
    signal.Add([](int) { throw std::runtime_error("no such panel"); });
    signal.Add([&](int value) { sum += 10 * value; });
    signal(1);
    EXPECT_EQ(sum, 11);
    // Only the wired listener is left: 1 + 10 makes 11, then 1 more makes 12.
    signal.ClearCode();
    signal(1);
    EXPECT_EQ(sum, 12);
}

}  // namespace
