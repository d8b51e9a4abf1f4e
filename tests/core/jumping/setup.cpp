/*
 * Checks how resolve_jumping_setup turns a profile and its times allowed into limits, and which
 * refusal it gives for a bad request. The first test also runs through list_jumping_profiles, so a
 * newly listed profile is covered without a change here. The second walks a table in which a
 * request may break several rules at once, which fixes the order of the checks.
 */
#include <gtest/gtest.h>

#include "core/jumping/Setup.h"

using namespace jumping;

TEST(JumpingSetup, DerivesLimitsFromTheTimesAllowed)
{
    auto setup = resolve_jumping_setup({ .profile_id = "rider_kids_two_phase_b2", .profile_version = 1, .timing = Timing::Hand, .time_allowed = { Decimal { 45'000 }, {} } });
    ASSERT_TRUE(setup);
    EXPECT_EQ(setup->profile.phase_count, 2);
    EXPECT_EQ(setup->elapsed_step, Decimal { 100 });
    // A limit is twice its time allowed. A time not yet known leaves its limit empty and the setup
    // incomplete, but is not an error.
    EXPECT_EQ(setup->time_limits, (std::vector<std::optional<Decimal>> { Decimal { 90'000 }, {} }));
    EXPECT_FALSE(setup->complete);

    auto list = list_jumping_profiles();
    for (auto const& profile : list->profiles) {
        // The largest time whose double still fits in 64 signed bits.
        std::vector<std::optional<Decimal>> time_allowed(profile.phase_count, Decimal { 4'611'686'018'427'387'903 });
        auto setup = resolve_jumping_setup({ .profile_id = std::string(profile.id), .profile_version = profile.version, .time_allowed = time_allowed });
        ASSERT_TRUE(setup) << profile.id;
        EXPECT_TRUE(setup->complete);
        EXPECT_EQ(setup->time_limits.back(), Decimal { 9'223'372'036'854'775'806 });
    }
}

TEST(JumpingSetup, ReportsTheFirstViolation)
{
    struct Case {
        SetupRequest request;
        std::string_view code;
        std::string_view message;
    };
    constexpr std::string_view unsupported = "Редакция маршрута конкура не поддерживается: profile_id";
    // Ids match exactly, so a capital or a leading space is refused. The number of times is
    // checked before their values: one zero for two phases reports the count.
    for (auto const& [request, code, message] : {
             Case { { 2, "", 0 }, "jumping_schema_version", "Поддерживается версия схемы конкура 1" },
             { { 1, "Rider_kids_90cm_b2", 1 }, "unsupported_jumping_profile", unsupported },
             { { 1, " rider_kids_90cm_b2", 1 }, "unsupported_jumping_profile", unsupported },
             { { 1, "rider_kids_90cm_b2", 2 }, "unsupported_jumping_profile", unsupported },
             { { 1, "rider_kids_two_phase_b2", 1, {}, { Decimal { 0 } } }, "jumping_phase_count", "Число норм времени не соответствует фазам выбранного маршрута: time_allowed" },
             { { 1, "rider_kids_two_phase_b2", 1, {}, { {}, Decimal { 0 } } }, "jumping_time_allowed", "Норма времени должна быть положительной: time_allowed.1" },
         }) {
        auto setup = resolve_jumping_setup(request);
        ASSERT_FALSE(setup) << message;
        EXPECT_EQ(setup.error().code, code);
        EXPECT_EQ(setup.error().message, message);
    }
}
