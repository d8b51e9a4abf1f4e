#pragma once

#include "database/Connection.h"
#include "json/Record.h"
#include "roster/CompetitionMemory.h"
#include "roster/RosterPackage.h"

struct ProgramScope;

// A competition at work: its roster with the key, and the database in which the workspace keeps everything else about it.
// It is made for one command or one step of a job, and used by one thread at a time. What it refers to must outlive it.
class OpenCompetition {
public:
    OpenCompetition(Connection& database, OpenRoster const& open, std::shared_ptr<CompetitionMemory> memory = std::make_shared<CompetitionMemory>())
        : database(database)
        , roster(open.roster)
        , key(open.key)
        , memory(std::move(memory))
    {
    }

    Connection& database;
    DesktopRoster const& roster;
    Bytes32 const& key;
    std::shared_ptr<CompetitionMemory> memory; // of the commands, or of the job

    // Draws, set-ups, marks and results are kept under the digest of the package that brought their roster. It is read once.
    // The error is for a roster that is not the workspace's.
    Result<Bytes32> package_digest(ErrorCode when_missing = ErrorCode::draw_locked);

    // The error is for a program that the roster does not have.
    Result<ProgramScope> find_program(std::string_view id, ErrorCode when_unknown);

    // A record is sealed for its row and opens in no other. The binding says which that is: the kind of the record, as in
    // "trevalon.desktop-draw:1", and whatever names the row. One function for each kind makes it, for writers and readers.
    Result<Bytes> seal(ByteView binding, ByteView record) const;
    Result<Bytes> unseal(ByteView binding, ByteView sealed) const;

    // The same for a record in JSON. One that does not read is storage_unavailable.
    template<typename Record>
    Result<Record> unseal_as(ByteView binding, ByteView sealed) const
    {
        auto const text = TRY(unseal(binding, sealed));
        return TRY_OR(json::read<Record>(text_of(text)), ErrorCode::storage_unavailable);
    }

private:
    std::optional<Bytes32> m_package_digest;
};

// Where the records of one program belong.
struct ProgramScope {
    OpenCompetition& competition;
    DesktopRosterProgram const& program;
    Bytes32 package_digest;
};
