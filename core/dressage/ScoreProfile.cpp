/*
 * Looks up, compares and hands out the fixed score sheet editions. A profile that arrives with a
 * request is trusted in nothing: check_score_schema finds the edition that it names and then
 * compares the two with operator==. The editions come from get_score_profiles and are never
 * changed here.
 */
#include "core/dressage/ScoreProfile.h"

#include <algorithm>
#include <tuple>

#include "core/dressage/Violation.h"

namespace dressage {

static constexpr std::uint32_t supported_schema_version = 1;

bool ScoreProfile::operator==(ScoreProfile const& other) const
{
    auto plain_fields = [](ScoreProfile const& profile) {
        return std::tie(profile.profile_id, profile.title, profile.schema_version, profile.profile_version, profile.score_scale, profile.max_score, profile.sources);
    };
    // A span has no equality of its own, so the lines are compared one by one by value; a copy of
    // the list held elsewhere still counts as equal.
    return plain_fields(*this) == plain_fields(other) && std::ranges::equal(elements, other.elements);
}

ScoreProfile const* find_score_profile(std::string_view profile_id, std::uint32_t profile_version)
{
    auto profiles = get_score_profiles();
    auto profile = std::ranges::find_if(profiles, [&](ScoreProfile const& candidate) {
        return candidate.profile_id == profile_id && candidate.profile_version == profile_version;
    });
    // The pointer leads into the constant data behind the span, so it outlives the local variable.
    return profile == profiles.end() ? nullptr : &*profile;
}

RuleResult<> check_score_schema(ScoreProfile const& profile)
{
    // Tested first, so that a foreign schema version is reported as such and not as a mismatch.
    if (profile.schema_version != supported_schema_version)
        return fail(unsupported_score_schema.at("schemaVersion"));
    auto const* edition = find_score_profile(profile.profile_id, profile.profile_version);
    if (!edition)
        return fail(unsupported_score_profile.at(profile.profile_id));
    if (profile != *edition)
        return fail(score_schema_mismatch.at(profile.profile_id));
    return {};
}

RuleResult<ScoreSchemaResponse> get_score_schema(std::uint32_t schema_version)
{
    if (schema_version != supported_schema_version)
        return fail(RuleError::unsupported_version(unsupported_score_schema.code, unsupported_score_schema.message));
    return ScoreSchemaResponse { get_score_profiles() };
}

}
