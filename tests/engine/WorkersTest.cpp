#include "engine/io/Workers.h"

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
    gone.Destroy();
    engine.workers->Run<int>(
        gone, [] { return 3; }, [&](int n) { answers.push_back(n); });
    EXPECT_EQ(Outstanding::Count(), 4);
    while (engine.workers->Pending()) engine.Tick(0.001f);
    EXPECT_THAT(answers, testing::ElementsAre(1));
    EXPECT_EQ(error, "no bytes");
    EXPECT_EQ(Outstanding::Count(), 0);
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
