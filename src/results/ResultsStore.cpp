/*
 * Keeps set-ups and results as sealed JSON in two tables: a program's set-up is one row that is
 * replaced, while each result revision gets its own row. A record is sealed with a binding that
 * names its place, and a read rebuilds that binding from the row's columns before it compares the
 * text with the row. Reading the latest results also checks them against the roster's judging and
 * the current set-up.
 */
#include "results/ResultsStore.h"

#include "database/Query.h"

// 4 * 1,048,576 = 4,194,304 bytes, measured on the JSON text before it is sealed.
static constexpr std::size_t greatest_text = 4 << 20;

// Sealing and unsealing must pass the same binding, so its parts and their order belong to the
// stored format. Changing them would cut off the records that exist.
static Bytes setup_binding(ProgramScope const& scope, std::uint32_t revision)
{
    return join_bytes("trevalon.desktop-results-setup:1", scope.package_digest, scope.competition.roster.export_id, scope.program.id, revision);
}

// Has the performance as a further part, and another first part than a set-up, so the two kinds of
// record do not share a binding.
static Bytes result_binding(ProgramScope const& scope, std::string_view performance_id, std::uint32_t revision)
{
    return join_bytes("trevalon.desktop-results:1", scope.package_digest, scope.competition.roster.export_id, scope.program.id, performance_id, revision);
}

Result<std::optional<DesktopJumpingSetup>> read_result_setup(ProgramScope const& scope)
{
    return query_optional_row(scope.competition.database,
        "SELECT revision, sealed_record FROM local_result_setup WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2",
        { scope.package_digest, scope.program.id },
        [&](Row const& row) -> Result<DesktopJumpingSetup> {
            // The column is read first because the revision is part of the binding. The unsealed
            // text must then name the same revision.
            auto const revision = row.column_u32(0);
            auto setup = TRY(scope.competition.unseal_as<DesktopJumpingSetup>(setup_binding(scope, revision), row.column_bytes(1)));
            if (setup.revision != revision)
                return fail(ErrorCode::storage_unavailable);
            return setup;
        });
}

// The time is now when none is given.
static Result<> write_result_setup(ProgramScope const& scope, DesktopJumpingSetup const& setup, std::optional<std::int64_t> recorded_at = {})
{
    // Sealed for the revision being written, so each further revision needs a new seal even if
    // nothing else changes.
    auto const sealed = TRY(scope.competition.seal(setup_binding(scope, setup.revision), bytes_of(json::write(setup))));
    // Revision 1 inserts the row and any other updates it, so a program's set-ups have to be
    // written in rising order from 1.
    TRY(execute_statement_with_params(scope.competition.database,
        setup.revision == 1
            ? "INSERT INTO local_result_setup (workspace_id, package_digest, program_id, revision, sealed_record, recorded_at)"
              " VALUES (1, ?1, ?2, ?3, ?4, coalesce(?5, unixepoch()))"
            : "UPDATE local_result_setup SET revision = ?3, sealed_record = ?4, recorded_at = coalesce(?5, unixepoch())"
              " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2",
        { scope.package_digest, scope.program.id, setup.revision, sealed, recorded_at }));
    return {};
}

Result<> save_result_setup(ProgramScope const& scope, DesktopJumpingSetup const& setup)
{
    auto const current = TRY(read_result_setup(scope));
    // An identical set-up, revision included, is a repeat and succeeds even when results exist.
    // This test must therefore stand before the lock.
    if (current == setup)
        return {};
    // Counts drafts as well: any stored revision of any performance locks the set-up.
    bool const has_results = TRY(query_one_row(scope.competition.database,
        "SELECT EXISTS(SELECT 1 FROM local_result_revision WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2)",
        { scope.package_digest, scope.program.id }, &Row::column_flag));
    if (has_results)
        return fail(ErrorCode::results_setup_locked);
    // Without a stored set-up only revision 1 passes; with revision 2 stored, only 3.
    if (setup.revision != (current ? current->revision : 0) + 1)
        return fail(ErrorCode::results_stale);
    return write_result_setup(scope, setup);
}

namespace {

// A row whose text is unsealed but not yet parsed, so that a copy can hand the text on as it is.
struct StoredResult {
    std::string performance_id;
    std::uint32_t revision;
    Bytes text;
    std::optional<std::int64_t> recorded_at; // now when absent
    std::optional<std::int64_t> row_id; // behind all others when absent
};

}

// The program's results that a further condition picks.
static Result<std::vector<StoredResult>> open_results(ProgramScope const& scope, std::string const& condition, std::vector<SqlValue> parameters = {})
{
    // The package and the program take ?1 and ?2, so a condition numbers its own parameters from
    // ?3. The condition itself becomes part of the statement; values belong in the parameters.
    parameters.insert(parameters.begin(), { scope.package_digest, scope.program.id });
    return query_all_rows(scope.competition.database,
        "SELECT performance_id, revision, sealed_record, recorded_at, rowid FROM local_result_revision AS result"
        " WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2 "
            + condition,
        parameters,
        [&](Row const& row) -> Result<StoredResult> {
            StoredResult result { .performance_id = row.column_text(0), .revision = row.column_u32(1), .recorded_at = row.column_i64(3), .row_id = row.column_i64(4) };
            // Needs the performance and the revision from the row, which are set just above.
            result.text = TRY(scope.competition.unseal(result_binding(scope, result.performance_id, result.revision), row.column_bytes(2)));
            return result;
        });
}

static Result<ResultDocument> read_document(ProgramScope const& scope, StoredResult const& stored)
{
    auto document = TRY_OR(json::read<ResultDocument>(text_of(stored.text)), ErrorCode::storage_unavailable);
    auto const& saved = document.saved;
    auto const& judging = scope.program.judging;
    // The text must agree with its row on the revision and with the roster on the present judging
    // and its profile. A confirmed entry has both a summary and a calculation, a draft neither.
    bool const is_sound = document.schema_version == 1
        && saved.revision == stored.revision
        && judging
        && document.judging_revision_id == judging->id
        && document.judging_revision == judging->revision
        && document.profile_id == judging->profile_id
        && document.profile_version == judging->profile_version
        && saved.summary.has_value() == saved.paper_confirmed
        && document.calculation.has_value() == saved.paper_confirmed;
    if (!is_sound)
        return fail(ErrorCode::storage_unavailable);
    return document;
}

Result<StoredResults> read_latest_result_revisions(ProgramScope const& scope)
{
    StoredResults results { .setup = TRY(read_result_setup(scope)) };
    auto const setup_revision = results.setup ? std::optional(results.setup->revision) : std::nullopt;
    // The subquery looks for the highest revision of the same performance: of revisions 1, 2 and 3
    // only the row with 3 is read.
    auto const latest = TRY(open_results(scope,
        "AND revision = (SELECT max(revision) FROM local_result_revision AS later WHERE later.workspace_id = 1 AND later.package_digest = ?1"
        " AND later.program_id = ?2 AND later.performance_id = result.performance_id)"));
    for (auto const& stored : latest) {
        auto document = TRY(read_document(scope, stored));
        // The set-up is locked from the first result on, so each latest result must carry its
        // present revision. Without a set-up, both sides must be absent.
        if (document.setup_revision != setup_revision)
            return fail(ErrorCode::storage_unavailable);
        results.latest.emplace(stored.performance_id, std::move(document));
    }
    return results;
}

Result<std::vector<ResultDocument>> read_result_revision_history(ProgramScope const& scope, std::string_view performance_id)
{
    auto const stored = TRY(open_results(scope, "AND performance_id = ?3 ORDER BY revision", { performance_id }));
    // The first revision that fails its checks fails the whole history; a performance without rows
    // gives an empty list.
    return collect_all_or_first_failure(stored, [&](StoredResult const& result) { return read_document(scope, result); });
}

static Result<> insert_result(ProgramScope const& scope, StoredResult const& result)
{
    // Seals for the given scope, which lets the same text move into another roster under a new
    // binding.
    auto const sealed = TRY(scope.competition.seal(result_binding(scope, result.performance_id, result.revision), result.text));
    TRY(execute_statement_with_params(scope.competition.database,
        "INSERT INTO local_result_revision (rowid, workspace_id, package_digest, program_id, performance_id, revision, sealed_record, recorded_at)"
        " VALUES (?7, 1, ?1, ?2, ?3, ?4, ?5, coalesce(?6, unixepoch()))",
        { scope.package_digest, scope.program.id, result.performance_id, result.revision, sealed, result.recorded_at, result.row_id }));
    return {};
}

Result<> append_result_revision(ProgramScope const& scope, std::string_view performance_id, ResultDocument const& document)
{
    // Takes the revision from the document as it stands; build_result_document has already worked
    // out that it follows the latest one.
    auto const text = json::write(document);
    if (text.size() > greatest_text)
        return fail(ErrorCode::results_input_invalid);
    // Leaves out the time and the row id, so the row is recorded now and placed behind the others.
    return insert_result(scope, { std::string(performance_id), document.saved.revision, join_bytes(text) });
}

Result<> copy_program_results_to_roster(OpenCompetition& from, OpenCompetition& to, std::string_view program_id)
{
    auto const old_scope = TRY(from.find_program(program_id, ErrorCode::results_input_invalid));
    auto const new_scope = TRY(to.find_program(program_id, ErrorCode::results_input_invalid));
    // A set-up at revision 3 is written as 1, 2 and 3 with the same content, which ends as one row
    // at 3. It must reach the old number, because the copied results name it.
    if (auto setup = TRY(read_result_setup(old_scope))) {
        // Read separately, since read_result_setup does not return the time. Each revision written
        // below gets this same one.
        auto const recorded_at = TRY(query_one_row(from.database,
            "SELECT recorded_at FROM local_result_setup WHERE workspace_id = 1 AND package_digest = ?1 AND program_id = ?2",
            { old_scope.package_digest, program_id }, &Row::column_i64));
        // A new set-up can only begin at 1 and go up one by one.
        for (auto const last = std::exchange(setup->revision, 1); setup->revision <= last; ++setup->revision)
            TRY(write_result_setup(new_scope, *setup, recorded_at));
    }
    // Each text is unsealed under the old scope and sealed under the new one without being parsed;
    // read_document checks it against the new judging at the next read. Row ids are kept too, so
    // they must be free in the target.
    for (auto const& result : TRY(open_results(old_scope, "ORDER BY performance_id, revision")))
        TRY(insert_result(new_scope, result));
    return {};
}
