#include <benchmark/benchmark.h>

#include <thread>

#include "coordination/ConfirmedOrders.h"
#include "coordination/Coordinator.h"
#include "coordination/DrawLanClient.h"
#include "coordination/DrawLeases.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "roster/RosterStore.h"
#include "support/OfficeNetwork.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"

// Two computers of an office with 40 programs, the first of 300 starts.
namespace {

OpenRoster const& roster()
{
    static OpenRoster const open = [] {
        RosterSketch sketch;
        for (int program = 0; program < 40; ++program) {
            auto& added = sketch.programs.emplace_back("Езда " + std::to_string(program));
            for (int start = 0; start < (program ? 20 : 300); ++start)
                added.starts.push_back({ "Всадник " + std::to_string(start), "Лошадь " + std::to_string(start) });
        }
        return OpenRoster { make_roster(sketch), { 1 } };
    }();
    return open;
}

class Computer {
public:
    Computer()
    {
        auto database = databases.borrow(path).value();
        (void)execute_batch(database, "INSERT INTO local_workspace VALUES (1, 'Кубок')");
        (void)execute_statement_with_params(database, "INSERT INTO local_roster_import VALUES (1, ?1, x'00', ?2)", { roster().roster.competition.id, Bytes32 { 2 } });
    }

    CompetitionHandle handle() { return { databases, path, roster() }; }

    // Draws a program anew, and answers what it took to preview and to save that.
    std::chrono::duration<double> draw(std::string const& program_id)
    {
        auto const competition = handle();
        auto step = competition.open_step().value();
        auto const begin = std::chrono::steady_clock::now();
        auto const saved = load_desktop_draw(step, program_id).value();
        DesktopDrawProposal const proposal { .expected_revision = saved ? saved->revision : 0, .schedule = DesktopDrawSchedule { "09:00", 60, {} } };
        auto const preview = build_draw_preview(roster().roster, program_id, saved, proposal).value();
        auto const draw = preview_draw_for_save(roster().roster, program_id, saved, { preview.proposal, preview.token, "иначе", true }).value();
        (void)save_desktop_draw_revision(step, program_id, draw);
        return std::chrono::steady_clock::now() - begin;
    }

    LanDrawCandidate candidate(std::string const& program_id)
    {
        auto const competition = handle();
        auto step = competition.open_step().value();
        return build_lan_draw_candidate(step, program_id, load_desktop_draw(step, program_id).value()->revision).value();
    }

    TemporaryFolder const folder;
    std::filesystem::path const path = workspace_database_in(folder.path);
    WorkspaceDatabases databases;
};

struct Office {
    LanDrawResponse send(DrawLanRequest const& request) { return client.send(partner, request).value(); }

    void confirm(std::string const& program_id)
    {
        auto const candidate = station.candidate(program_id);
        auto const preview = send({ DrawLanRequest::Preview { candidate } });
        (void)send({ DrawLanRequest::Confirm { candidate, std::get<LanDrawResponse::Preview>(preview.kind).lease_id, "готово" } });
    }

    std::optional<LanDrawSnapshot> pull(std::string const& program_id, std::optional<LanDrawCursor> const& known = {})
    {
        return std::get<LanDrawResponse::ConfirmedSnapshot>(send({ DrawLanRequest::PullConfirmed { program_id, known } }).kind).snapshot;
    }

    OfficeNetwork const network;
    Computer first;
    Computer station;
    Ipv4Endpoint const address = parse_draw_lan_address("10.0.0.1").value();
    DrawLanCoordinator coordinator;
    DrawLanPartner partner { address, coordinator.start(first.handle(), address).value().code, roster().key, Bytes32 { 2 } };
    DrawLanClient client;
};

// As many bytes as a pull and its reply, in the same turns.
void exchange_bare(benchmark::State& state)
{
    OfficeNetwork const network;
    auto const address = parse_draw_lan_address("10.0.0.1").value();
    std::stop_source stop;
    auto listener = Listener::open(address, stop.get_token()).value();
    std::array const turns { std::size_t { 59 }, std::size_t { 62 }, std::size_t { 280 }, static_cast<std::size_t>(state.range(0)) };
    auto const talk = [&](Socket socket, std::size_t own_turn) {
        socket.set_deadline(std::chrono::steady_clock::now() + std::chrono::seconds(5));
        for (std::size_t turn = 0; turn < turns.size(); ++turn) {
            Bytes bytes(turns[turn]);
            (void)(turn % 2 == own_turn ? socket.write(bytes) : socket.read(bytes));
        }
    };
    std::thread host([&] {
        while (auto caller = listener.accept(std::chrono::hours(1)))
            talk(std::move(**caller), 1);
    });
    for (auto _ : state)
        talk(Socket::connect(address, std::chrono::seconds(1), {}).value(), 0);
    stop.request_stop();
    host.join();
}

void pull_nothing_new(benchmark::State& state)
{
    Office office;
    auto const& program_id = roster().roster.programs[0].id;
    office.station.draw(program_id);
    office.confirm(program_id);
    auto const known = office.pull(program_id)->cursor;
    for (auto _ : state) {
        if (office.pull(program_id, known))
            state.SkipWithError("there is nothing new");
    }
}

void pull_300_starts(benchmark::State& state)
{
    Office office;
    auto const& program_id = roster().roster.programs[0].id;
    office.station.draw(program_id);
    office.confirm(program_id);
    state.counters["bytes"] = json::write(*office.pull(program_id)).size();
    for (auto _ : state) {
        if (!office.pull(program_id))
            state.SkipWithError("nothing came");
    }
}

void draw_300_starts_here(benchmark::State& state)
{
    Computer computer;
    for (auto _ : state)
        state.SetIterationTime(computer.draw(roster().roster.programs[0].id).count());
}

void confirm_300_starts_over_the_network(benchmark::State& state)
{
    Office office;
    auto const& program_id = roster().roster.programs[0].id;
    for (auto _ : state) {
        office.station.draw(program_id);
        auto const begin = std::chrono::steady_clock::now();
        office.confirm(program_id);
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}

// The same office behind a reserve.
struct ProtectedOffice : Office {
    ProtectedOffice()
    {
        (void)coordinator.stop();
        {
            auto original = first.databases.borrow(first.path).value();
            auto copy = reserve.databases.borrow(reserve.path).value();
            (void)copy_database(original, copy);
            OpenCompetition competition { copy, roster() };
            (void)mark_reserve_copy_prepared(competition);
        }
        auto const code = relay.start(reserve.handle(), reserve_address, DrawLanMode::Relay).value().code;
        partner.code = coordinator.start(first.handle(), address, DrawLanMode::Protected, { reserve_address, code }).value().code;
    }

    Computer reserve;
    Ipv4Endpoint const reserve_address = parse_draw_lan_address("10.0.0.2").value();
    DrawLanCoordinator relay;
};

void confirm_300_starts_behind_a_reserve(benchmark::State& state)
{
    ProtectedOffice office;
    auto const& program_id = roster().roster.programs[0].id;
    for (auto _ : state) {
        office.station.draw(program_id);
        auto const begin = std::chrono::steady_clock::now();
        office.confirm(program_id);
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}

void take_over_from_the_running_relay(benchmark::State& state)
{
    for (auto _ : state) {
        ProtectedOffice office;
        auto const begin = std::chrono::steady_clock::now();
        (void)office.relay.start(office.reserve.handle(), office.reserve_address, DrawLanMode::Promoted).value();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}

// Every program has a new order.
void follow_40_programs(benchmark::State& state)
{
    Office office;
    for (auto const& program : roster().roster.programs) {
        office.station.draw(program.id);
        office.confirm(program.id);
    }
    for (auto _ : state) {
        Computer follower;
        auto const begin = std::chrono::steady_clock::now();
        for (auto const& program : roster().roster.programs) {
            auto const competition = follower.handle();
            auto step = competition.open_step().value();
            (void)load_confirmed_snapshot(step, program.id);
            (void)store_confirmed_snapshot(step, *office.pull(program.id));
        }
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}

void stop_the_coordinator(benchmark::State& state)
{
    Office office;
    for (auto _ : state) {
        auto const silent = Socket::connect(office.address, std::chrono::seconds(1), {}).value();
        auto const begin = std::chrono::steady_clock::now();
        (void)office.coordinator.stop();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        (void)office.coordinator.start(office.first.handle(), office.address);
    }
}

}

BENCHMARK(exchange_bare)->Arg(110)->Arg(50'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(pull_nothing_new)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(pull_300_starts)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(draw_300_starts_here)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(confirm_300_starts_over_the_network)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(confirm_300_starts_behind_a_reserve)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(take_over_from_the_running_relay)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);
BENCHMARK(follow_40_programs)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(stop_the_coordinator)->Unit(benchmark::kMillisecond)->UseManualTime();
