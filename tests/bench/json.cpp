/*
 * Times three things on one record of 300 starts: a bare pass of the JSON library over its text,
 * the reading of that text into a record, and the writing of it. The pass is the yardstick for the
 * reading, as both go over the same text, and all three report bytes per second. The record and
 * the text are made before the clock runs.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/memorystream.h>
#include <rapidjson/reader.h>

#include "../json/SampleRecords.h"

static sample::Draw draw_of_300()
{
    sample::Draw draw { .token = "c0ffee", .ratio = 0.25 };
    for (std::uint16_t position = 1; position <= 300; ++position)
        draw.starts.push_back({ Uuid { 1, position }.to_string(), position, Decimal { 68000 + position } });
    return draw;
}

// What the JSON library alone takes for the same text, with the checks that every text must pass.
static void scan_json(benchmark::State& state)
{
    auto const text = json::write(draw_of_300());
    for (auto _ : state) {
        // A parse uses up its stream, so stream, handler and reader start anew in each iteration.
        rapidjson::MemoryStream stream(text.data(), text.size());
        rapidjson::BaseReaderHandler<> handler;
        rapidjson::Reader reader;
        if (reader.Parse<rapidjson::kParseIterativeFlag | rapidjson::kParseValidateEncodingFlag>(stream, handler).IsError())
            state.SkipWithError("not JSON");
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(scan_json);

static void read_a_record(benchmark::State& state)
{
    auto const text = json::write(draw_of_300());
    for (auto _ : state) {
        if (!json::read<sample::Draw>(text))
            state.SkipWithError("not read");
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(read_a_record);

static void write_a_record(benchmark::State& state)
{
    auto const draw = draw_of_300();
    std::size_t bytes = 0;
    for (auto _ : state)
        bytes += json::write(draw).size();
    state.SetBytesProcessed(bytes);
}
BENCHMARK(write_a_record);
