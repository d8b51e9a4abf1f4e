/*
 * Turns a program's choice of profile and times allowed into a checked setup. A request passes the
 * schema version, the profile lookup and the count of times in that order, and the first failure
 * ends it, so the loop that derives the time limits has exactly one slot per phase.
 */
#include "core/jumping/Setup.h"

#include <algorithm>

#include "core/jumping/Checks.h"

namespace jumping {

static constexpr std::array<Profile, 3> profiles { {
    { "rider_kids_crossrails_b2", "Крестики", 1, Route::WithoutTime },
    { "rider_kids_two_phase_b2", "60–70 см — специальные две фазы", 1, Route::SpecialTwoPhase },
    { "rider_kids_90cm_b2", "До 90 см — на чистоту и резвость", 1, Route::AgainstClock },
} };

RuleResult<ProfileList> list_jumping_profiles(std::uint32_t jumping_schema_version)
{
    TRY(check_schema_version(jumping_schema_version));
    return ProfileList { .profiles = { profiles.begin(), profiles.end() } };
}

Profile const* find_jumping_profile(std::string_view id, std::uint32_t version)
{
    // Id and version must both match, so a known id with another version counts as not found.
    auto const* profile = std::ranges::find_if(profiles, [&](Profile const& profile) { return profile.id == id && profile.version == version; });
    return profile == profiles.end() ? nullptr : profile;
}

RuleResult<Setup> resolve_jumping_setup(SetupRequest const& request)
{
    TRY(check_schema_version(request.jumping_schema_version));
    auto const* profile = find_jumping_profile(request.profile_id, request.profile_version);
    if (!profile)
        return fail(RuleError::field("profile_id", "unsupported_jumping_profile", "Редакция маршрута конкура не поддерживается"));
    // A time that is not set yet still takes its slot: the two-phase profile needs two elements
    // even when both are empty.
    if (request.time_allowed.size() != profile->phase_count)
        return fail(RuleError::field("time_allowed", "jumping_phase_count", "Число норм времени не соответствует фазам выбранного маршрута"));

    Setup setup {
        .profile = *profile,
        .timing = request.timing,
        .elapsed_step = elapsed_step_of(request.timing),
        .time_allowed = request.time_allowed,
        .complete = true,
    };
    for (std::size_t i = 0; i < request.time_allowed.size(); ++i) {
        auto const& time_allowed = request.time_allowed[i];
        if (time_allowed) {
            setup.time_limits.push_back(TRY(time_limit_of_phase(i, *time_allowed)));
        } else {
            // The empty limit keeps time_limits[i] in step with time_allowed[i].
            setup.time_limits.push_back({});
            setup.complete = false;
        }
    }
    return setup;
}

}
