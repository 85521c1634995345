// What the reader has done, and the steps of a load that scripts may list.

#include "books/LibraryFixture.h"
#include "services/ConditionLogic.h"
#include "services/ScheduleLogic.h"

using CountersTest = LibraryTest;

TEST_F(CountersTest, ConditionsAreCountedInAllAndByDay) {
    using enum ConditionEnum;
    ConditionLogic& counts = *ConditionLogic::Instance;
    // A day later it is noon again, so the seconds that pass below cannot cross a second midnight.
    clock->now = std::chrono::floor<std::chrono::days>(clock->now) + std::chrono::hours(12);  // far from midnight
    counts.Init();
    for (const int chapter : {9, 7}) {
        counts.ChangeCondition(ReadBookOver);
        counts.ChangeCondition(ReadChapterEnd, {chapter});
    }
    EXPECT_EQ(counts.GetConditionTime(ReadBookOver, true), 2);
    // Chapter ends keep the last chapter, 7, and neither the sum nor the highest; finished books
    // are added up to 2.
    EXPECT_EQ(counts.GetConditionTime(ReadChapterEnd, false), 7);

    // The key must be built before the clock moves, because currentDay moves along with it.
    const std::string yesterday = "ReadBookOver_" + counts.currentDay;
    EXPECT_TRUE(engine.settings.Has(yesterday));
    clock->Advance(24 * 3600);
    counts.timer = 1;
    Pass(2.5);
    EXPECT_EQ(counts.GetConditionTime(OnLineTime, true), 2);
    EXPECT_FALSE(engine.settings.Has(yesterday));

    // A second object has nothing but the settings to go by: the total of 2 survives, while the
    // new day begins at 0.
    ConditionLogic nextRun;
    nextRun.Init();
    EXPECT_EQ(nextRun.GetConditionTime(ReadBookOver, false), 2);
    EXPECT_EQ(nextRun.GetConditionTime(ReadBookOver, true), 0);
}

TEST_F(CountersTest, ListedStepsBeginOneAfterAnother) {
    ScheduleLogic& steps = *ScheduleLogic::Instance;
    std::vector<float> shares;
    EventManager::AddStaticHandler([&](int, const EventArgs& args) { shares.push_back(args[0].Get<float>()); },
                                   {EEvent::Schedule});
    // Bag is listed twice but kept once.
    for (const Schedule step : {Schedule::Bag, Schedule::Mail, Schedule::Bag}) steps.ScheduleAdd(step);
    // Shelf is not in the list, so finishing it changes nothing. Of the two listed steps, -1 marks
    // the one that has begun and 0 the one that waits.
    steps.ScheduleUpdate(Schedule::Shelf, 1);
    EXPECT_THAT(steps.schedule, testing::ElementsAre(std::pair(Schedule::Bag, -1), std::pair(Schedule::Mail, 0)));
    steps.ScheduleUpdate(Schedule::Bag, 1);
    EXPECT_EQ(steps.schedule[Schedule::Mail], -1);
    steps.ScheduleUpdate(Schedule::Mail, 1);
    // With two steps, each finished one is worth a half.
    EXPECT_THAT(shares, testing::ElementsAre(0, 0.5f, 1));
}
