/*
 * Tests events, timers, a countdown and delayed calls, with time moved by hand. The two fixtures
 * put their own manager into the static instance pointer and take it out again, since the static
 * functions under test work on shared state. Callbacks write what they received into a list of
 * strings, so order, repeats and omissions show in one comparison. For timers the clock, the
 * engine and the manager have to move together, which Pass does.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/EventManager.h"
#include "app/forscripts/TimeCalc.h"
#include "app/time/CoroutineManager.h"
#include "app/time/TimerManager.h"
#include "engine/Engine.h"
#include "hotfix/ScriptBase.h"

namespace {

using testing::ElementsAre;

// Being an object of the engine's core, it can be registered as object and method, and its entries
// lapse when it is destroyed. The list it writes to must outlive it.
class Listener : public core::Object {
public:
    std::vector<std::string>& heard;
    std::string name;
    Listener(std::vector<std::string>& heard, std::string name) : heard(heard), name(std::move(name)) {}

    // Writes the name and the first argument: "a5" for 5, or just "a" when the event has none.
    void Hear(int, const EventArgs& args) { heard.push_back(name + (args.empty() ? "" : args[0].ToText())); }
    // Removes its own entry while the event is being sent, which is the change of the list that
    // SendOrFail has to notice.
    void Leave(int event, const EventArgs&) {
        heard.push_back(name + " leaves");
        EventManager::DelStaticHandler(event, {this, &Listener::Leave});
    }
    void Fail(int, const EventArgs&) { throw std::runtime_error(name + " failed"); }
};

class Bus : public testing::Test {
protected:
    Bus() { EventManager::instance = &manager; }
    ~Bus() override {
        // Static handlers don't belong to the manager of the fixture, so they would reach into the
        // next test if these events weren't cleared.
        for (const int event : {1, 2, 1450}) EventManager::ClearStaticHandler(event);
        EventManager::instance = nullptr;
    }
    EventManager manager;
    std::vector<std::string> heard;
    Listener a{heard, "a"}, b{heard, "b"};
};

TEST_F(Bus, HandlersRunInTheirOrderAndAreFoundByObjectAndMethod) {
    EventManager::SendEvent(1, {"nobody"});
    // Event 1 is listed twice, so the same handler is registered twice and runs twice.
    EventManager::AddStaticHandler({&a, &Listener::Hear}, {1, 2, 1});
    EventManager::AddStaticHandler({&b, &Listener::Hear}, {1});
    EventManager::SendEvent(1, {5});
    EXPECT_THAT(heard, ElementsAre("a5", "a5", "b5"));

    heard.clear();
    // Adds a handler just where it is missing: b already listens to 1 and still runs once there,
    // but is new for 2.
    EventManager::AddStaticHandlerOnce({&b, &Listener::Hear}, {1, 2});
    EventManager::SendEvent(2, {5});
    EventManager::SendEvent(1, {6});
    EXPECT_THAT(heard, ElementsAre("a5", "b5", "a6", "a6", "b6"));

    heard.clear();
    // Removes one of the two entries that a has for event 1, so "a" is still heard once below.
    // Event 7 has no handlers, and removing from it does nothing.
    EventManager::DelStaticHandler(1, {&a, &Listener::Hear});
    EventManager::DelStaticHandler(7, {&a, &Listener::Hear});
    {
        // Destroyed at the end of the block while still registered; the next sending must pass
        // over its entry.
        Listener gone(heard, "gone");
        EventManager::AddStaticHandler({&gone, &Listener::Hear}, {1});
    }
    EventManager::SendEvent(1);
    EXPECT_THAT(heard, ElementsAre("a", "b"));
}

TEST_F(Bus, AFailureOrAChangedListReachesTheSenderThatWantsIt) {
    EventManager::AddStaticHandler({&a, &Listener::Leave}, {1});
    EventManager::AddStaticHandler({&b, &Listener::Hear}, {1});
    // The handler changed the list in the middle of the sending, so the sending stops with an
    // error and b isn't reached.
    EXPECT_THROW(EventManager::SendOrFail(1), std::logic_error);
    EXPECT_THAT(heard, ElementsAre("a leaves"));
    EventManager::SendEvent(1);
    EXPECT_THAT(heard, ElementsAre("a leaves", "b"));

    // The last handler changes it, too late for anybody but the sender.
    EventManager::AddStaticHandler({&a, &Listener::Leave}, {1});
    EXPECT_THROW(EventManager::SendOrFail(1), std::logic_error);

    EventManager::AddStaticHandler({&a, &Listener::Fail}, {2});
    EventManager::AddStaticHandler({&b, &Listener::Hear}, {2});
    heard.clear();
    // The handler's own exception arrives unchanged. The two calls below swallow it, but it ends
    // the sending there too, so b hears nothing.
    EXPECT_THROW(EventManager::SendOrFail(2), std::runtime_error);
    EXPECT_NO_THROW(EventManager::SendEvent(2));
    EXPECT_NO_THROW(manager.SendEv(2));
    EXPECT_TRUE(heard.empty());
}

TEST_F(Bus, HandlersOfTheInstanceComeFirstAndOnlyForDeclaredEvents) {
    EventManager::AddStaticHandler({&b, &Listener::Hear}, {EEvent::Refresh_Activity, 2});
    manager.AddHandler({&a, &Listener::Hear}, {EEvent::Refresh_Activity, 1999});
    // The handler of the manager runs before the static one, although the static one was
    // registered first.
    manager.SendEv(EEvent::Refresh_Activity);
    manager.SendEv(1999);
    // 1450 is the number of Refresh_Activity. The static call leaves the handlers of the manager
    // out, so it adds one "b"; event 1999 added nothing.
    EventManager::SendEvent(1450);
    EXPECT_THAT(heard, ElementsAre("a", "b", "b"));
}

class Timers : public testing::Test {
protected:
    Timers() { TimerManager::instance = &manager; }
    ~Timers() override { TimerManager::instance = nullptr; }

    // The manager comes last, so that its timers see the new time of both the clock and the
    // engine.
    void Pass(double seconds) {
        clock->Advance(seconds);
        engine.Tick(static_cast<float>(seconds));
        manager.OnUpdate();
    }
    // Keeps the pointer and not a copy of the text, so the name must be a literal or live as long
    // as the timer.
    TimerCallBack Note(const char* name) {
        return [this, name](Timer&, const TimerArgs&) { fired.emplace_back(name); };
    }

    std::shared_ptr<core::ManualClock> clock = std::make_shared<core::ManualClock>();
    engine::Engine engine{{.clock = clock}};
    TimerManager manager;
    std::vector<std::string> fired;
};

TEST_F(Timers, FireOnceWhenMoreThanTheirLengthHasPassed) {
    TimerManager::AddGameTimer(1, Note("game"));
    TimerManager::AddRealTimer(2, Note("real"));
    TimerManager::AddGameTimer(0, Note("at once"));
    TimerManager::AddGameTimer(1, Note("never"))->Shutdown();
    EXPECT_TRUE(fired.empty());
    // A timer of length 0 waits for the next update too and doesn't fire inside the call that adds
    // it. Halves and quarters are exact in binary, so the check at exactly 1 s is reliable.
    Pass(0.5);
    EXPECT_THAT(fired, ElementsAre("at once"));
    Pass(0.5);
    EXPECT_THAT(fired, ElementsAre("at once"));  // exactly its length is not enough
    Pass(0.25);
    Pass(1);
    Pass(1);
    EXPECT_THAT(fired, ElementsAre("at once", "game", "real"));
}

TEST_F(Timers, MayRestartThemselvesFailAndPause) {
    int rounds = 0;
    // Restarts itself twice and throws each time; neither the restart nor the other timer may
    // suffer from the exception.
    TimerManager::AddGameTimer(0.5f, [&rounds](Timer& timer, const TimerArgs& args) {
        if (++rounds < 3) timer.ResetLength(0.5f, args);
        throw std::runtime_error("this one is logged");
    });
    const TimerRef paused = TimerManager::AddGameTimer(1, Note("paused"));
    Pass(0.25);
    paused->Pause();
    for (int i = 0; i < 10; ++i) Pass(0.5);
    EXPECT_EQ(rounds, 3);
    EXPECT_TRUE(fired.empty());
    paused->Play();
    Pass(0.5);
    // LastTime is the time that has run: 0.25 s before the pause and 0.5 s after it. The 5 s in
    // between don't count.
    EXPECT_FLOAT_EQ(paused->LastTime(), 0.75f);
    Pass(1);
    EXPECT_THAT(fired, ElementsAre("paused"));
}

TEST_F(Timers, MayBeHeldByTheirOwnArgumentsOnly) {
    TimerRef timer = Timer::Create(TimerType::Game, Note("timer"));
    timer->ResetLength(1, {timer});
    timer->Shutdown();
    Pass(0.1);
    // Drops the last reference that the test holds, so the timer now lives through its own
    // arguments. The restart below passes none, and the timer must survive that and fire once.
    Timer& held = *std::exchange(timer, nullptr);
    held.ResetLength(0.5f);
    Pass(1);
    Pass(1);
    EXPECT_THAT(fired, ElementsAre("timer"));
}

TEST_F(Timers, TheWallClockCountsWhileTheAppSleeps) {
    Timer::Create(TimerType::Clock, Note("clock"))->ResetLastLength(60, 10);
    Pass(0.1);
    EXPECT_TRUE(fired.empty());
    // Time passes without a frame, as in sleep. The timer fires after 11 s and not after 60, so
    // the second number is what was left to run.
    clock->Advance(11);
    Pass(0.1);
    EXPECT_THAT(fired, ElementsAre("clock"));
}

TEST(Countdown, EndsOrBeginsAgainAtItsFullTerm) {
    for (const bool once : {true, false}) {
        TimeCalc countdown;
        EXPECT_FALSE(countdown.CountTime(5));
        // With a length of 1, the steps add up to 1 (not over), then 1.75 (over). If 0.75 were
        // carried, the next 0.5 would end it again; counted from zero it takes 0.5 + 0.75, and
        // just the repeating countdown reports that.
        countdown.BeginTimeCalc(1, once);
        EXPECT_FALSE(countdown.CountTime(1));
        EXPECT_TRUE(countdown.CountTime(0.75f));
        EXPECT_FALSE(countdown.CountTime(0.5f));  // the overshoot is not carried
        EXPECT_EQ(countdown.CountTime(0.75f), !once);
    }
}

TEST_F(Timers, DelayedCallsRunAtTheEndOfTheFrameOrLater) {
    CoroutineManager::Init(engine.scene.Root().Transform());
    int atEnd = 0, later = 0;
    // The calls are made from within a frame, so the end of that same frame is when the first one
    // is due.
    engine.Post([&] {
        CoroutineManager::NextFrameExec([&] { ++atEnd; });
        CoroutineManager::WaitForSecondsExec(0.3f, [&] { ++later; });
        EXPECT_EQ(atEnd, 0);
    });
    // Nothing has been started yet, and stopping 0 must do no harm to the calls that follow.
    CoroutineManager::StopCoroutine(0);
    engine.Tick(0.1f);
    EXPECT_EQ(atEnd, 1);
    EXPECT_EQ(later, 0);
    for (int i = 0; i < 4; ++i) engine.Tick(0.1f);
    EXPECT_EQ(later, 1);
}

}  // namespace
