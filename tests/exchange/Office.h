/*
 * Sets up one office computer with a competition in a database of its own, and gives the exchange
 * tests short ways to use it. The constructor unpacks a roster package, stores it and opens two
 * handles on the same database, one for exchanges and one for commands. Marks and times are
 * entered through the second by loading, changing and saving; journals are written and received
 * through the first. Computers made without an argument share one package, and so accept each
 * other's files.
 */
#pragma once

#include <algorithm>

#include "exchange/JournalExchange.h"
#include "results/JumpingReview.h"
#include "results/ScoreReview.h"
#include "roster/CompetitionHandle.h"
#include "roster/RosterStore.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

// Both programs have the same two pairs, and the entering methods below rely on it: they take
// Гранит for Белова and Туман for any other rider.
constexpr std::string_view office_sketch = R"({ "programs": [
    { "name": "Шаг", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"]] },
    { "name": "Маршрут", "discipline": "show_jumping", "profile": "rider_kids_90cm_b2", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"]] }
] })";

// The ids are worked out from the names, so both names must be spelled exactly as in the sketch.
inline std::string const walk = sketched_id("Шаг");
inline std::string const route = sketched_id("Маршрут");

// A computer of an office, which has the competition on its disk.
class OfficeComputer {
public:
    explicit OfficeComputer(std::string const& package = office_package())
    {
        auto const path = workspace_database_in(m_folder.path);
        auto const open = open_desktop_roster_package(package, any_key).value();
        auto database = m_databases.borrow(path).value();
        store_roster_import(database, package, open.roster).value();
        handle.emplace(m_databases, path, open);
        m_commands.emplace(m_databases, path, open);
        // The roster has to be in the database before this. The norms are set just once, which is
        // why enter_round can count on setup revision 1.
        OpenCompetition competition { database, open };
        configure_jumping_results_setup(competition, route, 0, jumping::Timing::Electronic, { "60" }).value();
    }

    // The same one for all computers.
    static std::string const& office_package()
    {
        // Made once, at the first call. A second package from the same sketch would count as
        // another roster, as the tests with a stranger show.
        static auto const package = make_roster_package(make_roster(office_sketch), any_code);
        return package;
    }

    // What an exchange works with that runs beside the commands.
    std::optional<CompetitionHandle> handle;

    // For a command.
    CompetitionStep open() const { return m_commands->open_step().value(); }

    // The present journal, as an exchange sends it. Computers that have the same one answer the same fingerprint.
    JournalExchange::Written write(JournalExchange const& journal) const
    {
        auto competition = handle->open_step().value();
        return journal.write(competition).value();
    }

    // Hands the refusal on to the caller, since the tests compare the error as well as the number
    // of new operations.
    Result<std::uint64_t> receive(JournalExchange const& journal, ByteView file) const
    {
        auto competition = handle->open_step().value();
        return journal.receive(competition, file);
    }

    // A file with a mark from each of many other computers, which has the mark that was entered here first.
    Bytes marks_of_others(std::uint64_t first, std::uint64_t last) const
    {
        auto competition = open();
        // Takes the first operation in the journal as the pattern, so a mark must have been
        // entered before.
        auto const own = Journal<ScoreOperation>::open(competition)->log().operations.begin()->second;
        std::vector<ScoreOperation> marks;
        for (auto computer = first; computer <= last; ++computer) {
            auto& mark = marks.emplace_back(own);
            mark.replica_id = mark.actor_id = { 0, computer };
            // The clock names just the invented computer, as if it had seen no mark but its own.
            // Both ends of the range count: 1 and 40 give 40 marks.
            mark.clock = { { mark.replica_id, 1 } };
        }
        return detail::seal_exchange_file(competition, JournalOf<ScoreOperation>::kind, json::write(marks)).value().bytes;
    }

    DesktopScoreSyncState review() const
    {
        auto competition = open();
        return read_score_sync_status(competition).value();
    }

    // Saves one mark of a judge for the first line, where the results of the pair have no other. Answers the refusal.
    std::optional<ErrorCode> enter_mark(std::string const& rider, std::string const& judge, std::optional<std::string> mark) const
    {
        auto const horse = rider == "Белова" ? "Гранит" : "Туман";
        auto const performance = sketched_performance_id("Шаг", rider, horse);
        auto competition = open();
        auto const view = load_desktop_results(competition, walk).value();
        auto const row = std::ranges::find(view.rows, performance, &DesktopResultRow::performance_id);
        // Starts from the saved protocol, so that the sheets of the other judges stay as they are
        // and just the one of this judge is replaced below.
        auto input = row->current ? std::get<DesktopResultInput::Dressage>(row->current->input.protocol) : DesktopResultInput::Dressage {};
        auto const assignment = sketched_id("Шаг: " + judge);
        std::erase_if(input.sheets, [&](auto const& sheet) { return sheet.assignment_id == assignment; });
        input.sheets.push_back({ assignment, { { "exercise_01", std::move(mark) }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } });
        // The expected revision comes from the view loaded above, or is 0 where the pair has no
        // result yet; an outdated one would not match what is saved.
        auto const saved = save_desktop_result_entry(competition, walk, performance, { .expected_revision = row->current ? row->current->revision : 0, .input = { input } });
        return saved ? std::nullopt : std::optional(saved.error().code);
    }

    // Saves the time of the pair's round as it stands on paper.
    std::optional<ErrorCode> enter_round(std::string const& rider, std::string const& seconds) const
    {
        auto const performance = sketched_performance_id("Маршрут", rider, rider == "Белова" ? "Гранит" : "Туман");
        auto competition = open();
        auto const view = load_desktop_results(competition, route).value();
        auto const row = std::ranges::find(view.rows, performance, &DesktopResultRow::performance_id);
        // One phase without faults. A later time replaces an earlier one, as the revision is read
        // anew on each call.
        auto const saved = save_desktop_result_entry(competition, route, performance,
            {
                .expected_revision = row->current ? row->current->revision : 0,
                .expected_setup_revision = 1,
                .input = { DesktopResultInput::ShowJumping { { { seconds, 0, 0, 0, false } }, DesktopJumpDecision {} } },
                .paper_confirmed = true,
                .operator_name = "Анна",
                .reason = "Ошибка",
            });
        return saved ? std::nullopt : std::optional(saved.error().code);
    }

private:
    // Members go in reverse order: first the handle for commands, then the databases, and the
    // folder with their files last.
    TemporaryFolder m_folder;
    WorkspaceDatabases m_databases;
    std::optional<CompetitionHandle> m_commands;
};
