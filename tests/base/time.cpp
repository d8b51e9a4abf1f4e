#include <gtest/gtest.h>

#include "base/Time.h"

TEST(Time, ReadsDatesAndTimes)
{
    for (auto text : { "2028-02-29", "2026-12-31" })
        EXPECT_TRUE(parse_date(text)) << text;
    for (auto text : { "2026-02-29", "2026-5-01", "2026-02-301", "", "2026/02/01" })
        EXPECT_FALSE(parse_date(text)) << text;

    auto moment = parse_utc_time("2026-03-01T10:00:00Z");
    ASSERT_TRUE(moment);
    EXPECT_EQ(parse_time("2026-03-01T13:00:00+03:00"), moment);
    EXPECT_EQ(parse_utc_time("2026-03-01 10:00:00.250Z"), *moment + std::chrono::milliseconds(250));
    for (auto text : { "2026-03-01T10:00:00+03:00", "2026-03-01T10:00:00z", "2026-03-01T24:00:00Z", "2026-03-01T10:00Z", "2026-03-01T10:00:00.Z", "Z" })
        EXPECT_FALSE(parse_utc_time(text)) << text;
}
