/*
 * Plays random sequences of backups, starts, pairings, returns and rearms on the in-memory
 * databases of three computers, and demands after each step that at most one database could
 * confirm orders alone. The steps share lists of files, codes and runs that earlier steps filled,
 * so that old ones keep coming back. One candidate is confirmed again and again, and its revision
 * must match the test's own count, which shows a second confirmer or an outdated journal. After
 * its steps, each office must still find a way to confirm one more order.
 */
#include <gtest/gtest.h>

#include <random>

#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawRoles.h"
#include "coordination/Office.h"
#include "draw/CoordinatorClaim.h"

namespace {

// The databases of a whole office, and everything that its people may do with them in whatever order: also with files and
// codes of long ago, and at computers that were thought dead.
class Office {
public:
    // The seed alone decides the steps, picks and interruptions made here, so the seed and step in
    // a failure message lead back to the same sequence.
    explicit Office(unsigned seed)
        : m_random(seed)
    {
    }

    void take_random_step();

    // The computers from which orders may be confirmed without asking another.
    int count_independent_coordinators();
    // Does what the page offers until an order is confirmed.
    bool leads_on();

    // Counts only the returns that gave a computer a copy, or made its copy ready to be promoted
    // when it was not before.
    int returns { 0 };
    // Also the revision of the last order. It decides whether a new backup is worth making.
    int confirmed { 0 };

private:
    // The database must stay declared before the competition that is built from it, because
    // members are initialised in the order of their declaration.
    struct Copy {
        explicit Copy(Connection source, OpenRoster const& open)
            : database(std::move(source))
            , competition(database, open)
        {
        }
        Connection database;
        OpenCompetition competition;
    };
    using File = std::shared_ptr<Connection>;

    // The copy is empty until a backup is prepared or a return is received. From then on it is the
    // copy, not the computer's own competition, that requests, protects and is promoted.
    struct Computer {
        OfficeComputer own { office_roster() };
        std::unique_ptr<Copy> copy;
    };

    // Of a coordinator that was started once, and may still believe to be one.
    struct Run {
        // Not owned. Whatever it points to must live as long as the run, which is why copies are
        // put aside and not destroyed.
        OpenCompetition* workspace;
        DrawLanMode mode;
        std::string epoch_id;
        // Set by protect once both sides are paired, and empty until then. A protected run without
        // it confirms nothing.
        std::shared_ptr<Run> relay;
    };

    // Whether the step happens; a computer may be killed before any of them.
    bool survives() { return m_random() % 8 != 0; }
    // The newest, or any older one.
    template<typename T>
    T pick(std::vector<T> const& all) { return m_random() % 4 == 0 ? all[m_random() % all.size()] : all.back(); }

    // Unique within one office, for epochs and commands alike: the first id ends in 000000000001,
    // the twelfth in 000000000012.
    std::string next_id()
    {
        auto digits = std::to_string(++m_ids);
        return "00000000-0000-4000-8000-" + std::string(12 - digits.size(), '0') + digits;
    }

    static Connection copy_of(Connection& database)
    {
        auto copy = Connection::open_in_memory().value();
        EXPECT_TRUE(copy_database(database, copy));
        // SQLite keeps this setting with the connection and not in the database, so copying does
        // not bring it along.
        EXPECT_TRUE(execute_batch(copy, "PRAGMA foreign_keys = ON"));
        return copy;
    }
    // A backup leaves out what only one computer may hold.
    static File save(OpenCompetition& workspace)
    {
        // All that follows changes the copy, so the workspace itself keeps its coordinator and its
        // open request.
        auto file = std::make_shared<Connection>(copy_of(workspace.database));
        EXPECT_TRUE(clear_draw_lan_coordinators(*file));
        EXPECT_TRUE(without_trigger(*file, "local_draw_lan_return_request_no_delete", [&]() -> Result<> {
            TRY(execute_batch(*file, "DELETE FROM local_draw_lan_return_request"));
            return {};
        }));
        return file;
    }
    // Copies the file once more, so that work in the opened copy leaves the file as it was for the
    // next computer that picks it.
    std::unique_ptr<Copy> open(File const& file) { return std::make_unique<Copy>(copy_of(*file), m_coordinator.own.open); }

    std::shared_ptr<Run> start(OpenCompetition& workspace, DrawLanMode mode);
    void protect(Computer&, std::shared_ptr<Run> const& relay);
    bool confirm(Run const&);
    void follow(Computer&);
    void prepare(Computer&, File const&);
    void release(Computer&, std::string const& request);
    void receive_return(Computer&, File const&);
    void save_rearm(Computer&);
    void receive_rearm(Computer&, File const&);
    void request(Computer&);

    static OpenCompetition& authority(Computer& computer) { return computer.copy ? computer.copy->competition : computer.own.competition; }

    std::mt19937 m_random;
    int m_ids { 0 };
    // Must come before the reference and the candidate below, which both use its elements when
    // they are initialised.
    std::array<Computer, 3> m_computers;
    Computer& m_coordinator { m_computers[0] };
    LanDrawCandidate m_candidate { m_computers[2].own.draw(m_computers[2].own.evening, 'a') };
    // Runs still point into these copies, so they are kept until the office ends.
    std::vector<std::unique_ptr<Copy>> m_given_up;
    // Nothing is ever taken out, so a run whose workspace has been started again since goes on
    // trying to confirm with its old epoch.
    std::vector<std::shared_ptr<Run>> m_runs;
    std::vector<std::shared_ptr<Run>> m_relays;
    // Starts at -1 so that the first backup is made even with 0 orders confirmed.
    int m_saved { -1 }; // orders, when the last backup was made
    std::vector<File> m_backups;
    std::vector<File> m_returns;
    std::vector<File> m_rearms;
    std::vector<std::string> m_requests;
};

// Gives back nothing if the start is refused or the computer is killed on the way. A kill after
// the insert leaves the new epoch in the database with no run that knows it.
std::shared_ptr<Office::Run> Office::start(OpenCompetition& workspace, DrawLanMode mode)
{
    if (!check_draw_lan_start(workspace, mode) || !ensure_draw_lan_line(workspace))
        return {};
    auto const run = std::make_shared<Run>(&workspace, mode, next_id());
    // The new row replaces that of any earlier start, so older runs on this workspace now hold an
    // epoch that is no longer stored.
    EXPECT_TRUE(clear_draw_lan_coordinators(workspace.database));
    execute_statement_with_params(workspace.database, "INSERT INTO local_draw_lan_coordinator VALUES (1, ?1, ?2)", { Bytes32 { 2 }, run->epoch_id }).value();
    if (!survives() || (mode == DrawLanMode::Promoted && !promote_draw_lan_failover(workspace)))
        return {};
    // Reached only after a promotion has succeeded, so a failed one leaves no run behind.
    m_runs.push_back(run);
    if (mode == DrawLanMode::Relay)
        m_relays.push_back(run);
    return run;
}

// The protected side records the relay's proof before the relay is paired with it. A kill between
// the two leaves the relay's state as it was, and confirm refuses a relay that is not paired.
void Office::protect(Computer& computer, std::shared_ptr<Run> const& relay)
{
    auto const run = start(authority(computer), DrawLanMode::Protected);
    auto const offered = read_draw_lan_failover(*relay->workspace).value();
    if (run && survives() && record_proxied_failover(*run->workspace, offered->proof) && survives() && pair_draw_lan_failover(*relay->workspace, offered->proof))
        run->relay = relay;
}

// As a coordinator answers, on whatever its run believes.
bool Office::confirm(Run const& run)
{
    // Goes one level deep at most, because only runs in relay mode are ever handed to protect.
    if (run.mode == DrawLanMode::Protected)
        return run.relay && confirm(*run.relay);
    // Read from the workspace each time, since the pairing comes after the start and the run does
    // not note it.
    if (run.mode == DrawLanMode::Relay && read_draw_lan_failover(*run.workspace).value()->state != DrawLanReserveState::Paired)
        return false;
    // A new id makes this a command of its own, though the candidate stays the same.
    m_candidate.command_id = next_id();
    auto const preview = grant_draw_lan_lease(*run.workspace, run.epoch_id, { m_candidate });
    if (!preview)
        return false;
    // Uses the lease from the preview just granted. With 4 orders confirmed this one must get
    // revision 5; a database that missed the fourth would give 4 again.
    auto const saved = confirm_draw_lan_candidate(*run.workspace, run.epoch_id, { m_candidate, std::get<LanDrawResponse::Preview>(preview->kind).lease_id, "причина" });
    // Two that confirm would give the same number twice, and one without the latest journal an old one.
    EXPECT_EQ(std::get<LanDrawResponse::Saved>(saved.value().kind).revision, ++confirmed);
    return true;
}

// Takes the order from any run, also an old one, into the computer's own competition and not its
// copy. A refusal to store it is a permitted outcome, so the result is dropped.
void Office::follow(Computer& computer)
{
    auto const& run = *pick(m_runs);
    auto const line_id = read_draw_lan_line(run.workspace->database, Bytes32 { 2 }).value().value();
    if (auto const order = serve_confirmed_pull(*run.workspace, line_id, m_candidate.program_id, {}); order && *order)
        (void)store_confirmed_snapshot(computer.own.competition, **order);
}

void Office::prepare(Computer& computer, File const& file)
{
    // A copy that has become too old is given up for one in a new competition, as long as the coordinator has not met it.
    bool const is_free = !computer.copy || !*read_draw_lan_failover(m_coordinator.own.competition);
    // The coordinator never takes a backup of itself, whichever computer the step was drawn for.
    if (&computer == &m_coordinator || !is_free)
        return;
    auto arrived = open(file);
    // The mark is made in the arrived copy only, so a kill here leaves the computer with the copy
    // it had.
    if (!mark_reserve_copy_prepared(arrived->competition) || !survives())
        return;
    if (computer.copy) {
        m_given_up.push_back(std::move(computer.copy));
        // Keeps protect from pairing the coordinator with a copy that was given up. The runs
        // themselves stay in m_runs and may still try.
        m_relays.clear();
    }
    computer.copy = std::move(arrived);
}

void Office::request(Computer& computer)
{
    if (auto const code = request_draw_lan_return(authority(computer)))
        m_requests.push_back(*code);
}

// The copy gives up its role before the file is written, so a kill in between leaves a released
// copy and no file.
void Office::release(Computer& computer, std::string const& request)
{
    if (computer.copy && release_draw_lan_return(computer.copy->competition, request) && survives())
        m_returns.push_back(save(computer.copy->competition));
}

// A computer with a copy takes the return into that copy; one without makes the arrived file its
// copy. In the second case a kill after receiving leaves it without a copy, and the same file may
// be received again later.
void Office::receive_return(Computer& computer, File const& file)
{
    if (computer.copy) {
        OpenCompetition arrived { *file, computer.own.open };
        // Must be asked before receiving, which can change the answer. A return that brings
        // nothing new is accepted but not counted.
        bool const was_here = check_draw_lan_start(computer.copy->competition, DrawLanMode::Promoted).has_value();
        if (receive_draw_lan_return(computer.own.competition, &computer.copy->competition, arrived))
            returns += !was_here;
        return;
    }
    auto arrived = open(file);
    if (receive_draw_lan_return(computer.own.competition, nullptr, arrived->competition) && survives()) {
        ++returns;
        computer.copy = std::move(arrived);
    }
}

void Office::save_rearm(Computer& computer)
{
    if (computer.copy && save_draw_lan_rearm(computer.copy->competition) && survives())
        m_rearms.push_back(save(computer.copy->competition));
}

// Needs a copy to bring up to date. Files are picked from any time, so being refused is no failure
// of the test.
void Office::receive_rearm(Computer& computer, File const& file)
{
    OpenCompetition arrived { *file, computer.own.open };
    if (computer.copy)
        (void)receive_draw_lan_rearm(computer.own.competition, computer.copy->competition, arrived);
}

void Office::take_random_step()
{
    // Mostly where the step belongs.
    auto const step = m_random() % 14;
    bool const is_for_reserve = step == 2 || step == 3 || step == 6 || step == 8 || step == 11;
    // Three times in four the flag serves as the index: false is computer 0, the coordinator, and
    // true is computer 1. Otherwise any of the three is drawn, which is the only way computer 2
    // gets a step.
    auto& computer = m_computers[m_random() % 4 == 0 ? m_random() % m_computers.size() : is_for_reserve];
    // Every list is checked for being empty before pick, which divides by its size and reads its
    // last element.
    switch (step) {
    case 0:
        start(m_coordinator.own.competition, DrawLanMode::Normal);
        break;
    case 1:
        // Stores the present count and compares the former one, so no second backup is made until
        // another order has been confirmed.
        if (std::exchange(m_saved, confirmed) != confirmed)
            m_backups.push_back(save(m_coordinator.own.competition));
        break;
    case 2:
        if (!m_backups.empty())
            prepare(computer, pick(m_backups));
        break;
    case 3:
        if (computer.copy)
            start(computer.copy->competition, DrawLanMode::Relay);
        break;
    case 4:
    case 5:
        if (!m_relays.empty())
            protect(computer, pick(m_relays));
        break;
    case 6:
        if (computer.copy)
            start(computer.copy->competition, DrawLanMode::Promoted);
        break;
    case 7:
        request(computer);
        break;
    case 8:
        if (!m_requests.empty())
            release(computer, pick(m_requests));
        break;
    case 9:
        if (!m_returns.empty())
            receive_return(computer, pick(m_returns));
        break;
    case 10:
        save_rearm(computer);
        break;
    case 11:
        if (!m_rearms.empty())
            receive_rearm(computer, pick(m_rearms));
        break;
    case 12:
        if (!m_runs.empty())
            follow(computer);
        break;
    case 13:
        // Lets old and new runs try one after another. Confirming adds no runs, so the list stays
        // as it is during the loop.
        for (auto const& run : m_runs)
            confirm(*run);
    }
}

// Counts the databases that would be allowed to start, whether or not they are running. Relay and
// protected modes are left out because neither confirms without the other.
int Office::count_independent_coordinators()
{
    int count = check_draw_lan_start(m_coordinator.own.competition, DrawLanMode::Normal).has_value();
    for (auto& computer : m_computers)
        count += computer.copy && check_draw_lan_start(computer.copy->competition, DrawLanMode::Promoted).has_value();
    return count;
}

bool Office::leads_on()
{
    // Starts can be killed here too, so one pass may fail by chance; the many attempts make up for
    // that.
    for (int attempt = 0; attempt < 100; ++attempt) {
        auto run = start(m_coordinator.own.competition, DrawLanMode::Normal);
        for (auto& computer : m_computers) {
            if (!run && computer.copy)
                run = start(computer.copy->competition, DrawLanMode::Promoted);
        }
        // The first run that starts decides the result; a refusal to confirm is not tried again.
        if (run)
            return confirm(*run);

        for (auto& reserve : m_computers) {
            if (!reserve.copy || &reserve == &m_coordinator)
                continue;
            // With no one able to start alone, the role is asked back, released and received, and
            // then the reserve is armed again. Each step uses the newest code or file, and the
            // next attempt sees whether a start has become possible.
            request(m_coordinator);
            if (!m_requests.empty())
                release(reserve, m_requests.back());
            if (!m_returns.empty())
                receive_return(m_coordinator, m_returns.back());
            save_rearm(m_coordinator);
            if (!m_rearms.empty())
                receive_rearm(reserve, m_rearms.back());
            if (auto const relay = start(reserve.copy->competition, DrawLanMode::Relay))
                protect(m_coordinator, relay);
        }
    }
    return false;
}

}

TEST(DrawRoles, NeverLetTwoConfirmAndAlwaysLeadOn)
{
    int returns = 0;
    int confirmed = 0;
    for (unsigned seed = 0; seed < 10 && !HasFailure(); ++seed) {
        Office office(seed);
        for (int step = 0; step < 400 && !HasFailure(); ++step) {
            office.take_random_step();
            EXPECT_LE(office.count_independent_coordinators(), 1) << "seed " << seed << ", step " << step;
        }
        EXPECT_TRUE(office.leads_on()) << "seed " << seed;
        returns += office.returns;
        confirmed += office.confirmed;
    }
    // An office in which nothing happens would also never have two coordinators, so the totals
    // over all seeds must show that the steps took effect.
    EXPECT_GT(returns, 5) << "the trial must get through the whole cycle";
    EXPECT_GT(confirmed, 50);
}
