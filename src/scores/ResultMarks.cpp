/*
 * Compares the dressage marks saved with results against the score journal, and appends to the
 * journal what a save changes. Saved inputs are first flattened into a map in thousandths, under
 * the same keys as the log's heads. Recording weighs the marks before and after a save against the
 * log, key by key; the settled checks then demand that what the log holds for a performance equals
 * what is saved.
 */
#include "scores/ResultMarks.h"

#include <algorithm>

#include "core/Decimal.h"

static Result<Uuid> parse_id(std::string_view text)
{
    return parse_journal_id(JournalOf<ScoreOperation>::kind, text);
}

static Result<Uuid> judging_revision_of(DesktopRosterProgram const& program)
{
    if (!program.judging)
        return fail(ErrorCode::score_sync_invalid);
    return parse_id(program.judging->id);
}

static std::optional<std::int64_t> mark_at(MarksByKey const& marks, MarkKey const& key)
{
    auto mark = marks.find(key);
    // A missing key and a key with an empty mark give the same answer, so a cleared mark counts as
    // one never entered.
    return mark == marks.end() ? std::nullopt : mark->second;
}

Result<MarksByKey> saved_marks_by_slot(DesktopRosterProgram const& program, std::span<SavedInput const> saved)
{
    MarksByKey marks;
    for (auto const& [performance_id, input] : saved) {
        // A null input is skipped like one of another discipline, so a save without a previous
        // input simply yields no old marks.
        auto const* dressage = input ? std::get_if<DesktopResultInput::Dressage>(&input->protocol) : nullptr;
        if (!dressage)
            continue;
        // judging_revision_of fails when the program has no judging, which is what allows
        // program.judging to be dereferenced below.
        MarkKey key { .performance_id = TRY(parse_id(performance_id)), .judging_revision_id = TRY(judging_revision_of(program)) };
        for (auto const& sheet : dressage->sheets) {
            auto const& assignments = program.judging->assignments;
            auto assignment = std::ranges::find(assignments, sheet.assignment_id, &DesktopJudgeAssignment::id);
            if (assignment == assignments.end())
                return fail(ErrorCode::score_sync_invalid);
            // The log knows judges by person, so the assignment's identifier must not end up in
            // the key.
            key.judge_id = TRY(parse_id(assignment->judge_person_id));
            for (auto const& [element_id, text] : sheet.marks) {
                // Absent text stays an empty mark, "7.5" becomes 7500 thousandths, and text that
                // is no decimal fails the whole call.
                auto mark = text ? Decimal::parse(*text) : std::nullopt;
                if (text && !mark)
                    return fail(ErrorCode::results_input_invalid);
                key.element_id = element_id;
                marks[key] = mark ? std::optional(mark->thousandths) : std::nullopt;
            }
        }
    }
    return marks;
}

// Whether the computers have entered anything else than the mark that is saved here.
static bool differs(ScoreReplica const& log, std::set<OperationId> const& entered, std::optional<std::int64_t> saved_mark)
{
    // Several entries can stand side by side for one key: with 7000 and 7500 entered, no saved
    // mark agrees with both, so the key differs whatever is saved. Every identifier among the
    // heads must exist in operations, since at() throws otherwise.
    return std::ranges::any_of(entered, [&](OperationId const& id) { return log.operations.at(id).points_milli != saved_mark; });
}

bool slot_needs_review(ScoreReplica const& log, MarkKey const& key, MarksByKey const& saved_marks)
{
    auto const entered = log.heads.find(key);
    return entered != log.heads.end() && differs(log, entered->second, mark_at(saved_marks, key));
}

static Result<> check_settled(ScoreReplica const& log, MarksByKey const& saved_marks, Uuid judging_revision_id, Uuid performance_id)
{
    // Both are in the order of their keys.
    auto saved = saved_marks.lower_bound({ .performance_id = performance_id });
    // The search key sets only performance_id, which leads the order of keys, so the performance's
    // heads lie together and the loop can stop at the first one of another performance.
    for (auto head = log.heads.lower_bound({ .performance_id = performance_id }); head != log.heads.end() && head->first.performance_id == performance_id; ++head) {
        auto const& [key, entered] = *head;
        if (key.judging_revision_id != judging_revision_id)
            continue;
        // The saved position only moves forward, so both maps are walked once. If it then stands
        // on another key, nothing is saved for this head, and only entries without points agree
        // with that.
        while (saved != saved_marks.end() && saved->first < key)
            ++saved;
        auto const saved_mark = saved != saved_marks.end() && saved->first == key ? saved->second : std::nullopt;
        if (differs(log, entered, saved_mark))
            return fail(ErrorCode::score_sync_pending);
    }
    return {};
}

Result<> record_result_marks(OpenCompetition& competition, DesktopRosterProgram const& program, MarksToRecord const& save)
{
    if (!std::holds_alternative<DesktopResultInput::Dressage>(save.input.protocol))
        return {};
    // Both inputs are converted before the journal is opened, so a mark that does not parse fails
    // before anything is appended.
    auto const old_marks = TRY(saved_marks_by_slot(program, std::array { SavedInput { save.performance_id, save.previous } }));
    auto const new_marks = TRY(saved_marks_by_slot(program, std::array { SavedInput { save.performance_id, &save.input } }));
    auto journal = TRY(ScoreJournal::open(competition));

    MarksByKey changes;
    std::vector<MarkKey> disputed;
    // Serves only as the union of keys. insert keeps the old value where both maps have a key,
    // which is why the loop looks up each mark in its own map.
    auto touched = old_marks;
    touched.insert(new_marks.begin(), new_marks.end());
    for (auto const& [key, _] : touched) {
        auto const old_mark = mark_at(old_marks, key);
        auto const new_mark = mark_at(new_marks, key);
        auto const logged = find_score_replica_entry(journal.log(), key);
        // A newer roster begins with an empty journal, and marks that were saved before must get to the other computers too.
        if (old_mark == new_mark && (logged || !new_mark))
            continue;
        // Take a mark changed from 7000 to 7500. If the log has 7000 or no entry, the change is
        // appended; if it has 7500 already, nothing is left to do. If it has 8000, or is
        // conflicted whatever its latest value, the key is disputed and not appended.
        if (logged && (logged->conflicted || (logged->latest->points_milli != old_mark && logged->latest->points_milli != new_mark)))
            disputed.push_back(key);
        else if (!logged || logged->latest->points_milli == old_mark)
            changes.emplace(key, new_mark);
    }
    // Disputed keys are tolerated unless the save is confirmed on paper or replaces an own mark.
    // Either case fails before the append, so the undisputed changes of the same save stay out
    // too.
    if (!disputed.empty()) {
        auto const own_marks = TRY(find_own_marks(journal));
        // An old mark of 0 counts as present, because the optional is tested and not its value.
        auto const replaces_own_mark = [&](MarkKey const& key) { return mark_at(old_marks, key) && own_marks.contains(key); };
        if (save.paper_confirmed || std::ranges::any_of(disputed, replaces_own_mark))
            return fail(ErrorCode::score_sync_pending);
    }
    TRY(append_local_score_operations(journal, changes));

    if (!save.paper_confirmed)
        return {};
    auto const performance_id = TRY(parse_id(save.performance_id));
    auto const judging_revision_id = TRY(judging_revision_of(program));
    // Has to follow the append: before it, the log's heads would still show the old marks and a
    // changed one would look unsettled. On failure the operations are already appended, so undoing
    // them rests with the command's transaction.
    return check_settled(journal.log(), new_marks, judging_revision_id, performance_id);
}

Result<> ensure_score_journal_settled(ScoreReplica const& log, DesktopRosterProgram const& program, std::span<SavedInput const> saved)
{
    if (rules_of(program.discipline) != JudgingRules::Dressage)
        return {};
    auto const judging_revision_id = TRY(judging_revision_of(program));
    // All inputs go into one map, from which check_settled picks out each performance. One with a
    // null input is checked as well, and fails if the log has points for it under this judging
    // revision.
    auto const saved_marks = TRY(saved_marks_by_slot(program, saved));
    for (auto const& [performance_id, _] : saved)
        TRY(check_settled(log, saved_marks, judging_revision_id, TRY(parse_id(performance_id))));
    return {};
}
