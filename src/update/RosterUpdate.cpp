/*
 * Decides whether a newer roster package may follow the open one, and builds a workspace with the
 * new roster and the existing draws and results. Assessment collects blockers, counts of additions
 * and a token in one preview; a blocker does not stop it, an error does. The token covers both
 * packages and the entered data, so update_roster_from_package can assess again under a write
 * transaction and refuse when the state is not the one that was previewed. The result is built in
 * memory, and export_roster_update writes it out as a backup file.
 */
#include "update/RosterUpdate.h"

#include <algorithm>
#include <map>
#include <set>

#include <fmt/format.h>

#include "base/Hex.h"
#include "base/Text.h"
#include "base/Time.h"
#include "coordination/OrderInForce.h"
#include "database/WorkspaceTables.h"
#include "draw/DrawStore.h"
#include "draw/ProgramStarts.h"
#include "platform/Sealing.h"
#include "results/Results.h"
#include "results/SettledResults.h"

// The quoted names are the keys in the JSON and are independent of the members' names:
// added_entries below is written as addedEntries.
static constexpr json::Field blocker_fields[] {
    json::field<&DesktopRosterUpdateBlocker::kind>("kind"),
    json::field<&DesktopRosterUpdateBlocker::id>("id"),
};
json::Table const DesktopRosterUpdateBlocker::fields { "DesktopRosterUpdateBlocker", json::closed, blocker_fields };

static constexpr json::Field preview_fields[] {
    json::field<&DesktopRosterUpdatePreview::comparison>("comparison"),
    json::field<&DesktopRosterUpdatePreview::blockers>("blockers"),
    json::field<&DesktopRosterUpdatePreview::added_entries>("addedEntries"),
    json::field<&DesktopRosterUpdatePreview::added_classes>("addedClasses"),
    json::field<&DesktopRosterUpdatePreview::token>("token"),
};
json::Table const DesktopRosterUpdatePreview::fields { "DesktopRosterUpdatePreview", json::closed, preview_fields };

namespace {

using Kind = DesktopRosterUpdateBlockerKind;

// The digest of the open roster's package, once it is certain that the workspace still holds that package.
Result<Bytes32> verify_stored_package(OpenCompetition& competition)
{
    struct Stored {
        Bytes package;
        Bytes digest;
    };

    auto stored = TRY(query_one_row(competition.database,
        "SELECT encrypted_package, package_digest FROM local_roster_import WHERE workspace_id = 1 AND competition_id = ?1",
        { competition.roster.competition.id },
        [](Row const& row) { return Stored { row.column_bytes(0), row.column_bytes(1) }; }));
    auto digest = sha256(stored.package);
    if (!is_valid_utf8(text_of(stored.package)))
        return fail(ErrorCode::storage_unavailable);
    if (!std::ranges::equal(stored.digest, digest))
        return fail(ErrorCode::roster_conflict);
    // The digest only shows that the stored row agrees with itself. Opening the package again with
    // the competition's key shows that it also holds the roster in memory.
    auto reopened = TRY(open_desktop_roster_package(text_of(stored.package), competition.key));
    if (reopened.roster != competition.roster)
        return fail(ErrorCode::roster_conflict);
    return digest;
}

// The export must be strictly later and its version at least as high. Comparing the length before
// the text orders decimal versions without leading zeros by value: "9" comes before "10", since 1
// < 2. A time that cannot be parsed counts as not newer.
bool is_newer(DesktopRoster const& incoming, DesktopRoster const& current)
{
    auto incoming_time = parse_time(incoming.exported_at);
    auto current_time = parse_time(current.exported_at);
    auto version = [](DesktopRoster const& roster) { return std::pair(roster.competition.roster_version.size(), roster.competition.roster_version); };
    return incoming_time && current_time && *current_time < *incoming_time && version(current) <= version(incoming);
}

// What a program says of itself, without its classes, judges and starts.
DesktopRosterProgram own_fields(DesktopRosterProgram program)
{
    // compare_program has separate rules for classes and judging. Left in, a merely added class
    // would already block as Kind::Program.
    program.classes.clear();
    program.judging.reset();
    program.draw.reset();
    return program;
}

using PerformancesOfPairs = std::map<std::pair<Uuid, Uuid>, Uuid>;

// Nothing when the starts of the program cannot be told from the roster.
std::optional<PerformancesOfPairs> performances_of_pairs(DesktopRoster const& roster, std::string_view program_id)
{
    auto const* program = roster.find_program(program_id);
    // A program that the roster does not have gives an empty map; only starts that cannot be
    // collected give nothing.
    auto starts = program ? collect_program_starts(roster, *program) : std::vector<DrawStart> {};
    if (!starts)
        return {};
    PerformancesOfPairs performances;
    for (auto const& start : *starts)
        performances.emplace(std::pair(start.athlete_id, start.horse_id), start.performance_id);
    return performances;
}

// Draws and results name performances. An added entry must neither claim one that is known already, nor give a known pair
// another, nor make a program's starts unreadable: the new workspace would hold a history that nobody can open.
class PerformanceCheck {
public:
    PerformanceCheck(DesktopRoster const& current, DesktopRoster const& incoming)
        : m_incoming(incoming)
    {
        for (auto const& entry : current.entries) {
            if (entry.performance_id)
                m_prepared.insert(*entry.performance_id);
        }
        for (auto const& program : current.programs) {
            auto& performances = m_before[program.id];
            performances = performances_of_pairs(current, program.id).value_or(PerformancesOfPairs {});
            for (auto const& [pair, performance] : performances)
                m_rides.emplace(performance.to_string(), Ride { program.id, pair });
        }
    }

    bool admits(DesktopRosterEntry const& added)
    {
        Ride const ride { added.program_id, { Uuid::parse(added.athlete_id).value(), Uuid::parse(added.horse_id).value() } };
        // A known performance may be named only by the pair that has it in the same program, and
        // only if no current entry names it already. If P was worked out for pair X, an added
        // entry of X may carry P, but one of Y may not.
        if (added.performance_id) {
            auto known = m_rides.find(*added.performance_id);
            if (m_prepared.contains(*added.performance_id) || (known != m_rides.end() && known->second != ride))
                return false;
        }
        // The incoming starts are worked out once for a program, at its first added entry. A
        // failure is kept as well, and refuses the program's further entries.
        auto [program, is_first] = m_after.try_emplace(added.program_id);
        auto& after = program->second;
        if (is_first)
            after = performances_of_pairs(m_incoming, added.program_id);
        if (!after)
            return false;
        auto const& before = m_before[added.program_id];
        auto known = before.find(ride.second);
        // A pair that had a performance must keep it: if it had P1 and the incoming roster gives
        // it P2, the entry is refused, since saved draws and results name P1.
        return known == before.end() || known->second == after->at(ride.second);
    }

private:
    using Ride = std::pair<std::string_view, std::pair<Uuid, Uuid>>; // of a pair in a program

    // The check keeps views of ids in both rosters, so the rosters must outlive it.
    DesktopRoster const& m_incoming;
    std::set<std::string_view> m_prepared;
    std::map<std::string, Ride> m_rides; // by performance, prepared or not
    std::map<std::string_view, PerformancesOfPairs> m_before; // by program
    std::map<std::string_view, std::optional<PerformancesOfPairs>> m_after;
};

class Assessment {
public:
    Assessment(OpenCompetition& competition, DesktopRoster const& incoming)
        : m_competition(competition)
        , m_current(competition.roster)
        , m_incoming(incoming)
    {
    }

    // Can be called only once, since the preview is moved out. The comparison comes first because
    // compare_rosters reads it.
    Result<DesktopRosterUpdatePreview> run(std::string_view incoming_package)
    {
        m_preview.comparison = TRY(build_roster_comparison(m_current, m_incoming));
        auto digest = TRY(verify_stored_package(m_competition));
        compare_rosters();
        TRY(look_at_workspace());
        m_preview.token = TRY(make_token(digest, incoming_package));
        return std::move(m_preview);
    }

private:
    void block(Kind kind, std::optional<std::string> id = {}) { m_preview.blockers.push_back({ kind, std::move(id) }); }

    void compare_rosters()
    {
        if (m_preview.comparison.competition)
            block(Kind::Competition, m_current.competition.id);
        if (!is_newer(m_incoming, m_current))
            block(Kind::OlderExport);
        if (m_incoming.core_version != m_current.core_version || m_incoming.abi_version != m_current.abi_version)
            block(Kind::CoreVersion);
        auto is_incoming = [&](DesktopRosterProgram const& program) { return m_incoming.find_program(program.id) != nullptr; };
        // With equal counts and each current program found, both rosters have the same programs,
        // provided that no id repeats.
        if (m_current.programs.size() != m_incoming.programs.size() || !std::ranges::all_of(m_current.programs, is_incoming))
            block(Kind::Programs);
        for (auto const& program : m_current.programs) {
            if (auto const* incoming = m_incoming.find_program(program.id))
                compare_program(program, *incoming);
        }
        compare_entries();
        for (auto const& start : m_preview.comparison.starts)
            block(Kind::IncomingStart, start.id);
        // Has to follow compare_program and compare_entries, which do the counting.
        if (m_preview.added_entries == 0 && m_preview.added_classes == 0)
            block(Kind::NoAdditions);
    }

    void compare_program(DesktopRosterProgram const& current, DesktopRosterProgram const& incoming)
    {
        if (own_fields(current) != own_fields(incoming))
            block(Kind::Program, current.id);
        if (!have_same_judging(current, incoming))
            block(Kind::Judging, current.id);

        // Sorted in a copy, so that the blockers do not depend on the order of classes in the
        // roster. A missing or changed class blocks, and one with a new id is counted. With A and
        // B before, and A, a changed B and C after, B blocks and added_classes grows by 1.
        auto classes = current.classes;
        sort_by(classes, &DesktopRosterClass::id);
        for (auto const& ranking : classes) {
            if (std::ranges::find(incoming.classes, ranking) == incoming.classes.end())
                block(Kind::Classes, ranking.id);
        }
        m_preview.added_classes += std::ranges::count_if(incoming.classes, [&](DesktopRosterClass const& ranking) {
            return std::ranges::find(classes, ranking.id, &DesktopRosterClass::id) == classes.end();
        });
    }

    void compare_entries()
    {
        std::map<std::string_view, DesktopRosterEntry const*> incoming;
        for (auto const& entry : m_incoming.entries)
            incoming.emplace(entry.id, &entry);
        PerformanceCheck performances(m_current, m_incoming);
        for (auto const& change : m_preview.comparison.entries) {
            // Entries may only be added; a changed or removed one blocks.
            if (change.kind != DesktopRosterChangeKind::Added) {
                block(Kind::Entry, change.id);
                continue;
            }
            // Counted before the check, so that a refused addition is not reported as NoAdditions
            // too.
            ++m_preview.added_entries;
            if (!performances.admits(*incoming.at(change.id)))
                block(Kind::ExistingPerformance, change.id);
        }
    }

    Result<> look_at_workspace()
    {
        if (TRY(is_bound_to_office(m_competition)))
            block(Kind::LanDraw);
        auto const marks = TRY(ScoreJournal::open(m_competition));
        auto const protocols = TRY(read_jumping_log_state(m_competition));
        for (auto const& program : m_current.programs) {
            auto const saved = TRY(load_desktop_draw(m_competition, program.id));
            if (program.draw && !saved && loses_imported_starts(program))
                block(Kind::ImportedStarts, program.id);
            auto const settled = ensure_program_settled(marks, protocols, program, saved);
            if (settled)
                continue;
            // The two pending errors become blockers of this program and the loop goes on. Another
            // error ends the assessment without a preview.
            if (settled.error() == ErrorCode::score_sync_pending)
                block(Kind::PendingScores, program.id);
            else if (settled.error() == ErrorCode::jumping_sync_pending)
                block(Kind::PendingJumping, program.id);
            else
                return fail(settled.error());
        }
        return {};
    }

    // The new workspace takes over saved start orders; one that only came with the roster must come again.
    bool loses_imported_starts(DesktopRosterProgram const& program) const
    {
        auto has_starts = [&](DesktopRoster const& roster) {
            // No saved draw is passed, so that only the starts in the roster itself count.
            auto const draw = load_roster_program(roster, program.id, {});
            return draw && draw->current;
        };
        // A program that the incoming roster lacks is left to Kind::Programs.
        return m_incoming.find_program(program.id) && has_starts(m_current) && !has_starts(m_incoming);
    }

    Result<> ensure_program_settled(ScoreJournal const& marks, JumpingSyncState const& protocols, DesktopRosterProgram const& program, std::optional<DesktopSavedDraw> const& saved)
    {
        auto const draw = load_roster_program(m_current, program.id, saved);
        if (!draw)
            return {}; // without starts there are no results either
        auto const overview = TRY(compute_results_overview(m_competition, program, *draw));
        return overview ? ensure_results_settled(marks, protocols, program, overview->view) : Result<> {};
    }

    // Hashes a label, the digests of both packages, and the query and rows of each table marked as
    // Entered. The rows need a fixed order, or the same data could give different tokens. A value
    // that changes in these queries after the preview changes the token, and the update is then
    // refused.
    Result<std::string> make_token(Bytes32 const& current_digest, std::string_view incoming_package)
    {
        auto state = join_bytes("trevalon.desktop-roster-update:1", current_digest, sha256(bytes_of(incoming_package)));
        for (auto const& table : workspace_tables_with(WorkspaceTable::Entered)) {
            // The text is a part of the token.
            auto const history = fmt::format("SELECT {} FROM {} ORDER BY {}", table.state, table.name, table.state_order);
            append_to(state, history);
            auto rows = TRY(Statement::prepare(m_competition.database, history));
            while (TRY(rows.step())) {
                auto row = rows.row();
                for (int column = 0; column < row.column_count(); ++column)
                    TRY(append_value(state, row.column_value(column)));
            }
        }
        return to_hex(sha256(state));
    }

    // Text and bytes follow their length, so that neighbouring columns cannot run together: "ab",
    // "c" is taken as 2, ab, 1, c, but "a", "bc" as 1, a, 2, bc. A value of another kind, such as
    // NULL, is an error, not a silent gap in the token.
    static Result<> append_value(Bytes& state, SqlValue const& value)
    {
        auto const& storage = value.storage();
        // The cast wraps negative numbers without merging any two: -1 becomes
        // 18446744073709551615.
        if (auto const* number = std::get_if<std::int64_t>(&storage))
            append_to(state, static_cast<std::uint64_t>(*number));
        else if (auto const* text = std::get_if<std::string_view>(&storage))
            append_to(state, join_bytes(std::uint64_t { text->size() }, *text));
        else if (auto const* bytes = std::get_if<ByteView>(&storage))
            append_to(state, join_bytes(std::uint64_t { bytes->size() }, *bytes));
        else
            return fail(ErrorCode::storage_unavailable);
        return {};
    }

    OpenCompetition& m_competition;
    DesktopRoster const& m_current;
    DesktopRoster const& m_incoming;
    DesktopRosterUpdatePreview m_preview;
};

Result<Connection> create_workspace_in_memory()
{
    auto database = TRY(Connection::open_in_memory());
    // SQLite has to be told this for each connection and ignores it inside a transaction, so it
    // comes before the migrations.
    TRY(execute_batch(database, "PRAGMA foreign_keys = ON"));
    TRY(run_workspace_migrations(database, 0, workspace_schema_version));
    return database;
}

}

Result<DesktopRosterUpdatePreview> preview_roster_update(OpenCompetition& competition, std::string_view package, std::string_view transfer_code)
{
    auto incoming = TRY(open_desktop_roster_package(package, decode_transfer_code(transfer_code)));
    // One transaction spans all the queries, so that blockers and token describe the same state
    // even if something is written meanwhile.
    auto reading = TRY(Transaction::begin_reading(competition.database));
    auto preview = TRY(Assessment(competition, incoming.roster).run(package));
    TRY(reading.commit());
    return preview;
}

Result<UpdatedWorkspace> update_roster_from_package(OpenCompetition& competition, std::string_view package, std::string_view transfer_code, std::string_view token)
{
    auto incoming = TRY(open_desktop_roster_package(package, decode_transfer_code(transfer_code)));
    // Nobody may write from the assessment on until everything is copied.
    auto standstill = TRY(Transaction::begin(competition.database));
    auto preview = TRY(Assessment(competition, incoming.roster).run(package));
    // A matching token is not enough: a preview with blockers has a token too, and must not lead
    // to an update.
    if (preview.token != token || !preview.blockers.empty())
        return fail(ErrorCode::roster_conflict);

    auto database = TRY(create_workspace_in_memory());
    TRY(store_roster_import(database, package, incoming.roster));
    OpenCompetition updated { database, incoming };
    auto transaction = TRY(Transaction::begin(database));
    // Runs over the current programs. Without blockers, each of them is in the incoming roster as
    // well.
    for (auto const& program : competition.roster.programs) {
        TRY(copy_draw_revisions(competition, updated, program.id));
        TRY(copy_program_results_to_roster(competition, updated, program.id));
    }
    TRY(transaction.commit());
    TRY(standstill.commit());
    return UpdatedWorkspace { std::move(database), std::move(incoming) };
}

// The updated workspace exists only in memory until the backup file is written from it. The open
// competition is not switched over to it here.
Result<SavedFileLocation> export_roster_update(OpenCompetition& competition, std::filesystem::path const& workspace_folder, std::string_view package, std::string_view transfer_code, std::string_view token)
{
    auto updated = TRY(update_roster_from_package(competition, package, transfer_code, token));
    OpenCompetition written { updated.database, updated.open };
    return write_desktop_backup_file(written, workspace_folder, DesktopBackupKind::Workspace);
}
