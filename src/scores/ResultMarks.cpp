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
    return mark == marks.end() ? std::nullopt : mark->second;
}

Result<MarksByKey> saved_marks_by_slot(DesktopRosterProgram const& program, std::span<SavedInput const> saved)
{
    MarksByKey marks;
    for (auto const& [performance_id, input] : saved) {
        auto const* dressage = input ? std::get_if<DesktopResultInput::Dressage>(&input->protocol) : nullptr;
        if (!dressage)
            continue;
        MarkKey key { .performance_id = TRY(parse_id(performance_id)), .judging_revision_id = TRY(judging_revision_of(program)) };
        for (auto const& sheet : dressage->sheets) {
            auto const& assignments = program.judging->assignments;
            auto assignment = std::ranges::find(assignments, sheet.assignment_id, &DesktopJudgeAssignment::id);
            if (assignment == assignments.end())
                return fail(ErrorCode::score_sync_invalid);
            key.judge_id = TRY(parse_id(assignment->judge_person_id));
            for (auto const& [element_id, text] : sheet.marks) {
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

bool slot_needs_review(ScoreReplica const& log, MarkKey const& key, MarksByKey const& saved_marks)
{
    auto entry = find_score_replica_entry(log, key);
    return entry && (entry->conflicted || entry->latest->points_milli != mark_at(saved_marks, key));
}

// Looks at all performances, or at one.
static Result<> check_settled(ScoreReplica const& log, MarksByKey const& saved_marks, Uuid judging_revision_id, std::optional<Uuid> performance_id = {})
{
    auto mark = performance_id ? log.heads.lower_bound({ .performance_id = *performance_id }) : log.heads.begin();
    for (; mark != log.heads.end() && mark->first.performance_id == performance_id.value_or(mark->first.performance_id); ++mark) {
        if (mark->first.judging_revision_id == judging_revision_id && slot_needs_review(log, mark->first, saved_marks))
            return fail(ErrorCode::score_sync_pending);
    }
    return {};
}

Result<> record_result_marks(OpenCompetition& competition, DesktopRosterProgram const& program, MarksToRecord const& save)
{
    if (!std::holds_alternative<DesktopResultInput::Dressage>(save.input.protocol))
        return {};
    auto const old_marks = TRY(saved_marks_by_slot(program, std::array { SavedInput { save.performance_id, save.previous } }));
    auto const new_marks = TRY(saved_marks_by_slot(program, std::array { SavedInput { save.performance_id, &save.input } }));
    auto journal = TRY(ScoreJournal::open(competition));

    MarksByKey changes;
    auto touched = old_marks;
    touched.insert(new_marks.begin(), new_marks.end());
    for (auto const& [key, _] : touched) {
        auto const old_mark = mark_at(old_marks, key);
        auto const new_mark = mark_at(new_marks, key);
        if (old_mark == new_mark)
            continue;
        auto const logged = find_score_replica_entry(journal.log(), key);
        if (logged && (logged->conflicted || (logged->latest->points_milli != old_mark && logged->latest->points_milli != new_mark)))
            return fail(ErrorCode::score_sync_pending);
        if (!logged || logged->latest->points_milli == old_mark)
            changes.emplace(key, new_mark);
    }
    TRY(append_local_score_operations(journal, changes));

    if (!save.paper_confirmed)
        return {};
    auto const performance_id = TRY(parse_id(save.performance_id));
    auto const judging_revision_id = TRY(judging_revision_of(program));
    return check_settled(journal.log(), new_marks, judging_revision_id, performance_id);
}

Result<> ensure_score_journal_settled(ScoreReplica const& log, DesktopRosterProgram const& program, std::span<SavedInput const> saved)
{
    if (program.discipline != Discipline::Dressage)
        return {};
    auto const judging_revision_id = TRY(judging_revision_of(program));
    return check_settled(log, TRY(saved_marks_by_slot(program, saved)), judging_revision_id);
}
