/*
 * Ties the members of the roster structs to the JSON keys of an exported roster, one table for
 * each struct, and looks up a program by its id. The tables nest as the structs do: a roster holds
 * its competition, programs and entries, a program its classes, profile, judging and draw, and the
 * last two their assignments and starts. Entries lie beside the programs and refer to them by id.
 * The tables settle names and presence; whether the values fit together is decided by is_sound.
 */
#include "roster/Roster.h"

#include <algorithm>

// Every key of a roster must be there, also where its value may be null.

static constexpr json::Field competition_fields[] {
    // The quoted key belongs to the exported data, the member name to this program. A member can
    // be renamed freely, but a changed key no longer matches packages that were already exported.
    json::field<&DesktopRosterCompetition::id>("id"),
    json::field<&DesktopRosterCompetition::name>("name"),
    json::field<&DesktopRosterCompetition::timezone>("timezone"),
    json::field<&DesktopRosterCompetition::starts_on>("startsOn"),
    json::field<&DesktopRosterCompetition::ends_on>("endsOn"),
    json::field<&DesktopRosterCompetition::roster_version>("rosterVersion"),
};
json::Table const DesktopRosterCompetition::fields { "DesktopRosterCompetition", json::closed, competition_fields };

static constexpr json::Field class_fields[] {
    json::field<&DesktopRosterClass::id>("id"),
    json::field<&DesktopRosterClass::name>("name"),
    json::field<&DesktopRosterClass::is_team>("isTeam"),
};
json::Table const DesktopRosterClass::fields { "DesktopRosterClass", json::closed, class_fields };

// The numbers start at 0 in the struct, and is_sound refuses 0 for both, so a profile that was
// never filled in does not pass as a real one.
static constexpr json::Field profile_fields[] {
    json::field<&DesktopRosterProfile::schema_version>("schemaVersion"),
    json::field<&DesktopRosterProfile::profile_id>("profileId"),
    json::field<&DesktopRosterProfile::profile_version>("profileVersion"),
};
json::Table const DesktopRosterProfile::fields { "DesktopRosterProfile", json::closed, profile_fields };

static constexpr json::Field assignment_fields[] {
    json::field<&DesktopJudgeAssignment::id>("id"),
    json::field<&DesktopJudgeAssignment::position>("position"),
    json::field<&DesktopJudgeAssignment::judge_person_id>("judgePersonId"),
    json::field<&DesktopJudgeAssignment::judge_name>("judgeName"),
};
json::Table const DesktopJudgeAssignment::fields { "DesktopJudgeAssignment", json::closed, assignment_fields };

// profileId and profileVersion are also keys of the profile object. Here they belong to the
// judging itself, which is present or null independently of the program's profile.
static constexpr json::Field judging_fields[] {
    json::field<&DesktopRosterJudging::id>("id"),
    json::field<&DesktopRosterJudging::revision>("revision"),
    json::field<&DesktopRosterJudging::core_version>("coreVersion"),
    json::field<&DesktopRosterJudging::profile_id>("profileId"),
    json::field<&DesktopRosterJudging::profile_version>("profileVersion"),
    json::field<&DesktopRosterJudging::assignments>("assignments"),
};
json::Table const DesktopRosterJudging::fields { "DesktopRosterJudging", json::closed, judging_fields };

// performanceId is the link to the riders: a start has no names of its own, and they are found
// through an entry with the same performance. The two members marked present() are the optional
// ones, so their keys stay even when the value is null.
static constexpr json::Field start_fields[] {
    json::field<&DesktopRosterStart::performance_id>("performanceId"),
    json::field<&DesktopRosterStart::position>("position"),
    json::field<&DesktopRosterStart::start_number>("startNumber").present(),
    json::field<&DesktopRosterStart::starts_at>("startsAt").present(),
};
json::Table const DesktopRosterStart::fields { "DesktopRosterStart", json::closed, start_fields };

static constexpr json::Field draw_fields[] {
    json::field<&DesktopRosterDraw::id>("id"),
    json::field<&DesktopRosterDraw::revision>("revision"),
    json::field<&DesktopRosterDraw::source_version>("sourceVersion"),
    json::field<&DesktopRosterDraw::items>("items"),
};
json::Table const DesktopRosterDraw::fields { "DesktopRosterDraw", json::closed, draw_fields };

// Each std::optional member of the program carries present(), down to the nested profile, judging
// and draw. A new optional member needs it too, or the rule at the top of the file no longer
// covers its key.
static constexpr json::Field program_fields[] {
    json::field<&DesktopRosterProgram::id>("id"),
    json::field<&DesktopRosterProgram::test_id>("testId"),
    json::field<&DesktopRosterProgram::name>("name"),
    json::field<&DesktopRosterProgram::discipline>("discipline"),
    json::field<&DesktopRosterProgram::day>("day"),
    json::field<&DesktopRosterProgram::arena>("arena").present(),
    json::field<&DesktopRosterProgram::starts_at>("startsAt").present(),
    json::field<&DesktopRosterProgram::order_in_day>("orderInDay").present(),
    json::field<&DesktopRosterProgram::regulation_revision_id>("regulationRevisionId").present(),
    json::field<&DesktopRosterProgram::classes>("classes"),
    json::field<&DesktopRosterProgram::profile>("profile").present(),
    json::field<&DesktopRosterProgram::judging>("judging").present(),
    json::field<&DesktopRosterProgram::draw>("draw").present(),
};
json::Table const DesktopRosterProgram::fields { "DesktopRosterProgram", json::closed, program_fields };

// One ride that counts in two classes comes as two entries with different ids and classIds but the
// same performanceId. Athlete and horse are therefore repeated in each of them.
static constexpr json::Field entry_fields[] {
    json::field<&DesktopRosterEntry::id>("id"),
    json::field<&DesktopRosterEntry::program_id>("programId"),
    json::field<&DesktopRosterEntry::class_id>("classId"),
    json::field<&DesktopRosterEntry::performance_id>("performanceId").present(),
    json::field<&DesktopRosterEntry::athlete_id>("athleteId"),
    json::field<&DesktopRosterEntry::athlete_name>("athleteName"),
    json::field<&DesktopRosterEntry::horse_id>("horseId"),
    json::field<&DesktopRosterEntry::horse_name>("horseName"),
    json::field<&DesktopRosterEntry::team_name>("teamName").present(),
};
json::Table const DesktopRosterEntry::fields { "DesktopRosterEntry", json::closed, entry_fields };

static constexpr json::Field roster_fields[] {
    json::field<&DesktopRoster::export_id>("exportId"),
    json::field<&DesktopRoster::exported_at>("exportedAt"),
    json::field<&DesktopRoster::abi_version>("abiVersion"),
    json::field<&DesktopRoster::core_version>("coreVersion"),
    json::field<&DesktopRoster::competition>("competition"),
    json::field<&DesktopRoster::programs>("programs"),
    json::field<&DesktopRoster::entries>("entries"),
};
json::Table const DesktopRoster::fields { "DesktopRoster", json::closed, roster_fields };

DesktopRosterProgram const* DesktopRoster::find_program(std::string_view id) const
{
    // Compares the ids as exact text, one program after another, and takes the first match. The
    // pointer leads into programs, so it holds only as long as the roster lives and that vector is
    // not changed.
    auto program = std::ranges::find(programs, id, &DesktopRosterProgram::id);
    return program == programs.end() ? nullptr : &*program;
}
