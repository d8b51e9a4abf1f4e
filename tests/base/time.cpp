/*
 * Tests the reading and writing of dates, clock times and moments, mostly by the forms that are
 * refused: missing digits, trailing characters, days that do not exist and hours past 23.
 */
#include <gtest/gtest.h>

#include "base/Time.h"

TEST(Time, ReadsDatesAndTimes)
{
    for (auto text : { "2028-02-29", "2026-12-31" })
        EXPECT_TRUE(parse_date(text)) << text;
    for (auto text : { "2026-02-29", "2026-5-01", "2026-02-301", "", "2026/02/01" })
        EXPECT_FALSE(parse_date(text)) << text;

    // 23 * 3600 + 59 * 60 + 58 = 86398.
    EXPECT_EQ(parse_clock_time("23:59:58"), std::chrono::seconds(86398));
    for (auto text : { "", "9:30", "24:00", "09:60", "09:30:", "09:30:0", "09:30:60", "09:30:00.5", "09:30 " })
        EXPECT_FALSE(parse_clock_time(text)) << text;

    auto moment = parse_utc_time("2026-03-01T10:00:00Z");
    ASSERT_TRUE(moment);
    EXPECT_EQ(parse_time("2026-03-01T13:00:00+03:00"), moment);
    EXPECT_EQ(parse_utc_time("2026-03-01 10:00:00.250Z"), *moment + std::chrono::milliseconds(250));
    for (auto text : { "2026-03-01T10:00:00+03:00", "2026-03-01T10:00:00z", "2026-03-01T24:00:00Z", "2026-03-01T10:00Z", "2026-03-01T10:00:00.Z", "Z" })
        EXPECT_FALSE(parse_utc_time(text)) << text;
    for (auto text : { "2026-03-01T10:00:00Z", "0001-01-01T00:00:00Z", "9999-12-31T23:59:59Z" })
        EXPECT_EQ(format_utc_time(std::chrono::floor<std::chrono::seconds>(parse_time(text).value())), text);
    // A 64-bit count of nanoseconds covers only about 292 years either side of its epoch, so years
    // 1 and 9999 with single nanoseconds need a wider representation.
    EXPECT_LT(parse_time("0001-01-01T00:00:00Z"), parse_time("9999-12-31T00:00:00.000000001+14:00"));
    EXPECT_LT(parse_time("9999-12-31T00:00:00.000000001Z"), parse_time("9999-12-31T00:00:00.000000002Z"));
    // The year would need a fifth digit, so there is no text for it.
    EXPECT_FALSE(format_utc_time(std::chrono::sys_days(std::chrono::year(10000) / 1 / 1)));
}
