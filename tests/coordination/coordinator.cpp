/*
 * Runs a real coordinator on one address and talks to it through clients, from start to stop. The
 * coordinator works on a database file copied from the office computer, which the tests open again
 * to see what was kept. Clients need the code that start returns, and a change goes through a
 * preview, whose lease id the confirmation must carry. The tests cover starting twice, lost
 * rights, wrong codes, stalled connections, competing computers and closing a client during an
 * exchange.
 */
#include <gtest/gtest.h>

#include <future>

#include "coordination/ConfirmedOrders.h"
#include "coordination/Coordinator.h"
#include "coordination/DrawLanClient.h"
#include "coordination/Office.h"
#include "database/Query.h"
#include "support/OfficeNetwork.h"
#include "support/TemporaryFolder.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// The names stand in the order of the response's alternatives, since index() picks them. A new
// alternative needs its name at the same place.
std::string describe(Result<LanDrawResponse> const& response)
{
    static constexpr char const* kinds[] { "preview", "saved", "released", "snapshot", "relay" };
    return response ? kinds[response->kind.index()] : std::string(error_code_name(response.error().code));
}

// The coordinator on a computer of its own, and others that talk to it.
class Coordinator : public testing::Test {
protected:
    // The members exist before this body runs, so the file can be filled from the office's
    // database here.
    Coordinator()
    {
        auto file = open_workspace_database(database).value();
        EXPECT_TRUE(copy_database(office.connection, file));
    }

    CompetitionHandle handle() { return { databases, database, office.open }; }
    DrawLanEndpoint start() { return coordinator.start(handle(), address).value(); }
    // The competition key and the package digest must match the coordinator's, or it refuses the
    // code.
    DrawLanPartner partner(DrawLanEndpoint const& endpoint) { return { address, endpoint.code, office.open.key, Bytes32 { 2 } }; }

    OfficeNetwork network;
    TemporaryFolder folder;
    std::filesystem::path const database = folder.path / "workspace.sqlite3";
    WorkspaceDatabases databases;
    Ipv4Endpoint const address = parse_draw_lan_address("10.0.0.1").value();
    OfficeComputer office { office_roster() };
    OfficeComputer anna { office_roster() };
    // Declared last and so destroyed first, while the databases, the folder and the network it
    // works with still exist.
    DrawLanCoordinator coordinator;
};

}

TEST_F(Coordinator, ConfirmsForOthersUntilItStops)
{
    EXPECT_EQ(coordinator.endpoint(), std::nullopt);
    auto const endpoint = start();
    EXPECT_EQ(endpoint.address, "10.0.0.1:47652");
    EXPECT_EQ(coordinator.endpoint(), endpoint);
    // The same object refuses a second start while it runs.
    EXPECT_EQ(coordinator.start(handle(), address).error().message, "Сначала дождитесь завершения текущего обмена с координатором.");
    DrawLanCoordinator of_another_program;
    // The port of this address is taken. The next line uses a free address, and there it is the
    // competition itself that is already being coordinated.
    EXPECT_EQ(of_another_program.start(handle(), address).error().message, "Не удалось запустить координатор. Проверьте IPv4 этого компьютера и порт 47652.");
    EXPECT_EQ(of_another_program.start(handle(), parse_draw_lan_address("10.0.0.2").value()).error().message, "Координатор этого соревнования уже работает в другом окне приложения.");

    DrawLanClient client;
    auto const candidate = anna.draw(anna.morning, 'a');
    auto const preview = client.send(partner(endpoint), { DrawLanRequest::Preview { candidate } }).value();
    auto const lease_id = std::get<LanDrawResponse::Preview>(preview.kind).lease_id;
    EXPECT_EQ(describe(client.send(partner(endpoint), { DrawLanRequest::Confirm { candidate, lease_id, "причина" } })), "saved");
    auto const pull = client.send(partner(endpoint), { DrawLanRequest::PullConfirmed { anna.morning, {} } }).value();
    EXPECT_TRUE(store_confirmed_snapshot(anna.competition, *std::get<LanDrawResponse::ConfirmedSnapshot>(pull.kind).snapshot));
    // The code from an ordinary start does not open this command.
    EXPECT_EQ(client.send(partner(endpoint), { DrawLanRequest::RelayProof {} }).error().message, "Команда доступна только по коду подготовленного резерва.");

    EXPECT_TRUE(coordinator.stop());
    // Stopping again is no error.
    EXPECT_TRUE(coordinator.stop());
    EXPECT_EQ(coordinator.endpoint(), std::nullopt);
    EXPECT_EQ(describe(client.send(partner(endpoint), { DrawLanRequest::PullConfirmed { anna.morning, {} } })), "draw_unavailable");
    auto file = open_workspace_database(database).value();
    // Stopping also removes the row that marks a running coordinator; the orders and receipts
    // stay.
    EXPECT_EQ(query_one_row(file, "SELECT count(*) FROM local_draw_lan_coordinator", {}, &Row::column_i64).value(), 0);

    auto const next = start();
    EXPECT_NE(next.code, endpoint.code);
    EXPECT_EQ(describe(client.send(partner(endpoint), { DrawLanRequest::PullConfirmed { anna.morning, {} } })), "invalid_transfer_code") << "the code is an old one";
    // The receipt has outlived the restart, so a preview of a candidate confirmed in the earlier
    // run is answered as saved and not leased again.
    EXPECT_EQ(describe(client.send(partner(next), { DrawLanRequest::Preview { candidate } })), "saved");
}

TEST_F(Coordinator, TellsWhenNoOtherComputerAsksIt)
{
    // Shortens to one second the time without requests after which the coordinator reports itself
    // unused.
    DrawLanCoordinator host { 1s };
    auto const endpoint = host.start(handle(), address).value();
    EXPECT_EQ(host.endpoint(), endpoint) << "it has just started";
    std::this_thread::sleep_for(1s);
    DrawLanRequest const request { DrawLanRequest::PullConfirmed { anna.morning, {} } };
    // Asks the coordinator directly, without the network, and so does not end its idle time.
    EXPECT_TRUE(host.answer(request));
    EXPECT_TRUE(host.endpoint()->is_unused) << "its own computer doesn't count";
    EXPECT_EQ(describe(DrawLanClient().send(partner(endpoint), request)), "snapshot");
    // One request over the network makes the endpoint equal to the fresh one again.
    EXPECT_EQ(host.endpoint(), endpoint);
}

TEST_F(Coordinator, ConfirmsNothingOnceItsRightHasEnded)
{
    // Atomic, because the coordinator calls the admission from its own threads while the test
    // thread waits or sets the flags.
    std::atomic<bool> has_right { true };
    std::atomic<bool> ends { false };
    DrawAdmission const admission {
        .check = [&](LanMode) -> Result<> { return has_right ? Result<> {} : fail(ErrorCode::managed_access_denied); },
        // While a request waits for its turn.
        .meet = [&](LanSession&, LanMode) -> Result<DrawAdmission::Check, LanError> {
            // This check succeeds itself but takes the right away once ends is set. The request is
            // therefore refused only if the coordinator calls check again after it. The preview
            // runs with ends still false and keeps the right.
            return [&]() -> Result<> {
                has_right = !ends;
                return {};
            };
        },
    };
    auto const endpoint = coordinator.start(handle(), address, {}, {}, admission).value();
    DrawLanClient client;
    auto const candidate = anna.draw(anna.morning, 'a');
    auto const preview = client.send(partner(endpoint), { DrawLanRequest::Preview { candidate } }).value();
    ends = true;
    auto const& lease_id = std::get<LanDrawResponse::Preview>(preview.kind).lease_id;
    EXPECT_EQ(describe(client.send(partner(endpoint), { DrawLanRequest::Confirm { candidate, lease_id, "причина" } })), "managed_access_denied");
    auto file = open_workspace_database(database).value();
    // The refusal has to come before anything is written, so there is no receipt either.
    EXPECT_EQ(query_one_row(file, "SELECT count(*) FROM local_draw_lan_receipt", {}, &Row::column_i64).value(), 0);
}

TEST_F(Coordinator, ListensToNobodyElse)
{
    auto const endpoint = start();
    DrawLanRequest const request { DrawLanRequest::PullConfirmed { anna.morning, {} } };
    DrawLanClient client;
    auto const send = [&](auto change) {
        auto other = partner(endpoint);
        change(other);
        return describe(client.send(other, request));
    };
    // Spaces and line breaks around the code are ignored, as when it is pasted.
    EXPECT_EQ(send([](auto& other) { other.code = "\n " + other.code + " "; }), "snapshot");
    // Swaps the first letter for one that surely differs: A becomes B, anything else becomes A.
    EXPECT_EQ(send([](auto& other) { other.code[0] = other.code[0] == 'A' ? 'B' : 'A'; }), "invalid_transfer_code");
    EXPECT_EQ(send([](auto& other) { other.code.pop_back(); }), "invalid_transfer_code");
    EXPECT_EQ(send([](auto& other) { other.competition_key[0] ^= 1; }), "invalid_transfer_code");
    EXPECT_EQ(send([](auto& other) { other.package_digest[0] ^= 1; }), "invalid_transfer_code");

    auto former = partner(endpoint);
    former.code[0] = former.code[0] == 'A' ? 'B' : 'A';
    // For a preview, a wrong code does not prove that nothing was saved: the order may have been
    // confirmed under an earlier code. The client therefore answers that the outcome is unknown to
    // it, not that the code is wrong.
    EXPECT_EQ(describe(client.send(former, { DrawLanRequest::Preview { anna.draw(anna.morning, 'a') } })), "draw_unavailable") << "it may have been confirmed already";
}

// One holds its place in silence, another sends a byte now and then.
TEST_F(Coordinator, IsHeldUpByNobodyAndStopsAtOnce)
{
    auto const endpoint = start();
    auto silent = Socket::connect(address, 1s, {}).value();
    auto slow = Socket::connect(address, 1s, {}).value();
    // Gives the slow connection far longer than the test lasts, so its own deadline does not end
    // it.
    slow.set_deadline(Clock::now() + 1min);
    EXPECT_TRUE(slow.write(bytes_of("trevalon.desktop-draw")));

    DrawLanClient client;
    auto begin = Clock::now();
    // Both stalled connections are still open, yet five exchanges must fit into one second
    // together.
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(describe(client.send(partner(endpoint), { DrawLanRequest::PullConfirmed { anna.morning, {} } })), "snapshot");
    EXPECT_LT(Clock::now() - begin, 1s);

    begin = Clock::now();
    EXPECT_TRUE(coordinator.stop());
    // Stopping must not wait until the stalled connections time out.
    EXPECT_LT(Clock::now() - begin, 200ms);
}

TEST_F(Coordinator, FiveComputersGetOneOrder)
{
    auto const endpoint = start();
    std::vector<std::future<void>> computers;
    for (char const seed : { 'a', 'b', 'c', 'd', 'e' }) {
        // Each thread makes its own computer and client, and takes the seed by value because the
        // loop variable changes. The references stay valid, since the test waits for every thread
        // below.
        computers.push_back(std::async(std::launch::async, [&, seed] {
            OfficeComputer computer { office_roster() };
            DrawLanClient client;
            auto const candidate = computer.draw(computer.morning, seed);
            while (true) {
                auto const preview = client.send(partner(endpoint), { DrawLanRequest::Preview { candidate } });
                if (!preview) {
                    // Busy is the only refusal expected here: another computer holds the lease, so
                    // this one asks again until it is free.
                    EXPECT_EQ(preview.error(), ErrorCode::draw_lan_busy);
                    continue;
                }
                auto const lease_id = std::get<LanDrawResponse::Preview>(preview->kind).lease_id;
                EXPECT_EQ(describe(client.send(partner(endpoint), { DrawLanRequest::Confirm { candidate, lease_id, "причина" } })), "saved");
                return;
            }
        }));
    }
    for (auto& computer : computers)
        computer.get();

    auto file = open_workspace_database(database).value();
    // Each computer confirms once, so five orders must be there, and the join counts only those
    // with a receipt.
    EXPECT_EQ(query_one_row(file, "SELECT count(*) FROM local_draw_revision JOIN local_draw_lan_receipt USING (program_id, revision)", {}, &Row::column_i64).value(), 5);
}

TEST_F(Coordinator, AClientEndsWithItsWorkspace)
{
    // This listener accepts but never answers, which keeps the first exchange waiting for as long
    // as the test needs.
    auto listener = Listener::open(address, {}).value();
    DrawLanPartner const silent { address, std::string(22, 'A'), office.open.key, Bytes32 { 2 } };
    DrawLanClient client;
    auto waiting = std::async(std::launch::async, [&] { return client.send(silent, { DrawLanRequest::RelayProof {} }); });
    // Once the call has arrived, the first exchange is surely under way, and the second send must
    // find the client busy.
    auto const caller = listener.accept(5s).value();
    EXPECT_EQ(client.send(silent, { DrawLanRequest::RelayProof {} }).error(), WorkspaceError(ErrorCode::draw_lan_busy, "Сначала дождитесь завершения текущего обмена с координатором."));

    auto const begin = Clock::now();
    client.close();
    // Closing wakes the waiting exchange with an error at once, and the client stays closed for
    // later requests.
    EXPECT_EQ(waiting.get().error(), ErrorCode::draw_locked);
    EXPECT_LT(Clock::now() - begin, 200ms);
    EXPECT_EQ(client.send(silent, { DrawLanRequest::RelayProof {} }).error(), ErrorCode::draw_locked);
}
