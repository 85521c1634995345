/*
 * Checks the clock's offsets under several time zones and the ranges of the random numbers. The
 * zone is set for the whole process through TZ, which is removed again at the end.
 */
#include "core/Clock.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "core/Random.h"

namespace {

TEST(Clock, TellsDaylightSavingFromTheZone) {
    const core::SystemClock clock;
    // POSIX turns the sign around: "XXX-3" lies three hours ahead of UTC, "XXX5" five behind.
    const std::pair<const char*, std::chrono::hours> zones[] = {
        {"XXX-3", std::chrono::hours(3)},
        {"XXX5YYY,J300,J120", std::chrono::hours(-5)},  // daylight saving in one half of the year or in the other
        {"XXX5YYY,J100,J320", std::chrono::hours(-5)},
    };
    for (const auto& [zone, offset] : zones) {
        ::setenv("TZ", zone, 1);
        ::tzset();
        EXPECT_EQ(clock.ZoneOffset(), offset) << zone;
        // Daylight saving may add to the local offset, depending on the day of the run.
        EXPECT_GE(clock.LocalOffset(), offset) << zone;
    }
    ::unsetenv("TZ");
    ::tzset();
}

TEST(Random, IsTheSameForOneSeedAndStaysInItsRange) {
    core::Random one(7), other(7);
    bool low = false, high = false;
    for (int i = 0; i < 1000; ++i) {
        const int number = one.Between(-2, 3);
        EXPECT_EQ(number, other.Between(-2, 3));
        // The upper end is excluded, so 2 is the highest number.
        ASSERT_TRUE(number >= -2 && number < 3);
        low |= number == -2;
        high |= number == 2;
    }
    EXPECT_TRUE(low && high);
    EXPECT_EQ(one.Between(5, 5), 5);
    // This range is wider than an int can count.
    EXPECT_GE(one.Between(-2000000000, 2000000000), -2000000000);
    EXPECT_NE(core::RandomId(), core::RandomId());
    EXPECT_EQ(core::RandomId().size(), 32u);
}

}  // namespace
