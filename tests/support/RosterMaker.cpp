/*
 * Fills out a sketch made of names into a complete roster, and seals a roster document into a
 * package that a transfer code opens. JSON text is read through the field tables into the sketch
 * structs, make_roster goes through the programs, and make_program gathers the classes and adds
 * judging and a draw where the sketch asks for them. Identifiers are not handed from one function
 * to another: each place hashes the same text again. The wording of these texts must therefore
 * agree wherever a program, class or ride is named, or the references within the roster come
 * apart.
 */
#include "support/RosterMaker.h"

#include <algorithm>
#include <set>

#include <fmt/format.h>

#include "base/Base64Url.h"
#include "base/Time.h"
#include "core/RuleError.h"
#include "platform/Sealing.h"

// The order matters: a start may be written as an array, which gives rider, horse, class and team
// by position. The two that may be left out stand last for that reason.
static constexpr json::Field start_fields[] {
    json::field<&StartSketch::rider>("rider"),
    json::field<&StartSketch::horse>("horse"),
    json::field<&StartSketch::ranking>("class").or_default(),
    json::field<&StartSketch::team>("team").or_default(),
};
json::Table const StartSketch::fields { "StartSketch", json::closed, start_fields };

static constexpr json::Field program_fields[] {
    json::field<&ProgramSketch::name>("name"),
    json::field<&ProgramSketch::discipline>("discipline").or_default(),
    json::field<&ProgramSketch::day>("day").or_default(),
    json::field<&ProgramSketch::arena>("arena"),
    json::field<&ProgramSketch::starts_at>("startsAt"),
    json::field<&ProgramSketch::profile>("profile").or_default(),
    json::field<&ProgramSketch::judges>("judges").or_default(),
    json::field<&ProgramSketch::starts>("starts").or_default(),
    json::field<&ProgramSketch::minutes_between_drawn_starts>("minutesBetweenDrawnStarts"),
};
json::Table const ProgramSketch::fields { "ProgramSketch", json::closed, program_fields };

static constexpr json::Field roster_fields[] {
    json::field<&RosterSketch::name>("name").or_default(),
    json::field<&RosterSketch::starts_on>("startsOn").or_default(),
    json::field<&RosterSketch::ends_on>("endsOn").or_default(),
    json::field<&RosterSketch::roster_version>("rosterVersion").or_default(),
    json::field<&RosterSketch::exported_at>("exportedAt").or_default(),
    json::field<&RosterSketch::programs>("programs"),
};
json::Table const RosterSketch::fields { "RosterSketch", json::closed, roster_fields };

// The first 16 bytes of the SHA-256 digest become the two halves of the UUID. Equal texts give
// equal identifiers whatever they name, so callers put a program's name or a word such as
// "judging" into the text where things must differ.
std::string sketched_id(std::string_view name)
{
    auto digest = sha256(bytes_of(name));
    std::uint64_t halves[2];
    std::copy_n(digest.begin(), sizeof halves, reinterpret_cast<std::uint8_t*>(halves));
    return Uuid { halves[0], halves[1] }.to_string();
}

// The class is left out of the text, so a pair entered in two classes of one program gets one
// ride.
std::string sketched_performance_id(std::string_view program, std::string_view rider, std::string_view horse)
{
    return sketched_id(fmt::format("{}: {}, {}", program, rider, horse));
}

static DesktopRosterJudging make_judging(ProgramSketch const& program)
{
    DesktopRosterJudging judging {
        .id = sketched_id(program.name + ": judging"),
        .revision = 1,
        .core_version = std::string(core_version),
        .profile_id = program.profile,
        .profile_version = 1,
    };
    // The assignment's identifier includes the program, the judge's own does not: one judge in two
    // programs has two assignments but remains one person.
    for (auto const& [position, judge] : program.judges)
        judging.assignments.push_back({ sketched_id(program.name + ": " + judge), position, sketched_id(judge), judge });
    return judging;
}

// Needs starts_at to hold a readable time as soon as there is a start, and
// minutes_between_drawn_starts to be set, which make_program checks before the call.
static DesktopRosterDraw make_draw(ProgramSketch const& program)
{
    DesktopRosterDraw draw { .id = sketched_id(program.name + ": draw"), .revision = 1, .source_version = std::string(64, '0') };
    std::set<std::string> drawn;
    for (auto const& start : program.starts) {
        auto performance = sketched_performance_id(program.name, start.rider, start.horse);
        // A pair met again in another class already has its place. It is passed over without using
        // up a position or a time.
        if (!drawn.insert(performance).second)
            continue;
        // The number of items so far is the index of this one, counted from zero. With a start at
        // 09:00 and 5 minutes between, the third distinct pair gets 09:10 and position 3.
        auto time = parse_utc_time(program.starts_at.value()).value() + draw.items.size() * std::chrono::minutes(*program.minutes_between_drawn_starts);
        auto position = static_cast<std::uint32_t>(draw.items.size() + 1);
        draw.items.push_back({ performance, position, std::to_string(position), format_utc_time(std::chrono::floor<std::chrono::seconds>(time)) });
    }
    return draw;
}

static DesktopRosterProgram make_program(ProgramSketch const& sketch, std::uint16_t order_in_day)
{
    DesktopRosterProgram program {
        .id = sketched_id(sketch.name),
        .test_id = sketched_id(sketch.profile),
        .name = sketch.name,
        .discipline = sketch.discipline,
        .day = sketch.day,
        .arena = sketch.arena,
        .starts_at = sketch.starts_at,
        .order_in_day = order_in_day,
        .profile = DesktopRosterProfile { 1, sketch.profile, 1 },
    };
    for (auto const& start : sketch.starts) {
        // The program's name is part of the text, so classes of the same name in two programs stay
        // apart. make_roster builds class_id from the same text.
        auto id = sketched_id(sketch.name + ": " + start.ranking);
        auto ranking = std::ranges::find(program.classes, id, &DesktopRosterClass::id);
        if (ranking == program.classes.end())
            ranking = program.classes.insert(ranking, { id, start.ranking });
        // One start with a team makes the whole class a team class, and later starts without a
        // team do not undo it.
        ranking->is_team |= start.team.has_value();
    }
    if (!sketch.judges.empty())
        program.judging = make_judging(sketch);
    // Tests whether the number is present, not its value: 0 still brings a draw, with every start
    // at the same time.
    if (sketch.minutes_between_drawn_starts)
        program.draw = make_draw(sketch);
    return program;
}

DesktopRoster make_roster(RosterSketch const& sketch)
{
    // The export's identifier depends on exported_at as well, the competition's on the name alone.
    // Another export time thus gives a new export of the same competition.
    DesktopRoster roster {
        .export_id = sketched_id(sketch.name + sketch.exported_at),
        .exported_at = sketch.exported_at,
        .abi_version = "1",
        .core_version = std::string(core_version),
        .competition = { sketched_id(sketch.name), sketch.name, "Europe/Moscow", sketch.starts_on, sketch.ends_on, sketch.roster_version },
    };
    for (auto const& program : sketch.programs) {
        roster.programs.push_back(make_program(program, static_cast<std::uint16_t>(roster.programs.size() + 1)));
        for (auto const& start : program.starts) {
            // One entry for each start, even where the ride is shared: a pair in two classes
            // yields two entries with the same performance_id.
            roster.entries.push_back({
                .id = sketched_id(fmt::format("{}: {}: {}, {}", program.name, start.ranking, start.rider, start.horse)),
                .program_id = sketched_id(program.name),
                .class_id = sketched_id(program.name + ": " + start.ranking),
                .performance_id = sketched_performance_id(program.name, start.rider, start.horse),
                .athlete_id = sketched_id(start.rider),
                .athlete_name = start.rider,
                .horse_id = sketched_id(start.horse),
                .horse_name = start.horse,
                .team_name = start.team,
            });
        }
    }
    return roster;
}

DesktopRoster make_roster(std::string_view sketch)
{
    return make_roster(json::read<RosterSketch>(sketch).value());
}

std::string make_roster_package(std::string_view document, std::string_view transfer_code)
{
    auto sealed = seal_record(decode_transfer_code(transfer_code).value(), bytes_of(RosterEnvelope::associated_data), bytes_of(document)).value();
    // Cuts the sealed bytes into the fields of the envelope: the nonce at 1 to 12, the tag at 13
    // to 28, the ciphertext from seal_overhead on. Byte 0 does not go into the envelope.
    auto part = [&](std::size_t offset, std::size_t size) { return encode_base64url(ByteView(sealed).subspan(offset, size)); };
    return json::write(RosterEnvelope {
        .format = std::string(RosterEnvelope::only_format),
        .version = RosterEnvelope::only_version,
        .nonce = part(1, 12),
        .ciphertext = part(seal_overhead, sealed.size() - seal_overhead),
        .tag = part(13, 16),
    });
}

std::string make_roster_package(DesktopRoster const& roster, std::string_view transfer_code)
{
    return make_roster_package(json::write(roster), transfer_code);
}
