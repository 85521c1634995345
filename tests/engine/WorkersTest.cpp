/*
 * Checks that work given to the workers brings its answer, or the text of what it threw, back
 * during Tick, and that an answer whose owner is destroyed is dropped. The tests start work,
 * change who is waiting for it, then tick until nothing is pending. That last loop matters because
 * the callbacks hold references to locals of the test.
 */
#include "engine/io/Workers.h"

#include <atomic>
#include <future>
#include <thread>

#include "EngineFixture.h"
#include "engine/io/Network.h"

namespace engine {

TEST_F(EngineTest, WorkersAnswerOnTheMainThreadUnlessNobodyWaits) {
    SceneObject& gone = Make("gone");
    std::vector<int> answers;
    std::string error;
    engine.workers->Run<int>(
        nullptr, [] { return 1; }, [&](int n) { answers.push_back(n); });
    engine.workers->Run<int>(
        gone, [] { return 2; }, [&](int n) { answers.push_back(n); });
    engine.workers->Run<int>(
        nullptr, []() -> int { throw std::runtime_error("no bytes"); }, [&](int n) { answers.push_back(n); },
        [&](const std::string& text) { error = text; });
    // No Tick has run yet, so the answer 2 is dropped even if its work is already done. The next
    // run starts with an owner that is gone. Both still count among the four outstanding.
    gone.Destroy();
    engine.workers->Run<int>(
        gone, [] { return 3; }, [&](int n) { answers.push_back(n); });
    EXPECT_EQ(Outstanding::Count(), 4);
    while (engine.workers->Pending()) engine.Tick(0.001f);
    EXPECT_THAT(answers, testing::ElementsAre(1));
    EXPECT_EQ(error, "no bytes");
    EXPECT_EQ(Outstanding::Count(), 0);
}

TEST_F(EngineTest, WhatReadersHaveSentHoldsNobodyUpAndEndsWithWhoeverWantedIt) {
    SceneObject& gone = Make("gone");
    std::promise<void> open;
    const std::shared_future<void> gate(open.get_future());
    std::vector<std::string> ended;
    std::atomic<int> begun = 0;
    const auto add = [&](SceneObject* owner, Workers::From from) {
        const auto work = [&begun, gate, from] {
            if (from == Workers::From::App) return "app";
            ++begun;
            // The limit turns a hang into a failure: if this reader held the app's work up, it
            // would let go in the end and "reader" would come first.
            gate.wait_for(std::chrono::seconds(10));
            return "reader";
        };
        engine.workers->Run<std::string>(
            owner, work, [&](const std::string& name) { ended.push_back(name); }, {}, from);
    };
    for (SceneObject* const owner : {(SceneObject*)nullptr, &gone, &gone, &gone}) add(owner, Workers::From::Readers);
    while (!begun) std::this_thread::yield();
    // The three readers of this owner are still queued behind the one at the gate, so they must
    // never begin, and begun stays 1.
    gone.Destroy();
    add(nullptr, Workers::From::App);
    while (ended.empty()) engine.Tick(0.001f);
    open.set_value();
    while (engine.workers->Pending()) engine.Tick(0.001f);
    EXPECT_THAT(ended, testing::ElementsAre("app", "reader"));
    EXPECT_EQ(begun, 1);
}

TEST_F(EngineTest, APingTellsItsTimeOrThatNobodyAnswered) {
    const Ping near("127.0.0.1", 1, 60), nowhere("no address");
    Ping("127.0.0.1", 1);  // nobody waits for this one
    EXPECT_FALSE(near.Done());
    while (engine.workers->Pending()) engine.Tick(0.001f);
    EXPECT_TRUE(near.Done() && nowhere.Done());
    EXPECT_GE(near.Milliseconds(), 0);
    EXPECT_EQ(nowhere.Milliseconds(), -1);
}

}  // namespace engine
