/*
 * Measures the way of a command through the dispatcher, from handing over the call to the moment
 * its answer arrives. The clock is read by hand, so building the semaphore and waking up after the
 * answer stay outside the result.
 */
#include <benchmark/benchmark.h>

#include <semaphore>

#include "commands/Dispatcher.h"

// From the call to its answer, for a command that does nothing itself.
namespace {

Result<std::string> echo(ScopedCall&, std::string const& program_id)
{
    return program_id;
}

constexpr Command commands[] {
    command<echo>("echo", { "programId" }),
};

void command_through_the_table(benchmark::State& state)
{
    CommandTable const table { commands };
    Dispatcher dispatcher("/", table);
    for (auto _ : state) {
        std::binary_semaphore answered(0);
        std::chrono::steady_clock::time_point end;
        auto const start = std::chrono::steady_clock::now();
        dispatcher.dispatch({
            .name = "echo",
            .arguments = R"({"programId":"01234567-89ab-4def-8123-456789abcdef"})",
            .answer = [&](Answer const&) {
                // The time is written before the release and read after the acquire, so the two
                // cannot race, whichever thread answers.
                end = std::chrono::steady_clock::now();
                answered.release();
            },
        });
        answered.acquire();
        state.SetIterationTime(std::chrono::duration<double>(end - start).count());
    }
}

}

BENCHMARK(command_through_the_table)->UseManualTime();
