/*
 * Lists the marks on which the journal disagrees with itself or with the saved results, and takes
 * a decision on one of them. The status goes through the heads of the log, sets each beside the
 * saved mark and describes those that need review, with a revision hashed from the whole
 * situation. A decision finds its cell again, compares that revision, appends the chosen mark to
 * the journal and returns the status built anew. Reading and deciding each hold one transaction
 * from before the journal is opened.
 */
#include "results/ScoreReview.h"

#include <algorithm>

#include "base/Hex.h"
#include "platform/Sealing.h"
#include "results/MarkSlots.h"
#include "results/SavedMarks.h"

static constexpr json::Field cell_fields[] {
    // Only localMark is marked left_out(), because its two nested optionals mean different things:
    // no mark from here at all, or one that was deleted.
    json::field<&DesktopScoreCell::program_id>("programId"),
    json::field<&DesktopScoreCell::program_label>("programLabel"),
    json::field<&DesktopScoreCell::performance_id>("performanceId"),
    json::field<&DesktopScoreCell::pair_label>("pairLabel"),
    json::field<&DesktopScoreCell::assignment_id>("assignmentId"),
    json::field<&DesktopScoreCell::judge_label>("judgeLabel"),
    json::field<&DesktopScoreCell::element_id>("elementId"),
    json::field<&DesktopScoreCell::element_label>("elementLabel"),
    json::field<&DesktopScoreCell::versions>("versions"),
    json::field<&DesktopScoreCell::local_mark>("localMark").left_out(),
    json::field<&DesktopScoreCell::conflicted>("conflicted"),
    json::field<&DesktopScoreCell::revision>("revision"),
};
json::Table const DesktopScoreCell::fields { "DesktopScoreCell", json::closed, cell_fields };

static constexpr json::Field state_fields[] {
    json::field<&DesktopScoreSyncState::operation_count>("operationCount"),
    json::field<&DesktopScoreSyncState::cells>("cells"),
};
json::Table const DesktopScoreSyncState::fields { "DesktopScoreSyncState", json::closed, state_fields };

static constexpr json::Field resolution_fields[] {
    json::field<&DesktopScoreSyncResolution::program_id>("programId"),
    json::field<&DesktopScoreSyncResolution::performance_id>("performanceId"),
    json::field<&DesktopScoreSyncResolution::assignment_id>("assignmentId"),
    json::field<&DesktopScoreSyncResolution::element_id>("elementId"),
    json::field<&DesktopScoreSyncResolution::revision>("revision"),
    json::field<&DesktopScoreSyncResolution::mark>("mark"),
};
json::Table const DesktopScoreSyncResolution::fields { "DesktopScoreSyncResolution", json::closed, resolution_fields };

using Mark = std::optional<std::int64_t>;

// A line without a mark was not entered yet, which is nothing, unless this computer has entered one there and deleted it.
static std::optional<Mark> saved_mark_at(MarksByKey const& saved_marks, std::set<MarkKey> const& own_marks, MarkKey const& key)
{
    // There are three outcomes: nullopt for a missing key or an empty line never filled here, an
    // outer value holding nothing for a mark deleted here, and an outer value holding the points.
    auto const saved = saved_marks.find(key);
    if (saved == saved_marks.end() || (!saved->second && !own_marks.contains(key)))
        return std::nullopt;
    return std::make_optional<Mark>(saved->second);
}

// Of everything that the operator is shown for a cell. It is compared on this computer only.
static std::string cell_revision(std::optional<Mark> saved, MarkEntry const& logged)
{
    // The first byte tells the three states of the saved mark apart, and points follow only for
    // state 2. A saved 7500 gives the byte 2 and then 7500 in eight bytes, while a deleted mark
    // gives just the byte 1.
    Bytes situation;
    append_to(situation, static_cast<std::uint8_t>(!saved ? 0 : !*saved ? 1
                                                                        : 2));
    if (saved && *saved)
        append_to(situation, static_cast<std::uint64_t>(**saved));
    // Operations go in by replica and counter, not by points, so a further variant changes the
    // revision even when it repeats a mark that is already shown.
    for (auto const* variant : logged.variants)
        append_to(situation, join_bytes(variant->replica_id.high, variant->replica_id.low, variant->counter));
    return to_hex(sha256(situation));
}

static DesktopScoreCell describe_cell(MarkKey const& key, MarkSlot const& slot, MarkEntry const& logged, std::optional<Mark> saved)
{
    // The set drops repeated values and sorts the rest, with a deleted mark first: variants of
    // 7500, none and 7500 become none and 7500.
    std::set<Mark> versions;
    for (auto const* variant : logged.variants)
        versions.insert(variant->points_milli);
    DesktopScoreCell cell {
        .program_id = slot.program.id,
        .program_label = slot.program.name,
        .performance_id = key.performance_id.to_string(),
        .pair_label = slot.pair,
        .assignment_id = slot.judge.id,
        .judge_label = slot.judge.judge_name,
        .element_id = key.element_id,
        .element_label = std::string(slot.element.label),
        .conflicted = logged.conflicted,
        .revision = cell_revision(saved, logged),
    };
    std::ranges::transform(versions, std::back_inserter(cell.versions), to_decimal);
    if (saved)
        cell.local_mark = to_decimal(*saved);
    return cell;
}

Result<DesktopScoreSyncState> build_score_sync_status(ScoreJournal const& journal)
{
    auto& competition = journal.competition();
    // Only judging revisions that occur in the log matter, which spares loading the results of
    // programs without any logged mark.
    std::set<Uuid> judging_revision_ids;
    for (auto const& [key, _] : journal.log().heads)
        judging_revision_ids.insert(key.judging_revision_id);
    auto const slots = TRY(MarkSlots::collect(competition.roster, judging_revision_ids));

    MarksByKey saved_marks;
    for (auto const& program : competition.roster.programs) {
        // The test for judging has to come before its id is read.
        if (rules_of(program.discipline) == JudgingRules::Dressage && program.judging && judging_revision_ids.contains(Uuid::parse(program.judging->id).value()))
            saved_marks.merge(TRY(program_saved_marks(competition, program)));
    }

    auto const own_marks = TRY(find_own_marks(journal));
    DesktopScoreSyncState state { .operation_count = journal.log().operations.size() };
    // The log leads here: a saved mark whose key has no head in it does not appear as a cell.
    for (auto const& [key, _] : journal.log().heads) {
        if (!slot_needs_review(journal.log(), key, saved_marks))
            continue;
        auto const slot = TRY(slots.find(key));
        // The entry is dereferenced without a test because the key comes from the heads of this
        // same log.
        state.cells.push_back(describe_cell(key, slot, *find_score_replica_entry(journal.log(), key), saved_mark_at(saved_marks, own_marks, key)));
    }
    return state;
}

Result<DesktopScoreSyncState> read_score_sync_status(OpenCompetition& competition)
{
    // Holding the transaction until the status is built lets the journal and the saved results be
    // read from one state of the database.
    auto const transaction = TRY(Transaction::begin_reading(competition.database));
    return build_score_sync_status(TRY(ScoreJournal::open(competition)));
}

// The identifiers may be written in any form.
static Result<MarkKey> find_cell(DesktopRosterProgram const* program, DesktopScoreSyncResolution const& resolution)
{
    // The caller passes on what its search returned, so an unknown program arrives as null and is
    // stopped here, before anything dereferences it.
    if (!program || !program->judging)
        return fail(ErrorCode::score_sync_invalid);
    auto const& assignments = program->judging->assignments;
    auto const assignment = std::ranges::find(assignments, resolution.assignment_id, &DesktopJudgeAssignment::id);
    auto const performance_id = Uuid::parse_any_form(resolution.performance_id);
    if (assignment == assignments.end() || !performance_id)
        return fail(ErrorCode::score_sync_invalid);
    // Marks are keyed by the person who judges, not by the assignment, so the assignment is looked
    // up only to get from one to the other.
    return MarkKey { *performance_id, Uuid::parse(program->judging->id).value(), Uuid::parse(assignment->judge_person_id).value(), resolution.element_id };
}

Result<DesktopScoreSyncState> resolve_score_sync_conflicts(OpenCompetition& competition, DesktopScoreSyncResolution const& resolution)
{
    auto transaction = TRY(Transaction::begin(competition.database));
    auto journal = TRY(ScoreJournal::open(competition));
    auto const* program = competition.roster.find_program(resolution.program_id);
    auto const key = TRY(find_cell(program, resolution));
    // Stays empty when the resolution has no mark, which then counts as a choice like any other
    // and is compared and logged as such.
    Mark chosen;
    if (resolution.mark) {
        auto const mark = Decimal::parse(*resolution.mark);
        if (!mark)
            return fail(ErrorCode::results_input_invalid);
        // Points are counted in thousandths, so "7.5" becomes 7500 and can be compared exactly
        // with the logged values.
        chosen = mark->thousandths;
    }

    auto const logged = find_score_replica_entry(journal.log(), key);
    if (!logged)
        return fail(ErrorCode::score_sync_stale);
    auto const saved_marks = TRY(program_saved_marks(competition, *program));
    auto const own_marks = TRY(find_own_marks(journal));
    auto const saved = saved_mark_at(saved_marks, own_marks, key);
    // Keeping the saved mark counts only if it settles something. With 7000 saved and an
    // undisputed 7500 in the journal, 7000 is accepted, but 7500 is refused as stale, since a
    // logged mark can be picked only in a conflict.
    bool const keeps_saved_mark = saved && *saved == chosen && (logged->conflicted || logged->latest->points_milli != chosen);
    bool const picks_logged_mark = logged->conflicted && std::ranges::find(logged->variants, chosen, &ScoreOperation::points_milli) != logged->variants.end();
    if (cell_revision(saved, *logged) != resolution.revision || (!keeps_saved_mark && !picks_logged_mark))
        return fail(ErrorCode::score_sync_stale);

    TRY(append_local_score_operations(journal, { { key, chosen } }));
    // The status is built before the commit, so that if it fails, the function returns without
    // having committed the decision.
    auto state = TRY(build_score_sync_status(journal));
    TRY(transaction.commit());
    return state;
}
