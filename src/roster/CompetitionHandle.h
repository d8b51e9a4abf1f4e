#pragma once

#include "roster/OpenCompetition.h"
#include "workspace/WorkspaceDatabases.h"

// A competition for one step of a job. Its database is free for others again when it goes.
class CompetitionStep : public OpenCompetition {
private:
    friend class CompetitionHandle;

    CompetitionStep(std::unique_ptr<BorrowedDatabase> database, OpenRoster const& roster, std::shared_ptr<CompetitionMemory> memory)
        : OpenCompetition(*database, roster, std::move(memory))
        , m_database(std::move(database))
    {
    }

    std::unique_ptr<BorrowedDatabase> m_database;
};

// What a job that runs beside the commands keeps of a competition. It has the roster and the key to itself and never waits for
// the commands, nor they for it, except while one of them saves:
//
//     auto competition = TRY(handle.open_step());
//     auto const marks = TRY(ScoreJournal::open(competition));
class CompetitionHandle {
public:
    CompetitionHandle(WorkspaceDatabases& databases, std::filesystem::path database, OpenRoster roster, std::shared_ptr<CompetitionMemory> memory = std::make_shared<CompetitionMemory>())
        : m_databases(databases)
        , m_path(std::move(database))
        , m_roster(std::move(roster))
        , m_memory(std::move(memory))
    {
    }

    // From any thread; the step must not outlive this object. Nobody waits for a partner or for a person within one.
    // A workspace that has vanished is storage_unavailable.
    Result<CompetitionStep> open_step() const;

    // Does this one thing in a step.
    template<typename Work>
    std::invoke_result_t<Work, OpenCompetition&> in_step(Work const& work) const
    {
        auto step = TRY(open_step());
        return work(step);
    }

    Bytes32 const& key() const { return m_roster.key; }

private:
    WorkspaceDatabases& m_databases;
    std::filesystem::path m_path;
    OpenRoster m_roster;
    std::shared_ptr<CompetitionMemory> m_memory;
};
