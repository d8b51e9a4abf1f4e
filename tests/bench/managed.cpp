/*
 * Measures what commands cost on managed workspaces, on ordinary ones and against a bare database
 * write. One office, built at the first use and kept for the process, holds 50 prepared managed
 * workspaces and one ordinary one, and its commands go through the dispatcher as JSON. The
 * benchmarks share its epoch and its slots, so whoever opens a workspace has to close it again. An
 * epoch left behind would travel with the commands of the next benchmark.
 */
#include <benchmark/benchmark.h>

#include <fmt/format.h>

#include <future>

#include "commands/Dispatcher.h"
#include "support/StandInOrganiser.h"

// Competitions on loan beside ordinary ones of the same size. What they may cost is given in bare writes: a row of some kilobytes
// that is safe on the disk.
namespace {

constexpr int most_copies = 50;

// Six programs of 40 starts make 240 rides in each competition, whatever its number, which goes
// into the name alone.
DesktopRoster competition(int number)
{
    RosterSketch sketch { .name = fmt::format("Кубок {}", number) };
    for (int program = 0; program < 6; ++program) {
        sketch.programs.push_back({ .name = fmt::format("Езда {}", program) });
        for (int start = 0; start < 40; ++start)
            sketch.programs.back().starts.push_back({ fmt::format("Всадник {}", start), fmt::format("Лошадь {}", start) });
    }
    return make_roster(sketch);
}

using Arguments = json::Value::Object;

struct Office {
    // The login and the operator code come first, because each preparation sends the code. The
    // roster is lent before its workspace is prepared. Each round overwrites the slot, so the one
    // left for the benchmarks is that of number 49. The ordinary workspace is imported last and
    // closed, and the office starts with an empty epoch.
    Office()
    {
        setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);
        service.has_second_factor = false;
        call("login_desktop_account", { { "channel", "production" }, { "email", service.email }, { "password", service.password } });
        code = json::read<std::string>(call("generate_managed_operator_code")).value();
        for (int number = 0; number < most_copies; ++number) {
            auto const roster = competition(number);
            organiser.lend(roster);
            slot = text_of_answer(call("prepare_managed_workspace", { { "competitionId", roster.competition.id }, { "channel", "production" }, { "operatorCode", code } }), "slotId");
        }
        auto const package = make_roster_package(competition(0), any_code);
        auto const opened = call("import_workspace_slot", { { "packageText", package }, { "transferCode", any_code } });
        ordinary_slot = text_of_answer(opened, "slotId");
        epoch = text_of_answer(opened, "epoch");
        close();
    }

    using Headers = decltype(Call::headers);

    // Adds the epoch of the open workspace to the given headers, or nothing while it is empty, and
    // waits until the answer has come. Arguments, headers and file are taken by value, so a caller
    // that passes the same ones twice pays for a copy each time.
    std::string call(std::string name, Arguments arguments = {}, Headers headers = {}, std::optional<Bytes> file = {})
    {
        if (!epoch.empty())
            headers.emplace_back("x-trevalon-workspace-epoch", epoch);
        // The callback holds this promise by reference. That works because the function does not
        // return before the answer is set; a callback that ran later would write into a dead stack
        // frame.
        std::promise<std::string> answer;
        dispatcher.dispatch({
            .name = std::move(name),
            .arguments = json::write(json::Value(std::move(arguments))),
            .body = std::move(file),
            .headers = std::move(headers),
            .answer = [&](Answer given) { answer.set_value(std::move(given.json)); },
        });
        return answer.get_future().get();
    }

    void open_managed() { epoch = text_of_answer(call("open_managed_workspace", { { "slotId", slot }, { "operatorCode", code } }), "epoch"); }
    void open_ordinary() { epoch = text_of_answer(call("open_workspace_slot", { { "slotId", ordinary_slot }, { "transferCode", any_code } }), "epoch"); }
    void close()
    {
        call("lock_desktop_roster");
        // The lock command still has to carry the epoch, so it is cleared after the call and not
        // before.
        epoch.clear();
    }

    // 60,000 marks, which make 30 MiB.
    void fill(char const* kind, std::string const& id)
    {
        // The kind is the path below the data folder that holds the slots. The rows take their
        // digest from the imported roster, so a database without one would get no rows. The
        // benchmark library may run a function several times with growing iteration counts, and OR
        // IGNORE lets a repeated filling pass over the marks that clash with those already there.
        auto database = open_workspace_database(workspace_database_in(folder.path / "data" / kind / id)).value();
        (void)execute_batch(database,
            "WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 60000)"
            " INSERT OR IGNORE INTO local_score_operation SELECT 1, package_digest, printf('%036d', 1), n, randomblob(400) FROM local_roster_import, number");
    }

    // The file is gone from the disk afterwards.
    Bytes back_up(char const* command)
    {
        auto const saved = call(command);
        auto const path = std::filesystem::path(text_of_answer(saved, "directory")) / text_of_answer(saved, "filename");
        // The limit is 64 MiB, about twice what a filled database holds.
        auto file = read_file(path, 64 << 20).value();
        std::filesystem::remove(path);
        return file;
    }

    // The order of these members matters: the organiser is built from the service, and the
    // dispatcher from the folder and the organiser. Destruction runs the other way, so the
    // dispatcher goes before what it was given.
    TemporaryFolder folder;
    StandInService service;
    StandInOrganiser organiser { service };
    Dispatcher dispatcher { folder.path / "data", all_commands(), organiser.surroundings() };
    std::string epoch;
    std::string code;
    std::string slot;
    std::string ordinary_slot;

    // A command that was refused ends the benchmark.
    static std::string text_of_answer(std::string const& answer, std::string_view key) { return *json::parse(answer).value().find(key)->get<std::string>(); }
};

Office& office()
{
    static Office office;
    return office;
}

void managed_bare_write(benchmark::State& state)
{
    TemporaryFolder folder;
    auto database = Connection::open(folder.path / "database").value();
    (void)execute_batch(database, "PRAGMA synchronous = FULL; CREATE TABLE row (id INTEGER PRIMARY KEY, content BLOB)");
    // Wraps from 255 to 0. Each write thus differs from the one before, while the fixed id keeps
    // the table at one row of 100,000 bytes.
    std::uint8_t number = 0;
    for (auto _ : state)
        (void)execute_statement_with_params(database, "INSERT OR REPLACE INTO row VALUES (1, ?1)", { Bytes(100'000, ++number) });
}

// The way of opening is a template argument, so both kinds run through the same loop. Closing is
// needed before the next opening but is left out of the time.
template<void (Office::*open)()>
void opening(benchmark::State& state)
{
    auto& program = office();
    for (auto _ : state) {
        (program.*open)();
        state.PauseTiming();
        program.close();
        state.ResumeTiming();
    }
}

template<void (Office::*open)()>
void command_in(benchmark::State& state)
{
    // Opened once before the loop: the time is that of a small command in a workspace that is
    // already open.
    auto& program = office();
    (program.*open)();
    for (auto _ : state)
        program.call("get_workspace_status");
    program.close();
}

void ordinary_backup(benchmark::State& state)
{
    auto& program = office();
    program.fill("workspaces", program.ordinary_slot);
    program.open_ordinary();
    for (auto _ : state)
        program.back_up("save_desktop_backup");
    program.close();
}

void managed_backup(benchmark::State& state)
{
    auto& program = office();
    program.fill("managed-workspaces/slots", program.slot);
    program.open_managed();
    for (auto _ : state)
        program.back_up("save_managed_workspace_backup");
    program.close();
}

void ordinary_restore(benchmark::State& state)
{
    auto& program = office();
    program.open_ordinary();
    // Taking the backup needs the open workspace, restoring it does not, so the workspace is
    // closed in between. Each restore then brings an epoch, which the close inside the timed loop
    // uses up.
    auto const file = program.back_up("save_desktop_backup");
    program.close();
    for (auto _ : state) {
        program.epoch = Office::text_of_answer(program.call("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", any_code } }, file), "epoch");
        program.close();
    }
}

// With its preview, without which there is none.
void managed_restore(benchmark::State& state)
{
    auto& program = office();
    program.open_managed();
    auto const file = program.back_up("save_managed_workspace_backup");
    program.close();
    for (auto _ : state) {
        Office::Headers headers { { "x-trevalon-slot-id", program.slot }, { "x-trevalon-operator-code", program.code } };
        headers.emplace_back("x-trevalon-restore-confirmation", Office::text_of_answer(program.call("preview_managed_workspace_restore", {}, headers, file), "confirmation"));
        // The confirmation from the preview goes along with the same file and the same two
        // headers. The slot is replaced by the one in the answer, so that the next round and later
        // benchmarks name the restored workspace.
        program.slot = Office::text_of_answer(program.call("restore_managed_workspace_backup", {}, headers, file), "slotId");
    }
}

void managed_list(benchmark::State& state)
{
    for (auto _ : state)
        office().call("list_managed_workspaces");
}

}

// Process CPU time counts the work of all threads, where the default would count the main thread
// alone and miss what is done elsewhere while a call waits for its answer.
BENCHMARK(managed_bare_write)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(opening<&Office::open_ordinary>)->Name("ordinary_opening")->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(opening<&Office::open_managed>)->Name("managed_opening")->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(command_in<&Office::open_ordinary>)->Name("ordinary_command")->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(command_in<&Office::open_managed>)->Name("managed_command")->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(managed_list)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
// By default the benchmarks run in the order of registration. The openings and commands above
// therefore meet databases that are not filled yet. The restores below don't fill anything
// themselves: they carry the 60,000 marks if the backups ran before them in the same process.
BENCHMARK(ordinary_backup)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(managed_backup)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ordinary_restore)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(managed_restore)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
