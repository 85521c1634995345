/*
 * Checks how composite formats are filled and how dates and numbers are written in standard and
 * custom forms. CompositeFormat passes what stands behind the colon on as a form, so the tables
 * for FormatTime and FormatNumber also tell what a place can ask for. Faulty formats throw
 * CompositeFormatError.
 */
#include "core/CompositeFormat.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

using namespace core;

TEST(CompositeFormat, FillsThePlaces) {
    // The last argument is empty and writes nothing, as "{4}." shows.
    const FormatArgument arguments[] = {std::int64_t{7}, 2.5, "é", true, {}};
    const std::pair<const char*, const char*> cases[] = {
        {"{0}-{0}", "7-7"},
        {"{1}{2}{3}{4}.", "2.5éTrue."},
        {"{{{0}}}", "{7}"},
        {"[{2,3}|{2,-3}]", "[  é|é  ]"},
        {"{0:D2}:{1,6:0.00}", "07:  2.50"},
        {"", ""},
    };
    for (auto [format, text] : cases) EXPECT_EQ(CompositeFormat(format, arguments), text) << format;
    // Each of these is refused as a whole: indexes with no argument, open or stray braces, a huge
    // width, an unknown form.
    for (const char* format : {"{5}", "{", "}", "{0", "{a}", "{}", "{0:D2", "{-1}", "{0,999999999}", "{0:Q}"}) {
        EXPECT_THROW(CompositeFormat(format, arguments), CompositeFormatError) << format;
    }
}

// A short format may ask for gigabytes.
TEST(CompositeFormat, MakesNoEndlessText) {
    const FormatArgument arguments[] = {std::string_view("x")};
    std::string places;
    for (int i = 0; i < 10; ++i) places += "{0,100000}";
    // Ten places of 100,000 signs make exactly a million, which is still allowed; twenty are too
    // many.
    EXPECT_EQ(CompositeFormat(places, arguments).size(), 1'000'000);
    EXPECT_THROW(CompositeFormat(places + places, arguments), CompositeFormatError);
}

TEST(CompositeFormat, WritesDatesInTheirForms) {
    // The 9250 milliseconds become 9 whole seconds, and "ff" shows the remaining quarter as 25.
    const Time date = std::chrono::sys_days(std::chrono::year(2026) / 3 / 7) + std::chrono::hours(14) +
                      std::chrono::minutes(5) + std::chrono::milliseconds(9250);
    const struct {
        // A lone "d" names the whole short date, so "%d" is needed for just the day. The two
        // quoted pieces in 'o''clock' join without a quotation mark between them.
        const char *form, *text;
    } cases[] = {
        {"", "03/07/2026 14:05:09"},
        {"d", "03/07/2026"},
        {"s", "2026-03-07T14:05:09"},
        {"yyyy-MM-dd", "2026-03-07"},
        {"ddd, d MMMM yy", "Sat, 7 March 26"},
        {"h:mm tt 'o''clock' ff", "2:05 PM oclock 25"},
        {"%d", "7"},
    };
    for (const auto& each : cases) EXPECT_EQ(FormatTime(date, each.form), each.text) << each.form;
    // Nanoseconds in 64 bits reach only from 1677 to 2262, so these years need a coarser unit.
    for (const int year : {1, 1677, 2263, 9999})
        EXPECT_EQ(FormatTime(std::chrono::sys_days(std::chrono::year(year) / 3 / 7), "s"),
                  fmt::format("{:04}-03-07T00:00:00", year));
    EXPECT_THROW(FormatTime(date, "x"), CompositeFormatError);
    const FormatArgument arguments[] = {date};
    EXPECT_EQ(CompositeFormat("{0:HH:mm}|{0,12:t}", arguments), "14:05|       14:05");
}

TEST(CompositeFormat, WritesNumbersInTheirForms) {
    // Halves are rounded away from zero: 0.125 is 12.5 percent and gives 13. Sections are chosen
    // after rounding, so -0.001 under "0.0;(0.0);none" counts as zero. A second section drops the
    // minus, but an empty one falls back to the first and keeps it. A comma behind the last digit
    // place divides by a thousand: 1234567 gives "1,235k".
    const std::tuple<double, const char*, const char*> cases[] = {
        {5, "D2", "05"},
        {-5, "D3", "-005"},
        {2.345, "F2", "2.35"},
        {-0.004, "F2", "0.00"},
        {0.05, "F1", "0.1"},
        {1234567.891, "N1", "1,234,567.9"},
        {999.96, "F1", "1000.0"},
        {0.125, "P0", "13 %"},
        {255, "x4", "00ff"},
        {1234.5, "E2", "1.23E+003"},
        {1234.5, "G3", "1.23E+03"},
        {0.00012, "G2", "0.00012"},
        {3, "0.0", "3.0"},
        {3, "###.##", "3"},
        {0.5, "###.##", ".5"},
        {12.345, "###.##", "12.35"},
        {1234567, "#,##0", "1,234,567"},
        {0, "#,##0", "0"},
        {0.256, "0%", "26%"},
        {7, "000", "007"},
        {-2, "0.0", "-2.0"},
        {-2, "0;(0)", "(2)"},
        {0, "0;-0;none", "none"},
        {1500, "0 coins", "1500 coins"},
        {1e20, "F0", "100000000000000000000"},
        {0, "0.##", "0"},
        {12.3, ".00", "12.30"},
        {-0.001, "0.0;(0.0);none", "none"},
        {-3, "0;;none", "-3"},
        {1234567, "#,##0,k", "1,235k"},
        {0.0123, "0.0‰", "12.3‰"},
        {7, "0 'of; 0' \\0", "7 of; 0 0"},
        {1234.5, "0.0E+00", "1.2E+03"},
        {1234.5, "##0.0e0", "123.5e1"},
        {0.00021, "0E0", "2E-4"},
        {0, "0.0E+0", "0.0E+0"},
        {1234.5, "C", "¤1,234.50"},
        {-2, "C0", "(¤2)"},
    };
    for (auto [number, form, text] : cases) EXPECT_EQ(FormatNumber(number, form), text) << form;
    // The magnitude is one more than INT64_MAX, so it cannot be had by negating the number.
    EXPECT_EQ(FormatNumber(INT64_MIN, "N0"), "-9,223,372,036,854,775,808");
    // "D" takes a double only if it is whole, as 5 is in the table.
    EXPECT_THROW(FormatNumber(2.5, "D2"), CompositeFormatError);
}
