/*
 * Measures drawing, confirming, following and taking over between programs that talk over a test
 * network, with a bare socket exchange for comparison. An Office holds a running coordinator and a
 * station, and a reserve on request. Its draw() leaves behind the revision that confirm() then
 * names, so the two are called in that order for the same program. Most results are set by hand
 * from the duration that a Program reports for its last call, which keeps the set-up out of them.
 */
#include <benchmark/benchmark.h>

#include <thread>

#include "bench/Program.h"
#include "coordination/DrawLanClient.h"
#include "draw/DrawRecords.h"
#include "platform/Files.h"
#include "platform/Sealing.h"
#include "support/OfficeNetwork.h"
#include "support/RosterMaker.h"

// Two computers of an office with 40 programs, the first of 300 starts.
namespace {

constexpr std::string_view address = "10.0.0.1";
constexpr std::string_view reserve_address = "10.0.0.2";

// Built on the first call and then shared, so each Program opens the same bytes and the digest
// that pull() takes of them fits the coordinator's. The first program has 300 starts and the other
// 39 have 20 each, 1,080 in all.
std::string const& package()
{
    static std::string const text = [] {
        RosterSketch sketch;
        for (int program = 0; program < 40; ++program) {
            auto& added = sketch.programs.emplace_back("Езда " + std::to_string(program));
            for (int start = 0; start < (program ? 20 : 300); ++start)
                added.starts.push_back({ "Всадник " + std::to_string(start), "Лошадь " + std::to_string(start) });
        }
        return make_roster_package(make_roster(sketch), Program::code);
    }();
    return text;
}

// The name must be spelled as in package(), because the id is derived from it.
std::string program_id(int program = 0)
{
    return sketched_id("Езда " + std::to_string(program));
}

// The network is declared first and so outlives the programs. The endpoint comes last but one
// because its initialiser already calls the coordinator.
class Office {
public:
    // What the coordinator's operator tells the others.
    json::Value::Object partner(std::string const& program_id, json::Value::Object more = {}) const
    {
        more.insert({ { "address", address }, { "code", *m_endpoint.find("code") }, { "programId", program_id } });
        return more;
    }

    // Both answer what the calls took together.
    double draw(std::string const& program_id)
    {
        // The stored revision is asked for each time, outside the measured time, so any program
        // can be drawn in any order and repeatedly.
        auto const saved = station.call("get_desktop_draw", { { "programId", program_id } });
        m_revision = static_cast<std::uint32_t>(*saved.find("revision")->get<std::uint64_t>());
        // The proposal names the stored revision, and the member moves on to the one that the save
        // will create. With 4 stored, the proposal expects 4 and confirm() later names 5.
        DesktopDrawProposal const proposal { .expected_revision = m_revision++, .schedule = DesktopDrawSchedule { "09:00", 60, {} } };
        auto const preview = station.call("preview_desktop_draw", { { "programId", program_id }, { "proposal", json::to_value(proposal) } });
        // Copied at once, as the next call overwrites it.
        auto const duration = station.duration_of_last_call;
        station.call("save_desktop_draw",
            { { "programId", program_id }, { "proposal", *preview.find("proposal") }, { "token", *preview.find("token") }, { "reason", "иначе" }, { "replaceConfirmed", true } });
        return (duration + station.duration_of_last_call).count();
    }
    // Confirms the revision that the last draw() left, so no other program may be drawn in
    // between. The preview hands out the lease that the confirmation must name.
    double confirm(std::string const& program_id)
    {
        auto const preview = station.call("preview_desktop_draw_lan", partner(program_id, { { "revision", m_revision } }));
        auto const duration = station.duration_of_last_call;
        station.call("confirm_desktop_draw_lan", partner(program_id, { { "revision", m_revision }, { "leaseId", *preview.find("leaseId") }, { "reason", "готово" } }));
        return (duration + station.duration_of_last_call).count();
    }

    // From now on the coordinator hands every request on to a third computer.
    void connect_reserve()
    {
        // The order matters: the coordinator stops before its backup is taken, the reserve is
        // prepared from that backup, and the relay must run before the coordinator starts again,
        // since the protected start needs the relay's code. The new endpoint replaces the old one,
        // so partner() gives out the new code from here on.
        coordinator.call("stop_desktop_draw_lan", {});
        auto const backup = coordinator.call("save_desktop_backup", {});
        std::filesystem::path const folder = *backup.find("directory")->get<std::string>();
        reserve.emplace(package()).call("prepare_desktop_draw_lan_reserve", {}, read_file(folder / *backup.find("filename")->get<std::string>(), 64 << 20).value());
        auto const relay = reserve->call("start_desktop_draw_lan_relay", { { "address", reserve_address } });
        m_endpoint = coordinator.call("start_desktop_draw_lan_protected", { { "address", address }, { "reserveAddress", reserve_address }, { "reserveCode", *relay.find("code") } });
    }

    OfficeNetwork const network;
    Program coordinator { package() };
    Program station { package() };
    std::optional<Program> reserve;

private:
    json::Value m_endpoint = coordinator.call("start_desktop_draw_lan", { { "address", address } });
    std::uint32_t m_revision { 0 };
};

// As many bytes as a pull and its reply, in the same turns.
void exchange_bare(benchmark::State& state)
{
    OfficeNetwork const network;
    auto const endpoint = parse_draw_lan_address(address).value();
    std::stop_source stop;
    auto listener = Listener::open(endpoint, stop.get_token()).value();
    // The caller writes the even turns and the host the odd ones. With an argument of 110, the
    // caller sends 59 and 280 bytes and gets 62 and 110 back.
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
        talk(Socket::connect(endpoint, std::chrono::seconds(1), {}).value(), 0);
    // The host thread may be waiting in accept() for up to an hour, so it has to be stopped before
    // it is joined.
    stop.request_stop();
    host.join();
}

// With knows_it the client names the cursor it already has and expects no snapshot; without it, it
// names none and expects the whole order each time.
void pull(benchmark::State& state, bool knows_it)
{
    Office office;
    office.draw(program_id());
    office.confirm(program_id());
    DrawLanClient client;
    DrawLanPartner const partner {
        parse_draw_lan_address(address).value(), *office.partner("").at("code").get<std::string>(), *decode_transfer_code(Program::code), sha256(bytes_of(package()))
    };
    auto const ask = [&](std::optional<LanDrawCursor> const& known) {
        auto response = client.send(partner, { DrawLanRequest::PullConfirmed { program_id(), known } }).value();
        return std::move(std::get<LanDrawResponse::ConfirmedSnapshot>(response.kind).snapshot);
    };
    auto const first = ask({});
    auto const known = knows_it ? std::optional(first->cursor) : std::nullopt;
    for (auto _ : state) {
        // An answer counts as wrong when a snapshot comes although the cursor was known, or is
        // missing although it was not.
        if (ask(known).has_value() == knows_it)
            state.SkipWithError("another answer than expected");
    }
}

void draw_300_starts_here(benchmark::State& state)
{
    Office office;
    for (auto _ : state)
        state.SetIterationTime(office.draw(program_id()));
}

void confirm_300_starts_over_the_network(benchmark::State& state)
{
    Office office;
    if (state.range(0))
        office.connect_reserve();
    // Each pass needs a new draw to confirm, but only the confirmation is timed.
    for (auto _ : state) {
        office.draw(program_id());
        state.SetIterationTime(office.confirm(program_id()));
    }
}

void take_over_from_the_running_relay(benchmark::State& state)
{
    // A promotion changes the reserve for good, so each pass sets up a whole office and times just
    // the one call.
    for (auto _ : state) {
        Office office;
        office.connect_reserve();
        auto const promoted = office.reserve->call("promote_desktop_draw_lan_reserve", { { "address", reserve_address }, { "isolatedConfirmed", true } });
        state.SetIterationTime(office.reserve->duration_of_last_call.count());
        if (!promoted.find("code"))
            state.SkipWithError("the reserve has not taken over");
    }
}

// First every program has a new order, then none.
void follow_40_programs(benchmark::State& state)
{
    Office office;
    for (int program = 0; program < 40; ++program) {
        office.draw(program_id(program));
        office.confirm(program_id(program));
    }
    for (auto _ : state) {
        // A new follower knows no order yet. Both rounds run whatever the argument is, because the
        // first fills the follower for the second, and only the round asked for is recorded.
        Program follower(package());
        for (bool const has_all : { false, true }) {
            double duration = 0;
            for (int program = 0; program < 40; ++program) {
                follower.call("poll_desktop_draw_lan_confirmed", office.partner(program_id(program)));
                duration += follower.duration_of_last_call.count();
            }
            if (has_all == (state.range(0) != 0))
                state.SetIterationTime(duration);
        }
    }
}

void stop_the_coordinator(benchmark::State& state)
{
    Office office;
    for (auto _ : state) {
        // This connection sends nothing and stays open during the stop, so the stop is timed with
        // a silent caller attached. The coordinator is started again for the next pass.
        auto const silent = Socket::connect(parse_draw_lan_address(address).value(), std::chrono::seconds(1), {}).value();
        office.coordinator.call("stop_desktop_draw_lan", {});
        state.SetIterationTime(office.coordinator.duration_of_last_call.count());
        office.coordinator.call("start_desktop_draw_lan", { { "address", address } });
    }
}

}

BENCHMARK(exchange_bare)->Arg(110)->Arg(38'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(pull, nothing_new, true)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(pull, 300_starts, false)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(draw_300_starts_here)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(confirm_300_starts_over_the_network)->ArgName("behind_reserve")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(follow_40_programs)->ArgName("has_all")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(stop_the_coordinator)->Unit(benchmark::kMillisecond)->UseManualTime();
// The library chooses the number of passes by the reported time alone. A fixed number keeps the
// far longer set-up of each pass from being repeated too often.
BENCHMARK(take_over_from_the_running_relay)->Iterations(10)->Unit(benchmark::kMillisecond)->UseManualTime();
