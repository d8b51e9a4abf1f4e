#pragma once

#include "exchange/ExchangeRecords.h"
#include "journal/ExchangeFile.h"
#include "service/WebService.h"
#include "workspace/SavedFiles.h"

// How a journal gets from one computer to another: always as a whole, and what is new there is added, all of it or nothing. Where
// the two together would leave no room for what is entered there next, nothing is added, or nothing would get from there to the
// others any more. There are two journals that travel, of marks and of protocols, and whatever carries one carries the other.
struct JournalExchange {
    JudgingRules rules; // of the programs whose results the journal has
    ErrorCode when_invalid; // for what is no such journal, or of another competition
    ErrorCode when_too_large; // for a journal that doesn't travel any more, or wouldn't with what has come
    ErrorCode when_stale; // for a service that has another roster

    // By hand:
    SavedFileFolder files;
    std::string_view file_prefix;
    std::string_view file_extension;
    // Over the local network (exchange/LanExchange.h):
    std::uint16_t lan_port;
    std::string_view lan_hello;

    struct Written {
        std::shared_ptr<ExchangeFile const> file;
        std::uint64_t operation_count;
    };
    // The present journal.
    Result<Written> (*write)(OpenCompetition&);
    // Answers how many operations were new.
    Result<std::uint64_t> (*receive)(OpenCompetition&, ByteView file);
    // Whether others still take the present journal.
    Result<bool> (*has_room)(OpenCompetition&);

    // The same with the organiser's web service, which gets a JSON object with the journal and replies with what it has: to
    // whoever has a code for this path, and to a copy on loan, which may also ask for such a code.
    std::string_view service_path;
    ServiceRequest::Kind request_of_copy;
    ServiceRequest::Kind request_for_code;
    Result<std::string> (*write_for_service)(OpenCompetition&);
    Result<std::uint64_t> (*receive_reply)(OpenCompetition&, std::string_view reply);
};

extern JournalExchange const mark_exchange;
extern JournalExchange const protocol_exchange;

// By which the page names a journal.
enum class ScoreDiscipline : std::uint8_t {
    Dressage,
    Jumping,
};
constexpr std::array<std::string_view, 2> spellings(ScoreDiscipline) { return { "dressage", "jumping" }; }

inline JournalExchange const& exchange_of(ScoreDiscipline discipline)
{
    return discipline == ScoreDiscipline::Dressage ? mark_exchange : protocol_exchange;
}

// Writes the journal into a new file in the workspace's folder.
Result<DesktopScoreSyncExport> export_journal(OpenCompetition&, JournalExchange const&, std::filesystem::path const& workspace_folder);

// Like mark_exchange.receive, and answers what has to be looked at from now on. A journal for which that can't be said is
// not received.
Result<DesktopScoreSyncImport> import_score_sync_file(OpenCompetition&, ByteView file);
