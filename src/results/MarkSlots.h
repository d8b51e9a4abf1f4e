#pragma once

#include <map>
#include <set>

#include "results/ResultsProfile.h"
#include "scores/ScoreJournal.h"

// Where the open roster has room for a mark: one judge, one performance, one line of the sheet.
struct MarkSlot {
    DesktopRosterProgram const& program;
    std::string const& pair; // rider and horse
    DesktopJudgeAssignment const& judge;
    dressage::ScoreElement const& element;
};

// A mark of the journal, which has it in thousandths.
inline std::optional<Decimal> to_decimal(std::optional<std::int64_t> mark)
{
    return mark ? std::optional(Decimal { *mark }) : std::nullopt;
}

// Points into the roster.
class MarkSlots {
public:
    // The slots of the programs that are judged under these revisions. Programs whose judging the rules do not support are
    // results_unavailable.
    static Result<MarkSlots> collect(DesktopRoster const&, std::set<Uuid> const& judging_revision_ids);

    // score_sync_invalid for a slot that is not among them.
    Result<MarkSlot> find(MarkKey const&) const;

private:
    struct Program {
        ProgramResultsProfile profile;
        std::map<Uuid, std::string> pairs; // by performance
    };

    std::map<Uuid, Program> m_programs; // by judging revision
};
