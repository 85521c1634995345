/*
 * Checks how numbers become text, how text becomes numbers, and how numbers are narrowed to
 * integer types. Tables pair an input with its expected result and run through a loop, while
 * single checks cover the edges of a type. Two failures are kept apart: text that is not a number
 * gives NumberFormatError, and a number the target cannot hold gives NumberRangeError.
 */
#include "core/Numbers.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace core;

// Rounding to fifteen digits hides binary noise, so 0.1 + 0.2 gives 0.3. It also comes before the
// choice of form: 999999999999999.9 has sixteen digits, rounds up to 1E+15 and is therefore
// written with an exponent.
TEST(Numbers, WritesDoublesWithAtMostFifteenDigits) {
    const std::pair<double, const char*> cases[] = {
        {3, "3"},
        {-7, "-7"},
        {-0.0, "0"},
        {0.1, "0.1"},
        {0.1 + 0.2, "0.3"},
        {-2.5, "-2.5"},
        {1.0 / 3, "0.333333333333333"},
        {200.0 / 3, "66.6666666666667"},
        {999999999999999, "999999999999999"},
        {999999999999999.9, "1E+15"},
        {1e15, "1E+15"},
        {1.25e20, "1.25E+20"},
        {123456789012345678, "1.23456789012346E+17"},
        {0.0001, "0.0001"},
        {0.00012345, "0.00012345"},
        {0.00001, "1E-05"},
        {-1.5e-300, "-1.5E-300"},
        {5e-324, "4.94065645841247E-324"},
        {NAN, "NaN"},
        {INFINITY, "Infinity"},
        {-INFINITY, "-Infinity"},
    };
    for (auto [number, text] : cases) EXPECT_EQ(NumberText(number), text);
    // As a double this value would lose its last digits, so an integer has to keep all nineteen.
    EXPECT_EQ(NumberText(INT64_MIN), "-9223372036854775808");
}

TEST(Numbers, ReadsDoubles) {
    const std::pair<const char*, double> good[] = {
        {"1.5", 1.5},        {" -2 ", -2},    {"+.5", .5},
        {"5.", 5},           {"1e3", 1000},   {"1.5E-2", .015},
        {"1,234.5", 1234.5}, {"1e-999", 0},   {"-Infinity", -INFINITY},
        {"0.000e5", 0},      {"1E+15", 1e15},
    };
    for (auto [text, number] : good) EXPECT_EQ(TryParseDouble(text), number) << text;
    // A comma may group digits before the point, as in 1,234.5, but may neither lead nor follow
    // the point.
    for (const char* text :
         {"", " ", "-", ".", "1.2.3", "12abc", "0x10", "--1", "inf", "nan", "1e", ",1", "1.2,3", "1 2"}) {
        EXPECT_THROW(ParseDouble(text), NumberFormatError) << text;
    }
    for (const char* text : {"1e999", "-1e99999999999999999999"}) EXPECT_THROW(ParseDouble(text), NumberRangeError);
}

TEST(Numbers, ReadsIntegersWithinTheirRange) {
    EXPECT_EQ(ParseInteger<std::int64_t>(" -9223372036854775808 "), INT64_MIN);
    EXPECT_EQ(ParseInteger<std::uint8_t>("+255"), 255);
    // The last text is both too large and malformed; the format error wins.
    for (const char* text : {"", "-", "1.0", "1,000", "0x1", "1L", "99999999999999999999x"}) {
        EXPECT_THROW(ParseInteger<int>(text), NumberFormatError) << text;
    }
    EXPECT_THROW(ParseInteger<int>("2147483648"), NumberRangeError);
    EXPECT_THROW(ParseInteger<std::uint8_t>("-1"), NumberRangeError);
    EXPECT_THROW(ParseInteger<std::int64_t>("99999999999999999999"), NumberRangeError);
    EXPECT_EQ(TryParseInteger<int>("7up"), std::nullopt);
}

TEST(Numbers, ConvertsToTheNearestIntegerWithHalvesToEven) {
    const std::pair<double, int> cases[] = {{2.5, 2}, {3.5, 4},    {-2.5, -2},
                                            {0.5, 0}, {1.4999, 1}, {2147483647.4, INT32_MAX}};
    for (auto [number, whole] : cases) EXPECT_EQ(ToInteger<int>(number), whole) << number;
    // Rounding comes before the range check: 2147483647.4 above becomes INT32_MAX and fits, but
    // 2147483647.5 goes to the even 2147483648 and does not.
    for (double number : {3e9, 2147483647.5, -3e9, NAN * 1.0, INFINITY * 1.0}) {
        EXPECT_THROW(ToInteger<int>(number), NumberRangeError) << number;
    }
    EXPECT_EQ(ToInteger<std::uint8_t>(-0.5), 0);
    EXPECT_EQ(ToInteger<std::int64_t>(-0x1p63), INT64_MIN);
    // INT64_MAX has no exact double and becomes this very value when converted, so comparing
    // against it with "not greater" would let 2^63 through.
    EXPECT_THROW(ToInteger<std::int64_t>(0x1p63), NumberRangeError);
    // Plain conversion would wrap -1 to UINT64_MAX instead of failing.
    EXPECT_THROW(ToInteger<std::uint64_t>(std::int64_t{-1}), NumberRangeError);
    EXPECT_THROW(ToInteger<std::int64_t>(UINT64_MAX), NumberRangeError);
    EXPECT_EQ(ToInteger<int>(std::int64_t{-5}), -5);
}
