/*
 * Converts local times to UTC and back through named zones, and lists the clock changes of one
 * zone. A local time that was skipped or that happens twice has no UTC time, so from_local returns
 * nothing for it.
 */
#include <gtest/gtest.h>

#include "base/Time.h"
#include "platform/TimeZone.h"

TEST(TimeZone, ConvertsTimesThatHappenOnce)
{
    struct Case {
        char const* zone;
        char const* day;
        char const* time;
        char const* utc;
    };
    // Berlin goes from 02:00 to 03:00 in March and from 03:00 back to 02:00 in October. So
    // 02:59:59 in October could mean 00:59:59Z or 01:59:59Z, while 03:00 is 02:00Z alone.
    Case const cases[] {
        { "Europe/Moscow", "2026-09-12", "09:30", "2026-09-12T06:30:00Z" },
        { "Asia/Kathmandu", "2026-01-01", "00:00:59", "2025-12-31T18:15:59Z" },
        { "Europe/Berlin", "2026-03-29", "01:59:59", "2026-03-29T00:59:59Z" },
        { "Europe/Berlin", "2026-03-29", "02:00", nullptr }, // skipped
        { "Europe/Berlin", "2026-03-29", "03:00", "2026-03-29T01:00:00Z" },
        { "Europe/Berlin", "2026-10-25", "02:59:59", nullptr }, // repeated
        { "Europe/Berlin", "2026-10-25", "03:00", "2026-10-25T02:00:00Z" },
    };
    for (auto const& expected : cases) {
        SCOPED_TRACE(std::string(expected.day) + " " + expected.time);
        auto zone = TimeZone::find(expected.zone).value();
        auto local = std::chrono::local_days(parse_date(expected.day).value()) + parse_clock_time(expected.time).value();
        auto utc = zone.from_local(local);
        ASSERT_EQ(utc.has_value(), expected.utc != nullptr);
        if (utc) {
            EXPECT_EQ(format_utc_time(*utc), expected.utc);
            EXPECT_EQ(zone.to_local(*utc), local);
        }
    }
    // Names must match exactly, case included; paths and other files of a zone directory do not
    // count as zones.
    for (auto name : { "", "Moscow", "europe/moscow", "Europe/../Europe/Moscow", "/etc/localtime", "localtime", "zone.tab" })
        EXPECT_FALSE(TimeZone::find(name)) << name;
}

TEST(TimeZone, TellsWhenItsClocksChange)
{
    auto changes = TimeZone::find("Asia/Kathmandu")->clock_changes();
    ASSERT_EQ(changes.size(), 3);
    EXPECT_EQ(format_utc_time(changes[0].time), "0000-01-01T00:00:00Z");
    // 20476 seconds are 5:41:16, so the change at 18:18:44Z falls on local midnight.
    EXPECT_EQ(changes[0].offset, std::chrono::seconds(20476)); // by the sun
    EXPECT_EQ(format_utc_time(changes[1].time), "1919-12-31T18:18:44Z");
    EXPECT_EQ(changes[1].offset, std::chrono::minutes(330));
    EXPECT_EQ(format_utc_time(changes[2].time), "1985-12-31T18:30:00Z");
    EXPECT_EQ(changes[2].offset, std::chrono::minutes(345));
}
