/*
 * Cuts the connection between a client and a running coordinator after one byte, then two, and so
 * on, until a confirmation gets its answer through. A wire on a second address forwards the
 * traffic and closes both ends once its bytes are spent. After each cut the test counts orders and
 * receipts in the coordinator's database, then repeats the same confirmation directly if the order
 * was saved.
 */
#include <gtest/gtest.h>

#include <poll.h>
#include <sys/socket.h>

#include <thread>

#include "coordination/Coordinator.h"
#include "coordination/DrawLanClient.h"
#include "coordination/Office.h"
#include "database/Query.h"
#include "support/OfficeNetwork.h"
#include "support/TemporaryFolder.h"

using namespace std::chrono_literals;

namespace {

// Serves both sides of the wire: bind makes the listening end, connect the end towards the
// coordinator.
int open_tcp(Ipv4Endpoint const& endpoint, int (*attach)(int, sockaddr const*, socklen_t))
{
    auto const descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int const on = 1;
    setsockopt(descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
    sockaddr_in const address { .sin_family = AF_INET, .sin_port = htons(endpoint.port), .sin_addr = std::bit_cast<in_addr>(endpoint.address), .sin_zero = {} };
    EXPECT_EQ(attach(descriptor, reinterpret_cast<sockaddr const*>(&address), sizeof(address)), 0);
    return descriptor;
}

// Stands between a computer and the coordinator, and breaks their next connection after so many bytes of both.
class BreakingWire {
public:
    explicit BreakingWire(Ipv4Endpoint const& coordinator)
        : m_coordinator(coordinator)
    {
        // Listening starts here, before forward accepts, so a client that connects first waits in
        // the queue instead of being refused.
        listen(m_listener, 1);
    }
    ~BreakingWire() { close(m_listener); }

    Ipv4Endpoint const address = parse_draw_lan_address("10.0.0.9").value();

    void forward(std::size_t bytes)
    {
        // Blocks until a client connects, and only then calls the coordinator.
        std::array ends { accept(m_listener, nullptr, nullptr), open_tcp(m_coordinator, connect) };
        bool has_ended = false;
        while (bytes > 0 && !has_ended) {
            std::array<pollfd, 2> ready { pollfd { ends[0], POLLIN, 0 }, pollfd { ends[1], POLLIN, 0 } };
            poll(ready.data(), ready.size(), -1);
            auto const from = ready[0].revents ? 0 : 1;
            std::array<char, 65536> buffer;
            // Both directions draw on the same budget, and a read never takes more than is left of
            // it. With 10 bytes left, a request of 30 is cut after its tenth byte.
            auto const count = recv(ends[from], buffer.data(), std::min(bytes, buffer.size()), 0);
            has_ended = count <= 0;
            if (!has_ended) {
                // The receiver may have closed already; without the flag, SIGPIPE would end the
                // test program.
                send(ends[1 - from], buffer.data(), count, MSG_NOSIGNAL);
                bytes -= count;
            }
        }
        close(ends[0]);
        close(ends[1]);
    }

private:
    Ipv4Endpoint m_coordinator;
    // Must stay declared after address, which its initializer binds to.
    int m_listener { open_tcp(address, bind) };
};

}

TEST(BrokenConnection, LeavesOneTruthWhereverItBreaks)
{
    OfficeNetwork const network;
    TemporaryFolder const folder;
    OfficeComputer office { office_roster(1) };
    OfficeComputer anna { office_roster(1) };
    WorkspaceDatabases databases;
    auto const path = folder.path / "workspace.sqlite3";
    {
        auto database = databases.borrow(path).value();
        EXPECT_TRUE(copy_database(office.connection, database));
    }

    DrawLanCoordinator coordinator;
    auto const address = parse_draw_lan_address("10.0.0.1").value();
    auto const endpoint = coordinator.start({ databases, path, office.open }, address).value();
    DrawLanPartner const direct { address, endpoint.code, office.open.key, Bytes32 { 2 } };
    BreakingWire wire(address);
    auto through_wire = direct;
    through_wire.address = wire.address;
    DrawLanClient client;

    // The number of orders, if each has its receipt.
    auto const count_orders = [&] {
        // The left join keeps orders without a receipt, and count(command_id) skips their nulls:
        // one such order gives 1 and 0.
        auto database = databases.borrow(path).value();
        auto const [orders, receipts] = query_one_row(database,
            "SELECT count(*), count(command_id) FROM local_draw_revision LEFT JOIN local_draw_lan_receipt USING (program_id, revision)", {},
            [](Row const& row) { return std::pair(row.column_i64(0), row.column_i64(1)); })
                                            .value();
        EXPECT_EQ(orders, receipts);
        return orders;
    };

    std::int64_t confirmed = 0;
    std::size_t lost_answers = 0;
    bool has_answer = false;
    DrawLanRequest confirmation;
    for (std::size_t bytes = 1; !has_answer; ++bytes) {
        if (!std::holds_alternative<DrawLanRequest::Confirm>(confirmation.kind)) {
            auto const candidate = anna.draw(anna.morning, "abcdef"[bytes % 6]);
            auto const preview = client.send(direct, { DrawLanRequest::Preview { candidate } }).value();
            confirmation.kind = DrawLanRequest::Confirm { candidate, std::get<LanDrawResponse::Preview>(preview.kind).lease_id, "причина" };
        }
        // The wire needs a thread of its own, since send waits for the answer that forward
        // carries.
        std::thread forwarding([&] { wire.forward(bytes); });
        has_answer = client.send(through_wire, confirmation).has_value();
        forwarding.join();
        auto const orders = count_orders();
        ASSERT_LE(orders, confirmed + 1);
        ASSERT_TRUE(orders > confirmed || !has_answer);
        // The order has not been saved, so the same confirmation goes out again with one byte
        // more.
        if (orders == confirmed)
            continue;

        // The computer does not know it, and asks again.
        lost_answers += !has_answer;
        confirmed = orders;
        // Repeating the command must return the number already given and add no order.
        EXPECT_EQ(std::get<LanDrawResponse::Saved>(client.send(direct, confirmation).value().kind).revision, confirmed);
        EXPECT_EQ(count_orders(), confirmed);
        // An empty request makes the next round draw a new order and ask for a new lease.
        confirmation = {};
    }
    EXPECT_GT(lost_answers, 50);
}
