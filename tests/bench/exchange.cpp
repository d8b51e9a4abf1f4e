/*
 * Times the exchange of marks between two office computers over a socket pair and between one
 * computer and a local HTTPS server, as well as the stop of a waiting web exchange and the review
 * list. The helpers build a roster with enough starts, enter one mark for each start, judge and
 * element, and run both ends of an exchange. Helpers throw when something fails, whereas the
 * benchmarks report a wrong outcome through SkipWithError. What is prepared before a loop decides
 * whether an exchange in it finds news.
 */
#include <benchmark/benchmark.h>

#include <future>

#include "../exchange/Office.h"
#include "../support/ConnectedSockets.h"
#include "../support/HttpsServer.h"
#include "draw/ProgramStarts.h"
#include "exchange/LanExchange.h"
#include "exchange/WebExchange.h"
#include "service/CloudExchange.h"

namespace {

// Must match the number of judges in the dressage sketch below, or the starts would not give the
// marks asked for.
constexpr std::size_t judges = 3;

// Enough starts for so many marks on a sheet of a usual length.
std::string roster_with_room_for(std::size_t marks)
{
    auto const lines = dressage::find_score_profile("pony_1_1_2016", 1)->elements.size();
    ProgramSketch program { .name = "Езда", .profile = "pony_1_1_2016", .judges = { { JudgingPanel::C, "Первая" }, { JudgingPanel::H, "Вторая" }, { JudgingPanel::B, "Третья" } } };
    // Rounds up to whole starts. If a sheet had 20 elements, 12,000 marks would take 200 starts:
    // 199 times 60 is still below 12,000, 200 times 60 is not.
    for (std::size_t start = 0; start * lines * judges < marks; ++start)
        program.starts.push_back({ "Всадник " + std::to_string(start), "Лошадь " + std::to_string(start) });
    ProgramSketch const jumping { .name = "Маршрут", .discipline = Discipline::ShowJumping, .profile = "rider_kids_90cm_b2", .judges = { { JudgingPanel::Jury, "Ким Олег" } }, .starts = { { "Белова", "Гранит" } } };
    return make_roster_package(make_roster(RosterSketch { .programs = { program, jumping } }), any_code);
}

// Saves the marks in one transaction, so either all of them are in the journal or the benchmark
// ends with an exception.
void enter(OfficeComputer const& computer, MarksByKey const& marks)
{
    auto competition = computer.open();
    auto transaction = Transaction::begin(competition.database).value();
    auto journal = ScoreJournal::open(competition).value();
    if (!append_local_score_operations(journal, marks) || !transaction.commit())
        throw std::runtime_error("the marks were not saved");
}

// Marks the dressage program only. Each mark has the same value, and the four parts of its key
// keep them apart.
void enter_all_marks(OfficeComputer const& computer)
{
    auto competition = computer.open();
    auto const* program = competition.roster.find_program(sketched_id("Езда"));
    MarksByKey marks;
    auto const starts = collect_program_starts(competition.roster, *program).value();
    for (auto const& start : starts) {
        for (auto const& judge : program->judging->assignments) {
            for (auto const& element : dressage::find_score_profile("pony_1_1_2016", 1)->elements)
                marks[{ start.performance_id, *Uuid::parse(program->judging->id), *Uuid::parse(judge.judge_person_id), std::string(element.id) }] = 7000;
        }
    }
    enter(computer, marks);
}

void exchange(OfficeComputer const& host, OfficeComputer const& peer)
{
    ConnectedSockets connection;
    // The two ends wait for each other, so the host's runs on a thread of its own. The future is
    // declared after the sockets and waits in its destructor, so the thread never outlives them,
    // even when the peer's end fails and get() is not reached.
    auto host_end = std::async(std::launch::async, [&] { return exchange_journals(std::move(connection.host), LanMode::host, mark_exchange, *host.handle, [](auto) {}); });
    if (!exchange_journals(std::move(connection.peer), LanMode::peer, mark_exchange, *peer.handle, [](auto) {}) || !host_end.get())
        throw std::runtime_error("the exchange broke off");
}

// 1.2 seconds pass between two exchanges.
void exchange_a_new_mark_beside_12000(benchmark::State& state)
{
    auto const package = roster_with_room_for(12'000);
    OfficeComputer const anna(package);
    OfficeComputer const vera(package);
    enter_all_marks(anna);
    exchange(anna, vera);
    auto competition = vera.open();
    // Any mark will do, as it is only overwritten. The key is copied, because the journal it comes
    // from is gone after this line.
    auto const key = ScoreJournal::open(competition)->log().heads.begin()->first;
    for (std::int64_t mark = 0; auto _ : state) {
        state.PauseTiming();
        // The values run 1000, 2000 and so on to 9000, then 0, and start over. Each differs from
        // the one before it, and the first from the 7000 already entered, so there is one real
        // change in every pass.
        enter(vera, { { key, ++mark % 10 * 1000 } });
        state.ResumeTiming();
        exchange(anna, vera);
    }
}

void exchange_12000_marks_that_both_have(benchmark::State& state)
{
    auto const package = roster_with_room_for(12'000);
    OfficeComputer const anna(package);
    OfficeComputer const vera(package);
    enter_all_marks(anna);
    // After this exchange both have all marks, and the passes below carry nothing new.
    exchange(anna, vera);
    for (auto _ : state)
        exchange(anna, vera);
}

void send_19500_marks_to_an_empty_computer(benchmark::State& state)
{
    auto const package = roster_with_room_for(19'500);
    OfficeComputer const anna(package);
    enter_all_marks(anna);
    for (auto _ : state) {
        state.PauseTiming();
        // The last pass has filled the other computer, so each needs an empty one.
        auto const vera = std::make_unique<OfficeComputer>(package);
        state.ResumeTiming();
        exchange(anna, *vera);
    }
}

// A web service that has the same marks.
struct WebWithSameMarks {
    // Each member is made from those above it: the journal from the computer, the reply from the
    // journal, the client from the server's certificate. They cannot change places.
    OfficeComputer const anna { roster_with_room_for(19'500) };
    std::string journal = [&] {
        enter_all_marks(anna);
        auto competition = anna.open();
        return mark_exchange.write_for_service(competition).value();
    }();
    // Takes the journal's text from its first bracket to the end, closing brace included, and puts
    // a new beginning before it. A journal {"a":1,"b":[...]} would become
    // {"accepted":0,"operations":[...]}.
    std::string const reply = R"({"accepted":0,"operations":)" + journal.substr(journal.find('['));
    HttpsServer const server { [&](auto const&) { return HttpsServer::Reply { 200, reply }; } };
    HttpsClient const https { server.certificate() };

    std::string exchange(std::string_view own) const
    {
        return exchange_journal(https, "https://localhost:" + std::to_string(server.port()), "code", mark_exchange.service_path, own, {}).value();
    }
};

// At most twice as long as the next one.
void exchange_19500_marks_that_the_web_has(benchmark::State& state)
{
    WebWithSameMarks const web;
    for (auto _ : state) {
        auto competition = web.anna.handle->open_step().value();
        auto const reply = web.exchange(mark_exchange.write_for_service(competition).value());
        // The reply repeats the computer's own marks, so none may count as new.
        if (mark_exchange.receive_reply(competition, reply) != 0)
            state.SkipWithError("something was new");
    }
}

// The measure for the benchmark above: one reading of the journal, one sealed file, and the same
// bytes sent and received, but the reply is not taken in.
void write_19500_marks_and_exchange_as_many_bytes(benchmark::State& state)
{
    WebWithSameMarks const web;
    for (auto _ : state) {
        auto competition = web.anna.handle->open_step().value();
        auto const journal = ScoreJournal::open(competition).value();
        // The file that is kept of an unchanged journal would cost nothing.
        benchmark::DoNotOptimize(detail::seal_exchange_file(competition, JournalOf<ScoreOperation>::kind, detail::write_exchange_document(journal.log()).value()));
        web.exchange(web.journal);
    }
}

// As when its competition is closed.
void stop_an_exchange_that_waits_for_its_turn(benchmark::State& state)
{
    WebWithSameMarks const web;
    WebExchange exchange(mark_exchange);
    for (auto _ : state) {
        if (!exchange.start(*web.anna.handle, web.https, "https://localhost:" + std::to_string(web.server.port()), "tvscore_" + std::string(43, 'A')))
            return state.SkipWithError("the exchange did not start");
        // The first exchange has to be over before the stop is timed, or the stop would meet a
        // request under way instead of the pause between two.
        while (exchange.status().state == WebExchangeState::Connecting)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        if (exchange.status().state != WebExchangeState::Connected)
            return state.SkipWithError("the web did not answer");
        auto const start = std::chrono::steady_clock::now();
        (void)exchange.stop();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
}

// None of the marks is in a saved result here, so every one is on the list.
void list_12000_marks_for_review(benchmark::State& state)
{
    OfficeComputer const anna(roster_with_room_for(12'000));
    enter_all_marks(anna);
    auto competition = anna.open();
    for (auto _ : state) {
        auto const review = read_score_sync_status(competition);
        // Whole starts may give more than 12,000 marks, so only a shorter list is wrong.
        if (!review || review->cells.size() < 12'000)
            state.SkipWithError("the list is not whole");
    }
}

}

BENCHMARK(exchange_a_new_mark_beside_12000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(exchange_12000_marks_that_both_have)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(send_19500_marks_to_an_empty_computer)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(exchange_19500_marks_that_the_web_has)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(write_19500_marks_and_exchange_as_many_bytes)->Unit(benchmark::kMillisecond)->UseRealTime();
// The wait for the first exchange is not in the reported time, so the number of passes is fixed
// here.
BENCHMARK(stop_an_exchange_that_waits_for_its_turn)->Iterations(20)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(list_12000_marks_for_review)->Unit(benchmark::kMillisecond);
